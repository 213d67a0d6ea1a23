/*
 * Posts an event at low priority when the splash window is made, and has the application finish
 * its start when the event loop delivers it. A close event just hides the window and doesn't
 * finish the start.
 */
#include "tessavel/splashwindow.h"

#include "platform/eventkinds.h"
#include "platform/program.h"
#include "tessavel/startup.h"
#include "tessavel/tessavelapp.h"

using namespace Platform;

namespace {

EventKind startUpDone() { return {program().eventClass, 42}; }

}  // namespace

SplashWindow::SplashWindow() : window(MakeLogoWindow("splash", "SplashWindow", controlIds)) {
    // Without a window, the application hears the event itself.
    const EventTarget target = window ? EventTarget(window) : EventTarget::application();
    installHandler(target, {Events::WindowClose, startUpDone()});
    window.show();
    window.select();
    post(Event(startUpDone()).set(Params::PostTarget, target), Priority::Low);
}

SplashWindow::~SplashWindow() {
    removeHandler();
    window.dispose();
}

Status SplashWindow::handleEvent(HandlerCall&, const Event& event) {
    if (event.is(startUpDone())) TheApp().finishStartUp();
    window.hide();
    // Alerts come after the window is hidden, so that it can't cover them.
    if (event.is(startUpDone())) ReportMissingSettings();
    return NoError;
}
