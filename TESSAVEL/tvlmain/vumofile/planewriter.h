#pragma once

#include <tiffio.h>

class TileBitmap;

// Writes a plane into the open directory, compressing on several threads. Tiles that the plane shares with
// the reference, if there is one, are left out; returns whether there were any.
bool WritePlane(TIFF* tiff, const TileBitmap& plane, const TileBitmap* reference, bool compressed,
                bool overWhite);
