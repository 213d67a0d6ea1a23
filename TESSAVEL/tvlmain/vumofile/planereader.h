#pragma once

#include "tvlmain/vumofile/patchedfile.h"
#include "tvlmain/vumofile/tiffinput.h"

class TileBitmap;

// No way to pack pixels that such files use makes one byte of more than this many.
inline constexpr std::int64_t MostPacked = 2048;

// Reads the pixels of directories into planes of the document, on several threads. Tiles and strips of any
// size will do. What the file has no pixels for stays as it is.
class PlaneReader {
public:
    PlaneReader(const PatchedFile& file, TiffInput& input) : file_(file), input_(input) {}

    bool panorama = false;
    bool stackedFaces = false;  // those of the panorama lie one below the other in the file

    // The number of samples is what a pixel must have in the file.
    void read(const TiffDirectory& directory, int samples, TileBitmap& plane) const;

private:
    void copyRow(TileBitmap& plane, int x, int y, int width, const char* pixels, int pixelBytes) const;

    const PatchedFile& file_;
    TiffInput& input_;
};
