#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

#include "zuvcore/point.h"

struct tiff;

// A directory as the file holds it.
struct TiffDirectory {
    struct Entry {
        std::uint16_t tag;
        std::string rest;  // type, count and value, in the file's byte order
    };

    std::uint64_t position = 0;
    std::uint64_t next = 0;  // 0 for the last
    std::vector<Entry> entries;

    bool has(std::uint32_t tag) const;
    void rename(std::uint32_t from, std::uint32_t to);  // entries stay in the order of their tags
};

// Reads an open TIFF file past the TIFF library: the blocks between its directories, and the directories as
// they are stored. Numbers come in this machine's byte order, whatever the file's. What can't be read throws
// a PStatusSet.
class TiffInput {
public:
    explicit TiffInput(tiff* file);

    bool isBig() const { return big_; }  // BigTIFF: offsets have 64 bits
    std::uint64_t size() const { return size_; }
    std::uint64_t position() const { return position_; }
    void seek(std::uint64_t position);
    // To where a record says that it ends: later programs may have put more into it.
    void skipTo(std::uint64_t end) {
        if (end > position_) seek(end);
    }

    void readBytes(void* to, std::size_t count);
    std::uint8_t readU8() { return read<std::uint8_t>(); }
    std::uint16_t readU16() { return read<std::uint16_t>(); }
    std::uint32_t readU32() { return read<std::uint32_t>(); }
    std::uint64_t readOffset() { return big_ ? read<std::uint64_t>() : readU32(); }
    double readDouble() { return read<double>(); }
    Zuv::Vector<3> readVector();
    Zuv::Point<3> readPoint();
    std::string readString();  // up to a NUL
    std::string readData(std::size_t length);
    // No file holds more texts, tables and pixels than it is long. One whose offsets lead to the same bytes
    // again and again would keep us busy for hours: so whatever has no fixed size is counted.
    void claim(std::uint64_t count);

    std::uint64_t firstDirectory();  // its position
    TiffDirectory readDirectory(std::uint64_t position);
    std::string bytesOf(const TiffDirectory& directory) const;  // to be put in its place
    std::string offsetBytes(std::uint64_t offset) const;

private:
    template <class Number>
    Number read();
    template <class Number>
    void append(std::string& bytes, Number number) const;

    tiff* const file_;
    const bool swapped_, big_;
    const std::uint64_t size_;
    std::uint64_t position_ = 0;
    std::uint64_t unclaimed_ = size_;
};
