/*
 * Tests how the paths of placed cutouts form groups, how selection passes between a group and its
 * members, and which cutout is found at a point. The fixture is also the user dialogue: it keeps
 * the explanation of an alert in refused, where the tests look for names that were turned down.
 * The cutouts are flat ones that cover the whole of a blank 100 × 50 document and differ in order,
 * path and depth.
 */
#include <gtest/gtest.h>

#include "tvlmain/cutout/floatingcutoutimp.h"
#include "tvlmain/program.h"
#include "tvlmain/testing/flatcutout.h"
#include "tvlmain/testing/testdocument.h"

namespace {

class CutoutGroups : public testing::Test, public UserDialogue {
protected:
    void SetUp() override {
        UseTestTexts();
        install();
        document.createNew(BlankParams(100, 50));
    }
    bool alertText(const std::wstring&, const std::wstring& explanation, AlertKind) override {
        refused = explanation;
        return true;
    }

    CFloatingCutoutImp& layer() { return *PlacedCutouts(document); }
    CutoutGroup& root() { return layer().root(); }
    Zuv::Handle<FlatCutout> add(int order, const std::wstring& path, std::uint32_t depth = 1000) {
        // The corners are inclusive, so 99 and 49 are the last column and row.
        const Zuv::IntExtent everywhere({0, 0}, {99, 49});
        const auto cutout = Zuv::MakeHandle<FlatCutout>(
            order, Zuv::MakeHandle<FlatData>(document, everywhere, RgbPixel{}, depth, 0));
        cutout->setPath(path);
        layer().addCutout(cutout);
        return cutout;
    }

    TestDocument document;
    std::wstring refused;
};

TEST_F(CutoutGroups, PathsFindGroupsWhateverTheirCaseAndEmptyOnesGo) {
    // Four backslashes in the source are two in the text, and such a pair separates the levels of
    // a path.
    const auto a = add(1, L"Garden\\\\Trees"), b = add(2, L"garden");
    CutoutGroup* const garden = root().findGroup(L"GARDEN");
    ASSERT_TRUE(garden);
    EXPECT_EQ(b->parentGroup(), garden);
    EXPECT_EQ(a->parentGroup(), garden->childGroupNamed(L"trees"));
    EXPECT_EQ(a->parentGroup()->path(), L"Garden\\\\Trees");

    // The spaces around the name are dropped, and the path of a cutout further down follows the
    // new name.
    garden->setName(L" Park ");
    EXPECT_EQ(a->path(), L"Park\\\\Trees");
    // A single backslash is refused within a name, though the separator is a pair.
    garden->setName(L"a\\b");
    EXPECT_EQ(refused, L"a\\b");
    add(3, L"House");
    // The third cutout has made a group House beside this one, and names that differ only in case
    // collide.
    garden->setName(L"house");
    EXPECT_EQ(refused, L"house");
    EXPECT_EQ(garden->name(), L"Park");

    // Trees loses its only cutout and goes. Park still holds b, and goes when b does.
    layer().removeCutout(a, false);
    EXPECT_FALSE(root().findGroup(L"Park\\\\Trees"));
    EXPECT_TRUE(root().findGroup(L"Park"));
    layer().removeCutout(b, false);
    EXPECT_FALSE(root().findGroup(L"Park"));
}

TEST_F(CutoutGroups, AClosedGroupIsSelectedAsAWhole) {
    const auto a = add(1, L"G"), b = add(2, L"G");
    CutoutGroup& group = *root().findGroup(L"G");
    layer().deselectAll();
    group.collapse();
    // While the group is closed, selecting it selects its members, and they stay selected when it
    // opens.
    group.setSelected(true);
    EXPECT_TRUE(a->isSelected() && b->isSelected());
    group.expand();
    EXPECT_TRUE(a->isSelected() && b->isSelected());
    // One member less is enough for the group not to count as selected; the other member keeps its
    // selection.
    a->setSelected(false);
    EXPECT_FALSE(group.isSelected());
    EXPECT_TRUE(b->isSelected());
}

TEST_F(CutoutGroups, GroupingTakesTheFirstFreeNameAndUngroupingGoesOneLevelUp) {
    add(1, L"new GROUP 1");
    // Takes the first cutout out of the selection. The two added next are expected to be selected
    // by being added, as nothing else here selects them.
    layer().deselectAll();
    const auto a = add(2, L"Outer"), b = add(3, L"");
    layer().groupSelection();
    // Number 1 is taken in spite of its other case. Outer goes as well, since a was its only
    // member.
    EXPECT_EQ(a->path(), L"New group 2");
    EXPECT_EQ(a->parentGroup(), b->parentGroup());
    EXPECT_FALSE(root().findGroup(L"Outer"));
    layer().ungroupSelection();
    EXPECT_EQ(a->parentGroup(), &root());
    EXPECT_FALSE(root().findGroup(L"New group 2"));
}

TEST_F(CutoutGroups, DeletingSelectsWhatStoodAbove) {
    const auto a = add(1, L""), b = add(2, L""), c = add(3, L""), d = add(4, L"");
    layer().deselectAll();
    c->setSelected(true);
    layer().markSelection();
    layer().deleteMarked(false);
    // Of the orders 1 to 4 the third is deleted, and the selection passes to the second, not to
    // the fourth.
    EXPECT_TRUE(b->isSelected());
    EXPECT_FALSE(a->isSelected() || d->isSelected());
    EXPECT_EQ(layer().cutoutCount(), 3);
}

// Each lies within the tolerance of the next, but the last isn't on the surface of the first.
TEST_F(CutoutGroups, OfSeveralOnOneSurfaceTheLatestIsInFront) {
    document.depthTolerance = 100;
    const auto first = add(1, L"", 1000), second = add(2, L"", 1060), third = add(3, L"", 1120),
               same = add(3, L"", 1120);
    // The first at 1000 and the second at 1060 lie within the tolerance of 100, so the later one
    // comes first. 1120 is 120 away from 1000 and has to wait. Null stands for either of the two
    // that share order and depth, and cycle 4 starts again at the front.
    const CFloatingCutoutItem* const expected[] = {second.get(), first.get(), nullptr, nullptr, second.get()};
    for (unsigned cycle = 0; cycle < 5; ++cycle) {
        Zuv::Handle<CFloatingCutoutItem> hit;
        layer().cutoutAt(hit, {10, 10}, cycle, true);
        if (expected[cycle])
            EXPECT_EQ(hit, expected[cycle]) << cycle;
        else
            EXPECT_TRUE(hit == third || hit == same) << cycle;
    }
    EXPECT_EQ(layer().cutoutsInRect({{0, 0}, {5, 5}}).back(), second);

    document.showsCutouts = false;
    Zuv::Handle<CFloatingCutoutItem> hidden;
    layer().cutoutAt(hidden, {10, 10}, 0, true);
    EXPECT_FALSE(hidden) << "nothing stands on what nobody sees";
}

}  // namespace
