#pragma once

#include <cstdint>
#include <string>

#include "zuvcore/errors.h"
#include "zuvvumo/documentstatus.h"

// What the readers and writers of Vumo files have in common. How such a file is built, the README of
// TESSAVEL/tvlmain/vumofile tells.

// Ends the work on a file with a status.
class PStatusSet : public Zuv::ZuvError {
public:
    explicit PStatusSet(int code) : ZuvError(Zuv::ErrorText(code)), status(code) {}
    const int status;
};

// Tags of our own.
enum VumoTag : std::uint32_t {
    TessavelSubfileData = 34953,         // where the directory's block lies
    TessavelPartialTileOffsets = 34954,  // stands for TileOffsets when some tiles aren't stored
    TessavelSubfileData8 = 34955,        // TessavelSubfileData of a BigTIFF file
};

// Tells the TIFF library about them, once. Extenders that others have installed go on working.
void InstallVumoTagExtender();

// What a directory's block tells about it.
enum class VumoBlock : std::uint32_t {
    Document = 0,  // the colour of a layer or of the base picture; the first also has what no plane holds
    Camera = 1,    // the depth, likewise
    Materials = 2,
    BaseColour = 4,  // these three: what differs from the composite in a flat file
    BaseDepth = 5,
    BaseMaterial = 6,
    Panorama = 8,  // Camera, of a cube map
    DepthMask = 9,
    MaterialMask = 10,
};

// Begins the text in which stored cutouts tell their light and shadows. What begins otherwise isn't read.
inline constexpr int CutoutLightVersion = 2;

// Cutouts that can't be understood here stand as bytes under this key of the document's stored ones, to be
// saved again as they are.
inline constexpr wchar_t UnreadCutouts[] = L"Unread";
