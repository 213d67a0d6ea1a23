/*
 * Tests the typed preference functions against the raw store beneath them: some tests put raw
 * values in and read them through the getters, others call the setters and look at what is stored.
 * The store and the program's identity are shared by the whole process, so what one test sets can
 * still be there for the next. Where the disk matters, a test synchronises first and then reads
 * through a separate PreferenceDomain.
 */
#include "tvlmain/preferences/preferences.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "platform/files.h"
#include "platform/folders.h"
#include "platform/program.h"
#include "tvlmain/cutout/cutoutdefaults.h"
#include "tvlmain/document/displayunit.h"
#include "tvlmain/preferences/palettecolours.h"
#include "zuvcore/pathtext.h"

using Platform::preferences;

TEST(Preferences, HaveTheirDefaultsAndChecks) {
    // 18 and, below, 3 are out of range for their settings, and 256 is more than a colour
    // component can hold.
    preferences().set(L"Settings:CMBlend", 18);
    preferences().set(L"Settings:InfoPosMode", 3);
    preferences().set(L"Settings:ShadowCol", L"255/0/256");
    preferences().set(L"Settings:BackgroundColour", L"10/20/30");
    // A start value that is no default shows that a getter writes the default even when it returns
    // false.
    std::int32_t number = -5;
    EXPECT_FALSE(GetPrefCMBlend(number));
    EXPECT_EQ(number, 0);
    EXPECT_FALSE(GetPrefInfoPosMode(number));
    EXPECT_EQ(number, 1);
    EXPECT_FALSE(GetPrefStartupLibrary(number));
    EXPECT_EQ(number, -1);
    RgbPixel colour{1, 2, 3};
    EXPECT_FALSE(GetPrefShadowCol(colour));
    EXPECT_EQ(colour, RgbPixel());
    EXPECT_TRUE(GetPrefBackgroundColour(colour));
    EXPECT_EQ(colour, (RgbPixel{10, 20, 30}));
    Zuv::Vector<3> direction;
    EXPECT_FALSE(GetPrefShadowDir(direction));
    // 0.57735 is 1 / √3, the component of a unit vector that has three equal ones.
    EXPECT_NEAR(direction.y, 0.57735, 1e-5);

    SetPrefDisplayUnitType(9);
    // The setter refuses 9, so nothing is stored.
    EXPECT_EQ(preferences().find(L"Settings:DisplayUnitType"), nullptr);
    SetPrefStartupLibrary(-1);
    // A value that equals the default is stored all the same.
    EXPECT_NE(preferences().find(L"StyleLibraries:StartupLibrary"), nullptr);
}

TEST(Preferences, LengthsHaveTheUsersUnit) {
    EXPECT_EQ(GetDisplayUnitType(nullptr), 2);
    SetPrefDisplayUnitType(7);
    // The 7 has no effect until document units are switched off below; up to then the answer
    // without a document stays 2.
    EXPECT_EQ(GetDisplayUnitType(nullptr), 2);
    SetPrefDisplayDocUnits(false);
    EXPECT_EQ(GetDisplayUnitType(nullptr), 7);
}

TEST(Preferences, ShortcutsAreTakenWholeOrNotAtAll) {
    auto stored = std::make_shared<Platform::PropertyDictionary>();
    stored->set(L"a", 1);
    // A string, even one that reads as a number, makes the whole dictionary invalid, so the sound
    // "a" is not taken either.
    stored->set(L"b", L"2");
    preferences().set(L"Shortcuts", stored);
    std::vector<Shortcut> shortcuts;
    EXPECT_FALSE(GetPrefShortcuts(shortcuts));
    EXPECT_TRUE(shortcuts.empty());
    SetPrefShortcuts({{L"x", 7}});
    EXPECT_EQ(
        *preferences().get<Platform::PropertyDictionaryRef>(L"Shortcuts")->get()->get<std::int64_t>(L"x"), 7);
}

TEST(Preferences, TheToolsSettingsReachTheDiskAtTheEnd) {
    DefaultStyleSetInt(L"Brush\\Size", 5);
    DefaultStyleSetVector(L"Light\\Direction", {1, 2, 3});
    // Tool settings are held apart from the store until SynchronisePreferences puts them there.
    EXPECT_EQ(preferences().find(L"Settings:DefaultStyle"), nullptr);
    ASSERT_EQ(SynchronisePreferences(), Platform::NoError);
    // The second synchronisation must notice a change made inside a dictionary that the store
    // already holds.
    DefaultStyleSetInt(L"Brush\\Size", 6);  // in a dictionary that is stored already
    ASSERT_EQ(SynchronisePreferences(), Platform::NoError);

    // A new domain reads what was written to disk, not the values in memory.
    Platform::PreferenceDomain later(Platform::program().identifier);
    const auto& style = *later.get<Platform::PropertyDictionaryRef>(L"Settings:DefaultStyle");
    EXPECT_EQ(*style->get<std::int64_t>(L"Brush\\Size"), 6);
    EXPECT_EQ(std::get<double>(style->array(L"Light\\Direction")->items[2]), 3);
}

TEST(Preferences, StyleLibrariesMoveWithTheProgramAndComeOverOnce) {
    auto identity = Platform::program();
    identity.resources = "/opt/Tessavel 6/resources";
    Platform::setProgram(identity);
    const auto store = [](Platform::PreferenceDomain& domain, std::initializer_list<const wchar_t*> paths) {
        auto array = std::make_shared<Platform::PropertyArray>();
        for (const wchar_t* path : paths) array->items.push_back(path);
        domain.set(L"StyleLibraries", array);
    };
    Platform::PreferenceDomain previous("com.halvorsine.tessavel5");
    store(previous, {L"/home/me/Own.xml,share"});
    // Must be on disk, as GetStyleLibraryList opens a domain of its own for the previous version;
    // the present preferences are the same object and need no synchronising.
    ASSERT_EQ(previous.synchronise(), Platform::NoError);
    store(preferences(),
          {L"styles/Wood.xml", L"/OPT/tessavel 5/resources/Old.xml,share", L"/home/me/Mine.xml"});

    std::vector<StyleLibraryEntry> libraries;
    ASSERT_TRUE(GetStyleLibraryList(libraries));
    // The previous version's library comes last, after the user's own.
    const std::vector<StyleLibraryEntry> expected = {{L"/opt/Tessavel 6/resources/styles/Wood.xml", false},
                                                     {L"/opt/Tessavel 6/resources/Old.xml", true},
                                                     {L"/home/me/Mine.xml", false},
                                                     {L"/home/me/Own.xml", true}};
    EXPECT_EQ(libraries, expected);
    // The first call has stored the joined list and set its flag, so Own.xml must not appear
    // twice.
    GetStyleLibraryList(libraries);
    EXPECT_EQ(libraries, expected) << "they stay";

    SetPrefStyleLibraries({{L"/home/me/Own.xml", true}, {L"/opt/Tessavel 6/halvorsine/styles.xml", true}});
    const auto& stored = *preferences().get<Platform::PropertyArrayRef>(L"StyleLibraries");
    EXPECT_EQ(stored->items[0], Platform::PropertyValue(L"/home/me/Own.xml,share"));
    EXPECT_EQ(stored->items[1], Platform::PropertyValue(L"../halvorsine/styles.xml,share"))
        << "comes with the program";
}

TEST(Preferences, SuppliedStyleLibrariesAreFoundWhenTheProgramStandsElsewhere) {
    namespace fs = std::filesystem;
    const fs::path now = fs::path(std::getenv("HOME")) / "new/share";
    fs::create_directories(now / "halvorsine");
    // The temporary stream closes at the end of the statement, so the file exists before the list
    // is read.
    std::ofstream(now / "halvorsine/styles.xml") << "x";
    auto identity = Platform::program();
    // Only the parent of this folder matters here; the folder itself is never created.
    identity.resources = now / "tessavel";
    Platform::setProgram(identity);
    // Neither path lies under the present halvorsine folder, so both are stored as they are.
    SetPrefStyleLibraries({{L"/home/me/old/share/halvorsine/styles.xml", true},
                           {L"/home/me/old/share/halvorsine/gone.xml", false}});
    std::vector<StyleLibraryEntry> libraries;
    GetStyleLibraryList(libraries);
    // Libraries of a previous version may follow if they have not come over yet, so only the first
    // two are certain.
    ASSERT_GE(libraries.size(), 2u);
    EXPECT_EQ(libraries[0].path, Zuv::TextFromPath(now / "halvorsine/styles.xml"));
    EXPECT_TRUE(libraries[0].share);
    // No such file exists at the new place, so the old path is kept.
    EXPECT_EQ(libraries[1].path, L"/home/me/old/share/halvorsine/gone.xml");
}

TEST(Preferences, ThePaletteKeepsColoursAndNames) {
    std::vector<PaletteEntry> palette = {
        {ColourEx::fromRgb(1, 0.5, 0), L"", 0}, {ColourEx(), L"Ink", 1}, {ColourEx(), L"", 2}};
    // Saves, clears and loads again, so that the checks see only what was stored; the result tells
    // whether the palette came back as Lab.
    const auto reload = [&] {
        SavePaletteColours(palette);
        palette.clear();
        bool isLab = false;
        EXPECT_TRUE(LoadPaletteColours(palette, isLab));
        return isLab;
    };
    EXPECT_FALSE(reload());
    ASSERT_EQ(palette.size(), 3u);
    EXPECT_NEAR(palette[0].colour.green(), 0.5, 1e-5);
    EXPECT_EQ(palette[1].name, L"Ink");
    EXPECT_EQ(palette[2].index, 2);

    palette.push_back({ColourEx::fromLab(50, -20.25, 30), L"", 3});
    // A single Lab colour is enough for the whole palette to count as Lab.
    EXPECT_TRUE(reload());
    ASSERT_EQ(palette.size(), 4u);
    // -20.25 has an exact binary form, so it can be compared without a tolerance.
    EXPECT_EQ(palette[3].colour.labA(), -20.25);

    palette = {{ColourEx::fromRgb(1, 1, 1), L"", 0}, {ColourEx::fromLab(50, 100, 100), L"", 1}};
    EXPECT_TRUE(reload());
    EXPECT_TRUE(palette[0].colour.inGamut()) << "white is a colour of the screen";
    // So strong a Lab colour cannot be shown on the screen, and it must come back unclipped.
    EXPECT_FALSE(palette[1].colour.inGamut());
    palette.erase(palette.begin() + 1);
    EXPECT_NEAR(palette[0].colour.red(), 1, 1e-3);
}

TEST(CutoutDefaults, AreTheUsersOnceARun) {
    SetPrefShadowStrength(0.75f);
    LoadCutoutDefaults();
    SetPrefShadowStrength(0.5f);
    LoadCutoutDefaults();
    // The second load changes nothing. This holds only if no earlier test in the same process has
    // loaded the defaults.
    EXPECT_EQ(CurrentCutoutDefaults().shadowStrength, 0.75f);
    EXPECT_EQ(CurrentCutoutDefaults().blendOpacity, 1);
}
