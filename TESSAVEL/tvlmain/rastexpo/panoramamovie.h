#pragma once

#include <filesystem>

#include "tvlmain/rastexpo/exportrows.h"
#include "zuvcore/angle.h"
#include "zuvcore/handle.h"
#include "zuvcore/point.h"

class RasterArray;
class VumoDocument;

// Cubic panorama movies (QuickTime VR): six faces as JPEG pictures, and the materials that have links as hot
// spots.

struct PanoramaView {
    Zuv::Vector<3> direction{0, 0, 1};  // in the cube map's camera frame
    Zuv::Angle toEdge;                  // half of what shows at first
};

// The rows are those of the whole cube map. 0, -11 for a cancel, or another negative status.
int WriteCubicQtvr(const std::filesystem::path& path, ExportRows& rows, VumoDocument& document,
                   const PanoramaView& view, bool utf8Links);

// Reads the six faces side by side. Shows why a movie can't be read; one that is no panorama gives false
// without a word.
bool ReadQtvrCube(const std::filesystem::path& path, RasterArray& raster);
