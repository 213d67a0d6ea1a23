/*
 * Runs the application's event loop and holds what the windows share: the open documents, the
 * worker that draws them and the size of saved pictures. Events enter at handleEvent, and commands
 * go from there to a table whose rows give both the action and the condition under which a menu
 * item is enabled. Opened files become documents in one list, where a file that is already open is
 * found again. At the end the worker is brought to rest before the documents go, and the pointer
 * behind TheApp() is cleared last of all.
 */
#include "tarvek/app/tarvekapp.h"

#include <algorithm>
#include <iostream>

#include "dwg/readmodeldwg.h"
#include "platform/eventkinds.h"
#include "platform/filedialog.h"
#include "platform/files.h"
#include "platform/input.h"
#include "platform/interfacefile.h"
#include "platform/program.h"
#include "platform/runloop.h"
#include "platform/workspace.h"
#include "tarvek/app/aboutwindow.h"
#include "tarvek/app/preferencesdialog.h"
#include "tarvek/app/viewerpreferences.h"
#include "tarvek/document/tarvekdoc.h"
#include "tarvek/palette/settingspalette.h"
#include "tarvek/worker/feedback.h"
#include "toolkit/alerts.h"
#include "toolkit/cursors.h"
#include "toolkit/opendialogs.h"
#include "toolkit/textcontrol.h"
#include "toolkit/webpages.h"
#include "zuvcore/messages.h"
#include "zuvcore/units.h"
#include "zuvtarve/modelfiles.h"
#include "zuvvumo/documentstatus.h"
#include "zuvvumo/filestatus.h"

using namespace Platform;

namespace {

// TheApp() dereferences this without a check, so it may be called only while the application
// object lives.
CTarvekApp* theApp = nullptr;

constexpr int RecentFilesMenu = 1;  // its number in the interface file
constexpr std::uint32_t homePage = 21127;

void togglePalette(CTarvekApp&) {
    if (IsSettingsPaletteVisible())
        HideSettingsPalette();
    else
        ShowSettingsPalette();
}

void resetPalette(CTarvekApp&) {
    ResetSettingsPalettePosition();
    if (!IsSettingsPaletteVisible()) ShowSettingsPalette();
}

struct CommandRow {
    Code id;
    void (*act)(CTarvekApp& app);
    bool (*canAct)(CTarvekApp& app) = nullptr;  // null: always
};
// The recent files have no rows, as their items carry no command id; processCommand tells them by
// menu and item.
constexpr CommandRow commands[] = {
    {"open"_code, [](CTarvekApp& app) { app.showOpenDialog(); }},
    {"cLme"_code, [](CTarvekApp& app) { app.recentFiles.clearAll(); },
     [](CTarvekApp& app) { return app.recentFiles.count() > 0; }},
    {"pref"_code, [](CTarvekApp&) { ShowPreferencesDialog(); }},
    {"VPAR"_code, togglePalette},
    {"rPal"_code, resetPalette},
    {"abou"_code, [](CTarvekApp& app) { app.lasting<AboutWindow>().run(); }},
    {"aHlp"_code, [](CTarvekApp&) { ShowHelpBook("Tarvek Help"); },
     [](CTarvekApp&) { return HasHelpBook("Tarvek Help"); }},
    {"aWeb"_code, [](CTarvekApp&) { OpenWebPage(WebAddress(homePage)); },
     [](CTarvekApp&) { return !WebAddress(homePage).empty(); }},
};

const CommandRow* find(Code id) {
    const auto* found = std::ranges::find(commands, id, &CommandRow::id);
    return found == std::end(commands) ? nullptr : found;
}

// The last chance to stay. False when the user does.
bool maySaveSettings() {
    SavePaletteState();
    // Nothing is asked when saving works. A cancelled alert makes handleEvent return before the
    // loop is ended.
    const Status error = SaveViewerPreferences();
    return !error || AlertText(Zuv::MessageText(90003), Zuv::ErrorText(MacErrorToStatus(error, WriteFailed)),
                               AlertKind::CautionWithCancel);
}

}  // namespace

CTarvekApp& TheApp() { return *theApp; }

CTarvekApp::CTarvekApp() {
    theApp = this;
    Preferences();  // before the worker, which reads some
    Zuv::InstallDrawingReader(Zuv::ReadModelDwg);
    queue = std::make_unique<RenderQueue>();
    // Asked at each call, so the unit follows the active document.
    typingRules().lengthUnit = [] {
        const CTarvekDoc* document = ActiveDocument();
        return document ? document->model->units().unit : std::int32_t(Zuv::NoLengthUnit);
    };
}

CTarvekApp::~CTarvekApp() {
    // The unit rule goes first, so that it can't ask for a document while they end. After a full
    // run() the documents and parts are gone already; after an early return, or without run(),
    // they end here.
    typingRules() = {};
    endDocuments();
    endParts();
    theApp = nullptr;
}

int CTarvekApp::run(const BatchRequest& request) {
    // A second call while the loop runs gets 2 and changes nothing.
    if (std::exchange(running, true)) return 2;
    batch = request;
    InterfaceFile file;
    if (InterfaceFile::open("tarvek", file) || file.createMenuBar("MenuBar")) {
        std::cerr << "tarvek: its menus are missing in " << resource("interface") << std::endl;
        return 1;
    }
    Workspace::setInvitation(Zuv::MessageText(90001));
    installHandler(EventTarget::application(),
                   {Events::ApplicationActivated, Events::ApplicationDeactivated, Events::OpenDocuments,
                    Events::QuitApplication, Events::CommandProcess, Events::CommandUpdateStatus,
                    Events::KeyModifiersChanged, Events::KeyDown, Events::MenuPopulate});
    lasting<Feedback>();
    RestorePanelStates();
    if (Preferences().showSettings) ShowSettingsPalette();
    runApplicationLoop();
    SavePaletteState();
    endDocuments();
    endParts();
    // After the documents and parts have ended, so that a setting they change on the way out is
    // kept too.
    SaveViewerPreferences();
    UnregisterCursors();
    running = false;
    return 0;
}

// The worker first: nothing may draw for windows that are gone.
void CTarvekApp::endDocuments() {
    queue->cancelAll();
    queue->waitIdle();
    const auto ended = std::exchange(documents, {});  // the end of each may look at the others
}

// Key and activation events are only noted here and still end in EventNotHandled, so that other
// handlers get them.
Status CTarvekApp::handleEvent(HandlerCall&, const Event& event) {
    if (event.is(Events::CommandProcess)) return processCommand(event);
    if (event.is(Events::CommandUpdateStatus)) return updateCommand(event);
    if (event.is(Events::MenuPopulate)) {
        const Menu menu = event.valueOr(Params::Menu, {});
        // A menu is also populated without being shown, to look for a shortcut; the files are
        // filled in only when it shows.
        const bool isShowing = event.valueOr(Params::MenuContext, 0) & (MenuBarTracking | PopUpTracking);
        if (isShowing && menu.menuId() == RecentFilesMenu) recentFiles.fillMenu(menu);
    }
    if (event.is(Events::KeyDown) && isCancelKey(event)) MacProgress::noteCancelKey();
    if (event.is(Events::KeyModifiersChanged)) noteHeldKeys(event.valueOr(Params::KeyModifiers, 0));
    if (event.is(Events::ApplicationActivated)) active = true;
    if (event.is(Events::ApplicationDeactivated)) active = false;
    if (event.is(Events::OpenDocuments)) {
        for (const auto& file : event.valueOr(Params::Files, {})) {
            CTarvekDoc* document = openDocumentFile(file);
            const bool isAskedFor = !batch.model.empty() && file == batch.model;
            if (!isAskedFor) continue;
            // Taken out of batch first, so the request counts once: opening the same file again
            // later just shows it, even if the first try failed.
            const BatchRequest request = std::exchange(batch, {});
            if (document) ApplyBatch(request, *document);
        }
        return NoError;
    }
    if (event.is(Events::QuitApplication)) {
        // Cancelled means handled: NoError without ending the loop keeps the program running.
        if (!maySaveSettings()) return NoError;
        SetActiveDocument(nullptr);
        quitApplicationLoop();
        return NoError;
    }
    return EventNotHandled;
}

Status CTarvekApp::processCommand(const Event& event) {
    const Command command = event.valueOr(Params::Command, {});
    if (command.id == 0 && command.fromMenu && command.menu.menuId() == RecentFilesMenu) {
        if (const auto file = recentFiles.resolve(command.item)) openDocumentFile(*file);
        return EventNotHandled;
    }
    const CommandRow* row = find(command.id);
    // Checked again, since a command can arrive without its menu item having been enabled.
    if (!row || (row->canAct && !row->canAct(*this))) return EventNotHandled;
    row->act(*this);
    return NoError;
}

Status CTarvekApp::updateCommand(const Event& event) {
    const CommandStatus status(event);
    if (status.isDisabled) return NoError;
    // Only the text is set here; the row found below enables the item.
    if (status.id() == "VPAR"_code)
        MenuItem(status.command.menu, status.command.item)
            .setText(Zuv::MessageText(IsSettingsPaletteVisible() ? 7002 : 7001));
    if (const CommandRow* row = find(status.id())) return status.enable(!row->canAct || row->canAct(*this));
    if (status.id() == "clos"_code) return status.enable(bool(Window::activeDocument()));
    if (CTarvekDoc::carriesOut(status.id())) return status.enable(false);  // there is no model's window
    return EventNotHandled;
}

// ---- Documents

void CTarvekApp::showOpenDialog() {
    FileDialogOptions options;
    options.preferenceKey = "DOpe"_code;
    options.multiple = true;
    options.filter = Zuv::IsModelFile;
    FileDialog dialog = FileDialog::chooseFiles(options);
    if (dialog.run() == NoError && dialog.action() == FileAction::Open)
        for (const auto& file : dialog.files()) openDocumentFile(file);
}

CTarvekDoc* CTarvekApp::openDocumentFile(const std::filesystem::path& file) {
    Zuv::Handle<CTarvekDoc> older;
    for (const auto& document : documents)
        if (sameFile(document->file, file)) older = document;
    // An outdated document is replaced only when no dialog or sheet is open, which might still be
    // working on it.
    if (older && (!older->isOutdated() || DialogIsOpen() || HasSheet(older->window))) {
        older->window.show();
        older->window.select();
        return older.get();
    }
    // Taken before the new document is made, which may change the size; a document read anew gets
    // it back.
    const PictureSize size = renderSize();
    const auto document = Zuv::MakeHandle<CTarvekDoc>(file);
    // On failure the older document keeps its place in the list and its window.
    if (!document->window) return nullptr;
    documents.push_back(document);
    if (older) {
        setRenderSize(size);
        // The older one is still whole here, as the handle and the list both hold it; it leaves
        // the list only when its place is taken.
        document->takePlaceOf(*older);
        removeDocument(*older);
    }
    addRecentFile(file);
    return document.get();
}

void CTarvekApp::removeDocument(CTarvekDoc& document) {
    // Holds the document until the list is in order again, since its end may look at the others.
    const Zuv::Handle<CTarvekDoc> alive(&document);  // as above
    std::erase_if(documents, [&](const auto& each) { return each.get() == &document; });
}

CTarvekDoc* CTarvekApp::documentOf(Window window) const {
    // An empty window matches nothing, not even a document without a window.
    const auto found =
        std::ranges::find_if(documents, [&](const auto& each) { return window && each->window == window; });
    return found == documents.end() ? nullptr : found->get();
}

bool CTarvekApp::setRenderSize(PictureSize size) {
    if (size.width < 1 || size.height < 1 || size.width > LongestSide || size.height > LongestSide)
        return false;
    // The size already in force counts as accepted, and nothing is drawn again.
    if (size == renderSize_) return true;
    renderSize_ = size;
    for (const auto& document : documents) {
        document->layoutPicture();
        document->renderWindow();
    }
    return true;
}

bool CTarvekApp::setPanoramaSize(int faceSize) {
    constexpr int longest = 65535;
    // Outside 2 to 65535 the old size stays.
    if (faceSize < 2 || faceSize > longest) return false;
    panoramaSize_ = faceSize;
    return true;
}

void CTarvekApp::refreshDocuments() {
    for (const auto& document : documents) {
        document->layoutPicture();
        document->applyView(false);
    }
}

void CTarvekApp::whileWorkerRests(const std::function<void()>& work) {
    queue->whileResting(work);
    for (const auto& document : documents) {
        // Work that the pause cut short won't come back by itself, so each document forgets what
        // it was waiting for and takes up its picture again.
        document->thumbnails.forgetPending();
        document->resumeRender();
    }
    RefreshViewSections();
}
