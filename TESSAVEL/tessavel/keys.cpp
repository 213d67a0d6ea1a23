#include "platform/control.h"
#include "platform/eventkinds.h"
#include "platform/input.h"
#include "tessavel/cutouts/cutoutoperations.h"
#include "tessavel/documentwindow/lockdisplaystate.h"
#include "tessavel/documentwindow/macvumodocument.h"
#include "tessavel/documentwindow/viewtools.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/shortcuts/shortcutlist.h"
#include "tessavel/tessavelapp.h"
#include "tessavel/tools/toolbox.h"
#include "tessavel/tools/toolcommands.h"
#include "tessavel/tools/toolpanels.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/toolboxstate.h"

// Keys that no control and no window has taken. The menus come after them.

using namespace Platform;

namespace {

// The front document's view while the keys go to its window, else null.
VumoView* typedInto(VumoView* front) {
    return front && Window::userFocus() == front->window() ? front : nullptr;
}

bool blocksDocuments(Window window) {
    const WindowClass is = window.windowClass();
    return window.exists() &&
           (is < WindowClass::Floating || is == WindowClass::Sheet || is == WindowClass::SheetAlert);
}

}  // namespace

Window CTessavelApp::documentBehindFields() const {
    const VumoView* front = frontDocumentView();
    return front && !blocksDocuments(Window::userFocus()) ? front->window() : Window();
}

bool CTessavelApp::isTyping() {
    const Code kind = Control(Window::userFocus().focus()).kind();
    return kind == ControlKind::EditText || kind == ControlKind::UnicodeEditText;
}

void CTessavelApp::noteModifiers(std::uint32_t modifiers) {
    noteHeldKeys(modifiers);
    VumoView* const view = typedInto(frontDocumentView());
    // The key may have opened a dialog with another one: it has the keys now.
    if (!view && !(modifiers & (OptionKey | RightOptionKey))) EndHeldColourPick();
    if (!view) return;
    view->modifiersChanged(modifiers);
    if (GetActiveApplicator())
        if (CToolUI* panel = ToolPanel(Toolbox().toolMode)) panel->modifiersChanged();
}

Status CTessavelApp::handleKey(const Event& event) {
    VumoView* const front = frontDocumentView();
    if (isCancelKey(event)) {
        if (!front || blocksDocuments(Window::userFocus())) return EventNotHandled;
        // In a palette it ends what is under way in the document; else it leads back there.
        if (!typedInto(front))
            return event.is(Events::KeyDown) && front->cancelInteraction() ? NoError : EventNotHandled;
        if (!event.is(Events::KeyUp)) front->cancelOrLeaveFullScreen();
        return NoError;
    }
    std::uint32_t modifiers = 0, code = 0;
    char32_t character = 0;
    if (event.get(Params::KeyModifiers, modifiers) || event.get(Params::KeyCharacter, character) ||
        event.get(Params::KeyCode, code))
        return EventNotHandled;
    VumoView* const view = typedInto(front);
    const bool down = event.is(Events::KeyDown);

    if (!event.is(Events::KeyRepeat)) {
        const bool isSpace = character == KeyChar::Space || character == KeyChar::OptionSpace;
        const bool locksDisplay = !isTyping() && matchesShortcut(character, modifiers, LockDisplayKey, code);
        if (isSpace) spaceHeld = down;
        if (locksDisplay) LockDisplayState::instance().press(down);
        if ((isSpace || locksDisplay) && view) view->modifiersChanged(modifiers);
    }
    if (event.is(Events::KeyUp)) return EventNotHandled;
    if (view && !(modifiers & ~CapsLock) && !IsCommandKey(character, modifiers, code) &&
        StepByKeyWithoutShift(code))
        return NoError;
    // On many keyboards + and - need Shift: Command and the key alone zoom as well.
    const std::uint32_t besides = modifiers & ~(CommandKey | ShiftKey | RightShiftKey | CapsLock);
    if (view && modifiers & CommandKey && !besides && character != '-' && character != '+') {
        const char32_t withShift = translateKey(code, ShiftKey);
        if (withShift == '-') view->zoomOut(false);
        if (withShift == '+') view->zoomIn(false);
    }
    if (!down) return EventNotHandled;

    // Without this, a key that has nothing to undo would go on to whatever else answers it. Tools that are
    // busy have an undo of their own.
    if (!front || !AreToolsBusy()) {
        const PaintingState* state = front ? &front->document().paintingState : nullptr;
        if (matchesShortcut(character, modifiers, UndoKey) && !(state && state->canUndo())) return NoError;
        if (matchesShortcut(character, modifiers, RedoKey) && !(state && state->canRedo())) return NoError;
    }

    if (character == KeyChar::Tab && view && TheCutoutManager().isPickingSelection()) {
        TheCutoutManager().selectBehind();
        return NoError;
    }
    if (character == KeyChar::Tab) {
        if (!blocksDocuments(Window::userFocus())) toggleHiddenPalettes();
        return EventNotHandled;
    }
    return EventNotHandled;
}
