#pragma once

#include <filesystem>

#include "zuvcore/angle.h"
#include "zuvtarve/smoothmodel.h"

namespace Zuv {

// Reads a text model. Light runs on across edges where the faces meet at less than the angle. Throws a
// BadFile, an OSError when the file can't be read at all, or Reporter::Abandoned.
//
// Such a file holds objects, each of which numbers its vertices from 1:
//
//     Y                               a word that begins with Y, and a space
//     4                               vertices: x, y, z
//     0 0 0   1 0 0   1 1 0   0 1 0
//     0                               edges: two vertices and a name. They say nothing new.
//     1                               loops in all
//     1 brick                         a face: its loops and its material, then for each loop
//     4 1 2 3 4                       its vertices, counter-clockwise from outside, clockwise for holes
Handle<SmoothModel> ReadModelThf(const std::filesystem::path& file, Angle smoothing, Reporter& reporter);

}  // namespace Zuv
