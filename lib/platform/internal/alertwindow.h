#pragma once

#include <filesystem>
#include <functional>

#include "platform/alert.h"

namespace Platform::Internal {

// The buttons with which the user answers an alert or a file dialog have control ids of this signature: 1
// agrees, 2 cancels, 3 is the other one.
inline constexpr Code AnswerSignature = "answ"_code;

// Calls the function with the number of the button that the user presses in the window.
void onAnswer(Window window, std::function<void(int button)> answered);

// Returns at once; the function is called when the sheet has gone.
Status showAlertSheet(const Alert& alert, Window parent, std::function<void(int button)> answered);

// Asks whether a file that exists is to be written over.
bool mayReplace(const std::filesystem::path& file);

}  // namespace Platform::Internal
