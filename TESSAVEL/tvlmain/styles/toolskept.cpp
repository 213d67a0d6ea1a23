#include "tvlmain/styles/toolskept.h"

#include "tvlmain/program.h"
#include "tvlmain/styles/settingsstore.h"

namespace {
int kept = 0;
}

void SaveToolsWithoutPictures(TsvStyle& style) {
    constexpr int currentVersion = 4;
    const SettingsStore store(&style);
    ToolboxHost::current().saveToolboxState(store);
    ToolboxHost::current().saveToolPanels(store);
    style.setVersion(currentVersion);
    style.forgetToolState();
}

ToolsKept::ToolsKept() {
    if (kept++ > 0) return;
    library_ = Zuv::MakeHandle<StyleLib>(L"*");
    style_ = library_->addCategory(nullptr, L"c")->addStyle(L"s");
    SaveToolsWithoutPictures(*style_);
}

ToolsKept::~ToolsKept() {
    --kept;
    if (style_) SettingsStore(style_.get()).loadTools();
}
