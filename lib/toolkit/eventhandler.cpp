/*
 * Connects objects with the platform's events and holds the helpers that event handlers share. An
 * EventHandler owns up to two handlers, and both lead to its handleEvent. CommandStatus answers
 * requests to update a command, in the menu and in the toolbar, and keeps plain-key shortcuts from
 * taking letters away from somebody who types. The last functions turn events into readable text.
 */
#include "toolkit/eventhandler.h"

#include <array>
#include <ostream>

#include "platform/control.h"
#include "platform/program.h"
#include "platform/window.h"

using namespace Platform;

EventHandler::~EventHandler() {
    first.remove();
    second.remove();
}

bool EventHandler::install(Handler& handler, EventTarget target, Kinds kinds) {
    // The function keeps a pointer to this object, so the handler must not outlive it; that is why
    // the destructor removes both.
    handler = Handler::install(
        target, kinds, [this](HandlerCall& call, const Event& event) { return handleEvent(call, event); });
    return static_cast<bool>(handler);
}

bool EventHandler::installHandler(EventTarget target, Kinds kinds) {
    first.remove();
    return install(first, target, kinds);
}

bool EventHandler::installSecondHandler(EventTarget target, Kinds kinds) {
    second.remove();
    return install(second, target, kinds);
}

// Takes away the first handler only. Emptying it makes addEventTypes and removeEventTypes pass
// over it.
void EventHandler::removeHandler() {
    first.remove();
    first = {};
}

bool EventHandler::addEventTypes(Kinds kinds) {
    // A handler that isn't installed counts as success. If the first one fails, the second isn't
    // tried.
    return (!first || first.addKinds(kinds) == NoError) && (!second || second.addKinds(kinds) == NoError);
}

bool EventHandler::removeEventTypes(Kinds kinds) {
    return (!first || first.removeKinds(kinds) == NoError) &&
           (!second || second.removeKinds(kinds) == NoError);
}

EventKind KindOf(ProgramEvent event) { return {program().eventClass, static_cast<std::uint32_t>(event)}; }

void BroadcastUpdateEvent() {
    std::vector<Window> windows;  // a handler may change their order
    for (Window window = Window::first(); window; window = window.next()) windows.push_back(window);
    for (const Window& window : windows) send(Event(KindOf(ProgramEvent::UpdateToolbar)), window);
}

namespace {

// Whether a key without Command, Option or Control belongs to somebody who types.
bool isTypingElsewhere() {
    const Window window = Window::userFocus();
    if (!window.exists()) return false;
    bool keeps = false;
    if (window.getProperty(program().signature, KeepsPlainKeys, keeps) == NoError && keeps) return false;
    // A sheet counts even if nothing in it has the focus.
    return window.focus().exists() || window.windowClass() == WindowClass::Sheet;
}

bool isPlainKey(const MenuItem& item) {
    // Shift alone still makes a plain key, since it types a character too. Any other modifier
    // makes it a real shortcut.
    return item && !item.hasVirtualKey() && (item.keyModifiers() & ~MenuKey::Shift) == MenuKey::NoCommand;
}

}  // namespace

CommandStatus::CommandStatus(const Event& event) {
    event.get(Params::Command, command);
    const bool matchesKeys = event.valueOr(Params::MenuContext, 0) & KeyMatching;
    const MenuItem item(command.menu, command.item);
    if (matchesKeys && isPlainKey(item) && isTypingElsewhere()) {
        // A disabled item doesn't match, so the key is left to the text. isDisabled records this
        // for the caller, as enable doesn't look at it.
        item.setEnabled(false);
        isDisabled = true;
    }
    // An event without a toolbar item is passed on to all windows as UpdateToolbar.
    if (event.get(Params::ToolbarItem, toolbarItem) != NoError) BroadcastUpdateEvent();
}

Status CommandStatus::enable(bool on) const {
    // Either of the two may be absent. The result is always NoError, so a handler can return it
    // directly.
    if (command.menu) MenuItem(command.menu, command.item).setEnabled(on);
    if (toolbarItem) toolbarItem.setEnabled(on);
    return NoError;
}

// Takes the bytes from the highest down. The code 0x64726167 gives 'drag' in quotes; 5 starts with
// a zero byte, which isn't printable, so the whole code is written as the number 5.
std::wstring FourCharCodeText(Code code) {
    std::wstring text = L"'";
    for (int shift = 24; shift >= 0; shift -= 8) {
        const unsigned sign = code >> shift & 0xFF;
        if (sign < 32 || sign > 126) return std::to_wstring(code);
        text += static_cast<wchar_t>(sign);
    }
    return text + L"'";
}

std::wstring CommandIdText(const Event& event) {
    Command command;
    return event.get(Params::Command, command) == NoError ? FourCharCodeText(command.id)
                                                          : L"<missing parameter>";
}

std::wostream& WriteEventName(std::wostream& out, const Event& event) {
    const struct {
        EventKind kind;
        const wchar_t* name;
    } names[] = {
        {Events::CommandProcess, L"process command "},
        {Events::CommandUpdateStatus, L"update command "},
        {Events::KeyDown, L"key down"},
        {Events::KeyUp, L"key up"},
        {Events::MouseDown, L"mouse down"},
        {Events::MouseUp, L"mouse up"},
        {Events::WindowActivated, L"window activated"},
        {Events::WindowClose, L"close window"},
        {Events::WindowClosed, L"window closed"},
        {Events::WindowBoundsChanged, L"window bounds changed"},
        {Events::ControlHit, L"control hit"},
        {Events::ControlClick, L"control click"},
        {Events::ControlDraw, L"draw control"},
        {KindOf(ProgramEvent::ControlUpdated), L"control updated"},
        {KindOf(ProgramEvent::UpdateDisplay), L"update display"},
        {KindOf(ProgramEvent::ViewChanged), L"view changed"},
        {KindOf(ProgramEvent::UpdateToolbar), L"update toolbars"},
        {KindOf(ProgramEvent::MenuOpening), L"menu opening"},
    };
    // The first match is written. Names of command events end with a space because the command's
    // id follows them. An event that isn't listed is written by its class and kind.
    for (const auto& [kind, name] : names) {
        if (!event.is(kind)) continue;
        out << name;
        return event.eventClass() == Events::CommandClass ? out << CommandIdText(event) : out;
    }
    return out << L"class " << FourCharCodeText(event.eventClass()) << L" kind "
               << FourCharCodeText(event.kind());
}
