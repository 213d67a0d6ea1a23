/*
 * Shows the progress of long work in a window that stays away while the work is quick. begin()
 * stores the text and stops the clock, the first show() starts it, and later ones open the window
 * once isDue() agrees. end() only hides the window, so the next work uses it again. showStage()
 * goes round the waiting but not the user's wish to see no window.
 */
#include "toolkit/progresswindow.h"

#include <algorithm>

#include "platform/clock.h"
#include "platform/interfacefile.h"
#include "platform/program.h"
#include "platform/workspace.h"
#include "zuvcore/format.h"

using namespace Platform;

ProgressWindow::ProgressWindow(const Delays& itsDelays) {
    wishes.delays = itsDelays;
    SetProgressDisplay(this);
}

ProgressWindow::~ProgressWindow() {
    SetProgressDisplay(nullptr);
    window.dispose();
}

void ProgressWindow::begin(const std::wstring& itsFormat) {
    if (askPreferences) askPreferences(wishes);
    format = itsFormat;
    started = -1;
}

// With delays of 5, 10 and 15 seconds, work at 40 % shows after 5, at 60 % after 10 and at 90 %
// only after 15.
bool ProgressWindow::isDue(int percent, double now) const {
    const double elapsed = now - started;
    return (elapsed > wishes.delays[0] && percent < 50) || (elapsed > wishes.delays[1] && percent < 85) ||
           elapsed > wishes.delays[2];
}

// On failure, or when the window isn't wanted, shown stays false. Callers must test it before they
// touch the controls.
void ProgressWindow::open(bool withStage) {
    InterfaceFile file;
    if (!wishes.visible || (!window.exists() &&
                            (InterfaceFile::open(sharedFolder("zuvtoolkit") / "interface/infowindow", file) ||
                             file.createWindow("Progress", window))))
        return;
    bar = Control(window.findControl({program().signature, controlIds[0]}));
    text = Control(window.findControl({program().signature, controlIds[1]}));
    stageText = Control(window.findControl({program().signature, controlIds[2]}));
    stageText.setText({});
    constexpr int height = 62, stageHeight = 20;
    window.resize(window.bounds(WindowPart::Content).width(), withStage ? height + stageHeight : height);

    const Bounds room = Workspace::usableBounds(), content = window.bounds(WindowPart::Content);
    Zuv::IntPoint place{room.left + (room.width() - content.width()) / 2, room.bottom - 128};
    place = wishes.corner.value_or(place);
    window.move(place.x, place.y);
    window.constrain();
    shown = true;
}

void ProgressWindow::show(int percent) {
    const double now = eventTime();
    // Time before the first report doesn't count towards the delays.
    if (started < 0) started = now;
    const bool opens = !shown && isDue(percent, now);
    if (opens) open(false);
    // An open window is redrawn at most five times a second, but at once when it opens.
    if (!shown || (!opens && now - updated < 0.2)) return;
    updated = now;
    percent = std::clamp(percent, 0, 100);
    bar.setValue(percent);
    text.setText(Zuv::FormatWideString(format, percent));
    if (opens) {
        window.show();
        window.select();
    }
    window.contentView().draw();  // the program is busy: nobody else will
}

void ProgressWindow::showStage(const std::wstring& title, const std::wstring& stage, int percent) {
    if (!shown) open(!stage.empty());
    if (!shown) return;
    text.setText(title);
    stageText.setText(stage);
    bar.setValue(std::clamp(percent, 0, 100));
    window.show();
    window.contentView().draw();
}

void ProgressWindow::end() {
    window.hide();
    started = -1;
    shown = false;
}
