/*
 * Runs the file dialogs for making, opening and listing style libraries. optionsFor wraps what to
 * do with the chosen files in a callback, and run shows the dialog. Both share dialogOpen, which
 * is set in run and cleared at the Terminate step; while it is set, IsStyleBrowserSheetOpen holds
 * back the browser's commands.
 */
#include "tessavel/stylebrowser/browserfiles.h"

#include "platform/filedialog.h"
#include "platform/files.h"
#include "platform/safefile.h"
#include "tessavel/stylebrowser/stylebrowser.h"
#include "tessavel/stylebrowser/stylelibraries.h"
#include "tessavel/tessavelapp.h"
#include "toolkit/alerts.h"
#include "tvlmain/styles/stylelisting.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"
#include "zuvcore/pathtext.h"
#include "zuvcore/widestring.h"

using namespace Platform;
namespace fs = std::filesystem;

namespace {

bool dialogOpen = false;

// Calls the function with what the user chose, once the dialog has gone.
template <class Chosen>
FileDialogOptions optionsFor(Window sheetParent, Code preferenceKey, Chosen chosen) {
    FileDialogOptions options;
    options.sheetParent = sheetParent;
    options.preferenceKey = preferenceKey;
    options.callback = [chosen](FileDialog& dialog, FileDialogStep step) {
        if (step != FileDialogStep::Terminate) return;
        dialogOpen = false;
        BroadcastUpdateEvent();
        const FileAction action = dialog.action();
        // After a cancel the function isn't called, so it needs no case for that.
        if (action == FileAction::Open || action == FileAction::Save) chosen(dialog.files());
    };
    return options;
}

void run(FileDialog dialog) {
    // Set before the dialog runs: if the Terminate step comes while run is still busy, setting it
    // afterwards would leave it on for good.
    dialogOpen = true;
    BroadcastUpdateEvent();
    // A dialog that couldn't run has the flag cleared here.
    if (dialog.run() != NoError) dialogOpen = false;
}

// Opens them, and hands over the last one.
template <class Opened>
void runOpenDialog(Window sheetParent, Opened opened) {
    FileDialogOptions options = optionsFor(sheetParent, "LOpe"_code, [opened](const auto& files) {
        StyleLib* last = nullptr;
        // A file that doesn't open is passed over: if the last of three fails, the second is
        // handed over. If none opens, it is null.
        for (const fs::path& file : files)
            if (StyleLib* const library = OpenStyleLibrary(file)) last = library;
        opened(last);
    });
    options.multiple = true;
    options.filter = [](const fs::path& file) {
        return Zuv::EqualIgnoringCase(Zuv::TextFromPath(file.extension()), L".xml");
    };
    run(FileDialog::chooseFiles(options));
}

void writeListing(StyleLib& library, const fs::path& file) {
    std::string text;
    WriteStyleLibraryListing(
        library, [&](const std::wstring& line) { text += Zuv::WideToUtf8(line) + '\n'; },
        ListDescriptions | ListURLs | ListFields);
    if (replaceFile(file, text))
        AlertText(Zuv::FormatWideString(Zuv::MessageText(90103), displayName(file)), {}, AlertKind::Stop);
}

}  // namespace

bool IsStyleBrowserSheetOpen() { return dialogOpen; }

void RunNewLibraryDialog(Window browser) {
    FileDialogOptions options = optionsFor(browser, "LNew"_code, [](const auto& files) {
        if (StyleLib* const made = TheApp().lasting<StyleLibraries>().create(files[0])) RevealStyleItem(made);
    });
    options.action = Zuv::MessageText(15003);
    options.fileName = Zuv::MessageText(15002);
    options.extensions = {L".xml"};
    run(FileDialog::saveFile(options));
}

void RunOpenLibraryDialog(Window browser) {
    runOpenDialog(browser, [](StyleLib* opened) { RevealStyleItem(opened); });
}

StyleLib* RunOpenStyleLibraryDialog() {
    StyleLib* chosen = nullptr;
    // The local is captured by reference, so the dialog has to be over when runOpenDialog returns;
    // a sheet parent is not given here. Null after a cancel.
    runOpenDialog({}, [&chosen](StyleLib* opened) { chosen = opened; });
    return chosen;
}

void RunLibraryListingDialog(Window browser, StyleLib& library) {
    // The handle keeps hold of the library for the callback, which may run after this function has
    // returned.
    const Zuv::Handle<StyleLib> listed(&library);
    FileDialogOptions options =
        optionsFor(browser, "LLis"_code, [listed](const auto& files) { writeListing(*listed, files[0]); });
    options.fileName = Zuv::MessageText(15020);
    options.extensions = {L".txt"};
    run(FileDialog::saveFile(options));
}
