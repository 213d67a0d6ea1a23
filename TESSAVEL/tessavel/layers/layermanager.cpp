/*
 * Runs a palette window around a layer list. The constructor builds the window from the interface
 * file and attaches the controls. handleEvent then sorts what arrives: a change of view gives the
 * list another document, control and list events become edits or a new current layer, and commands
 * go to the list, which decides whether they are enabled and carries them out. updateControls is
 * the way back, from the selection to the buttons, opacity and blend mode, so it has to follow a
 * change of the selection or the layers.
 */
#include "tessavel/layers/layermanager.h"

#include "platform/input.h"
#include "platform/interfacefile.h"
#include "tessavel/documentwindow/documentviews.h"
#include "tessavel/documentwindow/frontdocument.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/palettes.h"
#include "tessavel/tessavelapp.h"
#include "tvlmain/preferences/preferences.h"

using namespace Platform;

// The views are told even when no palette has been made; only the palette's own refresh depends on
// that.
void RefreshLayerManager() {
    if (LayerManager* manager = TheApp().ifMade<LayerManager>()) manager->refresh();
    Views().layersChanged();
}

void UpdateLayerManagerControls() {
    if (LayerManager* manager = TheApp().ifMade<LayerManager>()) manager->updateControls();
}

// An entry ties a control's id in the interface file to its command. updateControls and the status
// branch of handleEvent go by this table, so a new button needs an entry here, and the array's
// size and controlIds in the header have to grow with it.
LayerManager::LayerManager()
    : buttons{{{15, "lMup"_code, {}},
               {16, "lMdn"_code, {}},
               {17, "lIns"_code, {}},
               {18, "lDup"_code, {}},
               {19, "lDel"_code, {}},
               {20, "lMrg"_code, {}},
               {21, "lStm"_code, {}},
               {22, "lFlt"_code, {}},
               {23, "lPro"_code, {}}}} {
    InterfaceFile file;
    Window made;
    // Both calls give a true value on failure, and then nothing is attached and no handler is
    // installed.
    if (InterfaceFile::open("layermanager", file) || file.createWindow("Layermanager", made)) return;
    opacity.attach(made, 1);
    blend.attach(made, 2);
    layers.attach(made, 4);
    for (Button& button : buttons) button.control.attach(made, button.id);
    installHandler(made, {Events::WindowClose, Events::WindowConstrain, KindOf(ProgramEvent::ControlUpdated),
                          KindOf(ProgramEvent::ViewChanged), KindOf(ProgramEvent::ListUpdate),
                          Events::ControlContextualClick});
    setWindow(made);
    // Commands are listened for at the application, so that those not sent to this window can be
    // answered too.
    installSecondHandler(EventTarget::application(), {Events::CommandProcess, Events::CommandUpdateStatus});

    PlaceAsStored(*this, GetPrefLayerManagerPosition);
    LeaveRoomBelow(*this);
    layers.setDocument(FrontDocument());
    updateControls();
}

LayerManager::~LayerManager() {
    removeHandler();
    window().dispose();
}

void LayerManager::place() { PlaceAtUpperRight(*this); }

void LayerManager::saveState() {
    SetPrefLayerManagerVisible(CountsAsVisible(window()));
    SetPrefLayerManagerPosition(ContentCorner(window()));
}

// ---- In step with the document

void LayerManager::refresh() {
    layers.refresh(false);
    updateControls();
}

void LayerManager::forget(const VumoDocument& document) {
    // The list keeps a bare pointer, so it must let go while the document still exists. A list
    // that shows another document is left alone.
    if (layers.document() == &document) layers.setDocument(nullptr);
}

void LayerManager::updateControls() {
    for (Button& button : buttons) button.control.setEnabled(layers.isCommandEnabled(button.command));
    // What the layers don't share keeps its last value, greyed out.
    const std::optional<int> percent = layers.commonOpacity(), blendItem = layers.commonBlendItem();
    // With layers of 40 and 70 percent selected there is no common value, so the field keeps its
    // number and is only disabled. Without a document it goes back to 100, and the blend list to
    // its first item.
    if (percent || !layers.document()) opacity.setValue(percent.value_or(100));
    if (blendItem || !layers.document()) blend.setValue(blendItem.value_or(1));
    opacity.setEnabled(percent.has_value());
    blend.setEnabled(blendItem.has_value());
}

// ---- Events

Status LayerManager::handleEvent(HandlerCall&, const Event& event) {
    if (event.is(KindOf(ProgramEvent::ViewChanged))) {
        const VumoView* view = event.valueOr(ViewParam, nullptr);
        VumoDocument* document = view ? &view->document() : nullptr;
        // Going between two views of one document ends here, so neither the selection nor
        // unfinished typing is disturbed.
        if (document == layers.document()) return EventNotHandled;
        window().clearFocus();  // what is being typed is for the document before
        layers.setDocument(document);
        return EventNotHandled;
    }
    if (event.is(KindOf(ProgramEvent::ControlUpdated))) return controlChanged(event);
    if (event.is(KindOf(ProgramEvent::ListUpdate))) return listChanged(event);
    if (event.is(Events::ControlContextualClick)) return showContextMenu(event);
    if (event.is(Events::CommandUpdateStatus)) {
        const Code id = event.valueOr(Params::Command, {}).id;
        // These two commands have no button, so the search of the table would miss them.
        const bool isOurs = id == "lInw"_code || id == "lCpr"_code ||
                            std::ranges::find(buttons, id, &Button::command) != buttons.end();
        return isOurs ? CommandStatus(event).enable(layers.isCommandEnabled(id)) : EventNotHandled;
    }
    // A command that the list knows counts as handled even when it is disabled; others go on to
    // the next handler.
    if (event.is(Events::CommandProcess))
        return layers.doCommand(event.valueOr(Params::Command, {}).id) ? NoError : EventNotHandled;
    if (event.is(Events::WindowClose)) {
        hide();
        return NoError;
    }
    if (event.is(Events::WindowConstrain)) return window().constrain(Window::Fit::Partial);
    return handleWindowEvent(event);
}

Status LayerManager::controlChanged(const Event& event) {
    const AnyControl* control = event.valueOr(ProgramParams::Control, nullptr);
    if (control == &opacity) {
        layers.setSelectionOpacity(opacity.getValue());
        opacity.setValue(opacity.getValue());  // as it counts: within its range
    }
    if (control == &blend) layers.setSelectionBlendItem(blend.getValue());
    return EventNotHandled;
}

Status LayerManager::listChanged(const Event& event) {
    if (event.valueOr(ListParams::List, nullptr) != &layers) return EventNotHandled;
    // Without the mouse, the current layer follows the selection only when exactly one layer is
    // selected.
    if (!event.valueOr(ListParams::ByMouse, false)) {
        const NSSList::Items selected = layers.selectedItems(false);
        if (selected.size() == 1) layers.setCurrentRow(selected[0]);
        return NoError;
    }
    const NSSList::Hit hit = layers.hitTestRow(event.valueOr(Params::ViewPoint, {}));
    const std::optional<int> item = hit.part ? layers.itemAtRow(hit.row) : std::nullopt;
    // A drop beneath the last row has no item, so belowAll is set and the 0 passed as target isn't
    // used. A plain click makes its row the current one, while a click with Command or Shift
    // changes the selection alone.
    if (event.valueOr(ListParams::IsDrop, false))
        layers.moveItems(layers.selectedItems(true), item.value_or(0), !item);
    else if (item && !(event.valueOr(Params::KeyModifiers, 0) & (CommandKey | ShiftKey | RightShiftKey)))
        layers.setCurrentRow(*item);
    return NoError;
}

Status LayerManager::showContextMenu(const Event& event) {
    if (event.valueOr(Params::View, {}) != layers.listView()) return handleWindowEvent(event);
    const Point where = event.valueOr(Params::ViewPoint, {});
    const NSSList::Hit hit = layers.hitTestRow(where);
    const std::optional<int> item = hit.part ? layers.itemAtRow(hit.row) : std::nullopt;
    // The selection is settled before the menu opens, because the menu's commands act on it. A
    // click outside the rows clears it; a click on a row that is already selected keeps the others
    // selected as well.
    if (!item) {
        layers.refresh(true);
    } else if (!layers.isItemSelected(*item)) {
        layers.selectItem(*item, true);
        layers.setCurrentRow(*item);
    }
    updateControls();

    InterfaceFile file;
    Menu menu;
    if (InterfaceFile::open("layermanager", file) ||
        file.createMenu(item ? "layermenu" : "layermenu_new", menu))
        return EventNotHandled;
    menu.popUp(View::convert(where, layers.listView(), {}));
    menu.dispose();
    return NoError;
}
