#include "tarvek/app/tarvekapp.h"

#include <algorithm>
#include <iostream>

#include "platform/eventkinds.h"
#include "platform/filedialog.h"
#include "platform/files.h"
#include "platform/interfacefile.h"
#include "platform/preferences.h"
#include "platform/program.h"
#include "platform/runloop.h"
#include "toolkit/alerts.h"
#include "toolkit/cursors.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"
#include "zuvtarve/modelfiles.h"

using namespace Platform;

namespace {

CTarvekApp* theApp = nullptr;

constexpr int RecentFilesMenu = 1;  // its number in the interface file

struct CommandRow {
    Code id;
    void (*act)(CTarvekApp& app);
    bool (*canAct)(CTarvekApp& app) = nullptr;  // null: always
};
constexpr CommandRow commands[] = {
    {"open"_code, [](CTarvekApp& app) { app.showOpenDialog(); }},
    {"cLme"_code, [](CTarvekApp& app) { app.recentFiles.clearAll(); },
     [](CTarvekApp& app) { return app.recentFiles.count() > 0; }},
};

// Model windows carry these out. They reach the application when there is none.
constexpr Code documentCommands[] = {"VUMO"_code, "VUMP"_code, "pVMX"_code, "pVMP"_code, "XPRT"_code,
                                     "aGnd"_code, "eMat"_code, "lCen"_code, "nVue"_code, "pVue"_code,
                                     "rGnd"_code, "tGnd"_code, "wMod"_code, "clos"_code};

const CommandRow* find(Code id) {
    const auto* found = std::ranges::find(commands, id, &CommandRow::id);
    return found == std::end(commands) ? nullptr : found;
}

}  // namespace

CTarvekApp& TheApp() { return *theApp; }

CTarvekApp::CTarvekApp() { theApp = this; }

CTarvekApp::~CTarvekApp() {
    endParts();
    theApp = nullptr;
}

int CTarvekApp::run() {
    if (std::exchange(running, true)) return 2;
    InterfaceFile file;
    if (InterfaceFile::open("tarvek", file) || file.createMenuBar("MenuBar")) {
        std::cerr << "tarvek: its menus are missing in " << resource("interface") << std::endl;
        return 1;
    }
    installHandler(EventTarget::application(),
                   {Events::ApplicationActivated, Events::ApplicationDeactivated, Events::OpenDocuments,
                    Events::QuitApplication, Events::CommandProcess, Events::CommandUpdateStatus,
                    Events::KeyModifiersChanged, Events::MenuPopulate});
    runApplicationLoop();
    endParts();
    preferences().synchronise();
    UnregisterCursors();
    running = false;
    return 0;
}

Status CTarvekApp::handleEvent(HandlerCall&, const Event& event) {
    if (event.is(Events::CommandProcess)) return processCommand(event);
    if (event.is(Events::CommandUpdateStatus)) return updateCommand(event);
    if (event.is(Events::MenuPopulate)) {
        const Menu menu = event.valueOr(Params::Menu, {});
        const bool isShowing = event.valueOr(Params::MenuContext, 0) & (MenuBarTracking | PopUpTracking);
        if (isShowing && menu.menuId() == RecentFilesMenu) recentFiles.fillMenu(menu);
    }
    if (event.is(Events::KeyModifiersChanged)) noteHeldKeys(event.valueOr(Params::KeyModifiers, 0));
    if (event.is(Events::ApplicationActivated)) active = true;
    if (event.is(Events::ApplicationDeactivated)) active = false;
    if (event.is(Events::OpenDocuments)) {
        for (const auto& file : event.valueOr(Params::Files, {})) openDocumentFile(file);
        return NoError;
    }
    if (event.is(Events::QuitApplication)) {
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
    if (!row || (row->canAct && !row->canAct(*this))) return EventNotHandled;
    row->act(*this);
    return NoError;
}

Status CTarvekApp::updateCommand(const Event& event) {
    const CommandStatus status(event);
    if (status.isDisabled) return NoError;
    if (const CommandRow* row = find(status.id())) return status.enable(!row->canAct || row->canAct(*this));
    if (std::ranges::count(documentCommands, status.id())) return status.enable(false);
    return EventNotHandled;
}

// ---- Opening

void CTarvekApp::showOpenDialog() {
    FileDialogOptions options;
    options.preferenceKey = "DOpe"_code;
    options.multiple = true;
    options.filter = Zuv::IsModelFile;
    FileDialog dialog = FileDialog::chooseFiles(options);
    if (dialog.run() == NoError && dialog.action() == FileAction::Open)
        for (const auto& file : dialog.files()) openDocumentFile(file);
}

void CTarvekApp::openDocumentFile(const std::filesystem::path& file) {
    AlertText(
        Zuv::FormatWideString(Zuv::MessageText(Zuv::IsModelFile(file) ? 21001 : 21002), textFromPath(file)),
        {}, AlertKind::Caution);
}
