#pragma once

#include <functional>

#include "platform/filedialog.h"
#include "tvlmain/import/rasterimport.h"

// Has the user choose a file, and loads it.
//
//     const auto chosen = Zuv::MakeHandle<RasterImportDialog>("TeRa"_code, ImportPurpose::Texture);
//     if (chosen->run()) settings.setImage(chosen->path(), chosen->makeTexture(TextureKind::Tiled));
class RasterImportDialog final : public RasterImport {
public:
    // The dialog remembers its folder under the key.
    RasterImportDialog(Platform::Code preferenceKey, ImportPurpose purpose);

    // To be changed before it runs. As a sheet of a window it doesn't keep the caller waiting.
    Platform::FileDialogOptions options;
    std::function<void(RasterImport& loaded)> imported;

    bool run();  // true when a file was chosen and loaded; false for a sheet, which has only begun

private:
    bool loaded = false;
};
