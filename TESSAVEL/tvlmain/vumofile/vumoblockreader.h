#pragma once

#include <set>
#include <string>
#include <vector>

#include "zuvvumo/vumoformat.h"

class TiffInput;
class VumoDocument;
struct DocumentLayer;

// Takes into a document what the blocks of its file hold.
class VumoBlockReader {
public:
    // Files that the cutouts refer to are found from the folder, which ends in "/".
    VumoBlockReader(VumoDocument& document, TiffInput& input, const std::wstring& folder)
        : document_(document), input_(input), folder_(folder) {}

    int version = 0;  // 1 for a flat file, 2 for one with layers; blocks must agree

    // Reads the block at the input's position, which must be of that kind. Returns the layer that its
    // directory's plane belongs to; null for the base picture.
    DocumentLayer* read(VumoBlock kind);
    // Of several blocks of a kind, one has a body with what they have in common.
    bool hasBody(VumoBlock kind) const { return bodies_.contains(kind); }

private:
    void readDocumentBody(int minor);
    void readCutouts();
    void readLayers();
    void readCameraBody(bool panorama);
    void readMaterials(int minor);
    void readMaterial(int minor);
    std::wstring readText();
    DocumentLayer* layer(std::int32_t index);

    VumoDocument& document_;
    TiffInput& input_;
    const std::wstring folder_;
    std::set<VumoBlock> bodies_;
    std::vector<int> layerTable_;  // from the order in the file to that in the document
};

// Old files hold texts in the encoding of the machine that wrote them.
std::wstring DecodeText(const std::string& bytes, bool utf8);
