#pragma once

#include <cstdint>
#include <string>

#include "platform/window.h"

// Messages and questions to the user. Each waits for the answer, except the sheet.

enum class AlertKind { Note = 0, Caution = 1, Stop = 2, CautionWithCancel = 4, NoteWithCancel = 5 };

// The button that was pressed: 1 OK, 2 Cancel, 3 the other one, which shows when it has a text. What couldn't
// be shown counts as cancelled.
int ShowAlert(const std::wstring& message, const std::wstring& explanation, AlertKind kind,
              const std::wstring& otherText = {});

// True when the user agrees. The second one's message goes by its number.
bool AlertText(const std::wstring& message, const std::wstring& explanation, AlertKind kind);
bool AlertMessage(std::uint32_t message, AlertKind kind);

// Hangs the question on the parent, which hears the answer as a command (Platform::AlertCommand). Empty texts
// give the usual buttons.
struct AlertSheetTexts {
    std::wstring ok, cancel, other;
};
Platform::Status ShowAlertSheet(const std::wstring& message, const std::wstring& explanation, AlertKind kind,
                                const AlertSheetTexts& texts, Platform::Window parent);
