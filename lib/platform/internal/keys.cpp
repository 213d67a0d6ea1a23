#include <QApplication>
#include <unordered_map>

#include "platform/input.h"
#include "platform/internal/dispatch.h"
#include "platform/internal/input.h"

// The way of a key: user focus, menus, text.
namespace Platform {
namespace Internal {
namespace {

std::uint32_t modifiers = 0;  // as the last event left them

char32_t specialCharacter(int key) {
    switch (key) {
        case Qt::Key_Home:
            return KeyChar::Home;
        case Qt::Key_End:
            return KeyChar::End;
        case Qt::Key_PageUp:
            return KeyChar::PageUp;
        case Qt::Key_PageDown:
            return KeyChar::PageDown;
        case Qt::Key_Enter:
            return KeyChar::Enter;
        case Qt::Key_Return:
            return KeyChar::Return;
        case Qt::Key_Left:
            return KeyChar::Left;
        case Qt::Key_Right:
            return KeyChar::Right;
        case Qt::Key_Up:
            return KeyChar::Up;
        case Qt::Key_Down:
            return KeyChar::Down;
        case Qt::Key_Escape:
            return KeyChar::Escape;
        case Qt::Key_Backspace:
            return KeyChar::Backspace;
        case Qt::Key_Delete:
            return KeyChar::Delete;
        case Qt::Key_Tab:
        case Qt::Key_Backtab:
            return KeyChar::Tab;
        default:
            return 0;
    }
}

char32_t characterOf(const QKeyEvent& event) {
    if (const char32_t special = specialCharacter(event.key())) return special;
    // With the Ctrl key down the text is a control character or none: the key tells which sign it has.
    const auto typed = event.text().toUcs4();
    if (!typed.isEmpty() && typed[0] >= ' ' && typed[0] != KeyChar::Delete) return typed[0];
    if (event.key() <= 0 || event.key() >= Qt::Key_Escape) return 0;
    return event.modifiers() & Qt::ShiftModifier ? char32_t(event.key())
                                                 : QChar::toLower(char32_t(event.key()));
}

std::uint32_t codeOf(const QKeyEvent& event) {
    return event.nativeScanCode() ? event.nativeScanCode() : std::uint32_t(event.key());
}

// What each key has written so far, plain and with Shift: what Qt doesn't say of a layout is learnt from use.
struct Signs {
    char32_t plain = 0, shifted = 0;
};
auto& learntSigns() {
    static auto& all = *new std::unordered_map<std::uint32_t, Signs>;
    return all;
}

void learn(std::uint32_t code, char32_t character, std::uint32_t with) {
    if (character < ' ' || (with & (OptionKey | CapsLock))) return;
    (with & ShiftKey ? learntSigns()[code].shifted : learntSigns()[code].plain) = character;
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

void changeModifiers(std::uint32_t now) {
    if (now == modifiers) return;
    modifiers = now;
    Event event(Events::KeyModifiersChanged);
    event.set(Params::KeyModifiers, now);
    send(event, EventTarget::userFocus());
}

void pressButton(const Event& key, const WindowBody& window) {
    const char32_t character = key.valueOr(Params::KeyCharacter, 0);
    const bool confirms = character == KeyChar::Return || character == KeyChar::Enter;
    const View button(confirms ? window.defaultButton : isCancelKey(key) ? window.cancelButton : 0);
    if (!button.exists() || !button.isEnabled()) return;
    Event hit(Events::ControlHit);
    hit.set(Params::View, button).set(Params::Part, 1);
    send(hit, button);
}

}  // namespace

bool takesKey(QWidget& widget, QKeyEvent& event) {
    const ViewBody* view = ViewBody::around(&widget);
    if (view && view->isGuest()) return false;
    if (!view && &widget != &workspaceArea()) return false;  // a dialog or menu of Qt's

    const bool down = event.type() == QEvent::KeyPress;
    if (const std::uint32_t modifier = modifierOf(event.key())) {
        if (modifier == CapsLock)
            changeModifiers(down ? modifiers ^ CapsLock : modifiers);
        else
            changeModifiers(down ? modifiers | modifier : modifiers & ~modifier);
        return true;
    }
    modifiers = modifiersOf(event.modifiers()) | (modifiers & CapsLock);
    if (!down && event.isAutoRepeat()) return true;

    Event own(!down ? Events::KeyUp : event.isAutoRepeat() ? Events::KeyRepeat : Events::KeyDown);
    own.set(Params::KeyCharacter, characterOf(event)).set(Params::KeyCode, codeOf(event));
    own.set(Params::KeyModifiers, modifiers).set(QtKey, &event);
    if (down) learn(codeOf(event), characterOf(event), modifiers);
    if (isTracking()) {
        if (down && isCancelKey(own)) noteMouse({MouseStep::Cancelled, mouseLocation(), modifiers});
        return true;
    }
    send(own, EventTarget::userFocus());
    return true;
}

// Nobody took the key: it belongs to the menus, else it types.
Status standardOfKey(const Event& event) {
    if (!event.is(Events::KeyDown) && !event.is(Events::KeyRepeat)) return EventNotHandled;
    const char32_t character = event.valueOr(Params::KeyCharacter, 0);
    const std::uint32_t with = event.valueOr(Params::KeyModifiers, 0);
    const QKeyEvent* key = event.valueOr(QtKey, nullptr);
    if (chooseByKey(character, with, key ? key->key() : 0)) return NoError;

    Event text(Events::TextInput);
    text.set(Params::KeyModifiers, with).set(QtKey, event.valueOr(QtKey, nullptr));
    text.set(Params::Text,
             character && !(with & CommandKey) ? std::wstring(1, wchar_t(character)) : std::wstring());
    const Status status = send(text, EventTarget::userFocus());
    if (status != EventNotHandled) return status;
    if (const auto* window = find<WindowBody>(Window::userFocus())) pressButton(event, *window);
    return NoError;
}

}  // namespace Internal

std::uint32_t currentModifiers() { return Internal::modifiers; }

char32_t translateKey(std::uint32_t keyCode, std::uint32_t modifiers) {
    const auto found = Internal::learntSigns().find(keyCode);
    if (found == Internal::learntSigns().end()) return 0;
    const Internal::Signs signs = found->second;
    const bool shift = modifiers & (ShiftKey | RightShiftKey);
    return shift ? signs.shifted : signs.plain;
}

bool isCancelKey(const Event& event) {
    if (event.eventClass() != Events::KeyboardClass) return false;
    const char32_t character = event.valueOr(Params::KeyCharacter, 0);
    return character == KeyChar::Escape ||
           (character == '.' && (event.valueOr(Params::KeyModifiers, 0) & CommandKey));
}

}  // namespace Platform
