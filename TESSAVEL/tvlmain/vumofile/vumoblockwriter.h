#pragma once

#include <cstdint>
#include <set>
#include <string>

#include "tvlmain/vumofile/vumoformat.h"
#include "zuvcore/point.h"

class VumoDocument;
namespace Platform {
class SafeFile;
}

// Writes the blocks of a document's file, each at the end of what has been written so far.
class VumoBlockWriter {
public:
    // Files that the cutouts refer to are named from the folder, which ends in "/". Offsets have 64 bits in a
    // big file.
    VumoBlockWriter(VumoDocument& document, Platform::SafeFile& file, const std::wstring& folder, bool flat,
                    bool big)
        : document_(document), file_(file), folder_(folder), flat_(flat), big_(big) {}

    // Returns where the block lies. The layer is counted from 0; -1 stands for the base picture.
    std::uint64_t write(VumoBlock kind, int layer);
    bool hasBody(VumoBlock kind) const { return bodies_.contains(kind); }

private:
    void writeDocumentBody();
    std::string cutoutsXml(std::uint16_t& count) const;
    void writeCutouts();
    void writeLayers();
    void writeCameraBody();

    struct MaterialChain {
        std::uint32_t count = 0;
        std::uint64_t last = 0;
    };
    MaterialChain writeMaterials();

    void beginBlock();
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

    VumoDocument& document_;
    Platform::SafeFile& file_;
    const std::wstring folder_;
    const bool flat_, big_;
    std::set<VumoBlock> bodies_;  // the kinds of which one block has told what all have in common
};
