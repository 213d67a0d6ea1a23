/*
 * Loads and saves the view of the active document through a file dialog. Both commands fetch the
 * document before the dialog runs and keep to it afterwards, and both end quietly when there is no
 * document or the user cancels. The document's place goes along with the view in reading and in
 * writing.
 */
#include "tarvek/palette/viewfilecommands.h"

#include "platform/filedialog.h"
#include "platform/files.h"
#include "tarvek/document/tarvekdoc.h"
#include "tarvek/palette/settingspalette.h"
#include "tarvek/view/viewparameterfile.h"
#include "toolkit/alerts.h"
#include "zuvcore/messages.h"
#include "zuvcore/pathtext.h"
#include "zuvcore/widestring.h"

using namespace Platform;

static constexpr Code FolderKey = "DSav"_code;  // views are looked for where they were saved

void LoadViewParametersCommand() {
    const Zuv::Handle<CTarvekDoc> document(ActiveDocument());
    if (!document) return;
    FileDialogOptions options;
    options.title = Zuv::MessageText(7012);
    options.preferenceKey = FolderKey;
    options.folder = document->file.parent_path();
    // Case is ignored, so room.TVP is offered as well as room.tvp.
    options.filter = [](const std::filesystem::path& file) {
        return Zuv::EqualIgnoringCase(Zuv::TextFromPath(file.extension()), L".tvp");
    };
    FileDialog dialog = FileDialog::chooseFiles(options);
    // The test for an empty list comes last and guards front() below.
    if (dialog.run() || dialog.action() != FileAction::Open || dialog.files().empty()) return;
    const auto& file = dialog.files().front();
    // Read into a copy first: if reading fails, the document's view is untouched and only the
    // alert appears.
    ViewParameters loaded;
    if (!ReadViewParameters(loaded, file, document->place)) {
        AlertText(Zuv::FormatWideString(Zuv::MessageText(21005), displayName(file)), {}, AlertKind::Caution);
        return;
    }
    document->view = loaded;
    document->showNewView();
}

void SaveViewParametersCommand() {
    const Zuv::Handle<CTarvekDoc> document(ActiveDocument());
    if (!document) return;
    FileDialogOptions options;
    options.title = Zuv::MessageText(7013);
    options.preferenceKey = FolderKey;
    options.folder = document->file.parent_path();
    options.fileName = Zuv::MessageText(7006) + L".tvp";
    options.extensions = {L".tvp"};
    FileDialog dialog = FileDialog::saveFile(options);
    if (dialog.run() || dialog.action() != FileAction::Save || dialog.files().empty()) return;
    const auto& file = dialog.files().front();
    // The file gets its type codes only after it has been written successfully.
    if (WriteViewParameters(document->view, file, document->place))
        setFileType(file, "TARP"_code, "TARV"_code);
}
