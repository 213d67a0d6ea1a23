/*
 * Checks that edge settings from styles of several versions load with missing or excessive values
 * put right, and that saving writes just the keys that the chosen sort of edges needs. Each test
 * first points the global settings store at a style, since the settings object reads and writes
 * through it; no panel is involved.
 */
#include "tessavel/tools/edge/setedge.h"

#include <gtest/gtest.h>

#include "tessavel/testing/session.h"
#include "tvlmain/testing/teststyle.h"

namespace {

class EdgeTool : public testing::Test, protected ::Testing::Session, protected TestStyle {
protected:
    // Destroyed before the base classes, so the save in its destructor still finds the session and
    // the style.
    CSetEdge edges;
};

TEST_F(EdgeTool, StylesOfAllVersionsLoadWithinTheirLimits) {
    const struct {
        int version;
        std::vector<std::pair<const wchar_t*, int>> stored;
        // Fields that a case leaves out stand for the defaults of a new record.
        EdgeSettings expected;
    } cases[] = {
        {4, {{L"Type", 2}, {L"LWidth", 99}, {L"RGBstep", 0}}, {.type = 2, .lineWidth = 25, .colourStep = 1}},
        {4, {{L"Type", 7}, {L"Depth", 0}, {L"LWidth", 3}}, {.type = 1, .lineWidth = 3}},
        {3, {{L"Type", 1}, {L"LWidth", 3}}, {.type = 1, .lineWidth = 1}},
        {1, {{L"SliderPos", 100}}, {.type = 0, .lineWidth = 1, .k = 1, .kg = 0.1f, .kl = 10}},
        {4, {{L"Type", 0}, {L"K", -5}, {L"Order", 3}}, {.type = 0, .order = 1, .k = 1e-6f}},
    };
    for (const auto& c : cases) {
        TsvStyle* each = library->addCategory(nullptr, L"D" + std::to_wstring(&c - cases))->addStyle(L"S");
        each->setVersion(c.version);
        GlobalSettingsStore() = SettingsStore(each);
        for (const auto& [key, value] : c.stored) edges.putInt(key, value);
        // Without this, values from the case before would stay wherever the store lacks a key.
        edges.reset(true);
        edges.load();
        EXPECT_EQ(edges.edge.type, c.expected.type);
        EXPECT_EQ(edges.edge.lineWidth, c.expected.lineWidth);
        EXPECT_EQ(edges.edge.colourStep, c.expected.colourStep);
        EXPECT_FLOAT_EQ(edges.edge.order, c.expected.order);
        EXPECT_FLOAT_EQ(edges.edge.k, c.expected.k);
        EXPECT_FLOAT_EQ(edges.edge.kg, c.expected.kg);
        EXPECT_FLOAT_EQ(edges.edge.kl, c.expected.kl);
    }
}

TEST_F(EdgeTool, StyleHoldsOnlyWhatItsSortOfEdgesHasUseFor) {
    GlobalSettingsStore() = SettingsStore(style);
    edges.edge.type = EdgeSettings::Material;
    edges.save();
    EXPECT_TRUE(style->hasKey(L"Edge\\LWidth"));
    EXPECT_FALSE(style->hasKey(L"Edge\\K"));
    EXPECT_FALSE(style->hasKey(L"Edge\\RGBstep"));
}

}  // namespace
