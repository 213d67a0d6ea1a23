/*
 * Runs a text field from typing to the end of the edit. Keys arrive in typed and menu commands in
 * command; both, like a loss of the focus, lead to commit, which puts the text in force and tells
 * the window. Two copies of the text are kept: lastSet is what the program showed last, and
 * inForce is what Escape goes back to. Commands chosen while somebody types are passed on to the
 * document's window, with static flags that keep an event from going round in circles.
 */
#include "toolkit/textcontrol.h"

#include <utility>

#include "platform/helptag.h"
#include "platform/input.h"
#include "platform/runloop.h"
#include "toolkit/cursors.h"
#include "toolkit/sliderbutton.h"
#include "zuvcore/characters.h"

using namespace Platform;

namespace {

// Marks something as under way, so that it doesn't happen again inside itself.
class Once {
public:
    explicit Once(bool& itsFlag) : flag(itsFlag) { flag = true; }
    ~Once() { flag = false; }
    Once(const Once&) = delete;
    Once& operator=(const Once&) = delete;

private:
    bool& flag;
};

}  // namespace

bool isEditingCommand(Code command) {
    return command == "cut "_code || command == "copy"_code || command == "past"_code ||
           command == "clea"_code || command == "sall"_code;
}

// Choosing a command ends the edit, unless the field carries it out itself. A question for the
// status doesn't when it only matches a key to an item without the Command key: with a plain b as
// some item's key, typing b would otherwise end the edit at each such letter.
bool endsEdit(const Event& event) {
    const Command command = event.valueOr(Params::Command, {});
    if (isEditingCommand(command.id)) return false;
    const bool isForKey = event.valueOr(Params::MenuContext, 0) & KeyMatching;
    const bool isTyped = command.menu && command.menu.item(command.item).keyModifiers() & MenuKey::NoCommand;
    return event.is(Events::CommandProcess) || !(isForKey && isTyped);
}

// True only when the focus has really gone, as clearFocus returns a status that is zero on
// success.
bool leavePalette(View field) {
    const Window window = field.window();
    return window.level() == WindowLevel::Floating && window.focus() == field && !window.clearFocus();
}

TypingRules& typingRules() {
    static auto& rules = *new TypingRules;
    return rules;
}

Status TextControl::attach(Window window, int controlId) {
    if (const Status status = AnyControl::attach(window, controlId)) return status;
    installHandler(control(),
                   {Events::CommandUpdateStatus, Events::CommandProcess, Events::ControlSetFocusPart,
                    Events::ControlGetClickActivation, Events::TextInput});
    lastSet = inForce = getText();
    HelpContent help;
    // Asked once, before refreshTag can set a tag, which would then pass for the field's own.
    hasOwnHelp = getHelp(control(), help) == NoError && !help.empty();
    return NoError;
}

std::wstring TextControl::getText() const { return control().text(); }

// Compares with the text set last, not with the one in the field. After setText of 12 and typing
// 123, another setText of 12 leaves 123 standing, so a panel may refresh its fields while somebody
// types.
void TextControl::setText(const std::wstring& text) {
    inForce = text;
    if (text == lastSet) return;
    lastSet = text;
    control().setText(text);
    refreshTag();
}

void TextControl::showText(const std::wstring& text) {
    // Taking the typed text for the one set last makes setText see the difference and write.
    lastSet = getText();
    setText(text);
}

void TextControl::setTextColour(std::uint8_t red, std::uint8_t green, std::uint8_t blue) {
    control().setTextColour(Colour::fromBGR(blue, green, red));
}

void TextControl::setEnabled(bool enabled) {
    AnyControl::setEnabled(enabled);
    refreshTag();
}

void TextControl::setMultiLine() { multiLine = true; }
void TextControl::setSingleCharacter() { singleCharacter = true; }

void TextControl::refreshTag() {
    if (hasOwnHelp) return;
    const bool isCutOff = !isEnabled() && !lastSet.empty() &&
                          measureText(lastSet, SystemFont::System).width > control().bounds().width;
    // An empty text also removes the tag from when the field was disabled or its text longer.
    setHelp(control(), {isCutOff ? lastSet : std::wstring(), {}});
}

// The window may do away with the field when it hears of it.
void TextControl::commit() {
    // showValue may rewrite the field, so the text is read again after it. The window is told even
    // when nothing was typed.
    if (getText() != inForce) showValue();
    inForce = getText();
    notifyChanged(0);
}

Status TextControl::handleEvent(HandlerCall& call, const Event& event) {
    if (event.is(Events::TextInput)) return typed(call, event);
    if (event.eventClass() == Events::CommandClass) return command(event);
    if (!event.is(Events::ControlSetFocusPart)) return AnyControl::handleEvent(call, event);

    const int part = event.valueOr(Params::Part, 0);
    if (multiLine) {
        notifyChanged(0, part);
        return EventNotHandled;
    }
    // A click into the field comes with a part above 0: nothing is at its end then.
    static bool reporting = false;  // what the window does about it may move the focus again
    if (part <= 0 && !reporting) {
        // The flag is static because the field may be gone by the time it is reset.
        const Once once(reporting);
        commit();
    }
    return EventNotHandled;
}

Status TextControl::typed(HandlerCall& call, const Event& event) {
    const std::wstring text = event.valueOr(Params::Text, {});
    const std::uint32_t modifiers = event.valueOr(Params::KeyModifiers, 0);
    // Up and down arrows step the value of the slider button, if there is one. The keys are then
    // treated like any others.
    if (CSliderButton* const stepper = slider())
        for (const wchar_t c : text)
            if (c == KeyChar::Up || c == KeyChar::Down)
                stepper->nudge(c == KeyChar::Up, modifiers & (ShiftKey | RightShiftKey));

    const bool empties =
        text == std::wstring(1, KeyChar::Backspace) || text == std::wstring(1, KeyChar::Delete);
    // Of several characters the last counts: ab leaves b. Keys that neither print nor empty the
    // field go on to the code below.
    if (singleCharacter && !text.empty() && (empties || Zuv::IsPrintable(text.back()))) {
        showText(empties ? std::wstring() : text.substr(text.size() - 1));
        notifyChanged(0);
        return NoError;
    }
    if (text.size() == 1) {
        if (const auto& find = typingRules().toolKey)
            if (const std::function<void()> adjustTool = find(text[0], modifiers)) {
                // What was typed takes effect before the tool changes. The key itself goes no
                // further, so it doesn't end up in the text.
                commit();
                adjustTool();
                return NoError;
            }
        if (text[0] == KeyChar::Enter || (text[0] == KeyChar::Return && !multiLine)) {
            // Fetched first, since the field may no longer exist after the commit.
            const Window window = control().window();
            // Leaving a palette takes the focus away, which already commits; a second commit here
            // would report the edit twice.
            if (!leavePalette(control())) commit();
            return window.defaultButton() ? EventNotHandled : NoError;  // the key presses it
        }
        // The key is still passed on after this, so that a dialog can react to it too.
        if (text[0] == KeyChar::Escape && !multiLine && getText() != inForce) control().setText(inForce);
    }
    if (!singleCharacter) return EventNotHandled;
    // The key has to reach the field first, so that the report comes after its effect.
    const Status status = call.callNext(event);
    notifyChanged(0);
    return status;
}

// While somebody types into a palette, the menus still work on the document.
Status TextControl::command(const Event& event) {
    const Command command = event.valueOr(Params::Command, {});
    if (isEditingCommand(command.id)) return EventNotHandled;
    const bool isUpdate = event.is(Events::CommandUpdateStatus);
    const auto& find = typingRules().documentWindow;
    const Window document = find ? find() : Window();
    if (document) {
        static bool forwarding[2] = {};
        // One flag each for status questions and for commands: if the document's window sends the
        // event back here, it ends, but a command may still ask for a status on its way.
        if (forwarding[isUpdate]) return EventNotHandled;
        const Once once(forwarding[isUpdate]);
        // What was typed may be the change that a command is there for.
        if (endsEdit(event) && (!isUpdate || getText() != inForce)) commit();
        return send(event, document);
    }
    // Without a document window a command still ends the edit, but only a changed text is
    // reported.
    if (!isUpdate && endsEdit(event) && getText() != inForce) commit();
    if (!isUpdate || (command.id != "undo"_code && command.id != "redo"_code)) return EventNotHandled;
    // With no document to undo anything in, both items are greyed, and nobody else is asked.
    if (command.menu) command.menu.item(command.item).setEnabled(false);
    return NoError;
}

void RunFieldDialog(Window dialog, TextControl& field, const std::wstring& text) {
    field.setText(field.getText());  // what was typed the last time is to go, also for the same text
    field.setText(text);
    dialog.show();
    dialog.select();
    // Without this, advanceFocus would move on from the field where the last run of the dialog
    // ended.
    dialog.clearFocus();
    dialog.advanceFocus();
    runModalLoop(dialog);
    dialog.hide();
    LoadCursorTable(CursorId());
}
