#pragma once

#include <string>

#include "zuvvumo/pixel.h"

// Where a click on the material leads in a published picture.
struct MaterialLink {
    std::wstring address;  // a web address, or a path when isFile is set
    std::wstring description;
    bool isFile = false;

    friend bool operator==(const MaterialLink&, const MaterialLink&) = default;
};

// What a document knows of one material id. Pixels hold the ids; 0 stands for no material and has no entry.
struct MaterialEntry {
    std::wstring name;         // unique in the document, as far as its operations can help it
    std::wstring displayName;  // shown instead, unless empty
    MaterialLink link;
    RgbPixel colour;
    int useCount = 0;          // floating cutouts that use it
    bool provisional = false;  // came with a cutout, and goes with its last use; files don't store it
};
