/*
 * Makes a panel's windows on demand, listens to the views that hold them and refreshes the
 * controls. A refresh asked for while the toolbox is quiet is only noted in isOutdated, and
 * catchUp makes up for it. Advanced pane, toolbar and effect panes are all watched for the same
 * kinds of event.
 */
#include "tessavel/tools/toolui.h"

#include <array>
#include <utility>

#include "platform/eventkinds.h"
#include "tessavel/tools/toolbox.h"
#include "tvlmain/texture/rastertexture.h"

using namespace Platform;

// These handlers call handleEvent through a captured this, so none may outlive the panel.
CToolUI::~CToolUI() {
    for (Handler& handler : effectHandlers) handler.remove();
}

Zuv::Handle<RasterTexture> CToolUI::image() { return {}; }

void CToolUI::updateControls() {
    isOutdated = IsToolboxQuiet();
    if (!isOutdated) showSettings();
}

// The flag is set before createWindows runs, so a panel that returns no window isn't asked a
// second time.
Window CToolUI::settingsWindow() {
    if (!std::exchange(hasWindows, true)) ownSettingsWindow = createWindows();
    return ownSettingsWindow;
}

static std::array<EventKind, 4> paneEvents() {
    return {Events::CommandProcess, Events::ControlDragEnter, Events::ControlDragReceive,
            KindOf(ProgramEvent::ViewChanged)};
}

void CToolUI::attachAdvancedPane(View itsPane) {
    pane = itsPane;
    installHandler(pane, paneEvents());
}

void CToolUI::attachToolbar(View itsToolbar) {
    toolbar = itsToolbar;
    installSecondHandler(toolbar, paneEvents());
}

void CToolUI::attachEffectPane(View itsPane) {
    effectHandlers.push_back(
        Handler::install(itsPane, paneEvents(),
                         [this](HandlerCall& call, const Event& event) { return handleEvent(call, event); }));
}

void CToolUI::setPaneHeight(double height) {
    Rect frame = pane.frame();
    if (!pane || frame.height == height) return;
    frame.height = height;
    pane.setFrame(frame);
    NotifyToolboxWatchers();
}
