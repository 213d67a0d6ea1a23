#include "tessavel/tools/toolimage.h"

#include "platform/eventkinds.h"
#include "platform/filedialog.h"
#include "toolkit/progress.h"
#include "zuvcore/pathtext.h"

using namespace Platform;

std::optional<ToolImage> LoadToolImage(const std::wstring& path, ImportPurpose purpose, TextureKind kind) {
    const ProgressLevel level(11131, path);
    const auto file = Zuv::MakeHandle<RasterImport>(purpose);
    if (!file->load(path)) return {};
    if (auto texture = file->makeTexture(kind)) return ToolImage{file->path(), texture};
    return {};
}

std::optional<ToolImage> ChooseToolImage(Code folderKey, ImportPurpose purpose, TextureKind kind) {
    FileDialogOptions options;
    options.preferenceKey = folderKey;
    options.filter = [purpose](const std::filesystem::path& file) { return CanImport(file, purpose); };
    FileDialog dialog = FileDialog::chooseFiles(options);
    if (dialog.run() || dialog.action() != FileAction::Open || dialog.files().empty()) return {};
    return LoadToolImage(Zuv::TextFromPath(dialog.files().front()), purpose, kind);
}

Status AcceptImageDrag(const Event& enter, ImportPurpose purpose) {
    const auto files = enter.valueOr(Params::Files, {});
    if (files.empty() || !CanImportDrag(files, false, purpose)) return EventNotHandled;
    enter.set(Params::AcceptsDrop, true);
    return NoError;
}

std::optional<std::wstring> DroppedImage(const Event& receive, ImportPurpose purpose) {
    const auto files = receive.valueOr(Params::Files, {});
    if (files.empty() || !CanImportDrag(files, false, purpose)) return {};
    return Zuv::TextFromPath(files.front());
}
