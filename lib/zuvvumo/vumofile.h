#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <span>
#include <string>

#include "zuvvumo/pixel.h"
#include "zuvvumo/tilegeometry.h"

// Writes a depth image row by row, as a renderer makes it: colours, depths and materials, with the camera
// that saw them and the direction of the light. A panorama has its six faces one under another.
//
//     VumoFile file(path, info);
//     for (each row, from the top) {
//         … fill file.rgbLine(), file.zLine(), file.matLine() …
//         file.writeLine();
//     }
//     for (each material) file.addMaterial(number, colour, name);
//     file.finish();
//
// Until finish() an older file under the name stays as it was. What can't be written throws a PStatusSet
// (vumoformat.h).
class VumoFile {
public:
    struct Info {
        int width = 0, height = 0;
        std::wstring software, documentName, artist, copyright;
        ProjectionParams camera;
        bool compress = true;
    };
    VumoFile(const std::filesystem::path& path, const Info& info);
    ~VumoFile();

    // Before the first row: towards the light, of any length; and pixels per inch.
    void setLightDirection(const Zuv::Vector<3>& direction);
    void setResolution(double x, double y);

    std::span<RgbPixel> rgbLine() const;
    std::span<std::uint32_t> zLine() const;  // depth codes; NoDepth is none
    std::span<std::uint16_t> matLine() const;
    void writeLine();

    void addMaterial(std::uint16_t number, RgbPixel colour, const std::wstring& name);
    // All rows must be there. Calls the function every now and then until the file replaces the old one: if
    // it throws, the old one stays.
    void finish(const std::function<void()>& stillAtWork = {});

private:
    struct Parts;
    const std::unique_ptr<Parts> parts;
};
