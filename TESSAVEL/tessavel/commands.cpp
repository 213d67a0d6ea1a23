/*
 * Answers application-wide events in one handler. Menu and key commands go through two matching
 * paths: updateCommand decides whether an item is enabled, and processCommand carries it out. Both
 * draw on the same table of rows, the palettes and the tool commands, and the availability tests
 * are made again when a command arrives. Most of these commands are held back while a dialog has
 * the focus. When a menu opens, relabelMenu sets its texts and visible items from the present
 * state.
 */
#include <algorithm>

#include "platform/control.h"
#include "platform/eventkinds.h"
#include "tessavel/aboutwindow.h"
#include "tessavel/cutouts/cutoutmanager.h"
#include "tessavel/documentwindow/macvumodocument.h"
#include "tessavel/documentwindow/viewcommands.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/newdocument/newvumofile.h"
#include "tessavel/palettes.h"
#include "tessavel/preferences/preferencesdialog.h"
#include "tessavel/scripts/runscripts.h"
#include "tessavel/shortcuts/shortcutsdialog.h"
#include "tessavel/tessavelapp.h"
#include "tessavel/tools/toolbarcontainer.h"
#include "tessavel/tools/toolbox.h"
#include "tessavel/tools/toolcommands.h"
#include "tessavel/tools/toolpanels.h"
#include "tessavel/web/lookforupdates.h"
#include "toolkit/cancellablework.h"
#include "toolkit/colourmanagement.h"
#include "toolkit/progress.h"
#include "toolkit/webpages.h"
#include "tvlmain/document/enginecontext.h"
#include "zuvcore/messages.h"

// What the application answers: commands that no window has taken, and those that concern no document.

using namespace Platform;

namespace {

constexpr int RecentFilesMenu = 1;  // its number in the interface file

// Ties a command to its action and to the test that enables it. The pointers are plain functions,
// so the lambdas in the table capture nothing and get the application passed in.
struct CommandRow {
    Code id;
    void (*act)(CTessavelApp& app);
    bool (*canAct)(CTessavelApp& app) = nullptr;  // null: always
    bool inDialogs = false;                       // also while a dialog blocks the program
};

bool hasUnsavedDocument(CTessavelApp& app) {
    return std::any_of(app.documents().begin(), app.documents().end(),
                       [](const auto& document) { return document->isModified(); });
}

constexpr CommandRow commands[] = {
    {"new "_code,
     [](CTessavelApp& app) {
         // Without a result from the dialog no document is made.
         if (const auto params = app.lasting<NewVumoFile>().run()) app.newDocument(*params);
     }},
    {"open"_code, [](CTessavelApp& app) { app.showOpenDialog(); }},
    {"cLme"_code, [](CTessavelApp& app) { app.recentFiles.clearAll(); },
     [](CTessavelApp& app) { return app.recentFiles.count() > 0; }},
    {"cloA"_code, [](CTessavelApp& app) { app.closeAll(); },
     [](CTessavelApp& app) { return !app.documents().empty(); }},
    {"savA"_code, [](CTessavelApp& app) { app.saveAll(); }, hasUnsavedDocument},
    {"rCom"_code, [](CTessavelApp&) { RunScriptCommand(); }},
    {"rCmf"_code, [](CTessavelApp&) { RunScriptOnFolderCommand(); }},

    {"kbSh"_code, [](CTessavelApp&) { RunShortcutsDialog(); }},
    {"cMan"_code, [](CTessavelApp&) { RunColourManagementDialog(); }},
    {"pref"_code, [](CTessavelApp&) { RunPreferencesDialog(); }},

    {"sSel"_code, [](CTessavelApp& app) { app.lasting<CToolbarContainer>().showStyles(); }},
    {"rTbx"_code, [](CTessavelApp&) { ResetAllTools(); }},
    {"scMd"_code, [](CTessavelApp& app) { app.frontDocumentView()->cycleScreenMode(); },
     [](CTessavelApp& app) {
         // The action uses the front view without a null test, so it relies on this one. The
         // command is also off while another window, such as a palette, has the focus.
         const VumoView* front = app.frontDocumentView();
         return front && Window::userFocus() == front->window();
     }},
    {"seSh"_code, [](CTessavelApp&) { FindPalette("sAdv"_code)->window.show(); }},
    {"sCmg"_code, [](CTessavelApp&) { ShowCutoutManager(); }},
    {"rPal"_code, [](CTessavelApp&) { ResetPaletteLayout(); }},

    {"aHlp"_code, [](CTessavelApp&) { ShowHelpBook("Tessavel Help"); },
     [](CTessavelApp&) { return HasHelpBook("Tessavel Help"); }, true},
    {"aQst"_code, [](CTessavelApp&) { ShowHelpBook("Tessavel Quick Start"); },
     [](CTessavelApp&) { return HasHelpBook("Tessavel Quick Start"); }, true},
    {"aTut"_code, [](CTessavelApp&) { ShowHelpBook("Tessavel Tutorials"); },
     [](CTessavelApp&) { return HasHelpBook("Tessavel Tutorials"); }, true},
    {"aWeb"_code, [](CTessavelApp&) { OpenWebPage(WebAddress(10006)); },
     [](CTessavelApp&) { return !WebAddress(10006).empty(); }, true},
    {"aChk"_code, [](CTessavelApp& app) { LookForUpdates(app); },
     [](CTessavelApp&) { return !WebAddress(33239).empty(); }},
    {"abou"_code, [](CTessavelApp&) { AboutWindow().run(); }},
};

// A linear search; the end of the table becomes null, so callers test a pointer.
const CommandRow* find(Code id) {
    const auto* found = std::ranges::find(commands, id, &CommandRow::id);
    return found == std::end(commands) ? nullptr : found;
}

// A second dialog over the first could be the same one again; documents behind it couldn't ask anything.
bool isBlockedByDialog() {
    // Goes by the numeric order of the window classes: a focused window whose class lies below
    // Floating blocks, Floating itself and higher classes don't. Without a focused window nothing
    // is blocked.
    const Window front = Window::userFocus();
    return front.exists() && front.windowClass() < WindowClass::Floating;
}

// Used by updateCommand and processCommand alike, so that an enabled item and its action agree.
// The row's own test isn't run while a dialog blocks it.
bool canCarryOut(const CommandRow& row, CTessavelApp& app) {
    return (row.inDialogs || !isBlockedByDialog()) && (!row.canAct || row.canAct(app));
}

// The document's view when it can do its last stroke again, else null.
VumoView* viewToReapply(Window document) {
    // An empty window is never asked for its view, and a window without one gives null too.
    VumoView* view = document ? GetWindowView(document) : nullptr;
    return view && view->canReapply() ? view : nullptr;
}

}  // namespace

void CTessavelApp::listen() {
    // handleEvent is installed for these kinds; a new branch there needs its kind in this list.
    installHandler(EventTarget::application(),
                   {Events::ApplicationActivated, Events::ApplicationDeactivated, Events::OpenDocuments,
                    Events::PrintDocuments, Events::QuitApplication, Events::CommandProcess,
                    Events::CommandUpdateStatus, Events::KeyDown, Events::KeyRepeat, Events::KeyUp,
                    Events::KeyModifiersChanged, Events::MenuOpening, Events::MenuPopulate});
}

// Notices such as activation or an opening menu return EventNotHandled, so that other handlers can
// still see them. Requests that are carried out here return NoError.
Status CTessavelApp::handleEvent(HandlerCall&, const Event& event) {
    if (event.is(Events::CommandProcess)) return processCommand(event);
    if (event.is(Events::CommandUpdateStatus)) return updateCommand(event);

    // Tested before the keyboard class as a whole, so that a change of modifiers goes to
    // noteModifiers and not to handleKey.
    if (event.is(Events::KeyModifiersChanged)) {
        noteModifiers(event.valueOr(Params::KeyModifiers, 0));
        return EventNotHandled;
    }
    if (event.eventClass() == Events::KeyboardClass) return handleKey(event);

    if (event.is(Events::MenuOpening)) {
        relabelMenu(event.valueOr(Params::Menu, {}));
        return EventNotHandled;
    }
    if (event.is(Events::MenuPopulate)) {
        const Menu menu = event.valueOr(Params::Menu, {});
        // The list of recent files is filled only while the menu is being tracked. A missing
        // context counts as 0 and so as not showing.
        const bool isShowing = event.valueOr(Params::MenuContext, 0) & (MenuBarTracking | PopUpTracking);
        if (isShowing && menu.menuId() == RecentFilesMenu) recentFiles.fillMenu(menu);
        return EventNotHandled;
    }

    if (event.is(Events::ApplicationActivated)) {
        active = true;
        if (!GetActiveView()) HideProgressWindow();
        ReadToolFilesAgain();  // the user may come from editing them
        return EventNotHandled;
    }
    if (event.is(Events::ApplicationDeactivated)) {
        EndPointPick(0);
        active = spaceHeld = false;  // the key's end goes to another program
        return EventNotHandled;
    }

    if (event.is(Events::OpenDocuments)) {
        // Start-up is finished before the first file is opened.
        finishStartUp();
        // Lives for the whole loop, so the files count as one piece of work: if the user cancels
        // during the second of three, the third isn't opened.
        const CancellableWork all;
        for (const auto& file : event.valueOr(Params::Files, {})) {
            openChosenFile(file);
            if (::UserCancelled()) break;
        }
        return NoError;
    }
    if (event.is(Events::PrintDocuments)) {
        printFiles(event.valueOr(Params::Files, {}));
        return NoError;
    }
    if (event.is(Events::QuitApplication)) {
        quit();
        return NoError;
    }
    return EventNotHandled;
}

Status CTessavelApp::processCommand(const Event& event) {
    Command command;
    // A non-zero status means that the event carries no command.
    if (event.get(Params::Command, command)) return EventNotHandled;

    // Items for recent files have command 0, so the menu's number and the item's position find the
    // file.
    if (command.id == 0 && command.fromMenu && command.menu.menuId() == RecentFilesMenu) {
        if (const auto file = recentFiles.resolve(command.item)) openChosenFile(*file);
        return EventNotHandled;
    }
    if (command.id == "reAp"_code) {
        // Typing is tested here as well: while text is being entered the command stays unhandled.
        VumoView* view = viewToReapply(documentBehindFields());
        if (!view || isTyping()) return EventNotHandled;
        view->reapplyLastOperation();
        return NoError;
    }
    if (const Palette* palette = FindPalette(command.id)) {
        // While a dialog blocks, the command still counts as handled but has no effect. The tool
        // commands below do the same.
        if (!isBlockedByDialog()) palette->toggle();
        return NoError;
    }
    if (IsToolCommand(command.id)) {
        if (!isBlockedByDialog() && CanDoToolCommand(command.id)) DoToolCommand(command.id);
        return NoError;
    }
    // Unlike palettes and tool commands, a row that can't be carried out now is reported as not
    // handled.
    const CommandRow* row = find(command.id);
    if (!row || !canCarryOut(*row, *this)) return EventNotHandled;
    row->act(*this);
    return NoError;
}

Status CTessavelApp::updateCommand(const Event& event) {
    const CommandStatus status(event);
    // What is already disabled stays so, without any of the tests below.
    if (status.isDisabled) return NoError;
    if (!status.id()) return EventNotHandled;
    if (status.id() == "reAp"_code) return status.enable(viewToReapply(documentBehindFields()));
    if (FindPalette(status.id())) return status.enable(!isBlockedByDialog());
    if (const CommandRow* row = find(status.id())) return status.enable(canCarryOut(*row, *this));
    if (IsToolCommand(status.id()))
        return status.enable(!isBlockedByDialog() && CanDoToolCommand(status.id()));
    // A view command that gets as far as the application is greyed here.
    if (IsViewCommand(status.id())) return status.enable(false);
    return EventNotHandled;
}

// ---- Menus say what their items would do now

void CTessavelApp::relabelMenu(Menu menu) {
    // Both helpers skip a command that the menu lacks, so the whole routine can run for whichever
    // menu opens.
    const auto setText = [&](Code command, std::uint32_t message) {
        if (const MenuItem item = menu.findCommand(command)) item.setText(Zuv::MessageText(message));
    };
    const auto show = [&](Code command, bool shown) {
        if (const MenuItem item = menu.findCommand(command)) item.setHidden(!shown);
    };

    VumoView* view = frontDocumentView();
    if (view) {
        // With a front view its window gets the menu to adapt; without one undo and redo get fixed
        // texts here.
        send(Event(KindOf(ProgramEvent::MenuOpening)).set(Params::Menu, menu), view->window());
    } else {
        setText("undo"_code, 10494);
        setText("redo"_code, 10496);
    }
    for (const Palette& palette : Palettes()) {
        // The text names what choosing the item would do, so a visible palette gets its hide text.
        // The palette hAss has a second item, hAs2, which must be kept in step.
        const bool visible = palette.window.isVisible();
        setText(palette.command, visible ? palette.hideText : palette.showText);
        if (palette.command == "hAss"_code)
            setText("hAs2"_code, visible ? palette.hideText : palette.showText);
    }
    // False without a document: then zOiv is hidden while zOfi and imEx are shown.
    const bool isPanorama = view && view->document().isCubeMap();
    show("zOiv"_code, isPanorama);
    show("zOfi"_code, !isPanorama);
    show("imEx"_code, !isPanorama);
    show("vPar"_code, debug);
    for (const Code command : {"ScrN"_code, "ScrM"_code, "ScrF"_code, "ScrS"_code}) show(command, view);
}
