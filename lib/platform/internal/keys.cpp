/*
 * Turns Qt's key events into the program's keyboard events and keeps the modifier state between
 * them. takesKey sorts each key: modifiers only change the shared state, presses during mouse
 * tracking become steps of that tracking, and the rest go to the user focus. A press that no
 * handler took ends in standardOfKey, which tries the menus, then text, then the buttons of the
 * window. The state is written only in changeModifiers, so every change is also told as an event.
 */
#include <QApplication>
#include <set>
#include <string_view>

#include "platform/input.h"
#include "platform/internal/dispatch.h"
#include "platform/internal/focus.h"
#include "platform/internal/input.h"
#include "platform/internal/x11.h"

// The way of a key: user focus, menus, text.
namespace Platform {
namespace Internal {
namespace {

// AltGr is kept apart from these bits, so key events built by eventOf don't carry it.
std::uint32_t modifiers = 0;  // as the last event left them
bool altGrHeld = false;

std::uint32_t withAltGr(std::uint32_t bits) { return bits | (altGrHeld ? RightOptionKey : 0); }

// Read in both directions, and the first match wins. Tab stands before Backtab, so KeyChar::Tab
// leads back to Qt::Key_Tab although two keys give that character.
constexpr struct {
    int key;
    char32_t character;
} specialKeys[] = {
    {Qt::Key_Home, KeyChar::Home},     {Qt::Key_End, KeyChar::End},
    {Qt::Key_PageUp, KeyChar::PageUp}, {Qt::Key_PageDown, KeyChar::PageDown},
    {Qt::Key_Enter, KeyChar::Enter},   {Qt::Key_Return, KeyChar::Return},
    {Qt::Key_Left, KeyChar::Left},     {Qt::Key_Right, KeyChar::Right},
    {Qt::Key_Up, KeyChar::Up},         {Qt::Key_Down, KeyChar::Down},
    {Qt::Key_Escape, KeyChar::Escape}, {Qt::Key_Backspace, KeyChar::Backspace},
    {Qt::Key_Delete, KeyChar::Delete}, {Qt::Key_Tab, KeyChar::Tab},
    {Qt::Key_Backtab, KeyChar::Tab},
};

}  // namespace

char32_t specialCharacter(int key) {
    // Counts on the twelve characters following one another as Qt's keys do: F3 is Key_F1 + 2 and
    // becomes KeyChar::F1 + 2. qtKeyOf undoes the same sum.
    if (key >= Qt::Key_F1 && key <= Qt::Key_F12) return KeyChar::F1 + char32_t(key - Qt::Key_F1);
    for (const auto& special : specialKeys)
        if (special.key == key) return special.character;
    return 0;
}

namespace {

char32_t characterOf(const QKeyEvent& event) {
    if (const char32_t special = specialCharacter(event.key())) return special;
    // With the Ctrl key down the text is a control character or none: the key tells which sign it has.
    const auto typed = event.text().toUcs4();
    // Ctrl+A types U+0001, which is below the space, so it falls through to the key code.
    if (!typed.isEmpty() && typed[0] >= ' ' && typed[0] != KeyChar::Delete) return typed[0];
    // Below Key_Escape Qt's key codes are the characters themselves; from there on they are keys
    // without a sign.
    if (event.key() <= 0 || event.key() >= Qt::Key_Escape) return 0;
    // Qt names letter keys by their capitals: Key_A is 0x41, so Ctrl+A gives 'a' and Ctrl+Shift+A
    // gives 'A'.
    return event.modifiers() & Qt::ShiftModifier ? char32_t(event.key())
                                                 : QChar::toLower(char32_t(event.key()));
}

// Marks the code of a key whose keyboard can't be asked: Wayland's, and none at all, as tests send them. The
// rest is its plain character.
constexpr std::uint32_t NoScanCode = 1u << 31;

// Off X11, Key_A becomes 0x80000041. translateKey looks at the top bit to tell which of the two
// kinds of code it was given.
std::uint32_t codeOf(const QKeyEvent& event) {
    return isOnX11() && event.nativeScanCode() ? event.nativeScanCode()
                                               : NoScanCode | std::uint32_t(event.key());
}

std::uint32_t modifierOf(int key) {
    switch (key) {
        case Qt::Key_Control:
            return CommandKey;
        case Qt::Key_Shift:
            return ShiftKey;
        case Qt::Key_Alt:
            return OptionKey;
        case Qt::Key_Meta:
        case Qt::Key_Super_L:
        case Qt::Key_Super_R:
            return ControlKey;
        case Qt::Key_CapsLock:
            return CapsLock;
        default:
            return 0;
    }
}

void changeModifiers(std::uint32_t now, bool altGr) {
    // noteModifiers runs for every ordinary key, so without this check each one would send an
    // event with nothing new in it.
    if (now == modifiers && altGr == altGrHeld) return;
    // Stored before the event is sent, so that a handler asking currentModifiers already gets the
    // new state.
    modifiers = now;
    altGrHeld = altGr;
    Event event(Events::KeyModifiersChanged);
    event.set(Params::KeyModifiers, withAltGr(now));
    send(event, EventTarget::userFocus());
}

void pressButton(const Event& key, const WindowBody& window) {
    const char32_t character = key.valueOr(Params::KeyCharacter, 0);
    const bool confirms = character == KeyChar::Return || character == KeyChar::Enter;
    // A key that neither confirms nor cancels looks for view 0, the value of a window without such
    // a button.
    const View button(confirms ? window.defaultButton : isCancelKey(key) ? window.cancelButton : 0);
    if (button.exists() && button.isEnabled()) hitButton(button);
}

}  // namespace

void noteModifiers(Qt::KeyboardModifiers now) {
    // Qt's modifiers have no bit for Caps Lock, so the one noted at its key press is carried over.
    changeModifiers(modifiersOf(now) | (modifiers & CapsLock), altGrHeld);
}

void noteAltGr(bool held) { changeModifiers(modifiers, held); }

std::uint32_t mouseModifiersOf(Qt::KeyboardModifiers now) { return withAltGr(modifiersOf(now)); }

int qtKeyOf(char32_t character) {
    if (character >= KeyChar::F1 && character < KeyChar::F1 + 12)
        return Qt::Key_F1 + int(character - KeyChar::F1);
    for (const auto& special : specialKeys)
        if (special.character == character) return special.key;
    // Qt's letter keys are the capitals, so 'a' becomes 0x41, Key_A.
    return int(QChar::toUpper(character));
}

namespace {

Event eventOf(QKeyEvent& event) {
    Event own(event.type() == QEvent::KeyRelease ? Events::KeyUp
              : event.isAutoRepeat()             ? Events::KeyRepeat
                                                 : Events::KeyDown);
    own.set(Params::KeyCharacter, characterOf(event)).set(Params::KeyCode, codeOf(event));
    // The event holds a bare pointer to Qt's event, which is good only while that one is being
    // handled. Handlers must not keep it.
    own.set(Params::KeyModifiers, modifiers).set(QtKey, &event);
    return own;
}

}  // namespace

std::unique_ptr<QKeyEvent> asRepeat(const QObject& receiver, const QEvent& event) {
    struct Repeat : QKeyEvent {
        // The flag is a protected member of QKeyEvent, so only a derived class can set it on the
        // copy.
        explicit Repeat(const QKeyEvent& press) : QKeyEvent(press) { m_autoRepeat = true; }
    };
    // Never destroyed, so it can be used however late an event comes.
    static auto& held = *new std::set<std::uint32_t>;  // the codes of keys
    // As it comes from the desktop, not again later.
    if (!receiver.isWindowType() || !event.spontaneous() || !isOnX11()) return {};
    if (event.type() == QEvent::FocusOut) held.clear();  // somebody else may hear of the end
    if (event.type() != QEvent::KeyPress && event.type() != QEvent::KeyRelease) return {};
    const auto& key = static_cast<const QKeyEvent&>(event);
    // A code already in the set means a press without a release since the last one. Press, press,
    // release of one key: the first is inserted and stays as it is, the second comes back as a
    // repeat, the release removes the code.
    if (event.type() == QEvent::KeyRelease)
        held.erase(key.nativeScanCode());
    else if (!held.insert(key.nativeScanCode()).second && !key.isAutoRepeat())
        return std::make_unique<Repeat>(key);
    return {};
}

// The end of a key is always told, also during a drag or in a dialog of Qt's: the program may take it for
// held.
bool takesKey(QWidget& widget, QKeyEvent& event) {
    const ViewBody* view = ViewBody::around(&widget);
    const bool down = event.type() == QEvent::KeyPress, ends = !down && !event.isAutoRepeat();
    const std::uint32_t modifier = modifierOf(event.key());
    // Guests and widgets outside the layer keep their keys, and Qt handles them. Only the end of
    // an ordinary key is told here, to the application, as the focus is not the layer's.
    if (view ? view->isGuest() : &widget != &workspaceArea()) {
        if (ends && !modifier && event.key() != Qt::Key_AltGr)
            send(eventOf(event), EventTarget::application());
        return false;
    }
    if (modifier) {
        // Caps Lock flips at its press and ignores its release, so it stays on until the next
        // press. The others count only while they are down.
        if (modifier == CapsLock)
            changeModifiers(down ? modifiers ^ CapsLock : modifiers, altGrHeld);
        else
            changeModifiers(down ? modifiers | modifier : modifiers & ~modifier, altGrHeld);
        return true;
    }
    if (event.key() == Qt::Key_AltGr) {
        noteAltGr(down);
        return true;
    }
    // Must come before eventOf, which takes its modifiers from the shared state. It also catches
    // up with changes that happened while the keys went elsewhere.
    noteModifiers(event.modifiers());
    // Releases between repeats end here, so a held key gives one KeyDown, then KeyRepeats, and a
    // single KeyUp.
    if (!down && !ends) return true;

    Event own = eventOf(event);
    // Only presses are kept from the focus. A key that doesn't cancel is dropped when it repeats
    // or while a mouse button is down.
    if (isTracking() && down) {
        if (isCancelKey(own)) {
            noteMouse({MouseStep::Cancelled, mouseLocation(), modifiers});
        } else if (!event.isAutoRepeat() && !isButtonDown()) {
            // Kept first, because noting the step ends the wait, and whoever waited may want to
            // pass this key on.
            keepInput(event);
            noteMouse({MouseStep::Key, mouseLocation(), modifiers});
        }
        return true;
    }
    send(own, EventTarget::userFocus());
    return true;
}

bool takesComposedText(QWidget& widget, QInputMethodEvent& event) {
    const ViewBody* view = ViewBody::around(&widget);
    // Text still being composed has no commit string yet and is left to the widget.
    if (event.commitString().isEmpty() || !view || view->isGuest()) return false;
    Event text(Events::TextInput);
    text.set(Params::KeyModifiers, 0).set(Params::Text, event.commitString().toStdWString());
    if (send(text, EventTarget::userFocus()) == EventNotHandled) return false;
    // The finished text was taken by a handler. The widget gets the event without it, so nothing
    // is typed twice but its display of the composition stays right.
    QInputMethodEvent rest(event.preeditString(), event.attributes());  // what is still being composed
    QCoreApplication::sendEvent(&widget, &rest);
    return true;
}

// Nobody took the key: it belongs to the menus, else it types.
Status standardOfKey(const Event& event) {
    if (!event.is(Events::KeyDown) && !event.is(Events::KeyRepeat)) return EventNotHandled;
    const char32_t character = event.valueOr(Params::KeyCharacter, 0);
    const std::uint32_t with = event.valueOr(Params::KeyModifiers, 0);
    // Menus come before text, so a key that chooses an item never types as well.
    if (chooseByKey(character, with, event.valueOr(Params::KeyCode, 0)) || openMenuByKey(character, with))
        return NoError;

    Event text(Events::TextInput);
    text.set(Params::KeyModifiers, with).set(QtKey, event.valueOr(QtKey, nullptr));
    // With Command down, or without a character, the text is empty. The event is still sent, since
    // the focused view can work from QtKey.
    text.set(Params::Text,
             character && !(with & CommandKey) ? std::wstring(1, wchar_t(character)) : std::wstring());
    const Status status = send(text, EventTarget::userFocus());
    // changePalette is asked only when nobody took the text.
    if (status != EventNotHandled || changePalette(event))
        return status == EventNotHandled ? NoError : status;
    const auto* window = find<WindowBody>(Window::userFocus());
    if (!window) return NoError;
    const bool isDialog = window->defaultButton || window->cancelButton;
    if (character == KeyChar::Tab && isDialog)  // nothing in it has the focus yet
        return window->reference().advanceFocus((with & (ShiftKey | RightShiftKey)) != 0);
    // Comes last: a focused view that takes Return as text keeps it from the default button.
    pressButton(event, *window);
    return NoError;
}

}  // namespace Internal

std::uint32_t currentModifiers() { return Internal::withAltGr(Internal::modifiers); }

char32_t translateKey(std::uint32_t keyCode, std::uint32_t modifiers) {
    const bool shift = modifiers & (ShiftKey | RightShiftKey);
    if (!(keyCode & Internal::NoScanCode)) return Internal::characterOnKeyboard(keyCode, shift);
    keyCode &= ~Internal::NoScanCode;  // an American keyboard
    // Each sign is followed by its shifted one, so even places are plain. '1' is at 2 and gives
    // '!' at 3 with Shift; '!' itself goes back to 2 without it. Adding a sign needs its partner
    // too, or all later pairs shift.
    static constexpr std::u32string_view pairs = U"`~1!2@3#4$5%6^7&8*9(0)-_=+[{]}\\|;:'\",<.>/?";
    if (const std::size_t at = pairs.find(char32_t(keyCode)); at != pairs.npos)
        return pairs[at - at % 2 + (shift ? 1 : 0)];
    return shift ? QChar::toUpper(char32_t(keyCode)) : QChar::toLower(char32_t(keyCode));
}

bool isCancelKey(const Event& event) {
    // Escape cancels with whatever modifiers; a period does so only with Command, as it is
    // otherwise text.
    if (event.eventClass() != Events::KeyboardClass) return false;
    const char32_t character = event.valueOr(Params::KeyCharacter, 0);
    return character == KeyChar::Escape ||
           (character == '.' && (event.valueOr(Params::KeyModifiers, 0) & CommandKey));
}

}  // namespace Platform
