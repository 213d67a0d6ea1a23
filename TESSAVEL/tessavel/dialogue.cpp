/*
 * Passes what the engine asks and tells on to the toolkit's alerts, the extent dialog and the
 * status bar of the document views. Requests for the wait cursor are counted, so that nested ones
 * share a single cursor.
 */
#include "tessavel/dialogue.h"

#include "tessavel/documentwindow/documentviews.h"
#include "tessavel/properties/extentdialog.h"
#include "tessavel/scripts/alertsnoted.h"
#include "tessavel/tessavelapp.h"
#include "toolkit/alerts.h"
#include "toolkit/progress.h"
#include "zuvcore/messages.h"

bool Dialogue::isQuiet() { return TheApp().quiet; }

bool Dialogue::alertText(const std::wstring& message, const std::wstring& explanation, AlertKind kind) {
    // The engine asks whether to go on. Scripts do, until the user presses Escape.
    if (AlertsNoted::areOn() && kind == AlertKind::CautionWithCancel) {
        if (UserCancelled()) return false;
        kind = AlertKind::Caution;
    }
    return AlertText(message, explanation, kind);
}

bool Dialogue::askImageExtent(VumoDocument& document, CanvasMargins& margins) {
    return RunImageExtentDialog(document, margins);
}

void Dialogue::showStatusMessage(std::uint32_t message) {
    Views().showStatusMessage(Zuv::MessageText(message));
}

void Dialogue::showStatusText(const std::wstring& text) { Views().showStatusMessage(text); }

void Dialogue::hideProgressWindow() { Views().hideStatusMessage(); }

void WorkProgress::end() {
    // The window's own ending comes first; the views are told only once it has returned.
    ProgressWindow::end();
    Views().workEnded();
}

void Dialogue::showWaitCursor(bool show) {
    // Calls with true and false must pair up. True, true, false leaves 1 and the cursor stays; one
    // more false makes 0 and drops it.
    waits += show ? 1 : -1;
    if (waits == 0)
        waiting.reset();
    else if (!waiting)
        waiting.emplace();
}
