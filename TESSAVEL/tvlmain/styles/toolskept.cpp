/*
 * Writes the toolbox and tool panels into a style, then marks its cached tool state stale for
 * rereading.
 */
#include "tvlmain/styles/toolskept.h"

#include "tvlmain/program.h"
#include "tvlmain/styles/settingsstore.h"

void SaveToolsWithoutPictures(TsvStyle& style) {
    constexpr int currentVersion = 4;
    const SettingsStore store(&style);
    ToolboxHost::current().saveToolboxState(store);
    ToolboxHost::current().saveToolPanels(store);
    style.setVersion(currentVersion);
    style.forgetToolState();
}
