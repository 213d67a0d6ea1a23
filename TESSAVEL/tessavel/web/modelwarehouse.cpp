/*
 * Lets the user pick a model in the installed warehouse and moves the fetched file to the place
 * chosen in a save dialog. The result is that path as text; it is empty when the user backs out or
 * the move fails, and only the failure brings an alert.
 */
#include "tessavel/web/modelwarehouse.h"

#include "platform/filedialog.h"
#include "platform/files.h"
#include "platform/safefile.h"
#include "toolkit/alerts.h"
#include "zuvcore/messages.h"
#include "zuvcore/pathtext.h"
#include "zuvvumo/filestatus.h"

using namespace Platform;
namespace fs = std::filesystem;

namespace {

// The old file at that place stays until the new one is whole.
Status moveFile(const fs::path& from, const fs::path& to) {
    // Otherwise the last step would delete the very file that was to be kept.
    if (sameFile(from, to)) return NoError;
    std::string contents;
    if (const Status error = readFile(from, contents)) return error;
    if (const Status error = replaceFile(to, contents)) return error;
    // Only now, so that a failed write leaves the model where it was.
    deleteFile(from);
    return NoError;
}

}  // namespace

std::wstring BrowseModelWarehouse() {
    const fs::path model = ModelWarehouse::current().browseModal();
    if (model.empty()) return {};
    FileDialogOptions options;
    options.fileName = Zuv::TextFromPath(model.filename());
    options.extensions = {L".skp"};
    FileDialog dialog = FileDialog::saveFile(options);
    if (dialog.run() || dialog.action() != FileAction::Save || dialog.files().empty()) return {};

    const fs::path& chosen = dialog.files().front();
    if (const Status error = moveFile(model, chosen)) {
        constexpr std::uint32_t notSaved = 90016;
        AlertText(Zuv::FormatWideString(Zuv::MessageText(notSaved), displayName(chosen)),
                  Zuv::ErrorText(MacErrorToStatus(error, -6)), AlertKind::Caution);
        return {};
    }
    return Zuv::TextFromPath(chosen);
}
