#include "tessavel/scripts/runscripts.h"

#include <algorithm>
#include <deque>
#include <span>

#include "platform/filedialog.h"
#include "platform/files.h"
#include "tessavel/documentwindow/macvumodocument.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/scripts/alertsnoted.h"
#include "tessavel/scripts/scriptcommands.h"
#include "tessavel/scripts/scriptfile.h"
#include "tessavel/tessavelapp.h"
#include "tessavel/web/webconsent.h"
#include "toolkit/alerts.h"
#include "toolkit/progress.h"
#include "tvlmain/program.h"
#include "zuvcore/messages.h"
#include "zuvcore/pathtext.h"
#include "zuvcore/widestring.h"

using namespace Platform;
namespace fs = std::filesystem;

namespace {

constexpr std::uint32_t ChooseScripts = 10207, ChooseFolders = 10326, NoDocuments = 10327, NotAllDone = 90061,
                        MoreFailures = 90066, LeftAlone = 90069;

std::wstring extensionOf(const fs::path& file) { return Zuv::ToLower(Zuv::TextFromPath(file.extension())); }

bool isScriptFile(const fs::path& file) { return extensionOf(file) == L".txt"; }

bool isDocumentFile(const fs::path& file) {
    const std::wstring extension = extensionOf(file);
    const Code type = fileType(file);
    return extension == L".vmx" || extension == L".vmp" || type == "VUMO"_code || type == "VUMP"_code;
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
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error))
        contents.push_back(entry->path());
    std::ranges::sort(contents);
    return contents;
}

ScriptFiles documentsIn(const fs::path& top) {
    ScriptFiles documents;
    for (std::deque<fs::path> folders{top}; !folders.empty() && !::UserCancelled(); folders.pop_front())
        for (const fs::path& item : contentsOf(folders.front())) {
            std::error_code error;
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

// Once, when all is done: a folder's pictures are to be worked on without anybody there.
void tell(const std::vector<std::wstring>& failures) {
    if (failures.empty()) return;
    constexpr std::size_t MostTold = 10;
    std::wstring lines;
    for (std::size_t i = 0; i < std::min(failures.size(), MostTold); ++i) lines += failures[i] + L'\n';
    if (failures.size() > MostTold)
        lines += Zuv::FormatWideString(Zuv::MessageText(MoreFailures), int(failures.size() - MostTold));
    AlertText(Zuv::MessageText(NotAllDone), lines, AlertKind::Caution);
}

bool runOn(const fs::path& file, const ScriptFiles& scripts, ScriptState& state) {
    const AlertsNoted alerts([&](const std::wstring& text) { state.failures.push_back(text); });
    for (const fs::path& script : scripts) {
        state.forgetSaved();
        if (std::ranges::any_of(state.unsaved, [&](const auto& d) { return d->isSameFile(file); })) {
            state.failures.push_back(Zuv::MessageText(LeftAlone));
            return false;
        }
        VumoView* const view = TheApp().openDocumentFile(file);
        if (::UserCancelled()) return true;
        if (!view) return false;
        const Zuv::Handle<MacVumoDocument> document(&view->macDocument());
        RunScriptFile(state, script);
        if (state.stop) return true;
        if (isOpen(document)) {  // the script may have closed it
            if (!SaveUnasked(*document)) return true;
            document->close();
        }
        if (::UserCancelled()) return true;
    }
    return false;
}

}  // namespace

void RunScriptCommand() {
    const ScriptFiles scripts = chooseScripts();
    ScriptState state;
    const WebConsent::KeepsAnswers webAnswers;
    {
        const WaitCursorShown waiting;
        for (const fs::path& script : scripts) {
            RunScriptFile(state, script);
            if (state.stop) break;
        }
        HideProgressWindow();
    }
    tell(state.failures);
}

void RunScriptOnFolderCommand() {
    const ScriptFiles scripts = chooseScripts();
    if (scripts.empty()) return;
    const ScriptFiles folders = chooseFolders();
    ScriptState state;
    const WebConsent::KeepsAnswers webAnswers;
    {
        const WaitCursorShown waiting;
        ClearUserCancel();
        for (const fs::path& folder : folders)
            if (RunScriptsOnFolder(scripts, folder, state)) break;
        HideProgressWindow();
    }
    tell(state.failures);
}

bool RunScriptsOnFolder(const ScriptFiles& scripts, const fs::path& folder, ScriptState& state) {
    const ScriptFiles documents = documentsIn(folder);
    if (::UserCancelled()) return true;
    if (documents.empty())
        AlertText(Zuv::MessageText(NoDocuments), Zuv::TextFromPath(folder), AlertKind::Note);
    state.leavesUnsavedAlone = true;
    return std::ranges::any_of(
        documents, [&](const fs::path& file) { return RunScriptsOnDocument(scripts, file, state); });
}

bool RunScriptsOnDocument(const ScriptFiles& scripts, const fs::path& file, ScriptState& state) {
    const std::size_t before = state.failures.size();
    const bool ends = runOn(file, scripts, state);
    for (std::wstring& failure : std::span(state.failures).subspan(before))
        failure = displayName(file) + L" – " + failure;
    return ends;
}
