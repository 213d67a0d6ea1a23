/*
 * Runs a dialog about a document as a sheet on its parent window or, without a parent, in a modal
 * loop. The constructor builds the window, run shows it, and handleEvent calls apply for OK only
 * but close for either way out. A sheet is still open when run returns, so its window has to keep
 * the dialog object alive.
 */
#include "tessavel/properties/documentdialog.h"

#include "platform/input.h"
#include "platform/interfacefile.h"
#include "toolkit/anycontrol.h"
#include "toolkit/opendialogs.h"
#include "tvlmain/cutout/floatingcutoutimp.h"
#include "tvlmain/document/documentoperation.h"
#include "tvlmain/program.h"

using namespace Platform;

namespace {

// The contents of a dialog in a sheet of the same size.
Window makeSheet(Window dialog) {
    // Being the default or cancel button is a matter of the window, so both are read before the
    // contents move and set again on the sheet.
    const View ok = dialog.defaultButton(), cancel = dialog.cancelButton();
    const Window sheet = Window::create(WindowClass::Sheet, {}, dialog.bounds(WindowPart::Content));
    sheet.setTitle(dialog.title());
    EmbedWindowContent(dialog, sheet.contentView());
    sheet.setDefaultButton(ok);
    sheet.setCancelButton(cancel);
    return sheet;
}

}  // namespace

void KeepNewProperties(VumoDocument& document) {
    NoteLastingChange(document);
    if (CFloatingCutoutImp* const cutouts = PlacedCutouts(document)) cutouts->followWorldUnit();
    BroadcastStatusChange();
}

DocumentDialog::DocumentDialog(const std::string& windowName, MacVumoDocument& itsDocument, Window itsParent)
    : document(&itsDocument), parent(itsParent) {
    InterfaceFile file;
    // After a failure no handler is installed; run looks for a window before it does anything.
    if (InterfaceFile::open("fileproperties", file) || file.createWindow(windowName, window)) return;
    if (parent) window = makeSheet(window);
    // Only now, as makeSheet may have put another window in place of the first.
    installHandler(window, {Events::WindowClose, Events::CommandProcess, Events::KeyDown,
                            KindOf(ProgramEvent::ControlUpdated)});
}

DocumentDialog::~DocumentDialog() {
    removeHandler();
    window.dispose();
}

void DocumentDialog::run(const std::shared_ptr<DocumentDialog>& dialog) {
    const Window own = dialog->window, parent = dialog->parent;
    if (!own) return;
    EndPointPick(0);  // the handles of a cutout go by the document's present unit and camera
    if (!parent) {
        runModalLoop(own);
        return;
    }
    if (HasSheet(parent)) return;  // that one is to be answered first
    // Handles nothing: its captured pointer keeps the dialog alive for as long as the window has
    // this handler.
    Handler::install(own, {}, [dialog](HandlerCall&, const Event&) { return EventNotHandled; });
    if (own.showSheet(parent)) own.dispose();
}

void DocumentDialog::close() {
    if (parent) {
        window.hideSheet();
        // The rest is left to end, as this runs inside the window's own event handler.
        end.fireIn(0);
    } else {
        window.hide();
        quitModalLoop(window);
    }
}

Status DocumentDialog::handleEvent(HandlerCall&, const Event& event) {
    const Code command = event.is(Events::CommandProcess) ? event.valueOr(Params::Command, {}).id : 0;
    if (command == "ok  "_code) {
        window.clearFocus();  // what is being typed counts
        apply();
        close();
        return NoError;
    }
    // The cancel command, the close box and the cancel key all go on to close without apply; other
    // events are passed on.
    if (command != "not!"_code && !event.is(Events::WindowClose) && !isCancelKey(event))
        return EventNotHandled;
    close();
    return NoError;
}
