#pragma once

#include <iosfwd>

namespace SampleRoom {

// The open room as a building program would draw it: walls of faces, furniture of thick polylines in blocks,
// which are turned and mirrored, and one ball that is placed in all sizes. Its layers are the materials.
void WriteDrawing(std::ostream& out);

}  // namespace SampleRoom
