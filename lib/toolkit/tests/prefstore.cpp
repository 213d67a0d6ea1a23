/*
 * Checks the typed entries that sit on top of the program's preferences: which stored values they
 * accept, what they write, and when they look at the store at all. The tests put raw values under
 * "Settings:" and a key, read them through an entry, or go the other way round. The preferences
 * are shared by the whole program, so tests use keys that don't get in each other's way. The last
 * test does the same for the list of recent files.
 */
#include "toolkit/prefstore.h"

#include <gtest/gtest.h>

#include "platform/files.h"
#include "platform/program.h"
#include "platform/safefile.h"

using Platform::preferences;

namespace {

// Whether an entry of that type takes the stored value.
template <class Entry>
bool takes(const Platform::PropertyValue& stored, typename Entry::Value expected = {}) {
    // Stored before the entry is made, since an entry looks only once. A value that is refused has
    // to leave the default behind, not something half read.
    preferences().set(L"Settings:Key", stored);
    const typename Entry::Value standard{};
    Entry entry(L"Settings", L"Key", standard);
    typename Entry::Value value{};
    const bool taken = entry.get(value);
    EXPECT_TRUE(value == (taken ? expected : standard));
    return taken;
}

}  // namespace

TEST(PrefStore, TakesOnlyWhatHasTheRightForm) {
    EXPECT_TRUE(takes<PrefInt>(7, 7));
    EXPECT_FALSE(takes<PrefInt>(L"7"));
    // An integer entry holds 32 bits, so a larger number is refused rather than cut off.
    EXPECT_FALSE(takes<PrefInt>(std::int64_t{1} << 40));
    EXPECT_FALSE(takes<PrefString>(7));
    // A bool is kept as a number, and one other than 0 such as 2 is true. A stored bool is
    // refused.
    EXPECT_TRUE(takes<PrefBool>(2, true));
    EXPECT_FALSE(takes<PrefBool>(true));
    EXPECT_TRUE(takes<PrefFraction>(L"0.25", 0.25f));
    EXPECT_FALSE(takes<PrefFraction>(L"1.5"));
    EXPECT_FALSE(takes<PrefFraction>(L"nan"));
    EXPECT_FALSE(takes<PrefDouble>(L"strong"));
    EXPECT_TRUE(takes<PrefVector>(L"1/2/3", {1, 2, 3}));
    EXPECT_FALSE(takes<PrefVector>(L"1/2"));
    EXPECT_TRUE(takes<PrefPoint>(L"-10, 20", {-10, 20}));
    EXPECT_FALSE(takes<PrefPoint>(L"10, 99999999999"));
    EXPECT_TRUE(takes<PrefRect>(L"empty"));
    EXPECT_TRUE(takes<PrefRect>(L"0,0,100,50", {{0, 0}, {100, 50}}));
    // Refused because the right edge, 5, is before the left one, 10.
    EXPECT_FALSE(takes<PrefRect>(L"10,10,5,20"));
}

TEST(PrefStore, WritesWhatItReads) {
    PrefRect rect(L"Settings", L"Rect", {});
    rect.set({{1, 2}, {3, 4}});
    EXPECT_EQ(*preferences().get<std::wstring>(L"Settings:Rect"), L"1,2,3,4");
    PrefDouble distance(L"Settings", L"Distance", 0);
    distance.set(0.1);
    double read = 0;
    EXPECT_TRUE(ReadPrefDouble(L"Settings", L"Distance", read));
    // Compared exactly on purpose: what is written has to keep enough digits to give the same
    // double.
    EXPECT_EQ(read, 0.1);
}

TEST(PrefStore, LooksUpOnceAndWritesOnlyChanges) {
    PrefInt entry(L"Settings", L"Once", 5);
    std::int32_t value = 0;
    // False means that nothing is stored, but the value is still set to the default. This also
    // uses up the one look at the store, so the 6 written past the entry goes unnoticed.
    EXPECT_FALSE(entry.get(value));
    EXPECT_EQ(value, 5);
    preferences().set(L"Settings:Once", 6);
    EXPECT_FALSE(entry.get(value));

    entry.set(5);  // the default, but now chosen
    EXPECT_TRUE(entry.get(value));
    EXPECT_EQ(*preferences().get<std::int64_t>(L"Settings:Once"), 5);
    // Removed past the entry, which still holds 5 as chosen. Setting 5 again is no change, so
    // nothing is written.
    preferences().remove(L"Settings:Once");
    entry.set(5);
    EXPECT_EQ(preferences().find(L"Settings:Once"), nullptr);

    PrefInt checked(L"Settings", L"Checked", 1,
                    [](const std::int32_t& mode) { return mode == 1 || mode == 2; });
    // The check allows 1 and 2 only, so 3 never reaches the store.
    checked.set(3);
    EXPECT_EQ(preferences().find(L"Settings:Checked"), nullptr);
}

TEST(PrefStore, RecentFilesMayNameWhatComesWithTheProgram) {
    const auto folder = std::filesystem::temp_directory_path() / "recent-files";
    std::filesystem::create_directories(folder);
    // The file may be empty, but it has to exist, because a bare name counts only if the resources
    // folder has such a file.
    ASSERT_EQ(Platform::replaceFile(folder / "sample.vumo", ""), Platform::NoError);
    auto identity = Platform::program();
    identity.resources = folder;
    Platform::setProgram(identity);

    auto stored = std::make_shared<Platform::PropertyArray>();
    // Of the four, bytes are taken as an alias and a name is looked up among the resources. The
    // number and the missing file are skipped, which leaves two in their order.
    stored->items = {Platform::PropertyData{1, 2}, 7, L"missing.vumo", L"sample.vumo"};
    preferences().set(L"RecentFiles", stored);
    RecentAliases files;
    ASSERT_TRUE(GetPrefRecentFiles(files));
    ASSERT_EQ(files.size(), 2u);
    EXPECT_EQ(files[0]->bytes, (Platform::PropertyData{1, 2}));
    EXPECT_EQ(Platform::resolveAlias(files[1]->bytes), folder / "sample.vumo");

    files.pop_back();
    SetPrefRecentFiles(files);
    EXPECT_EQ((*preferences().get<Platform::PropertyArrayRef>(L"RecentFiles"))->items.size(), 1u);
    std::filesystem::remove_all(folder);
}
