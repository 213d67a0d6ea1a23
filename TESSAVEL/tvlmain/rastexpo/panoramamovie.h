#pragma once

#include <filesystem>
#include <vector>

#include "platform/imagefile.h"
#include "zuvcore/angle.h"
#include "zuvcore/geometry.h"
#include "zuvvumo/pixelkinds.h"

class ExportRows;
class VumoDocument;

// Cubic panorama movies (QuickTime VR): six faces as JPEG pictures, and the materials that have links as hot
// spots.

struct PanoramaView {
    Zuv::Vector<3> direction{0, 0, 1};  // in the cube map's camera frame
    Zuv::Angle toEdge;                  // half of what shows at first
};

// The rows are those of the whole cube map, and the exporter compresses the faces. 0, -11 for a cancel, or
// another negative status.
int WriteCubicQtvr(const std::filesystem::path& path, const Platform::ImageExporter& jpeg, ExportRows& rows,
                   VumoDocument& document, const PanoramaView& view, bool utf8Links);

struct CubeFaces {
    int size = 0;
    std::vector<RgbPixel> strip;  // the six faces side by side, top row first
    bool userKnows = false;       // has been told what is wrong
};

// Shows why a movie can't be read; one that is no panorama gives false without a word.
bool ReadQtvrCube(const std::filesystem::path& path, CubeFaces& faces);
