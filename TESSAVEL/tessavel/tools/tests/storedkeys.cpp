#include <gtest/gtest.h>

#include <algorithm>
#include <fstream>
#include <iterator>
#include <set>
#include <sstream>

#include "tessavel/testing/session.h"
#include "tessavel/tools/matte/setmatte.h"
#include "tessavel/tools/painter/setpainter.h"
#include "tessavel/tools/stamp/setstamp.h"
#include "tessavel/tools/toolbox.h"
#include "tessavel/tools/toolpanels.h"
#include "tessavel/tools/tools.h"
#include "tvlmain/preferences/preferences.h"
#include "zuvcore/widestring.h"

namespace {

struct StoredSettings : testing::Test, Testing::Session {
    ~StoredSettings() override { endSession(); }
};

// Styles of years ago are read by these keys. One that changes loses its setting in all of them, although
// what is saved from then on comes back. New settings add their keys to storedkeys.txt.
TEST_F(StoredSettings, KeepTheirKeys) {
    CreateToolPanels();
    const Platform::PropertyDictionaryRef stored = GetDefaultStyleDictionary();
    stored->items.clear();
    PainterPanel()->settings.painter.multiMarks =
        StampPanel()->settings.brush.marks = {{.filename = L"leaf.png"}};
    MattePanel()->settings.matte.materialPatterns = {L"Wood"};
    SaveToolboxOnQuit();
    for (const PanelRow& row : PanelRows()) ToolPanel(row.index)->save();
    // They save once more at the end, and the next test would miss the picture.
    PainterPanel()->settings.painter.multiMarks = StampPanel()->settings.brush.marks = {};
    MattePanel()->settings.matte.materialPatterns = {};
    std::set<std::string> now, known;
    for (const auto& [key, value] : stored->items) now.insert(Zuv::WideToUtf8(key));

    std::ifstream file(TEST_DATA / "storedkeys.txt");
    for (std::string key; std::getline(file, key);) known.insert(key);
    std::ostringstream changed;
    std::ranges::set_symmetric_difference(now, known, std::ostream_iterator<std::string>(changed, "\n"));
    EXPECT_EQ(changed.str(), "");
}

}  // namespace
