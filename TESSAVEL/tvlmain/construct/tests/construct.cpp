/*
 * Tests the tool that builds flat walls into a picture's depth and the one that brings the loaded
 * picture back. Each test starts from a small room, runs its stages over the picture, and reads
 * depth, position, material or darkness at chosen pixels. The base depth keeps what was loaded
 * while the composite shows what was built, so the two can be compared. Builds within one test add
 * up unless it undoes them or resets the document.
 */
#include "tvlmain/construct/construct.h"

#include "tvlmain/construct/restore.h"
#include "tvlmain/document/documentoperation.h"
#include "tvlmain/testing/coverall.h"
#include "tvlmain/testing/testroom.h"

namespace {

class Building : public StagesOnPicture {
protected:
    void SetUp() override {
        StagesOnPicture::SetUp();
        MakeRoom(document, {CameraKind::Perspective, 320, 240});
    }
    // Press lays the wall down, and the run has to end before the picture is flattened and read.
    // It must return void, since ASSERT_EQ leaves a function with a plain return.
    void build(const ConstructSettings& settings) {
        SetCurrentEffectTool(Zuv::MakeHandle<Construct>(settings));
        SetCurrentApplicator(Zuv::MakeHandle<CoverAll>());
        press({160, 120});
        ASSERT_EQ(EndApplicatorRun(document.paintingState, true), 0);
        document.flattenAll();
    }
    Zuv::Point<3> worldAt(int x, int y) {
        return document.pixelToWorld(x, y, document.compositeDepthAt(x, y));
    }
};

// A wall across the room, half a metre before the one at y = 0.
ConstructSettings wall() {
    ConstructSettings settings;
    settings.fixed = true;
    settings.plane = Zuv::Plane({0, 1, 0}, {0, -500, 0});
    return settings;
}

TEST_F(Building, WallsStandWhereWhatIsThereLiesAsAsked) {
    const struct {
        int mode;
        bool include;
        bool before, on, behind;  // what of the room is built over
    } cases[] = {
        {ConstructSettings::Far, false, false, false, true},
        {ConstructSettings::Near, false, true, false, false},
        {ConstructSettings::Far, true, false, true, true},
        {ConstructSettings::Near, true, true, true, false},
        {ConstructSettings::All, false, true, true, true},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.mode << c.include);
        ConstructSettings settings = wall();
        settings.mode = c.mode;
        settings.include = c.include;
        build(settings);
        int built = 0;
        for (int y = 0; y < 240; y += 5)
            for (int x = 0; x < 320; x += 5) {
                // Taken from the base depth, which a build leaves alone, so it tells how the room
                // lay. A point at y = -800 gives -300 and lies before the wall; one at y = 0 gives
                // 500 and lies behind it.
                const double before = document.pixelToWorld(x, y, document.baseDepthAt(x, y)).y + 500;
                if (std::abs(before) < 20) continue;  // too near to tell
                const bool isBuilt = std::abs(worldAt(x, y).y + 500) < 1;
                EXPECT_EQ(isBuilt, before < 0 ? c.before : c.behind) << x << ' ' << y;
                built += isBuilt;
            }
        // Of the 64 * 48 = 3072 samples more than 50 must be built, or a case could pass with
        // hardly anything to judge by.
        EXPECT_GT(built, 50);
        EXPECT_EQ(document.paintingState.undoBuffer()->undoLabel(), 1202);
        // The next case needs the bare room again.
        ASSERT_EQ(DoDocumentOperation(document.paintingState, DocumentOperation::Undo), 0);
        EXPECT_GT(std::abs(worldAt(160, 60).y + 500), 1);
    }
}

TEST_F(Building, SaysWhenNothingCanBeBuiltAndMakesNoMaterialThen) {
    constexpr std::uint32_t outOfSight = 90141, nothingBehind = 90147, nothingBefore = 90148;
    using enum ConstructSettings::Mode;
    // Far at y = 500 finds nothing because the plane lies beyond the wall at y = 0, and Near at y
    // = -3900 because nothing stands before it. The slanted plane runs through the origin along
    // (0.6, 0.8, 0): its point is -5000 times that, and 0.8 * 0.6 - 0.6 * 0.8 = 0.
    const struct {
        CameraKind camera;
        Zuv::Plane plane;
        int mode;
        std::uint32_t reason;
    } cases[] = {
        {CameraKind::Perspective, {{0, 1, 0}, {0, -500, 0}}, Far, 0},
        {CameraKind::Perspective, {{0, 1, 0}, {0, -1e6, 0}}, Far, outOfSight},  // behind the eye
        {CameraKind::Perspective, {{0, 1, 0}, {0, 500, 0}}, Far, nothingBehind},
        {CameraKind::Perspective, {{0, 1, 0}, {0, -3900, 0}}, Near, nothingBefore},
        {CameraKind::Parallel, {{0, 1, 0}, {0, -500, 0}}, Far, 0},
        {CameraKind::Parallel, {{0.8, -0.6, 0}, {-3000, -4000, 0}}, Far, outOfSight},  // from its edge
    };
    for (const auto& c : cases) {
        // Materials left from the case before would spoil the check that none was made.
        document.reset();
        MakeRoom(document, {c.camera, 320, 240});
        ConstructSettings settings = wall();
        settings.plane = c.plane;
        settings.mode = c.mode;
        settings.materialAtMouse = false;
        build(settings);
        EXPECT_EQ(GetCurrentEffectTool()->whyNothingIsPainted(), c.reason);
        EXPECT_EQ(document.materials.empty(), c.reason != 0);
    }
}

TEST_F(Building, SaysWhenLayersBelowHideAllOfIt) {
    constexpr std::uint32_t lowerLayersHideIt = 90149;
    // Nothing is undone between the calls, so each finds the walls of those before. Near puts its
    // wall farther away than what it replaces: the wall at -500 in layer 0 goes on hiding one at
    // -200 in layer 1. The one at -1500 is in layer 1 itself, so building at -1000 replaces it and
    // shows.
    const auto reasonFor = [&](int mode, double y) {
        ConstructSettings settings = wall();
        settings.plane = Zuv::Plane({0, 1, 0}, {0, y, 0});
        settings.mode = mode;
        build(settings);
        return GetCurrentEffectTool()->whyNothingIsPainted();
    };
    using enum ConstructSettings::Mode;
    EXPECT_EQ(reasonFor(Near, -500), 0u) << "in the lowest layer";
    document.layers.emplace_back();
    document.currentLayer = 1;
    EXPECT_EQ(reasonFor(Near, -200), lowerLayersHideIt);
    EXPECT_EQ(reasonFor(Far, -1500), 0u);
    EXPECT_EQ(reasonFor(Near, -1000), 0u) << "what hides it stands in the same layer";
}

TEST_F(Building, OnTheSurfaceWhereTheStrokeBegins) {
    const Zuv::Point<3> start = worldAt(160, 120);
    ConstructSettings settings;
    settings.offset = 300;
    settings.mode = ConstructSettings::All;
    build(settings);
    EXPECT_NEAR(worldAt(160, 120).distance(start), 300, 600);
    // Along the line of sight the new surface may be farther from the start than the offset. Only
    // square to the surface must it be 300.
    const Zuv::Plane surface = document.surfacePlaneAt(160, 120);
    EXPECT_NEAR(std::abs(surface.distance(start)), 300, 1);
}

TEST_F(Building, MaterialsOfNewWalls) {
    document.addMaterial(4, L"Brick", {200, 80, 60}, false);
    ConstructSettings settings = wall();
    settings.materialAtMouse = false;
    settings.newMaterial = false;
    settings.materialName = L" Brick ";
    build(settings);
    EXPECT_EQ(document.compositeMaterialAt(160, 60), 4);

    // The pixel lies in the plane of the first wall now, and this setting lets what lies there be
    // built over again.
    settings.include = true;
    settings.newMaterial = true;
    settings.materialBaseName = L"Brick ";
    build(settings);
    EXPECT_EQ(document.materialNameCopy(document.compositeMaterialAt(160, 60)), L"Brick 1");

    settings.channel = ConstructSettings::MaterialOnly;
    // The wall at -500 lies behind this plane and gets the new material, but its depth must stay.
    settings.plane = Zuv::Plane({0, 1, 0}, {0, -900, 0});
    build(settings);
    EXPECT_EQ(document.materialNameCopy(document.compositeMaterialAt(160, 60)), L"Brick 2");
    EXPECT_NEAR(worldAt(160, 60).y, -500, 1);
}

// Both where a layer of its own is taken away, and in the layer that began as a copy of the picture.
TEST_F(Building, RestoringBringsThePictureBack) {
    for (const bool ownLayer : {true, false}) {
        SCOPED_TRACE(ownLayer);
        document.reset();
        MakeRoom(document, {CameraKind::Perspective, 320, 240});
        if (ownLayer) useEmptyLayer();
        SetCurrentBlendTool(Zuv::MakeHandle<Blender>());
        SetCurrentRecolourTool(Zuv::MakeHandle<LinearRecolour>(RgbPixel{}, 1.0f));
        ConstructSettings settings = wall();
        settings.materialAtMouse = false;
        build(settings);
        const std::uint32_t built = document.compositeDepthAt(160, 60),
                            loaded = document.baseDepthAt(160, 60);
        ASSERT_NE(built, loaded);
        ASSERT_NE(document.compositeMaterialAt(160, 60), 0);
        ASSERT_EQ(darkness(160, 60), 255);

        SetCurrentRecolourTool(nullptr);
        SetCurrentEffectTool(Zuv::MakeHandle<Restore>());
        SetCurrentBlendTool(Zuv::MakeHandle<RestoreBlend>(1.0f));
        SetCurrentApplicator(Zuv::MakeHandle<CoverAll>(0.25f));
        // Each pass takes away a quarter of the darkness that is left: 255 * 0.75 is about 191,
        // and after three passes 255 * 0.42 is about 108. Depth and material can't be mixed like
        // colours, so they come back whole, at some point between 25 and 58 percent restored.
        press({});
        EXPECT_NEAR(darkness(160, 60), 191, 1);
        EXPECT_EQ(document.compositeDepthAt(160, 60), built);  // too faint to count
        drag({}), drag({});
        EXPECT_NEAR(darkness(160, 60), 255 * std::pow(0.75, 3), 1);
        EXPECT_EQ(document.compositeDepthAt(160, 60), loaded);
        EXPECT_EQ(document.compositeMaterialAt(160, 60), 0);
        finish();
    }
}

}  // namespace
