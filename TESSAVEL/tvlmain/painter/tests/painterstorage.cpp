/*
 * Stores painter settings in a style as versions 1 to 4 would have, loads them back and compares
 * the result. Every case loads over the same unusual settings, so a field that still has its
 * unusual value was left alone by LoadPainterSettings, and any other value came from the store or
 * from a default of that version. The cases share one library file in the temporary folder, each
 * with a style of its own, and the file is removed at the end.
 */
#include "tvlmain/painter/painterstorage.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "tvlmain/styles/settingsstore.h"
#include "tvlmain/styles/stylelib.h"

namespace {

// A painter with nothing as it is at first, so that each value shows where it comes from.
PainterSettings unusual() {
    PainterSettings now;
    now.markFrame = 2;
    now.hook = 20;
    now.depthScale = 3;
    now.strict = now.splatter = now.depthSort = true;
    now.useDynamics = now.opacity = false;
    now.colourSpread = 7;
    now.colourSpreadType = 1;
    now.dynamicOpacity = 9;
    now.fade = -50;
    now.fadeType = 2;
    now.spreadPercent = 11;
    return now;
}

// Version 1 sets markFrame and hook to 0 and 50 unless they are stored; later ones leave them
// alone. Up to version 2 depthScale becomes 1 and the three splatter flags false, even where
// Splatter is stored as 1. Up to version 3 the dynamics are reset; version 4 keeps them.
TEST(StoredPainter, OfAnOlderVersionMeansWhatItMeantThen) {
    const std::filesystem::path file = std::filesystem::temp_directory_path() / "oldpainters.xml";
    Zuv::Handle<StyleLib> library = Zuv::MakeHandle<StyleLib>(file, StyleLib::Create | StyleLib::Quiet);
    StyleCat* category = library->addCategory(nullptr, L"C");

    struct Expected {
        int markFrame, hook;
        double depthScale;
        bool splatters;
        bool dynamics;  // the same for all, by pressure; else as they were
        int spreadPercent;
    };
    // In version 2 the spread is in pixels and becomes a percentage of the length: 20 of 50 gives
    // 40. A length of 0 gives no percentage, so 11 stays, and a huge result is held at 10000. From
    // version 3 on only SpreadPercent counts.
    const struct {
        int version;
        std::vector<std::pair<const wchar_t*, int>> values;
        Expected expected;
    } cases[] = {
        {1, {}, {0, 50, 1, false, true, 11}},
        {1, {{L"Type", 3}, {L"Hook", 80}, {L"Splatter", 1}}, {3, 80, 1, false, true, 11}},
        {2, {}, {2, 20, 1, false, true, 11}},
        {2, {{L"Spread", 20}, {L"Length", 50}}, {2, 20, 1, false, true, 40}},
        {2, {{L"Spread", 20}, {L"Length", 0}}, {2, 20, 1, false, true, 11}},
        {2, {{L"Spread", 2'000'000'000}, {L"Length", 1}}, {2, 20, 1, false, true, 10000}},
        // Images of 40 pixels, at half their size.
        {2, {{L"Spread", 20}, {L"Shape", 2}}, {2, 20, 1, false, true, 100}},
        {3, {{L"Spread", 20}}, {2, 20, 3, true, true, 11}},
        {3, {{L"SpreadPercent", 30}, {L"Fade", 99}}, {2, 20, 3, true, true, 30}},
        {4, {{L"SpreadPercent", 30}}, {2, 20, 3, true, false, 30}},
    };
    for (const auto& c : cases) {
        TsvStyle* style = category->addStyle(std::to_wstring(&c - std::begin(cases)));
        const SettingsStore store(style);
        style->setVersion(c.version);
        store.putPath(L"Painter", L"MultiFilename0", L"/gone.png");
        // Every case has the image, but only the one with Shape 2 measures by it: 40 pixels at a
        // scale of 0.5 are 20, and a spread of 20 is 100 percent of that.
        store.putInt(L"Painter", L"MultiSize0", 40);
        store.putInt(L"Painter", L"MultiAngle0", 0);
        store.putDouble(L"Painter", L"MultiHookX0", 0);
        store.putDouble(L"Painter", L"MultiHookY0", 0);
        store.putDouble(L"Painter", L"MultiScale", 0.5);
        for (const auto& [key, value] : c.values) store.putInt(L"Painter", key, value);

        PainterSettings now = unusual();
        LoadPainterSettings(store, L"Painter", now);
        const std::string what =
            "version " + std::to_string(c.version) + ", case " + std::to_string(&c - std::begin(cases));
        EXPECT_EQ(now.markFrame, c.expected.markFrame) << what;
        EXPECT_EQ(now.hook, c.expected.hook) << what;
        EXPECT_EQ(now.depthScale, c.expected.depthScale) << what;
        for (const bool flag : {now.strict, now.splatter, now.depthSort})
            EXPECT_EQ(flag, c.expected.splatters) << what;
        EXPECT_EQ(now.useDynamics, c.expected.dynamics) << what;
        EXPECT_EQ(now.opacity, c.expected.dynamics) << what;
        EXPECT_EQ(now.fade, c.expected.dynamics ? 0 : -50) << what;
        // Unusual settings add up to 7 + 1 + 9 + 2 = 19; after a reset all four are 0.
        EXPECT_EQ(now.colourSpread + now.colourSpreadType + now.dynamicOpacity + now.fadeType,
                  c.expected.dynamics ? 0 : 19)
            << what;
        EXPECT_EQ(now.spreadPercent, c.expected.spreadPercent) << what;
    }
    // Let go of the library first, so that its file is no longer in use when it is removed.
    library = nullptr;
    std::filesystem::remove(file);
}

}  // namespace
