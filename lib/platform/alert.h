#pragma once

#include <string>

#include "platform/window.h"

namespace Platform {

struct Alert {
    enum class Kind { Note, Caution, Stop };

    Kind kind = Kind::Note;
    std::wstring message;
    std::wstring explanation;          // none when empty
    std::wstring defaultText = L"OK";  // button 1
    bool cancel = false;               // button 2
    std::wstring cancelText = L"Cancel";
    std::wstring otherText;  // button 3, none when empty
};

// Blocks the program's other windows until the user answers with a button. An alert that can't be shown, or
// that the end of the program takes away, counts as button 2.
int runAlert(const Alert& alert);

// Hangs the alert on the parent as a sheet and returns at once. The sheet goes with the answer, which reaches
// the parent as one of these commands.
Status showAlertSheet(const Alert& alert, Window parent);
namespace AlertCommand {
inline constexpr Code Default = "ok  "_code, Cancel = "not!"_code, Other = "othr"_code;
}

}  // namespace Platform
