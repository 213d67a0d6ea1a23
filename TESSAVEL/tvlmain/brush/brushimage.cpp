/*
 * Gives a brush its mark from an image file and puts the hook in the image's middle.
 */
#include "tvlmain/brush/brushimage.h"

#include <cmath>

// An image of 100 by 50 has a diagonal of about 111.8: size 112 gives exactly 1, size 56 about
// 0.5.
double ImageScale(double size, double diagonal) { return size == std::round(diagonal) ? 1 : size / diagonal; }

bool ReadBrushImageAgain(BrushSettings& brush) { return ReadMarkAgain(brush, TextureKind::SingleMask); }

void LoadBrushImage(BrushSettings& brush, const std::wstring& path, bool quiet) {
    // Cleared even if the load fails, so that ReadUnreadImage doesn't try again.
    brush.isUnread = false;
    if (brush.image && brush.filename == path) {
        ReadBrushImageAgain(brush);
        return;
    }
    Zuv::Handle<RasterTexture> image;
    const auto file = Zuv::MakeHandle<RasterImport>(ImportPurpose::Mark, !quiet);
    if (!path.empty() && file->load(path)) image = file->makeTexture(TextureKind::SingleMask);
    if (image) return SetBrushImage(brush, file->path(), image);
    brush.filename = path;
    brush.image = nullptr;
}

void ReadUnreadImage(BrushSettings& brush) {
    if (!brush.isUnread || !IsImageBrush(brush.type)) return;
    // Loading may move the hook to the middle, so the stored one is put back afterwards.
    const BrushSettings stored = brush;
    LoadBrushImage(brush, stored.filename, false);
    brush.hookX = stored.hookX, brush.hookY = stored.hookY;
}

void SetBrushImage(BrushSettings& brush, const std::wstring& path, const Zuv::Handle<RasterTexture>& image) {
    brush.filename = path;
    brush.image = image;
    brush.isUnread = false;
    brush.hookX = image->width() / 2.0;
    brush.hookY = image->height() / 2.0;
}
