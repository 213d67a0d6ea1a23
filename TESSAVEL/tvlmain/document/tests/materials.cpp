/*
 * Checks the table of materials that a document keeps under 16-bit ids, where 0 stands for no
 * material. The tests cover how names are made distinct, how uses are counted until a provisional
 * material goes, what lookups give for ids that aren't there, and how an import translates ids
 * between two documents. Most of them need no picture, so the document is created just for the
 * import, which rewrites pixels. The last test applies similar numbering rules to layer names.
 */
#include <gtest/gtest.h>

#include "tvlmain/testing/testdocument.h"

namespace {

class Materials : public testing::Test {
protected:
    void SetUp() override { UseTestTexts(); }
    TestDocument document;
};

constexpr RgbPixel Brown{120, 60, 20}, Grey{99, 99, 99};

}  // namespace

TEST_F(Materials, NamesAreNumberedAndKeptForDisplay) {
    document.addMaterial(1, L"brick", Brown, false);
    // Names are compared without regard to case, so "Brick" clashes with "brick" and is stored as
    // "Brick 1". The display name leaves the number out.
    EXPECT_EQ(document.createMaterial(L"Brick", Grey, false, false), 2);
    EXPECT_EQ(document.materialNameCopy(2), L"Brick 1");
    EXPECT_EQ(document.materialDisplayName(2), L"Brick");
    EXPECT_EQ(document.materialDisplayName(1), L"brick");
    // With true as the third argument the name gets a number even though no other Glass exists.
    EXPECT_EQ(document.createMaterial(L"Glass", Grey, true, false), 3);
    EXPECT_EQ(document.materialNameCopy(3), L"Glass 1");
    EXPECT_EQ(document.findMaterialByName(L"GLASS 1"), 3);
    // The last argument is an id to pass over, so the search finds nothing and gives 0. The
    // pattern search below leaves out id 1 in the same way.
    EXPECT_EQ(document.findMaterialByName(L"GLASS 1", 3), 0);
    std::set<std::uint16_t> found;
    EXPECT_TRUE(document.findMaterialsMatching(found, L"B*", 1));
    EXPECT_EQ(found, std::set<std::uint16_t>{2});
}

TEST_F(Materials, ProvisionalOnesGoWithTheirLastUse) {
    document.addMaterial(4, L"Moss", Brown, true);
    EXPECT_FALSE(document.addMaterial(4, L"Moss", Grey, true));
    // A provisional material isn't listed as new until it is made to stay.
    EXPECT_TRUE(document.newMaterialIds.empty());
    document.retainMaterial(4);
    document.retainMaterial(4);
    // Two uses need two drops; the material goes with the second.
    document.dropMaterialUse(4);
    EXPECT_TRUE(document.hasMaterial(4));
    document.dropMaterialUse(4);
    EXPECT_FALSE(document.hasMaterial(4));

    document.addMaterial(4, L"Moss", Brown, true);
    document.retainMaterial(4);
    document.releaseMaterial(4);  // stays now
    // Releasing it twice must not list the id twice.
    document.releaseMaterial(4);
    EXPECT_EQ(document.newMaterialIds, std::vector<std::uint16_t>{4});
    EXPECT_FALSE(document.addMaterial(4, L"Fern", Grey, false));
    EXPECT_EQ(document.materialNameCopy(4), L"Moss");
    document.retainMaterial(4);
    EXPECT_TRUE(document.removeMaterial(4));  // still in use
    EXPECT_TRUE(document.materialFlag(4));
    document.dropMaterialUse(4);
    EXPECT_FALSE(document.removeMaterial(4));
}

TEST_F(Materials, UnknownIdsAnswerNeutrally) {
    EXPECT_EQ(document.materialColour(300), RgbPixel());
    EXPECT_EQ(document.materialLink(300), MaterialLink());
    EXPECT_FALSE(document.setMaterial(7, L"x", Grey));
    EXPECT_EQ(document.highestMaterialId(), 0);
    document.addMaterial(7, L"Sand", Brown, false);
    // A description without an address is enough for the id to be listed.
    document.setMaterialTexts(7, {L"", L"a beach"});
    EXPECT_EQ(document.materialIdsWithLinks(), std::vector<std::uint16_t>{7});
    document.removeMaterial(7);
    EXPECT_EQ(document.materialColour(7), Brown);  // pixels may still have it
}

TEST_F(Materials, DuplicateNamesGetNumbers) {
    document.addMaterial(3, L"Wall", Grey, false);
    document.addMaterial(5, L"wall", Grey, false);
    document.addMaterial(7, L"WALL #1", Grey, false);
    document.addMaterial(9, L"WALL", Grey, false);
    // Id 3 keeps its name. "Wall #1" is taken by id 7, despite its capitals, so the others get 2
    // and 3, in the spelling of the first.
    document.uniquifyMaterialNames();
    EXPECT_EQ(document.materialNameCopy(3), L"Wall");
    EXPECT_EQ(document.materialNameCopy(5), L"Wall #2");
    EXPECT_EQ(document.materialNameCopy(9), L"Wall #3");
}

TEST_F(Materials, AnotherDocumentsPixelsGetTheIdsThatHoldHere) {
    TestDocument other;
    for (TestDocument* made : {&document, &other}) ASSERT_EQ(made->createNew(BlankParams(100, 10)), 0);
    document.addMaterial(1, L"Brick", Brown, false);
    document.addMaterial(2, L"Glass", Grey, false);
    other.addMaterial(1, L"Glass", Grey, false);
    other.addMaterial(2, L"Moss", Grey, false);
    other.setMaterialTexts(2, {L"https://moss.example", L"grows in the shade", false});
    other.addMaterial(3, L"Brick", Grey, false);
    TileHandle holder;
    for (int i = 0; i < 4; ++i) {
        *other.layerMaterialPixel(i, 0, holder) = std::uint16_t(i);
        *other.baseMaterial->pixelForWrite(i, 0, holder) = std::uint16_t(i);
    }
    // Rewrites the pixels of the other document, in its base picture and its layers. Glass goes
    // from 1 to 2, Moss from 2 to 3 as a new entry, and Brick from 3 to 1. Each pixel may be
    // translated just once: replacing 1 by 2 and then 2 by 3 would turn Glass into Moss.
    EXPECT_TRUE(document.importMaterials(other));
    const std::uint16_t expected[] = {0, 2, 3, 1};
    for (int i = 0; i < 4; ++i) {
        EXPECT_EQ(other.baseMaterialAt(i, 0), expected[i]);
        EXPECT_EQ(*other.layerMaterialPixel(i, 0, holder), expected[i]);
    }
    EXPECT_EQ(document.materialNameCopy(3), L"Moss");
    EXPECT_EQ(document.materialLink(3), other.materialLink(2));
    EXPECT_EQ(document.materialColour(1), Brown);
}

TEST_F(Materials, RunOut) {
    // The counter is an int, as a 16-bit one would wrap to 0 after 65535 and the loop wouldn't
    // end.
    for (int id = 1; id <= 65535; ++id) document.materials[std::uint16_t(id)].name = L"m";
    EXPECT_EQ(document.createMaterial(L"one more", Grey, false, false), 0);
    TestDocument other;
    other.addMaterial(1, L"one more", Grey, false);
    EXPECT_FALSE(document.importMaterials(other));
    document.materials.erase(65535);
    EXPECT_EQ(document.createMaterial(L"the last", Grey, false, false), 65535);
}

TEST_F(Materials, LayerNamesDontClash) {
    const auto name = [&](std::initializer_list<const wchar_t*> names) {
        document.layers.clear();
        for (const wchar_t* text : names) document.layers.emplace_back().name = text;
    };
    const struct {
        std::initializer_list<const wchar_t*> there;
        const wchar_t* unique;
    } cases[] = {
        {{}, L"Sky"},
        {{L"Skylight (3)", L"Sky ()"}, L"Sky"},
        {{L"Sky"}, L"Sky (2)"},
        {{L"Sky", L"Sky (4)", L"Sky (99999999999)"}, L"Sky (5)"},
    };
    for (const auto& c : cases) {
        // "Skylight (3)" and "Sky ()" don't count as uses of the name. In the last case 4 is the
        // highest usable number, as 99999999999 doesn't fit 32 bits, so the result is 5.
        name(c.there);
        EXPECT_EQ(document.uniqueLayerName(L"Sky"), c.unique);
    }
    std::vector<std::wstring> several = {L"Sky", L"Sea"};
    // The layers of the last case are still there. Names that come together share one number, so
    // Sea gets 5 too although it is free.
    document.uniqueLayerNames(several);
    EXPECT_EQ(several, (std::vector<std::wstring>{L"Sky (5)", L"Sea (5)"}));

    name({L"Layer 2", L"Layer 10 copy", L"Background"});
    // The number in "Layer 10 copy" counts, which gives 11 and not 3.
    EXPECT_EQ(document.nextLayerName(), L"Layer 11");
}
