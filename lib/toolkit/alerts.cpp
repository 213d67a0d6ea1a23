/*
 * Shows alerts, or hands them to a function that answers in place of the user. The simpler calls
 * all end in ShowAlert, which asks that function first and runs the platform's alert if it gives
 * no answer. Sheets share the way an alert is put together but go straight to the platform, even
 * while such a function is set.
 */
#include "toolkit/alerts.h"

#include <utility>

#include "platform/alert.h"
#include "toolkit/alertoutput.h"
#include "zuvcore/messages.h"

using Platform::Alert;

namespace {

AlertOutput alertOutput;

Alert makeAlert(const std::wstring& message, const std::wstring& explanation, AlertKind kind,
                const std::wstring& otherText) {
    Alert alert{.message = message, .explanation = explanation, .otherText = otherText};
    alert.cancel = kind == AlertKind::CautionWithCancel || kind == AlertKind::NoteWithCancel;
    switch (kind) {
        case AlertKind::Note:
        case AlertKind::NoteWithCancel:
            alert.kind = Alert::Kind::Note;
            break;
        case AlertKind::Caution:
        case AlertKind::CautionWithCancel:
            alert.kind = Alert::Kind::Caution;
            break;
        default:
            alert.kind = Alert::Kind::Stop;
    }
    return alert;
}

}  // namespace

AlertOutput SetAlertOutput(AlertOutput output) { return std::exchange(alertOutput, std::move(output)); }

int ShowAlert(const std::wstring& message, const std::wstring& explanation, AlertKind kind,
              const std::wstring& otherText) {
    // Works on a copy, so the function stays alive during the call even if it sets another output
    // itself.
    if (const AlertOutput output = alertOutput)
        if (const int answer = output(explanation.empty() ? message : message + L" " + explanation, kind))
            return answer;
    return runAlert(makeAlert(message, explanation, kind, otherText));
}

bool AlertText(const std::wstring& message, const std::wstring& explanation, AlertKind kind) {
    // Only button 1 counts as yes, whether pressed or answered by the output function; any other
    // number gives false.
    return ShowAlert(message, explanation, kind) == 1;
}

bool AlertMessage(std::uint32_t message, AlertKind kind) {
    std::wstring text;
    Zuv::GetResourceString(message, text);
    return AlertText(text, {}, kind);
}

Platform::Status ShowAlertSheet(const std::wstring& message, const std::wstring& explanation, AlertKind kind,
                                const AlertSheetTexts& texts, Platform::Window parent) {
    Alert alert = makeAlert(message, explanation, kind, texts.other);
    // Empty texts are skipped, so that the alert keeps the button texts it starts with.
    if (!texts.ok.empty()) alert.defaultText = texts.ok;
    if (!texts.cancel.empty()) alert.cancelText = texts.cancel;
    return showAlertSheet(alert, parent);
}
