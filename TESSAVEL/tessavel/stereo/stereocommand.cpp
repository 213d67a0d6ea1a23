/*
 * Asks for the settings and, if the user agrees, captures the stereo pair and records it as one
 * step to undo. Cancelling records nothing.
 */
#include "tessavel/stereo/stereocommand.h"

#include "tessavel/documentwindow/macvumodocument.h"
#include "tessavel/stereo/stereopairdialog.h"
#include "tessavel/tessavelapp.h"
#include "toolkit/cursors.h"
#include "tvlmain/document/documentchange.h"
#include "tvlmain/program.h"

void StereoPairCommand(MacVumoDocument& document) {
    constexpr int undoLabel = 10554;
    EndPointPick(0);  // the dialog has one of its own
    StereoPairDialog& dialog = TheApp().lasting<StereoPairDialog>();
    if (!dialog.run(document)) return;
    const WaitCursor waiting;
    const ChangesGathered once(document);  // shadows are cast before it shows
    const StereoSettings& settings = dialog.settings();
    // The convergence is a share of NoDepth, so 0.25 becomes a depth of a quarter of NoDepth.
    CaptureStereoPair(document, settings.layout, settings.halfAngle(document),
                      NoDepth * settings.convergence);
    document.paintingState.undoBuffer()->record(undoLabel);
    document.setModified(true);
}
