// What the palette's buttons and the menu of its list do.
#include <algorithm>

#include "platform/colourdialog.h"
#include "platform/interfacefile.h"
#include "tessavel/cutouts/cutoutmanager.h"
#include "tessavel/cutouts/cutoutoperations.h"
#include "tessavel/cutouts/cutoutrename.h"
#include "tessavel/tessavelapp.h"
#include "tessavel/tweak/cutouttweaker.h"
#include "toolkit/tabwindows.h"
#include "tvlmain/cutout/cutoutdefaults.h"
#include "tvlmain/document/documentoperation.h"

using namespace Platform;

// The callback captures nothing and goes to the shared manager, so it doesn't depend on this
// palette when a colour is chosen.
void CutoutManager::chooseShadowColour() {
    const RgbPixel now = TheCutoutManager().defaults().shadowColour;
    showColourDialog(TabWindows::shownWindow(window()), {now.red, now.green, now.blue},
                     [](ChosenColour chosen) {
                         TheCutoutManager().setShadowColour({chosen.red, chosen.green, chosen.blue});
                     });
}

void CutoutManager::renameSelected() {
    const auto selected = cutouts.selectedItems();
    if (selected.size() != 1) return;
    const Zuv::Handle<CutoutListItem> item = selected.front();
    const std::wstring name = item->displayName();
    CutoutRename dialog(name);
    if (!dialog.run() || dialog.name() == name) return;
    item->setName(dialog.name());
    // setName reports nothing here, so the name is read back to see whether it took effect. Only
    // then is the document marked as changed.
    if (item->displayName() == name) return;  // that name was refused
    if (const CFloatingCutoutImp* placed = FrontCutouts()) NoteLastingChange(placed->document());
    refresh();
}

void CutoutManager::selectAll(bool all) {
    // To select none, the row count is set again to its present value. The cast gives both
    // branches the type void.
    all ? void(cutouts.selectAll()) : cutouts.setRowCount(cutouts.rowCount(), true);
    // Follows each change of the selection made by code in this palette, before the refresh.
    cutouts.takeSelection();
    refresh();
}

// ---- Which there are, and when

struct CutoutCommand {
    Code id;
    void (*run)(CutoutManager& palette);
    // Null: always enabled.
    bool (*canRun)(CutoutManager& palette);

    static bool hasDocument(CutoutManager&) { return FrontCutouts(); }
    static bool hasSelection(CutoutManager& p) { return p.cutouts.selectedCount() > 0; }
    static bool hasRows(CutoutManager& p) { return p.cutouts.rowCount() > 0; }
    static bool hasOneCutout(CutoutManager& p) { return p.cutouts.hasOneCutoutSelected(); }
    static bool canUngroup(CutoutManager& p) {
        const auto selected = p.cutouts.selectedItems();
        // all_of is true for an empty range, so an empty selection has to be ruled out first.
        return !selected.empty() && std::ranges::all_of(selected, &CutoutListItem::allowsUngroup);
    }
    static bool hasStaleSelection(CutoutManager&) {
        // One selected cutout that isn't up to date is enough.
        return std::ranges::any_of(SelectedCutouts(), [](const auto& cutout) {
            return cutout->shadingStatus() != CFloatingCutoutItem::Shading::UpToDate;
        });
    }
    static bool hasStale(CutoutManager&) {
        // Asks about all cutouts of the front document, whatever is selected.
        const CFloatingCutoutImp* placed = FrontCutouts();
        return placed && placed->hasStaleCutouts();
    }
    // Makes a plain function out of a method of the manager, so that it fits the run pointer. The
    // method is a template argument and nothing needs to be captured.
    template <void (CCutoutManager::*Operation)()>
    static void operate(CutoutManager&) {
        (TheCutoutManager().*Operation)();
    }
    // Declared without a size, as the struct isn't complete yet; the rows follow below.
    static const CutoutCommand all[];
};

// The one list behind buttons, menu items and their enabling. Several codes may share an
// operation, as cCut and pCut do, or differ only in the flag they pass, as bCtl and bCut do.
const CutoutCommand CutoutCommand::all[] = {
    {"PkCl"_code, operate<&CCutoutManager::pickShadowColour>, hasDocument},
    {"PkDr"_code, operate<&CCutoutManager::pickShadowDirection>, hasDocument},
    {"ShCl"_code, [](CutoutManager& p) { p.chooseShadowColour(); }, nullptr},
    {"UpAl"_code, operate<&CCutoutManager::regenerateAll>, hasStale},
    {"UpSe"_code, operate<&CCutoutManager::regenerateSelected>, hasStaleSelection},
    {"bCtl"_code, [](CutoutManager&) { TheCutoutManager().mergeSelected(false); }, hasSelection},
    {"bCut"_code, [](CutoutManager&) { TheCutoutManager().mergeSelected(true); }, hasSelection},
    {"cCut"_code, operate<&CCutoutManager::editSelectedCutout>, hasOneCutout},
    {"pCut"_code, operate<&CCutoutManager::editSelectedCutout>, hasOneCutout},
    {"dCut"_code, operate<&CCutoutManager::deleteSelected>, hasSelection},
    {"eCut"_code, [](CutoutManager&) { TheCutoutManager().exportCutouts(false); }, hasRows},
    {"eScu"_code, [](CutoutManager&) { TheCutoutManager().exportCutouts(true); }, hasSelection},
    {"gCut"_code, operate<&CCutoutManager::groupSelected>, hasSelection},
    {"hCut"_code,
     [](CutoutManager&) { TheCutoutManager().setGeneratesShadows(!CurrentShadowCasting().generatesShadows); },
     nullptr},
    {"iCut"_code, operate<&CCutoutManager::importCutouts>, hasDocument},
    {"lCut"_code, [](CutoutManager& p) { p.selectAll(true); },
     [](CutoutManager& p) { return p.cutouts.selectedCount() < p.cutouts.rowCount(); }},
    {"nCut"_code, [](CutoutManager& p) { p.selectAll(false); }, hasSelection},
    {"rCut"_code, [](CutoutManager& p) { p.renameSelected(); },
     [](CutoutManager& p) { return p.cutouts.selectedCount() == 1; }},
    {"sCut"_code, operate<&CCutoutManager::pickSelection>, hasRows},
    {"tCut"_code,
     [](CutoutManager&) {
         CutoutTweaker& tweaker = TheCutoutTweaker();
         // The same command starts and ends tweaking.
         if (tweaker.isActive()) return tweaker.finish();
         tweaker.startSelected();
         Window::setUserFocus({});  // the picture gets the arrow keys, not the list
     },
     [](CutoutManager&) {
         // While tweaking is active the command stays enabled, so that it can be ended. To start,
         // at least one selected cutout must be visible, and none may be hidden or lack its
         // source: three visible ones and a hidden one disable it.
         const CCutoutManager::Selection s = TheCutoutManager().selectionState();
         return TheCutoutTweaker().isActive() || (s.someVisible && !s.someHidden && !s.someWithoutSource);
     }},
    {"uCut"_code, operate<&CCutoutManager::ungroupSelected>, canUngroup},
    {"vCut"_code, operate<&CCutoutManager::toggleSelectedVisible>,
     [](CutoutManager& p) { return hasSelection(p) && !TheCutoutTweaker().isActive(); }},
};

namespace {
// Stands after the table, because std::end needs its full size.
const CutoutCommand* find(Code id) {
    const auto* found = std::ranges::find(CutoutCommand::all, id, &CutoutCommand::id);
    return found == std::end(CutoutCommand::all) ? nullptr : found;
}
}  // namespace

bool CutoutManager::isCommandEnabled(Code command) {
    const CutoutCommand* known = find(command);
    // An unknown code counts as disabled.
    return known && (!known->canRun || known->canRun(*this));
}

Status CutoutManager::updateCommand(const Event& event) {
    const Code id = event.valueOr(Params::Command, {}).id;
    // Unknown codes are left to other handlers instead of being disabled here.
    return find(id) ? CommandStatus(event).enable(isCommandEnabled(id)) : EventNotHandled;
}

Status CutoutManager::processCommand(Code command) {
    const CutoutCommand* known = find(command);
    if (!known) return EventNotHandled;
    // Tested again, since a command can arrive while it is disabled. It then does nothing but
    // still counts as handled, and the controls are refreshed either way.
    if (isCommandEnabled(command)) known->run(*this);
    controls.refresh();
    return NoError;
}

Status CutoutManager::showContextMenu(const Event& event) {
    // Clicks outside the list take the ordinary way through the window's handler.
    if (event.valueOr(Params::View, {}) != cutouts.listView()) return handleWindowEvent(event);
    const Point where = event.valueOr(Params::ViewPoint, {});
    // A click beside the rows clears the selection. One on an unselected row selects that row
    // first, while one on a selected row keeps the whole selection, so that the menu applies to
    // all of it.
    if (const NSSList::Hit hit = cutouts.hitTestRow(where); !hit.part) {
        selectAll(false);
    } else if (const int item = cutouts.itemAtRow(hit.row).value_or(0); !cutouts.isItemSelected(item)) {
        cutouts.selectItem(item, true);
        cutouts.takeSelection();
        refresh();
    }

    InterfaceFile file;
    Menu menu;
    // Both calls return non-zero on failure, and the menu is only asked for once the file is open.
    if (InterfaceFile::open("cutoutmanager", file) || file.createMenu("rightbuttonmenu", menu))
        return EventNotHandled;
    // Checked as soon as one selected cutout is visible, even if others are hidden.
    menu.findCommand("vCut"_code).setChecked(TheCutoutManager().selectionState().someVisible);
    menu.popUp(View::convert(where, cutouts.listView(), {}));
    // The menu is made anew for each click, so it is disposed of once popUp has returned.
    menu.dispose();
    return NoError;
}
