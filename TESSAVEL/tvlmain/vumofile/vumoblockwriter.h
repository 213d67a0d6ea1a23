#pragma once

#include <cstdint>
#include <set>
#include <string>

#include "zuvvumo/vumoblockstream.h"

class VumoDocument;
namespace Platform {
class SafeFile;
}

// Writes the blocks of a document's file, each at the end of what has been written so far.
class VumoBlockWriter : private VumoBlockStream {
public:
    // Files that the cutouts refer to are named from the folder, which ends in "/". Offsets have 64 bits in a
    // big file.
    VumoBlockWriter(VumoDocument& document, Platform::SafeFile& file, const std::wstring& folder, bool flat,
                    bool big);

    // Returns where the block lies. The layer is counted from 0; -1 stands for the base picture.
    std::uint64_t write(VumoBlock kind, int layer);
    bool hasBody(VumoBlock kind) const { return bodies_.contains(kind); }

private:
    void writeDocumentBody();
    std::string cutoutsXml(std::uint16_t& count) const;
    void writeCutouts();
    void writeLayers();

    struct MaterialChain {
        std::uint32_t count = 0;
        std::uint64_t last = 0;
    };
    MaterialChain writeMaterials();

    VumoDocument& document_;
    Platform::SafeFile& file_;
    const std::wstring folder_;
    const bool flat_;
    const bool withPlacedCutouts_;
    std::set<VumoBlock> bodies_;  // the kinds of which one block has told what all have in common
};
