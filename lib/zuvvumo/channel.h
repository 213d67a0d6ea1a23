#pragma once

// What of a document a view, a picker or an exporter shows. Views combine the bits to say what has changed.
enum Channel : int {
    CompositeColour = 1,  // of all layers
    CompositeDepth = 2,
    CompositeMaterial = 4,
    BaseColour = 8,  // of the picture under the layers
    BaseDepth = 16,
    BaseMaterial = 32,
    CutoutColour = 128,  // of the selected floating cutout
    CutoutDepth = 256,
    CutoutMaterial = 512,
    CutoutCoverage = 1024,
    CutoutShadow = 2048,
    AllChannels = 0xFBF,
};
