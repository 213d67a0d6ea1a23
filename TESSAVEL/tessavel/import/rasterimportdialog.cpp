/*
 * Runs a file dialog that offers only files that CanImport accepts for the purpose; when one is
 * opened, the callback loads it, keeps the result in loaded and calls imported on success.
 */
#include "tessavel/import/rasterimportdialog.h"

#include "zuvcore/pathtext.h"

using namespace Platform;

RasterImportDialog::RasterImportDialog(Code preferenceKey, ImportPurpose purpose) : RasterImport(purpose) {
    options.preferenceKey = preferenceKey;
    options.filter = [purpose](const std::filesystem::path& file) { return CanImport(file, purpose); };
}

bool RasterImportDialog::run() {
    // It lives at least until the dialog is gone.
    options.callback = [self = Zuv::Handle<RasterImportDialog>(this)](FileDialog& dialog,
                                                                      FileDialogStep step) {
        if (step != FileDialogStep::Terminate || dialog.action() != FileAction::Open ||
            dialog.files().empty())
            return;
        self->loaded = self->load(Zuv::TextFromPath(dialog.files().front()));
        if (self->loaded && self->imported) self->imported(*self);
    };
    FileDialog dialog = FileDialog::chooseFiles(options);
    // The callback holds a handle to the object that owns it; left in place, the two would keep
    // each other alive.
    options.callback = nullptr;
    return dialog.run() == NoError && loaded;
}
