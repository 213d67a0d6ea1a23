#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "tvlmain/cutout/cutoutdefaults.h"
#include "tvlmain/document/documentlayer.h"
#include "zuvcore/extent.h"
#include "zuvcore/filestamp.h"
#include "zuvcore/geometry.h"
#include "zuvcore/handle.h"
#include "zuvvumo/material.h"
#include "zuvvumo/pixelkinds.h"
#include "zuvvumo/tilegeometry.h"
#include "zuvvumo/viewproj.h"

class CFloatingCutout;

// How a new document is to be made. The document remembers it, for reverting one that was never saved.
struct NewDocumentParams {
    enum Source { Blank = 1, Picture = 2 };
    enum Kind { Plan = 0, Elevation = 1, CubeMap = 2 };

    int source = Blank;
    int kind = Plan;
    int width = 0, height = 0;               // of a blank one
    float xResolution = 0, yResolution = 0;  // pixels per metre; 0: 72 per inch
    double nearDepth = 0, farDepth = 0;
    std::wstring imagePath;       // of a picture: path or URL
    bool needsWholeFile = false;  // else a photo whose end is missing gives what there is of it
};

// The texts that a picture file carries about itself.
struct DocumentTexts {
    std::wstring description, artist, copyright;
    std::wstring software, hostComputer, dateTime;  // set by each save
};

enum TileState : std::uint8_t {
    TileUpToDate = 0,
    TileOutdated = 1,
    TileUnderWay = 2,  // being composed
    TilePartlyOutdated = 3,
};

// What must be composed again of a tile that is partly outdated.
struct OutdatedPart {
    Zuv::IntExtent pixels;
    bool onlyColour = false;   // depth and material are as they were, unless there are cutouts
    bool onlyShadows = false;  // of cutouts: depth and material are as they were in any case
};

// All that makes up the picture of a document: what its file holds, and what a revert keeps until the file
// has been read again. Copies share all pixels.
struct DocumentContent {
    DocumentContent();
    DocumentContent(const DocumentContent&);
    DocumentContent(DocumentContent&&) noexcept;
    DocumentContent& operator=(const DocumentContent&);
    DocumentContent& operator=(DocumentContent&&) noexcept;
    ~DocumentContent();

    // Size and tile grid of every plane below.
    TileGeometry tiles;
    // What the compositing has to do for each tile, row by row: a TileState.
    std::vector<std::uint8_t> tileFlags;
    std::vector<OutdatedPart> outdatedParts;  // by tile

    // The picture under the layers. Painting never changes it.
    Zuv::Handle<RgbaBitmap> baseColour;
    Zuv::Handle<ZBitmap> baseDepth;
    Zuv::Handle<MatBitmap> baseMaterial;

    std::vector<DocumentLayer> layers;  // bottom first
    int currentLayer = 0;               // the one that is painted in
    int cutoutLayerPosition = 0;        // layers below the floating cutouts
    bool showsCutouts = true;
    Zuv::Handle<CFloatingCutout> floatingCutouts;
    CutoutDefaults cutoutDefaults;  // how they and their shadows meet the picture

    // Base, layers and cutouts together. A tile is valid only while its flag is 0: the composite queries of
    // VumoDocument see to that.
    Zuv::Handle<RgbaBitmap> compositeColour;
    Zuv::Handle<ZBitmap> compositeDepth;
    Zuv::Handle<MatBitmap> compositeMaterial;

    std::map<std::uint16_t, MaterialEntry> materials;
    std::array<RgbPixel, 256> colourTable{};    // of the materials below 256
    std::vector<std::uint16_t> newMaterialIds;  // committed since undo was last recorded

    ProjectionParams camera;
    Zuv::Handle<ViewProj> cameraProjection;  // made from the camera and the size; null until there is one
    Zuv::Plane picturePlane;                 // stands in where a pixel has no depth
    std::uint32_t depthTolerance = 0;        // of the farthest surfaces: ask DepthTolerance
    float xResolution = 0, yResolution = 0;  // pixels per metre

    std::wstring filePath;                            // empty until the document is saved
    Zuv::FileStamp fileStamp;                         // as it was then, or when it was read
    std::map<std::wstring, std::wstring> foundFiles;  // of its cutouts: FoundFiles in stylevalues.h
    DocumentTexts texts;
    int compression = 5;         // TIFF code: 1 none, 5 LZW
    NewDocumentParams creation;  // how it was made; its size, depths and resolution may have changed since
};
