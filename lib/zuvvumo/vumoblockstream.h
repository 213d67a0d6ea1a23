#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

#include "zuvcore/errors.h"
#include "zuvcore/point.h"
#include "zuvvumo/tilegeometry.h"
#include "zuvvumo/vumoformat.h"

namespace Platform {
class SafeFile;
}

// Writes the blocks that Vumo files have beside their planes, each at the end of what there is. Throws a
// PStatusSet when the file can't be written.
class VumoBlockStream {
public:
    VumoBlockStream(Platform::SafeFile& file, bool big) : file_(file), big_(big) {}  // big: a BigTIFF file

    std::uint64_t beginBlock();  // where it begins: at an even offset
    std::uint64_t position() const;

    void writeBytes(const void* bytes, std::size_t count);
    void writeU8(std::uint8_t value) { writeBytes(&value, sizeof value); }
    void writeU16(std::uint16_t value) { writeBytes(&value, sizeof value); }
    void writeU32(std::uint32_t value) { writeBytes(&value, sizeof value); }
    void writeOffset(std::uint64_t value) {
        big_ ? writeBytes(&value, sizeof value) : writeU32(Zuv::Narrowed<std::uint32_t>(value));
    }
    int offsetBytes() const { return big_ ? 8 : 4; }
    void writeDouble(double value) { writeBytes(&value, sizeof value); }
    void writeVector(const Zuv::Vector<3>& value);
    void writePoint(const Zuv::Point<3>& value);
    void writeString(const std::string& text) { writeBytes(text.c_str(), text.size() + 1); }

    // The camera, from its reserved number on. A block of the kind Panorama holds that of a cube map.
    void writeCamera(const ProjectionParams& camera);

private:
    Platform::SafeFile& file_;
    const bool big_;
};
