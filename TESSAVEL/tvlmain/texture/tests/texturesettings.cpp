/*
 * Checks how texture settings are read from a style that says it is of an older or newer version.
 * The load helper writes version and type into the style and reads it into settings preset to
 * telltale values, so what LoadTextureSettings leaves alone can be told from what it sets. Values
 * put into the store stay there for later loads.
 */
#include "tvlmain/texture/texturesettings.h"

#include <gtest/gtest.h>

#include "tvlmain/testing/teststyle.h"

namespace {

struct TextureStyles : testing::Test, TestStyle {};

// Older styles lack what they couldn't say yet.
TEST_F(TextureStyles, OfAllVersionsMeanWhatTheyMeantThen) {
    const SettingsStore store(style);
    const auto load = [&](int version, int type) {
        style->setVersion(version);
        store.putInt(L"Texture", L"Type", type);
        TextureSettings loaded;
        loaded.reflectX = loaded.tiled = loaded.hookFloat = loaded.symmetric = true;
        loaded.hScale = 5;
        LoadTextureSettings(store, loaded);
        return loaded;
    };
    store.putDouble(L"Texture", L"Scale", 2);
    const struct {
        int version;
        float scale;
        bool isTiled, floats;
    } images[] = {{1, 2, false, false}, {2, 5, true, false}, {3, 5, true, true}, {4, 5, true, true}};
    for (const auto& c : images) {
        const TextureSettings loaded = load(c.version, TextureSettings::Image);
        // Version 1 takes the stored Scale of 2; the later ones pass over it and keep the preset
        // 5.
        EXPECT_EQ(loaded.hScale, c.scale) << c.version;
        EXPECT_EQ(loaded.tiled && loaded.reflectX, c.isTiled) << c.version;
        EXPECT_EQ(loaded.hookFloat, c.floats) << c.version;
        EXPECT_TRUE(loaded.symmetric) << "is none of an image";
    }

    store.putInt(L"Texture", L"Invert", 1);
    store.putDouble(L"Texture", L"Bias", 0.25);
    // The normal comes back with length 1, so the offset is divided by the old length too: 10 / 2
    // = 5.
    store.putString(L"Texture", L"Plane", L"0/0/2/10");
    for (const int version : {1, 4}) {
        const TextureSettings loaded = load(version, TextureSettings::PlaneNoise);
        // In version 1 Invert turns the bias round: 1 - 0.25 = 0.75.
        EXPECT_EQ(loaded.bias, version == 1 ? 0.75f : 0.25f);
        EXPECT_EQ(loaded.symmetric, version != 1);
        EXPECT_EQ(loaded.planeNormal.z, 1);
        EXPECT_EQ(loaded.planeOffset, 5);
    }
    EXPECT_EQ(load(4, 7).type, TextureSettings::Noise);
    store.putPath(L"Texture", L"CubeFilename", L"/sky.png");
    EXPECT_EQ(load(4, TextureSettings::CubeMap).cubeFilename, L"/sky.png");
}

}  // namespace
