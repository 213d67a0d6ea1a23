#include <gtest/gtest.h>

#include "tvlmain/cutout/cutout.h"
#include "tvlmain/cutout/cutoutdefaults.h"
#include "tvlmain/cutout/floatingcutoutimp.h"
#include "tvlmain/cutout/modelstages.h"
#include "tvlmain/testing/strokes.h"
#include "tvlmain/testing/testroom.h"
#include "zuvtarve/smoothmodel.h"

namespace {

using Zuv::Point;

// A cube of 2 units with a red front, blue sides and a green top.
Zuv::Handle<Zuv::Model> colouredCube() {
    const auto model = Zuv::NewSmoothModel();
    model->addMaterial(L"Red", {1, 0, 0});
    model->addMaterial(L"Green", {0, 1, 0});
    model->addMaterial(L"Blue", {0, 0, 1});
    model->noteScale(1);
    const auto side = [&](Point<3> a, Point<3> b, Point<3> c, Point<3> d, const wchar_t* material) {
        model->addTriangle({a, b, c}, {}, material);
        model->addTriangle({a, c, d}, {}, material);
    };
    side({-1, -1, 0}, {1, -1, 0}, {1, -1, 2}, {-1, -1, 2}, L"Red");
    side({1, 1, 0}, {-1, 1, 0}, {-1, 1, 2}, {1, 1, 2}, L"Red");
    side({1, -1, 0}, {1, 1, 0}, {1, 1, 2}, {1, -1, 2}, L"Blue");
    side({-1, 1, 0}, {-1, -1, 0}, {-1, -1, 2}, {-1, 1, 2}, L"Blue");
    side({-1, -1, 2}, {1, -1, 2}, {1, 1, 2}, {-1, 1, 2}, L"Green");
    side({-1, 1, 0}, {1, 1, 0}, {1, -1, 0}, {-1, -1, 0}, L"Green");
    model->finishModel();
    return model;
}

class PlacedModelsTest : public Strokes, public DocumentWindows {
protected:
    void SetUp() override {
        Strokes::SetUp();
        install();
        MakeRoom(document, {});
        CurrentCutoutDefaults() = {};
        settings.sourceInfo.is3D = true;
        settings.size = 600;
        settings.axisAligned = true;
        settings.materials = Cutout3dEffect::ItsOwn;
    }
    VumoViewBase* frontView() override { return &view; }

    PixelPoint pixelOf(const Point<3>& world) {
        const Point<3> p = document.projection()->worldToPixel(world);
        return {Zuv::RoundToPixel(p.x), Zuv::RoundToPixel(p.y)};
    }
    Zuv::Handle<CFloatingCutoutItem> placeAt(const Point<3>& world) {
        SetCurrentApplicator(Cutout::createForModel(colouredCube(), settings, false));
        const PixelPoint at = pixelOf(world);
        press({at.x, at.y});
        FinishApplicatorStroke(document.paintingState, true);
        CutoutSet selected;
        PlacedCutouts(document)->selectedCutouts(selected);
        return selected.empty() ? nullptr : *selected.begin();
    }
    Point<3> worldAt(PixelPoint p) {
        return document.pixelToWorld(p.x, p.y, document.compositeDepthAt(p.x, p.y));
    }

    CutoutSettings settings;
};

const Point<3> Floor{-1000, -1000, 0};

TEST_F(PlacedModelsTest, AModelStandsOnTheFloorWithItsDepthsAndMaterials) {
    const int materials = document.materialCount();
    const auto item = placeAt(Floor);
    ASSERT_TRUE(item);
    const Point<3> eye = document.camera.eye;
    const double front = eye.y < Floor.y ? Floor.y - 300 : Floor.y + 300;
    const struct {
        Point<3> world;
        std::wstring material;
    } cases[] = {{{-1000, front, 300}, L"Red"}, {{-1000, -1000, 600}, L"Green"}};
    for (const auto& c : cases) {
        const PixelPoint p = pixelOf(c.world);
        EXPECT_LT(worldAt(p).distance(c.world), 12) << p.x << ' ' << p.y;
        EXPECT_TRUE(
            document.materialNameCopy(document.compositeMaterialAt(p.x, p.y)).starts_with(c.material));
        const RgbaPixel colour = document.compositeColourAt(p.x, p.y);
        const bool isRed = c.material == L"Red";
        EXPECT_GT(isRed ? colour.red : colour.green, 80);
        EXPECT_LT(isRed ? colour.green : colour.red, 5);
    }
    EXPECT_GT(document.materialCount(), materials + 1);

    ASSERT_EQ(document.paintingState.undoBuffer()->undo(), 0);
    EXPECT_TRUE(PlacedCutouts(document)->isEmpty());
    EXPECT_EQ(document.materialCount(), materials);
    EXPECT_EQ(
        document.compositeColourAt(pixelOf({-1000, front, 300}).x, pixelOf({-1000, front, 300}).y).green,
        255);
}

TEST_F(PlacedModelsTest, ItsShadowFallsOnTheFloorAwayFromTheLight) {
    settings.shadows = true;
    CurrentCutoutDefaults().lightDirection = Zuv::Vector<3>{0.6, -1.2, 1}.unit();
    const auto item = placeAt(Floor);
    ASSERT_TRUE(item && item->data().shadow());
    const auto shadowAt = [&](const Point<3>& world) {
        const PixelPoint p = pixelOf(world);
        TileHandle tile;
        return *item->data().shadow()->pixelForRead(p.x, p.y, tile);
    };
    EXPECT_EQ(shadowAt({-1000 - 300, -1000 + 600, 0}), 1);
    EXPECT_EQ(shadowAt({-1000 + 300, -1000 - 600, 0}), 0);
    EXPECT_EQ(shadowAt({-1000, -1000, 600}), 0);
}

}  // namespace
