#pragma once

#include <filesystem>
#include <functional>

#include "platform/alert.h"

class QWidget;

namespace Platform::Internal {

// The buttons with which the user answers an alert or a file dialog have control ids of this signature: 1
// agrees, 2 cancels, 3 is the other one.
inline constexpr Code AnswerSignature = "answ"_code;

// Calls the function with the number of the button that the user presses in the window.
void onAnswer(Window window, std::function<void(int button)> answered);

// Returns at once; the function is called when the sheet has gone.
Status showAlertSheet(const Alert& alert, Window parent, std::function<void(int button)> answered);

// runAlert over a panel of Qt's own, whose fields take the keys before any window does: they let go of them
// meanwhile.
int runAlertOver(const QWidget& panel, const Alert& alert);
// Asks there whether a file that exists is to be written over.
bool mayReplace(const QWidget& panel, const std::filesystem::path& file);

}  // namespace Platform::Internal
