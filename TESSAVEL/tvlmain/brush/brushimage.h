#pragma once

#include <string>

#include "tvlmain/brush/brushsettings.h"
#include "tvlmain/import/rasterimport.h"

// Takes the image as the brush's mark, with its middle on the stroke. One that can't be read leaves the brush
// without an image, but with its name; a quiet load doesn't tell the user. The image that the brush has
// is only loaded again if its file was written since.
void LoadBrushImage(BrushSettings& brush, const std::wstring& path, bool quiet);
// The one that the preferences name, for a brush in use.
void ReadUnreadImage(BrushSettings& brush);
bool ReadBrushImageAgain(BrushSettings& brush);  // if so; whether there is another one now
void SetBrushImage(BrushSettings& brush, const std::wstring& path, const Zuv::Handle<RasterTexture>& image);

// Pixels for one of an image whose diagonal shall be so long. Sizes are whole numbers: the image's own one
// means its own pixels.
double ImageScale(double size, double diagonal);

// The same for a brush or one of several marks. An image of another size has its middle on the stroke.
template <class Mark>
bool ReadMarkAgain(Mark& mark, TextureKind kind) {
    const Zuv::Handle<RasterTexture> before = mark.image;
    if (!ReadAgainIfNewer(mark.image, mark.filename, ImportPurpose::Mark,
                          [&](RasterImport& file) { return file.makeTexture(kind); }))
        return false;
    if (mark.image->width() != before->width() || mark.image->height() != before->height()) {
        mark.hookX = mark.image->width() / 2.0;
        mark.hookY = mark.image->height() / 2.0;
    }
    return true;
}
