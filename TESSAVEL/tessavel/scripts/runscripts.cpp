/*
 * Runs chosen scripts on the front document, or on every document found in chosen folders. For a
 * folder, each document is opened, worked on, saved and closed once per script, and a result of
 * true travels up from runOn() to end the whole run. ScriptState goes through all of it and
 * carries the report, the wish to stop and the documents not to touch. While a Run lives, alerts
 * go into that report, which is shown after it has ended.
 */
#include "tessavel/scripts/runscripts.h"

#include <algorithm>
#include <deque>

#include "platform/filedialog.h"
#include "platform/files.h"
#include "platform/runloop.h"
#include "tessavel/documentwindow/macvumodocument.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/scripts/alertsnoted.h"
#include "tessavel/scripts/scriptcommands.h"
#include "tessavel/scripts/scriptfile.h"
#include "tessavel/tessavelapp.h"
#include "tessavel/web/webconsent.h"
#include "toolkit/alerts.h"
#include "toolkit/cancellablework.h"
#include "toolkit/progress.h"
#include "tvlmain/import/webfiles.h"
#include "tvlmain/program.h"
#include "tvlmain/vumofile/tessavelvumofile.h"
#include "zuvcore/messages.h"
#include "zuvcore/pathtext.h"
#include "zuvcore/widestring.h"

using namespace Platform;
namespace fs = std::filesystem;

namespace {

constexpr std::uint32_t ChooseScripts = 10207, ChooseFolders = 10326, NoDocuments = 10327, NotAllDone = 90061,
                        LeftAlone = 90069;

bool isScriptFile(const fs::path& file) {
    return Zuv::AsciiToLower(Zuv::TextFromPath(file.extension())) == L".txt";
}

// Either the name or the file type is enough.
bool isDocumentFile(const fs::path& file) {
    const Code type = fileType(file);
    return IsNamedAsVumo(file) || type == "VUMO"_code || type == "VUMP"_code;
}

// Nothing when the user cancels.
ScriptFiles chosen(FileDialog dialog) {
    return dialog.run() == NoError && dialog.action() == FileAction::Open ? dialog.files() : ScriptFiles();
}

ScriptFiles chooseScripts() {
    FileDialogOptions options;
    options.title = Zuv::MessageText(ChooseScripts);
    options.preferenceKey = "rcSc"_code;
    options.multiple = true;
    options.filter = isScriptFile;
    return chosen(FileDialog::chooseFiles(options));
}

ScriptFiles chooseFolders() {
    FileDialogOptions options;
    options.title = Zuv::MessageText(ChooseFolders);
    options.preferenceKey = "rcFo"_code;
    options.multiple = true;
    return chosen(FileDialog::chooseFolders(options));
}

// By name. What can't be read is left out.
ScriptFiles contentsOf(const fs::path& folder) {
    ScriptFiles contents;
    std::error_code error;
    // The error code keeps an unreadable folder from throwing; after an error, what was read so
    // far is still returned.
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error))
        contents.push_back(entry->path());
    // The directory gives its entries in no set order.
    std::ranges::sort(contents);
    return contents;
}

ScriptFiles documentsIn(const fs::path& top) {
    ScriptFiles documents;
    // Goes level by level, so a folder's own documents come before those of the folders in it. A
    // cancel leaves the list incomplete, which the caller has to check.
    for (std::deque<fs::path> folders{top}; !folders.empty() && !::UserCancelled(); folders.pop_front())
        for (const fs::path& item : contentsOf(folders.front())) {
            std::error_code error;
            // symlink_status looks at the link itself, so a linked folder isn't entered, while a
            // link to a document file still counts below.
            if (fs::is_directory(fs::symlink_status(item, error)))  // links could lead round in circles
                folders.push_back(item);
            else if (fs::is_regular_file(item, error) && isDocumentFile(item))
                documents.push_back(item);
        }
    return documents;
}

bool isOpen(const Zuv::Handle<MacVumoDocument>& document) {
    return std::ranges::count(TheApp().documents(), document) > 0;
}

// What was pressed during the run mustn't answer the report unread, or paint where the picture was.
void tell(const RunReport& report) {
    dropWaitingInput();
    if (const std::wstring text = report.text(); !text.empty())
        AlertText(Zuv::MessageText(NotAllDone), text, AlertKind::Caution);
}

// Around all scripts of a run. Nobody waits again for a server that doesn't answer.
struct Run {
    // The order of the members matters. They are destroyed from the last to the first, so what
    // webFiles tells at its end still finds alerts in place and gets into the report.
    explicit Run(RunReport& report) : alerts([&](const std::wstring& text) { report.addFailure(text); }) {}

    const CancellableWork work;
    const WebConsent::KeepsAnswers webAnswers;
    const WaitCursorShown waiting;
    const AlertsNoted alerts;
    const FetchingMany webFiles;  // tells at its end what couldn't be had
};

// True ends the whole run; false goes on with the next document, even if this one failed.
bool runOn(const fs::path& file, const ScriptFiles& scripts, ScriptState& state) {
    const AlertsNoted alerts([&](const std::wstring& text) { state.report.addFailure(text); });
    for (const fs::path& script : scripts) {
        state.forgetSaved();
        // Checked anew for each script, as the one before may have changed what is open.
        if (std::ranges::any_of(state.unsaved, [&](const auto& d) { return d->isSameFile(file); })) {
            state.report.addFailure(Zuv::MessageText(LeftAlone));
            return false;
        }
        VumoView* const view = OpenUnasked(file);
        // Comes before the test for null: a cancel ends the run, while a file that didn't open
        // only ends the work on this document.
        if (::UserCancelled()) return true;
        if (!view) return false;
        // The script may close the document, and isOpen() still needs something to compare
        // afterwards.
        const Zuv::Handle<MacVumoDocument> document(&view->macDocument());
        // A line that failed in an earlier script may have left this set, and then the lines for
        // the newly opened picture would be skipped.
        state.awaitsOpen = false;
        RunScriptFile(state, script);
        // Returns before saving and closing, so the picture stays open as the script left it.
        if (state.stop) return true;
        if (!isOpen(document)) continue;  // the script has closed it
        // A document whose saving failed in the script isn't saved again here and counts as not
        // saved.
        const bool isSaved = !std::ranges::count(state.notSaved, document) && SaveUnasked(*document, state);
        // A full disk or a cancel while saving sets stop; the document then stays open with its
        // changes.
        if (state.stop) return true;
        CloseUnasked(*document, state);  // the scripts can repeat what isn't saved
        // The remaining scripts would find the file without the work of this one, so they are
        // skipped for it.
        if (!isSaved) return false;
        if (::UserCancelled()) return true;
    }
    return false;
}

}  // namespace

void RunScriptCommand() {
    const ScriptFiles scripts = chooseScripts();
    ScriptState state;
    {
        // The block ends the Run before tell(): otherwise the report's own alert would be noted,
        // not shown.
        const Run run(state.report);
        for (const fs::path& script : scripts) {
            RunScriptFile(state, script);
            if (state.stop) break;
        }
        HideProgressWindow();
    }
    tell(state.report);
}

void RunScriptOnFolderCommand() {
    const ScriptFiles scripts = chooseScripts();
    if (scripts.empty()) return;
    const ScriptFiles folders = chooseFolders();
    ScriptState state;
    // Pictures from several folders are named from the parent of the first one on. For a single
    // folder, RunScriptsOnFolder() sets the path.
    if (folders.size() > 1) state.report.folder = folders[0].parent_path();
    {
        const Run run(state.report);
        bool ends = false;
        for (const fs::path& folder : folders)
            if (!ends) {
                ends = RunScriptsOnFolder(scripts, folder, state);
            } else {
                ClearUserCancel();  // or none would be found
                // Adds to what the ended folder has left. If it stopped at the fourth of 10
                // documents, 6 are left there; a further folder with 5 makes 11.
                state.report.picturesLeft += documentsIn(folder).size();
            }
        HideProgressWindow();
    }
    tell(state.report);
}

bool RunScriptsOnFolder(const ScriptFiles& scripts, const fs::path& folder, ScriptState& state) {
    const ScriptFiles documents = documentsIn(folder);
    // The list may be incomplete after a cancel, so nothing in it is worked on.
    if (::UserCancelled()) return true;
    if (documents.empty())
        state.report.addFailure(Zuv::TextFromPath(folder) + L": " + Zuv::MessageText(NoDocuments));
    // Makes the script commands refuse pictures with unsaved changes from before the run.
    state.leavesUnsavedAlone = true;
    if (state.report.folder.empty()) state.report.folder = folder;
    for (std::size_t i = 0; i < documents.size(); ++i)
        if (RunScriptsOnDocument(scripts, documents[i], state)) {
            state.report.picturesLeft = documents.size() - i - 1;
            return true;
        }
    return false;
}

bool RunScriptsOnDocument(const ScriptFiles& scripts, const fs::path& file, ScriptState& state) {
    state.report.picture = file;
    const bool ends = runOn(file, scripts, state);
    // What fails later must not be put down to this picture.
    state.report.picture.clear();
    return ends;
}
