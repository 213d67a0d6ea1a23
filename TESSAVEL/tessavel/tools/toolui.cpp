#include "tessavel/tools/toolui.h"

#include <utility>

#include "platform/eventkinds.h"
#include "tvlmain/texture/rastertexture.h"

using namespace Platform;

Zuv::Handle<RasterTexture> CToolUI::image() { return {}; }

Window CToolUI::settingsWindow() {
    if (!std::exchange(hasWindows, true)) ownSettingsWindow = createWindows();
    return ownSettingsWindow;
}

void CToolUI::attachAdvancedPane(View pane) {
    installHandler(pane, {Events::CommandProcess, KindOf(ProgramEvent::ViewChanged)});
}

void CToolUI::attachToolbar(View toolbar) {
    installSecondHandler(toolbar, {Events::CommandProcess, KindOf(ProgramEvent::ViewChanged)});
}
