/*
 * Carries out the commands that a document window answers, and enables, checks and names their
 * menu items. Tables join each command code to a function or to a value to be shown;
 * processCommand and updateCommand search them in the same order, so a new entry is both run and
 * enabled without further code. What the tables lack may still be a cutout command or a tool pick.
 * EventNotHandled hands a command on to whoever comes next, while NoError ends its way here.
 */
#include "tessavel/documentwindow/viewcommands.h"
#include "tessavel/tools/toolpanels.h"

#include <algorithm>

#include "platform/input.h"
#include "platform/program.h"
#include "tessavel/cutouts/cutoutoperations.h"
#include "tessavel/documentwindow/documentviews.h"
#include "tessavel/documentwindow/macvumodocument.h"
#include "tessavel/documentwindow/viewtools.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/exportdialog/exportdialog.h"
#include "tessavel/properties/fileproperties.h"
#include "tessavel/properties/modelsizedialog.h"
#include "tessavel/properties/viewparameters.h"
#include "tessavel/stereo/stereocommand.h"
#include "tessavel/tessavelapp.h"
#include "tessavel/tools/light/setlight.h"
#include "tessavel/tools/toolbox.h"
#include "tessavel/tools/toolboxstages.h"
#include "toolkit/alerts.h"
#include "tvlmain/cutout/cutouthost.h"
#include "tvlmain/document/documentoperation.h"
#include "tvlmain/document/undobuffer.h"
#include "tvlmain/preferences/preferences.h"
#include "tvlmain/toolboxstate.h"
#include "zuvcore/messages.h"
#include "zuvvumo/channel.h"

using namespace Platform;

namespace {

void operate(VumoView& view, DocumentOperation operation, const DocumentArgument& argument = {}) {
    DoDocumentOperation(view.document().paintingState, operation, argument);
}

// Work in progress comes before the document: a busy cutout has its own steps, and so have the
// texture handles while they are shown. Only an undo in the document itself ends the stroke's
// warning. canUndo must ask in this same order, or the menu would offer a step that undo then
// looks for elsewhere.
void undo(VumoView& view) {
    if (CutoutHost::current().isBusy()) return CutoutHost::current().undo();
    if (TextureHandles::current().areShown()) return TextureHandles::current().undo();
    operate(view, DocumentOperation::Undo);
    view.stroke.endWarning();
}

bool canUndo(VumoView& view) {
    if (CutoutHost::current().isBusy()) return CutoutHost::current().canUndo();
    if (TextureHandles::current().areShown()) return TextureHandles::current().canUndo();
    return view.document().paintingState.canUndo();
}

void bake(VumoView& view) {
    constexpr std::uint32_t question = 10401;
    if (AlertMessage(question, AlertKind::CautionWithCancel)) operate(view, DocumentOperation::Bake);
}

void revert(VumoView& view) {
    MacVumoDocument& document = view.macDocument();
    if (document.mayRevert()) document.revert();
}

// The preference alone changes nothing on screen. The broadcast reaches every window, and document
// windows answer it with refreshStatus.
void showPosition(int how) {
    SetPrefInfoPosMode(how);
    BroadcastStatusChange();
}

void showMaterials(bool show) {
    SetPrefStatusbarMaterialVisible(show);
    BroadcastStatusChange();
}

bool always(VumoView&) { return true; }

// One without a function is carried out elsewhere, but needs a document.
struct ViewCommand {
    Code code;
    // Null makes processCommand return EventNotHandled, which lets the command travel on.
    void (*run)(VumoView&);
    // Must not be null, even where run is: updateCommand calls it without a check.
    bool (*canRun)(VumoView&);
};

// The first entry with a code wins, so a code may stand here only once. Redo is off while a cutout
// is busy, because it goes straight to the document, whereas undo would go to the cutout.
const ViewCommand commands[] = {
    {"undo"_code, undo, canUndo},
    {"redo"_code, [](VumoView& v) { operate(v, DocumentOperation::Redo); },
     [](VumoView& v) { return v.document().paintingState.canRedo() && !CutoutHost::current().isBusy(); }},
    {"reAp"_code, [](VumoView& v) { v.reapplyLastOperation(); }, [](VumoView& v) { return v.canReapply(); }},
    {"auCo"_code, [](VumoView& v) { operate(v, DocumentOperation::AutoLevels); }, always},
    {"rEre"_code, bake, always},
    {"rvrt"_code, revert, always},
    {"save"_code, [](VumoView& v) { v.macDocument().save(nullptr); },
     [](VumoView& v) { return v.macDocument().isModified(); }},
    {"svas"_code, [](VumoView& v) { v.macDocument().saveAs(); }, always},
    {"eXpo"_code, [](VumoView& v) { ShowExportDialog(&v); }, always},
    {"iMpo"_code, [](VumoView& v) { v.macDocument().importRaster(); }, always},
    {"nWin"_code, [](VumoView& v) { v.macDocument().openView(); }, always},
    {"stIm"_code, [](VumoView& v) { StereoPairCommand(v.macDocument()); }, always},
    {"page"_code, [](VumoView& v) { v.pageSetup(); }, always},
    {"prnt"_code, [](VumoView& v) { v.print(); }, always},

    {"pRop"_code, [](VumoView& v) { ShowDocumentDialog<FileProperties>(v); }, always},
    {"mSiz"_code, [](VumoView& v) { RunModelSizeDialog(v.document()); }, always},
    {"imEx"_code, [](VumoView& v) { v.document().changeImageExtent(); },
     [](VumoView& v) { return !v.document().isCubeMap(); }},
    {"vPar"_code, [](VumoView& v) { ShowDocumentDialog<ViewParameters>(v); },
     [](VumoView&) { return TheApp().debug; }},

    // These the application or the desktop layer carries out.
    {"clos"_code, nullptr, always},
    {"cloA"_code, nullptr, always},
    {"mini"_code, nullptr, always},
    {"mina"_code, nullptr, always},
    {"bfrt"_code, nullptr, always},
    {"frnt"_code, nullptr, always},

    {"zOin"_code, [](VumoView& v) { v.zoomIn(false); },
     [](VumoView& v) { return IsLarger(v.maxZoom(), v.zoom()); }},
    {"zOut"_code, [](VumoView& v) { v.zoomOut(false); },
     [](VumoView& v) { return IsLarger(v.zoom(), v.minZoom()); }},
    {"zO11"_code,
     [](VumoView& v) {
         v.setZoom({1, 1}, nullptr, false, true);
     },
     [](VumoView& v) { return v.zoom().num != v.zoom().den; }},
    {"zOne"_code, [](VumoView& v) { v.zoomForward(); },
     [](VumoView& v) { return v.zoomHistory().canGoForward(); }},
    {"zOpr"_code, [](VumoView& v) { v.zoomBack(); }, [](VumoView& v) { return v.zoomHistory().canGoBack(); }},

    {"pDep"_code, [](VumoView&) { showPosition(PixelAndDepth); }, always},
    {"pXyz"_code, [](VumoView&) { showPosition(PointInScene); }, always},
    {"sImg"_code, [](VumoView&) { showMaterials(false); }, always},
    {"sMat"_code, [](VumoView&) { showMaterials(true); }, always},
};

// What a view shows is one of several: the present one has a check mark.
struct Choice {
    Code code;
    // Compared with the view's channel or its mode, depending on the table, to find the entry to
    // be checked.
    int value;
};
constexpr Choice channels[] = {
    {"cRGB"_code, CompositeColour}, {"cDEP"_code, CompositeDepth}, {"cMAT"_code, CompositeMaterial},
    {"oRGB"_code, BaseColour},      {"oDEP"_code, BaseDepth},      {"oMAT"_code, BaseMaterial},
    {"ciRG"_code, CutoutColour},    {"ciDE"_code, CutoutDepth},    {"ciMA"_code, CutoutMaterial},
    {"ciAL"_code, CutoutCoverage},  {"ciSA"_code, CutoutShadow},
};
constexpr Choice screenModes[] = {
    {"ScrN"_code, VumoView::Normal}, {"ScrM"_code, VumoView::Maximised}, {"ScrF"_code, VumoView::FullScreen}};

// Of text fields, and of views of the other kind.
constexpr Code othersCommands[] = {"clea"_code, "copy"_code, "cut "_code, "past"_code,
                                   "sall"_code, "zOfi"_code, "zOiv"_code};

// Gives a pointer into the table itself, or null when no entry has the code. The lists of bare
// codes have no such member and are searched with count instead.
template <class List>
auto* find(const List& list, Code code) {
    const auto found = std::ranges::find(list, code, [](const auto& entry) { return entry.code; });
    return found == std::end(list) ? nullptr : &*found;
}

constexpr Code cutoutCommands[] = {"apCt"_code, "deCt"_code, "hiCt"_code, "seCt"_code, "twCt"_code};

}  // namespace

bool IsViewCommand(Code command) {
    // The commands of text fields count too, although updateCommand turns them off for this kind
    // of view.
    return find(commands, command) || find(channels, command) || std::ranges::count(othersCommands, command);
}

// A repeat needs a stroke to repeat, a painting tool to do it with, and no tool in the middle of
// its work.
bool VumoView::canReapply() const {
    const ToolMode tool = Toolbox().toolMode;
    return document().paintingState.canReapply() && IsPaintingTool(tool) && !AreToolsBusy();
}

// As the stroke was made, whichever way the pen is held by now.
void VumoView::reapplyLastOperation() {
    PaintingState& state = document().paintingState;
    const bool erases = state.erases();
    // Reads how the pen is held before the lines below change it, and puts that back when the
    // function ends, by whatever way. It needs its name: a nameless temporary would put it back at
    // once.
    const struct PenHeld {
        ~PenHeld() { SetRecolourSuspended(isTurned); }
        const bool isTurned = Toolbox().recolourSuspended;
    } now;
    SetRecolourSuspended(erases);
    if (!TakesPaintAway()) SetRecolourSuspended(false);  // another effect takes the stroke's place
    const auto repeat = [&] { operate(*this, DocumentOperation::Reapply, static_cast<VumoViewBase*>(this)); };
    // With a light panel open the repeat is handed to it, together with the painting state;
    // otherwise it runs directly.
    if (SetLight* panel = LightPanel())
        panel->keepMoved(state, repeat);
    else
        repeat();
    // Put back as it was read at the start, whatever the repeat has left there, so that reapplying
    // once more begins from the same kind of stroke.
    state.setErases(erases);
    stroke.warnWhenLost();
}

Status VumoView::processCommand(const Event& event) {
    Command command;
    if (event.get(Params::Command, command)) return EventNotHandled;
    if (const Choice* chosen = find(channels, command.id)) {
        setDisplayMode(chosen->value);
        invalidateAll();
        return NoError;
    }
    if (const Choice* chosen = find(screenModes, command.id)) {
        // The key for the full screen also ends it.
        const bool leaves = mode == FullScreen && chosen->value == FullScreen;
        SetViewScreenMode(this, leaves ? Normal : chosen->value);
        return NoError;
    }
    if (const ViewCommand* known = find(commands, command.id)) {
        // Known, but carried out by the application or the desktop layer, so it must not be
        // reported as handled.
        if (!known->run) return EventNotHandled;
        known->run(*this);
        return NoError;
    }
    if (std::ranges::count(cutoutCommands, command.id)) {
        Zuv::Handle<CFloatingCutoutItem> cutout;
        // A result other than zero means that the menu holds no cutout. Then the one under the
        // mouse is taken, and for "twCt" alone the single selected one if there is none under the
        // mouse.
        if (command.menu.getProperty(program().signature, ContextMenu::Cutout, cutout)) {  // by its key
            cutout = cutoutAt(View::convert(mouseLocation(), {}, content));
            // The mouse has let go of a new cutout where it stands: often there is only floor.
            if (const auto* placed = PlacedCutouts(document());
                !cutout && placed && command.id == "twCt"_code)
                cutout = placed->singleSelectedCutout();
        }
        // Without a cutout nothing happens, yet the command counts as handled and goes no further.
        if (cutout) TheCutoutManager().changeCutout(command.id, cutout);
        return NoError;
    }
    // Whatever is left may be the pick of a tool; if it isn't that either, the command passes on.
    return BeginToolPick(command.id) ? NoError : EventNotHandled;
}

Status VumoView::updateCommand(const Event& event) {
    const CommandStatus status(event);
    if (status.isDisabled) return NoError;
    // Items of a context menu, known by its mark, are switched directly; for others the answer
    // goes back through the command's status. If the property is missing, the flag stays false.
    const auto enable = [&](bool on) {
        bool inContextMenu = false;
        status.command.menu.getProperty(program().signature, ContextMenu::Mark, inContextMenu);
        if (!inContextMenu) return status.enable(on);
        MenuItem(status.command.menu, status.command.item).setEnabled(on);
        return NoError;
    };
    // Sets the mark as well as removing it, since each item of a group is asked in turn: when the
    // channel changes, the old item loses its mark at its own update. A command may come without a
    // menu, and then there is nothing to mark.
    const auto choose = [&](bool chosen) {
        if (status.command.menu) MenuItem(status.command.menu, status.command.item).setChecked(chosen);
        return enable(true);
    };
    if (const Choice* known = find(channels, status.id())) return choose(known->value == channel);
    if (const Choice* known = find(screenModes, status.id())) return choose(known->value == mode);
    if (const ViewCommand* known = find(commands, status.id())) return enable(known->canRun(*this));
    if (std::ranges::count(othersCommands, status.id())) return enable(false);
    // Can always be chosen, because processCommand looks for a cutout by itself. The other cutout
    // commands are left to later handlers.
    if (status.id() == "twCt"_code) return enable(true);
    return EventNotHandled;
}

// Called whenever a menu opens, so a menu without these commands is simply left alone. A step with
// a label puts its name into the text; with label 0, or without an undo buffer, the plain text is
// used.
void VumoView::nameUndo(Menu menu) const {
    const auto name = [&](Code command, int label, std::uint32_t plain, std::uint32_t withName) {
        const MenuItem item = menu.findCommand(command);
        if (!item) return;
        if (label == 0) {
            item.setText(Zuv::MessageText(plain));
            return;
        }
        // A long form may stand before the short one.
        std::wstring what = Zuv::MessageText(std::uint32_t(label));
        // In "Long form\nShort" the break is at 9, so 10 characters go and "Short" stays. Without
        // a break, find returns the largest value, adding 1 wraps it to 0, and nothing is erased.
        what.erase(0, what.find(L'\n') + 1);
        item.setText(Zuv::FormatWideString(Zuv::MessageText(withName), what));
    };
    const auto steps = document().paintingState.undoBuffer();
    name("undo"_code, steps ? steps->undoLabel() : 0, 10494, 15006);
    name("redo"_code, steps ? steps->redoLabel() : 0, 10496, 15007);
}
