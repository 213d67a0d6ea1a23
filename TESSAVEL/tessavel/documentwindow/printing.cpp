/*
 * Leads the user through page setup and printing, and prints a document as a single page. Both
 * dialogs start from newSession, which brings back the stored page format; page setup stores it
 * again when accepted. Printing goes on in the callback of its dialog, where printDocument opens
 * the job, draws the page and closes the job, and a failure ends in an alert.
 */
#include "platform/printing.h"

#include <new>

#include "tessavel/documentwindow/printedpicture.h"
#include "tessavel/documentwindow/vumoview.h"
#include "toolkit/alerts.h"
#include "tvlmain/document/writtenfile.h"
#include "tvlmain/preferences/preferences.h"
#include "zuvcore/messages.h"
#include "zuvvumo/documentstatus.h"
#include "zuvvumo/filestatus.h"

// A document is printed on one page, in the format that the last page setup has left.

using namespace Platform;

namespace {

Zuv::Handle<PrintSession> newSession() {
    const auto session = Zuv::MakeHandle<PrintSession>();
    Zuv::Handle<PrefDataItem> stored;
    GetPrefPageFormat(stored);
    // If nothing is stored or the bytes can't be read, the session goes on with its own format.
    if (stored && PageFormat::fromBytes(stored->bytes, session->format) == NoError) session->validateFormat();
    return session;
}

Status printDocument(VumoView& view, PrintSession& session) {
    session.settings.firstPage = session.settings.lastPage = 1;  // whatever the user asked for
    if (const Status failed = session.beginDocument()) return failed;
    // If the page can't be begun, endPage is left out, but the document is still closed and gives
    // the result.
    if (session.beginPage() == NoError) {
        const Rect paper = session.format.paperRect(), place = PlaceOnPaper(view.document(), session);
        Context& context = session.pageContext();
        // Turns the y axis to run downwards, then moves the origin to the top left corner of the
        // place. With paper from -18 to 774 and a place at 0, the origin lies 774 up, 18 below the
        // top edge.
        context.scale(1, -1);
        context.translate(place.x - paper.x, place.y - paper.bottom());
        view.printPage(context, {0, 0, place.width, place.height});
        session.endPage();
    }
    return session.endDocument();
}

}  // namespace

void VumoView::pageSetup() {
    newSession()->showPageSetup(ownWindow, [](PrintSession& session, bool accepted) {
        if (accepted) SetPrefPageFormat(Zuv::MakeHandle<PrefDataItem>(session.format.bytes()));
    });
}

void VumoView::print() {
    const auto session = newSession();
    session->settings.jobName = ownWindow.title();
    // The view goes along as a Handle, for the callback may run after print has returned.
    session->showPrint(ownWindow, [view = Zuv::Handle<VumoView>(this)](PrintSession& job, bool accepted) {
        if (!accepted) return;
        Status status;
        try {
            status = printDocument(*view, job);
        } catch (const std::bad_alloc&) {
            status = OutOfMemory;
        }
        // A user who cancels knows it already and gets no alert.
        if (status == NoError || status == PrintingCancelled) return;
        constexpr std::uint32_t notPrinted = 90017;
        AlertText(Zuv::MessageText(notPrinted), WriteErrorText(MacErrorToStatus(status, WriteFailed)),
                  AlertKind::Caution);
    });
}
