#include "tvlmain/brush/brushimage.h"

#include "tvlmain/import/rasterimport.h"

void LoadBrushImage(BrushSettings& brush, const std::wstring& path, bool quiet) {
    if (brush.image && brush.filename == path) return;
    const auto file = Zuv::MakeHandle<RasterImport>(ImportPurpose::Mark, !quiet);
    Zuv::Handle<RasterTexture> image;
    if (!path.empty() && file->load(path)) image = file->makeTexture(TextureKind::SingleMask);
    if (image) return SetBrushImage(brush, file->path(), image);
    brush.filename = path;
    brush.image = nullptr;
}

void SetBrushImage(BrushSettings& brush, const std::wstring& path, const Zuv::Handle<RasterTexture>& image) {
    brush.filename = path;
    brush.image = image;
    brush.hookX = image->width() / 2.0;
    brush.hookY = image->height() / 2.0;
}
