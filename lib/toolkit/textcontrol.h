#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "toolkit/anycontrol.h"

// A field to type into. Typing isn't reported; the end of an edit is: Return, Enter, or the focus going
// elsewhere. Escape takes back what was typed since. The fields for numbers and the like (numberfields.h,
// measurefields.h) derive from it.
class TextControl : public AnyControl {
public:
    Platform::Status attach(Platform::Window window, int controlId) override;

    std::wstring getText() const;  // as it stands in the field now
    void setText(const std::wstring& text);
    void setTextColour(std::uint8_t red, std::uint8_t green, std::uint8_t blue);

    // A disabled field shows what it cuts off in a help tag.
    void setEnabled(bool enabled) override;

    // Return breaks the line. The window hears of each change of the focus; one with part 0 ends the edit.
    void setMultiLine();
    // Holds one character, the last that was typed, and reports each. Backspace empties it, whatever it
    // shows.
    void setSingleCharacter();

protected:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;

    // Shows the text also when the user has typed over it since setText.
    void showText(const std::wstring& text);
    // An edit has ended: fields for numbers show what they have made of it.
    virtual void showValue() {}

private:
    Platform::Status typed(Platform::HandlerCall& call, const Platform::Event& event);
    Platform::Status command(const Platform::Event& event);
    void commit();
    void refreshTag();

    std::wstring lastSet;
    std::wstring inForce;  // the text that Escape brings back
    bool multiLine = false, singleCharacter = false;
    bool hasOwnHelp = false;
};

// What a program adds to the keys and commands that reach its text fields. Without it they are only typed.
struct TypingRules {
    // The window of the front document, unless a dialog keeps the user from it: it gets the commands that are
    // chosen while somebody types, once what was typed is in force.
    std::function<Platform::Window()> documentWindow;
    // What the key does to the current tool in place of being typed; nothing for most keys.
    std::function<std::function<void()>(char32_t character, std::uint32_t modifiers)> toolKey;
    // In which the fields for numbers show lengths (zuvcore/units.h): it may be typed behind the number.
    std::function<std::int32_t()> lengthUnit = [] { return 0; };
};
TypingRules& typingRules();

// Return ends the typing in a palette: the next key is the document's again. The field commits as it loses
// the focus. False in dialogs, where the typing goes on.
bool leavePalette(Platform::View field);

// What a field itself does with its text; all other commands are for somebody else.
bool isEditingCommand(Platform::Code command);
// Whether a command, or the question for its status, ends an edit. Somebody who types asks for the status of
// items with plain letters as their keys.
bool endsEdit(const Platform::Event& event);

// Runs a dialog that asks for one text: shows this one, selected, and returns when the dialog's handler has
// ended the modal loop. The handler keeps what the user has decided.
void RunFieldDialog(Platform::Window dialog, TextControl& field, const std::wstring& text);
