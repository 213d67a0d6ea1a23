#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <vector>

#include "platform/safefile.h"
#include "zuvcore/extent.h"

inline constexpr int LargestPsdSide = 30000;  // in pixels

// The parts that a PSD file is made of. Numbers are big-endian. A number that doesn't fit its field throws.
class PsdFile {
public:
    explicit PsdFile(Platform::SafeFile& to) : file(to) {}

    void put8(int value);
    void put16(int value);
    void put32(std::int64_t value);
    void put(std::string_view bytes) { file.write(bytes); }

    // A length that is known only later: of all that is written from its end to `end`.
    class Length {
    public:
        explicit Length(PsdFile& of, int plus = 0) : psd(&of), extra(plus), at(of.file.position()) {
            of.put32(0);
        }
        void end();
        void set(std::uint64_t length);

    private:
        PsdFile* psd;
        int extra;
        std::uint64_t at;
    };

    // Rows of bytes, each packed by itself, behind a table of their lengths. row(i) gives the i-th; false
    // from goesOn ends it early.
    void putRows(int count, const std::function<std::span<const std::uint8_t>(int)>& row,
                 const std::function<bool()>& goesOn);

    std::uint64_t position() const { return file.position(); }

private:
    void putAt(std::uint64_t position, std::span<const std::uint8_t> bytes);

    Platform::SafeFile& file;
    std::vector<std::uint8_t> packed;
};

// A layer, or the start or end of a group of layers. Bottom first in the file: a group's divider, its layers,
// its folder.
struct PsdLayer {
    enum Role { Pixels, Folder, Divider };
    enum Channel { Transparency = -1, Red = 0, Green = 1, Blue = 2 };

    Role role = Pixels;
    Zuv::IntExtent area;  // relative to the picture; empty for a folder or divider
    std::wstring name;
    int blendType = 0;
    int opacity = 255;
    bool hidden = false;
    int id = 0;
    // Fills the bytes with one row of a channel; y is relative to the picture.
    std::function<void(int channel, int y, std::span<std::uint8_t> row)> read;
};

// The section of layers. False when goesOn answered false.
bool PutPsdLayers(PsdFile& psd, std::span<const PsdLayer> layers, const std::function<bool()>& goesOn);

// A row as files store it: runs of 3 bytes or more once with their number, all else as it is.
void PackRow(std::span<const std::uint8_t> row, std::vector<std::uint8_t>& packed);

// The blend type that a layer's key stands for; 0 for those that this program doesn't have.
int BlendTypeOfPsdKey(std::string_view key);
