/*
 * Places small solid models, texts and a whole room as cutouts in a test document, then compares
 * single pixels, depths, materials, shadows and thumbnails with what the geometry predicts. A
 * fixture owns the document and the settings; a test changes the settings first, then has a helper
 * press at the pixel of a world point and finish the stroke. Other helpers store the cutouts,
 * restore them into a second document and count the pixels that differ. Where a second document is
 * in use, its view has to stand in as the front view until the restoring is done.
 */
#include <gtest/gtest.h>

#include "platform/files.h"
#include "platform/input.h"
#include "tvlmain/cutout/cutout.h"
#include "tvlmain/cutout/cutouthook.h"
#include "tvlmain/cutout/cutoutpreview.h"
#include "tvlmain/cutout/cutoutsfile.h"
#include "tvlmain/cutout/cutoutstorage.h"
#include "tvlmain/cutout/floatingcutoutimp.h"
#include "tvlmain/cutout/litsurfaces.h"
#include "tvlmain/cutout/modelstages.h"
#include "tvlmain/grain/grain.h"
#include "tvlmain/matte/matte.h"
#include "tvlmain/testing/strokes.h"
#include "tvlmain/testing/testroom.h"
#include "tvlmain/vumofile/tessavelvumofile.h"
#include "zuvcore/pathtext.h"
#include "zuvcore/random.h"
#include "zuvtarve/smoothmodel.h"

namespace {

using Zuv::Point;

// A cube of 2 units with a red front, blue sides and a green top.
Zuv::Handle<Zuv::Model> colouredCube() {
    const auto model = Zuv::NewSmoothModel();
    model->addMaterial(L"Red", {1, 0, 0});
    model->addMaterial(L"Green", {0, 1, 0});
    model->addMaterial(L"Blue", {0, 0, 1});
    // The cube is centred on the origin in x and y but starts at z = 0, so its base and not its
    // middle comes to lie on the point where it is placed.
    model->noteScale(1);
    // Splits a quad into two triangles along the diagonal from a to c. Each call below lists its
    // corners counterclockwise as seen from outside, so both normals point outwards: for the
    // front, (b - a) x (c - a) = (2,0,0) x (2,0,2) = (0,-4,0). Swapping two corners would turn
    // that side inwards.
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

// Combines the stroke helpers with the window callbacks, so that code asking for the front view
// gets one chosen by the test. The document, the settings and the current applicator carry over
// from one helper to the next within a test; a test that loops over cases has to reset the
// document itself.
class PlacedModelsTest : public Strokes, public DocumentWindows {
protected:
    void SetUp() override {
        Strokes::SetUp();
        install();
        MakeRoom(document, {});
        // These defaults suit the coloured cube. Tests with texts replace the settings as a whole,
        // which drops is3D and the size too, so they set again what they need.
        settings.sourceInfo.is3D = true;
        settings.size = 600;
        settings.axisAligned = true;
        settings.materials = Cutout3dEffect::ItsOwn;
    }
    // Falls back to the view of the fixture's document as long as no other one has been put in
    // front.
    VumoViewBase* frontView() override { return front ? front : &view; }
    // Not owned. It points to a view that is local to a helper or a test, so it must go back to
    // null before that view is destroyed.
    VumoViewBase* front = nullptr;

    // Drops the depth and rounds to whole pixels, so going back through worldAt gives the world
    // point only to within about a pixel, and only if nothing lies in front of it.
    PixelPoint pixelOf(const Point<3>& world) {
        const Point<3> p = document.projection()->worldToPixel(world);
        return {Zuv::RoundToPixel(p.x), Zuv::RoundToPixel(p.y)};
    }
    // Places a model with one press and returns the resulting cutout, or null if nothing is
    // selected afterwards. It takes the first selected cutout, and so relies on the stroke leaving
    // the new one as the selection, even when others are in the document already.
    Zuv::Handle<CFloatingCutoutItem> placeAt(const Point<3>& world,
                                             const Zuv::Handle<Zuv::Model>& model = colouredCube()) {
        SetCurrentApplicator(Cutout::createForModel(model, settings, false));
        const PixelPoint at = pixelOf(world);
        press({at.x, at.y});
        FinishApplicatorStroke(document.paintingState, true);
        CutoutSet selected;
        PlacedCutouts(document)->selectedCutouts(selected);
        return selected.empty() ? nullptr : *selected.begin();
    }
    // Expects to be the only placement: the count at the end must be exactly 1, so the document
    // has to be without cutouts before. The assertion leaves just this helper, and the calling
    // test goes on after a failure.
    void placeText() {
        const CutoutSource source = MakeTextSource(settings);
        ConvertHookTypeForSource(settings, source, true);  // it stands on the floor
        SetCurrentApplicator(Cutout::createFor(source, settings, true));
        const PixelPoint at = pixelOf({-1000, -1000, 0});
        press({at.x, at.y});
        FinishApplicatorStroke(document.paintingState, true);
        ASSERT_EQ(PlacedCutouts(document)->cutoutCount(), 1);
    }
    // Pixels whose colour, depth or material changes when the document is stored and read again, in another
    // unit of length.
    int differentWhenReopened() {
        // The same name is used at each call, so the file is removed again as soon as it has been
        // read.
        const auto file = std::filesystem::temp_directory_path() / "tessavel-placed-model.vmx";
        TessavelVumoFile format;
        // The unit changes after placing and before saving, and the cutouts are told of it in
        // between. What is stored thus has to be right for a unit other than the one used for
        // drawing. Nothing here sets the scale back, so the fixture's document keeps it after the
        // call.
        document.camera.lengthScale *= 8;
        PlacedCutouts(document)->followWorldUnit();
        EXPECT_EQ(document.save(file, &format), 0);
        TestDocument again;
        TestView itsView(again);
        // Restoring has to find the view of the document that is being restored, not the one of
        // the original.
        front = &itsView;
        EXPECT_EQ(again.readFile(file, format), 0);
        std::filesystem::remove(file);
        // Reading the file is not enough: the cutouts become items in the document only with this
        // step, so the counts and pixels are compared after it.
        RestoreStoredCutouts(again);
        EXPECT_EQ(PlacedCutouts(again)->cutoutCount(), PlacedCutouts(document)->cutoutCount());
        EXPECT_EQ(again.materialCount(), document.materialCount());
        // Compared while the second document is still alive; both it and its view end with this
        // function.
        const int different = differentIn(again);
        front = nullptr;
        return different;
    }
    // The cutout that was placed last, after a change of what its file says.
    void restoreInto(VumoDocument& again, const std::function<void(const SettingsStore&)>& change) {
        // Goes through a library in memory instead of a file, so that single entries can be edited
        // on the way. If writing fails, the assertion returns early and the second document stays
        // without a room or cutouts.
        const auto library = Zuv::MakeHandle<StyleLib>(L"*test");
        ASSERT_TRUE(PlacedCutouts(document)->WriteCutoutsFile(*library, false, false));
        // The last style of the last category is the cutout written last. The edit comes before
        // the dictionary is handed over below, so that restoring sees the changed values.
        change(SettingsStore(library->categories().back()->styles().back().get()));
        TestView itsView(again);
        front = &itsView;
        // The second document gets the same room as the first, otherwise differentIn would count
        // the ground as well.
        MakeRoom(again, {});
        again.storedCutouts = library->dictionary();
        RestoreStoredCutouts(again);
        front = nullptr;
    }
    // Walks over the size of the fixture's document and reads the other one at the same
    // coordinates, so both must have the same size. A pixel that differs in several respects still
    // counts once.
    int differentIn(VumoDocument& again) {
        // Compares what a material is, by name, colour and link, and not its number, since the two
        // documents may number the same materials differently.
        const auto materialAt = [](VumoDocument& of, int x, int y) {
            const std::uint16_t id = of.compositeMaterialAt(x, y);
            return std::tuple(of.materialNameCopy(id), of.materialColour(id), of.materialLink(id));
        };
        int different = 0;
        for (int y = 0; y < document.height(); ++y)
            for (int x = 0; x < document.width(); ++x)
                different += !(document.compositeColourAt(x, y) == again.compositeColourAt(x, y)) ||
                             document.compositeDepthAt(x, y) != again.compositeDepthAt(x, y) ||
                             materialAt(document, x, y) != materialAt(again, x, y);
        return different;
    }
    // Takes the depth from the composite, so over a cutout it gives a point on that cutout and not
    // on the room behind it.
    Point<3> worldAt(PixelPoint p) {
        return document.pixelToWorld(p.x, p.y, document.compositeDepthAt(p.x, p.y));
    }

    // Read by placeAt and placeText when they are called; changes made afterwards do not reach
    // cutouts that are already placed.
    CutoutSettings settings;
};

const Point<3> Floor{-1000, -1000, 0};

TEST_F(PlacedModelsTest, AModelStandsOnTheFloorWithItsDepthsAndMaterials) {
    // With a scale of 2, the size of 1200 makes a cube of 600 world units and the offset of 100
    // lifts it by 50. It therefore reaches from z = 50 to z = 650, which is where the green top is
    // looked for below.
    document.camera.lengthScale = 2;
    settings.size = 1200;  // 600 world units
    settings.offset = 100;
    const int materials = document.materialCount();
    const auto item = placeAt(Floor);
    ASSERT_TRUE(item);
    const Point<3> eye = document.camera.eye;
    // The cube reaches 300 units to each side of its centre, and only the red side towards the eye
    // can be seen: y = -1300 if the eye has the smaller y, else y = -700.
    const double nearSide = eye.y < Floor.y ? Floor.y - 300 : Floor.y + 300;
    const struct {
        Point<3> world;
        std::wstring material;
    } cases[] = {{{-1000, nearSide, 300}, L"Red"}, {{-1000, -1000, 650}, L"Green"}};
    for (const auto& c : cases) {
        const PixelPoint p = pixelOf(c.world);
        // Rounding to a pixel moves the point a little along the surface, hence a tolerance in
        // world units instead of equality.
        EXPECT_LT(worldAt(p).distance(c.world), 12) << p.x << ' ' << p.y;
        // Only the beginning of the name is compared, as the document may add to a model's
        // material name to keep it apart from others.
        EXPECT_TRUE(
            document.materialNameCopy(document.compositeMaterialAt(p.x, p.y)).starts_with(c.material));
        const RgbaPixel colour = document.compositeColourAt(p.x, p.y);
        const bool isRed = c.material == L"Red";
        // Lighting changes the brightness but not the hue, so the side's own channel must be
        // clearly there and the other one nearly zero, without exact values.
        EXPECT_GT(isRed ? colour.red : colour.green, 80);
        EXPECT_LT(isRed ? colour.green : colour.red, 5);
    }
    // At least two materials must have been added, as a red and a green side have just been seen.
    EXPECT_GT(document.materialCount(), materials + 1);
    const auto* own = PlacedItem(item.get());
    const auto* thumb = dynamic_cast<const VectorThumb<std::uint16_t>*>(own->thumbnail.get());
    ASSERT_TRUE(thumb);
    // Row 12, column 16 of a thumbnail 32 pixels wide. The low byte of a pixel holds red in its
    // upper five bits, so the mask gives red as a value up to 248, and the bits outside the mask
    // are green and blue.
    EXPECT_GT(thumb->pixels[32 * 12 + 16] & 0xF8, 80);  // its red front
    EXPECT_EQ(thumb->pixels[32 * 12 + 16] & ~0xF8, 0);

    // One undo has to take back the item, its materials and its pixels together. The red side had
    // a green value below 5, so 255 at the same pixel shows that the room is visible there again.
    ASSERT_EQ(document.paintingState.undoBuffer()->undo(), 0);
    EXPECT_TRUE(PlacedCutouts(document)->isEmpty());
    EXPECT_EQ(document.materialCount(), materials);
    EXPECT_EQ(document.compositeColourAt(pixelOf({-1000, nearSide, 300}).x, pixelOf({-1000, nearSide, 300}).y)
                  .green,
              255);
}

// The document is saved first and its light changed only then, so the saved file and the library
// hold different lights. After the file is opened, reading the library must bring in its cutout
// but leave the light alone, even though the document has no cutouts left at that moment.
TEST_F(PlacedModelsTest, OthersInItsPlaceStandInTheLightThatTheFileHasTold) {
    const auto file = std::filesystem::temp_directory_path() / "tessavel-sun.vmx";
    TessavelVumoFile format;
    settings.text = L"Low";
    placeText();
    ASSERT_EQ(document.save(file, &format), 0);
    const auto others = Zuv::MakeHandle<StyleLib>(L"*");
    document.cutoutDefaults.lightDirection = LightDirectionAsKept({-3, -4, 1});
    ASSERT_TRUE(PlacedCutouts(document)->WriteCutoutsFile(*others, false, false));

    TestDocument again;
    TestView itsView(again);
    front = &itsView;
    ASSERT_EQ(again.readFile(file, format), 0);
    RestoreStoredCutouts(again);
    const Zuv::Vector<3> sun = again.cutoutDefaults.lightDirection;
    ASSERT_EQ(PlacedCutouts(again)->cutoutCount(), 1);
    // With the file's own cutout gone, the count of 1 below can come only from the library.
    PlacedCutouts(again)->removeAll();
    ReadCutoutsFile(again, *others);
    EXPECT_EQ(PlacedCutouts(again)->cutoutCount(), 1);
    EXPECT_EQ(again.cutoutDefaults.lightDirection, sun);
    front = nullptr;
    std::filesystem::remove(file);
}

TEST_F(PlacedModelsTest, AnOutlineGoesAroundItAndBlurGoesBeyondItsEdges) {
    const PixelPoint middle = pixelOf({Floor.x, Floor.y, 300});
    const auto across = [&] {  // the colours to the left of the middle, outwards
        std::vector<RgbaPixel> row;
        for (int x = middle.x; x > 0; --x) row.push_back(document.compositeColourAt(x, middle.y));
        return row;
    };
    const auto isOf = [](const RgbaPixel& p, RgbPixel c) {
        return p.red == c.red && p.green == c.green && p.blue == c.blue;
    };
    // Taken before anything is placed, as this is the ground that reach compares with. Index i in
    // a row is the pixel i steps left of the middle.
    const std::vector<RgbaPixel> before = across();
    // Searches from the outer end inwards for the last changed pixel and returns the index after
    // it, or 0 if nothing changed. Pixels further in that happen to look like the ground therefore
    // do not cut the result short.
    const auto reach = [&](const std::vector<RgbaPixel>& row) {
        std::size_t end = row.size();
        while (end > 0 && row[end - 1] == before[end - 1]) --end;
        return int(end);
    };

    settings.cutoutStyle = CutoutSettings::Outline;
    settings.outlineWidth = 3;
    settings.outlineColour = {0, 0, 200};
    settings.solidColour = {200, 200, 0};
    const int materials = document.materialCount();
    const auto outlined = placeAt(Floor);
    // A silhouette needs one material, not one for each of the cube's three, although the settings
    // still ask for its own materials.
    EXPECT_EQ(document.materialCount(), materials + 1);
    const auto silhouette = across();
    const int edge = reach(silhouette);
    EXPECT_TRUE(isOf(silhouette[0], settings.solidColour));
    // With an edge of 100, the three outline pixels are 97, 98 and 99, and index 96 is the first
    // one that must have the solid colour.
    EXPECT_TRUE(isOf(silhouette[std::size_t(edge - 4)], settings.solidColour));
    for (int i = edge - 3; i < edge; ++i)
        EXPECT_TRUE(isOf(silhouette[std::size_t(i)], settings.outlineColour)) << i << " of " << edge;
    // The blurred cube is measured against the bare ground as well, so the outlined one has to go
    // first.
    PlacedCutouts(document)->removeCutout(outlined, false);
    ASSERT_TRUE(PlacedCutouts(document)->isEmpty());

    settings.cutoutStyle = CutoutSettings::Blur;
    settings.blurAngle = {};
    settings.blurDistance = 10;
    placeAt(Floor);
    // The blur has to run along the measured row, so it moves the outermost changed pixel by its
    // distance of 10. One pixel is allowed for the faint end.
    EXPECT_NEAR(reach(across()), edge + 10, 1);
}

// Near the edge of a panorama's face what lies beyond it counts, too.
TEST_F(PlacedModelsTest, ItsBlurGoesOnWhereTheFacesOfAPanoramaMeet) {
    constexpr int s = 200;
    document.reset();
    // Six square faces of 200 pixels lie side by side, so the first two meet between the columns
    // 199 and 200.
    MakeRoom(document, {CameraKind::CubeMap, 6 * s, s});
    settings.cutoutStyle = CutoutSettings::Blur;
    settings.blurAngle = {};
    settings.blurDistance = 10;
    // Ten places from x = 170 to x = 224, so that the cube's edges fall before, on and behind the
    // seam.
    for (int x = s - 30; x < s + 30; x += 6) {  // with its edges in many places
        placeAt(worldAt({x, s * 3 / 4}));
        int steepest = 0;
        // Compares the columns 198 and 201, close to the seam on either side. A blur that stopped
        // at the face's border would leave a hard step in green there, while one that goes on
        // changes only gradually.
        for (int y = 0; y < s; ++y)
            steepest = std::max(steepest, std::abs(document.compositeColourAt(s - 2, y).green -
                                                   document.compositeColourAt(s + 1, y).green));
        EXPECT_LT(steepest, 130) << x;
        // worldAt reads the composite, so a cube left standing would put the next one on its
        // surface instead of on the room.
        PlacedCutouts(document)->removeAll();
    }
}

TEST_F(PlacedModelsTest, ItsShadowFallsOnTheFloorAwayFromTheLight) {
    settings.shadows = true;
    // The vector points towards the light, so the shadow falls to the opposite side, at smaller x
    // and greater y.
    document.cutoutDefaults.lightDirection = Zuv::Vector<3>{0.6, -1.2, 1}.unit();
    const auto item = placeAt(Floor);
    ASSERT_TRUE(item && item->data().shadow());
    const auto shadowAt = [&](const Point<3>& world) {
        const PixelPoint p = pixelOf(world);
        TileHandle tile;
        return *item->data().shadow()->pixelForRead(p.x, p.y, tile);
    };
    // From this point the way to the light is (-300 + 0.6t, 600 - 1.2t, t) relative to the cube's
    // centre on the floor. At t = 500 it passes through (0, 0, 500), inside the cube of height
    // 600, so the shadow is full. The mirrored point and the top have nothing between them and the
    // light.
    EXPECT_EQ(shadowAt({-1000 - 300, -1000 + 600, 0}), 1);
    EXPECT_EQ(shadowAt({-1000 + 300, -1000 - 600, 0}), 0);
    EXPECT_EQ(shadowAt({-1000, -1000, 600}), 0);

    const PixelPoint inside = pixelOf({-1000 - 300, -1000 + 600, 0});
    // Counts the pixels of one row that are neither fully in shadow nor fully out of it. An
    // unblurred shadow must have none, and a blurred one must have a soft border.
    const auto halfShadows = [&](const CFloatingCutoutItem& cutout) {
        int count = 0;
        for (int x = 0; x < document.width(); ++x) {
            TileHandle tile;
            const float shadow = *cutout.data().shadow()->pixelForRead(x, inside.y, tile);
            count += shadow > 0 && shadow < 1;
        }
        return count;
    };
    EXPECT_EQ(halfShadows(*item), 0);
    settings.cutoutStyle = CutoutSettings::Blur;
    settings.blurAngle = {};
    settings.blurDistance = 10;
    // The first cube is still there, but halfShadows reads just the shadow that belongs to the
    // cutout it is given.
    const auto blurred = placeAt(Floor);
    ASSERT_TRUE(blurred && blurred->data().shadow());
    EXPECT_GT(halfShadows(*blurred), 10);
}

// Their depths alone don't tell it, as each has others around it.
TEST_F(PlacedModelsTest, LeavesAsSmallAsAPixelAreTurnedToTheLight) {
    const auto tree = Zuv::NewSmoothModel();
    tree->addMaterial(L"Leaf", {0, 1, 0});
    tree->noteScale(1);
    // A fixed seed gives the same leaves at each run.
    Zuv::QuickRandom chance(1);
    // The cross product of the two edges points along (0, -1, 1). With the light at (-1, -2, 2)
    // its product is 4, clearly positive, so each leaf is turned to the light and not a single
    // visible pixel may count as unlit.
    const Zuv::Vector<3> across{0.025, 0, 0}, down{0, 0.02, 0.02};  // all face the eye, and half up
    for (int i = 0; i < 6000; ++i) {
        const Point<3> leaf{chance.unit(), chance.unit(), chance.unit()};
        tree->addTriangle({leaf, leaf + across, leaf + down}, {}, L"Leaf");
    }
    tree->finishModel();
    for (const CameraKind kind : {CameraKind::Perspective, CameraKind::CubeMap}) {
        SCOPED_TRACE(int(kind));
        document.reset();
        MakeRoom(document, {.kind = kind});
        document.cutoutDefaults.lightDirection = LightDirectionAsKept({-1, -2, 2});
        const auto item = placeAt(Floor, tree);
        ASSERT_TRUE(item);
        document.flattenAll();
        LitSurfaces surfaces(document, PlacedItem(item.get())->data().light.direction);
        int shown = 0, lit = 0;
        for (int y = 0; y < document.height(); ++y)
            for (int x = 0; x < document.width(); ++x) {
                const std::uint32_t depth = item->data().depthAt(x, y);
                // Skips pixels outside the cutout and those where something else is in front,
                // since the surfaces are judged by what the composite shows.
                if (depth == NoDepth || depth != document.compositeDepthAt(x, y)) continue;
                ++shown;
                lit += surfaces.isLit(x, y);
            }
        // Without this, the comparison below would also hold if no leaf were visible at all.
        EXPECT_GT(shown, 500);
        EXPECT_EQ(lit, shown);
    }
}

// Else lines along its edges are lit, or lie in its shadow, like the side behind the edge.
TEST_F(PlacedModelsTest, EachOfItsSidesIsPlaneUpToTheEdges) {
    settings.size = 900;
    settings.shadows = true;
    // Turned so that two upright sides can be seen at once and the edge between them is tested
    // too.
    settings.twist = Zuv::Angle::fromDegrees(35);
    for (const auto kind : {CameraKind::Perspective, CameraKind::Parallel, CameraKind::CubeMap}) {
        document.reset();
        MakeRoom(document, {.kind = kind});
        document.cutoutDefaults.lightDirection = LightDirectionAsKept({1, 1, 1});
        const Zuv::Handle<CFloatingCutoutItemImp> item = PlacedItem(placeAt(Floor).get());
        ASSERT_TRUE(item && item->data().shadow());
        const FloatingCutoutDataImp& data = item->data();
        const auto toWorld = item->source.placement(document, data.frame, item->settings);
        // Normals in the model's own axes. Opposite sides share a material and differ only in the
        // sign of the normal, which the absolute value below makes irrelevant, so one entry does
        // for both.
        const std::pair<const wchar_t*, Zuv::Vector<3>> sides[] = {
            {L"Blue", {1, 0, 0}}, {L"Red", {0, 1, 0}}, {L"Green", {0, 0, 1}}};
        int pixels = 0, askew = 0, shaded = 0;
        for (int y = 0; y < document.height(); ++y)
            for (int x = 0; x < document.width(); ++x) {
                const std::uint32_t depth = data.depthAt(x, y);
                // Only pixels where the cube itself is in front have a side to be judged.
                if (depth == NoDepth || document.compositeDepthAt(x, y) != depth) continue;
                const std::wstring name = document.materialNameCopy(data.materialAt(x, y));
                TileHandle tile;
                shaded += *data.shadow()->pixelForRead(x, y, tile) > 0;
                for (const auto& [material, normal] : sides)
                    if (name.starts_with(material)) {
                        ++pixels;
                        // Both vectors have length 1, so this is the cosine of the angle between
                        // the stored plane and the true side. The normal is made a unit again
                        // because the placement also scales it.
                        const double along =
                            dot(data.planeAt(x, y).normal(), toWorld.preMultiply(normal).unit());
                        // A cosine of 0.99 is an angle of about 8 degrees. A plane estimated
                        // across an edge, from pixels of two sides, would be further off than
                        // that.
                        askew += std::abs(along) < 0.99;
                    }
            }
        EXPECT_GT(pixels, 2000) << int(kind);
        EXPECT_LT(askew, 10) << int(kind);
        EXPECT_LT(shaded, 5) << int(kind) << ": nothing of it lies before its lit sides";
    }
}

// Its sides are lit when it is drawn. What a blurred one shades of itself is drawn with it.
TEST_F(PlacedModelsTest, IsDrawnAgainForAnotherLight) {
    using enum CFloatingCutoutItem::Shading;
    CutoutDefaults& now = document.cutoutDefaults;
    // The centre of the top, the side that gains most from light from above and loses it when the
    // light comes from below.
    const PixelPoint top = pixelOf({Floor.x, Floor.y, 600});
    now.lightDirection = {0, 0, 1};
    const auto item = placeAt(Floor);
    ASSERT_TRUE(item);
    EXPECT_EQ(item->shadingStatus(), UpToDate);
    const int lit = document.compositeColourAt(top.x, top.y).green;
    now.lightDirection = {0, 0, -1};
    // Changing the light marks the cutout as stale but draws nothing; the pixel is compared only
    // after the refresh.
    EXPECT_EQ(item->shadingStatus(), RenderAgain);
    PlacedCutouts(document)->refreshStaleCutouts(view, {item});
    EXPECT_LT(document.compositeColourAt(top.x, top.y).green, lit - 50);
    EXPECT_FALSE(PlacedCutouts(document)->hasStaleCutouts());

    settings.shadows = true;
    settings.cutoutStyle = CutoutSettings::Blur;
    now.lightDirection = {0, 0, 1};
    // The sharp cube goes away first, so that hasStaleCutouts at the end speaks of the blurred one
    // alone.
    PlacedCutouts(document)->removeAll();
    const auto blurred = placeAt(Floor);
    ASSERT_TRUE(blurred);
    EXPECT_EQ(blurred->shadingStatus(), UpToDate);
    // The light stays where it is: for a blurred cutout with shadows, their strength alone must be
    // enough to ask for a new drawing.
    now.shadowStrength = 0.9f;
    EXPECT_EQ(blurred->shadingStatus(), RenderAgain);
    PlacedCutouts(document)->refreshStaleCutouts(view, {blurred});
    EXPECT_FALSE(PlacedCutouts(document)->hasStaleCutouts());
}

// As it will stand, on black: it may be white.
TEST_F(PlacedModelsTest, ItsSmallPictureIsTurnedStretchedAndMirroredLikeIt) {
    // Odd, so that there is a middle pixel, number 20, with 20 pixels on each side of it.
    constexpr int side = 41;
    const CutoutSource cube{{}, colouredCube()};
    using Colour = std::uint8_t RgbPixel::*;
    // How far the pixels in which a colour is the strongest reach from the middle to each side.
    const auto extentOf = [&](Colour colour) {
        const std::vector<RgbPixel> pixels = DrawCutoutPreview(cube, settings, side, side, {});
        Zuv::IntExtent found;
        for (int i = 0; i < int(pixels.size()); ++i) {
            const RgbPixel& p = pixels[std::size_t(i)];
            // The lower limit keeps out the black ground, where all three channels are equal and
            // each would count as the strongest.
            if (p.*colour > 20 && p.*colour == std::max({p.red, p.green, p.blue}))
                found.include({i % side - side / 2, i / side - side / 2});
        }
        return found;
    };
    const Zuv::IntExtent unturned = extentOf(&RgbPixel::red);
    EXPECT_GT(unturned.max.x, 15);
    EXPECT_GT(unturned.max.y, 15);
    // Seen straight from the front, the sides are hidden; a twist has to bring one of them into
    // view.
    EXPECT_TRUE(extentOf(&RgbPixel::blue).isEmpty());

    settings.twist = Zuv::Angle::fromDegrees(30);
    EXPECT_FALSE(extentOf(&RgbPixel::blue).isEmpty());

    settings.twist = {};
    settings.hScale = 3;
    // Three times as wide, the cube must shrink to fit: with at most 20 pixels to each side, about
    // 20 / 3, or 7, remain upwards. Turned by 90 degrees, the same limit holds for the width.
    EXPECT_LT(extentOf(&RgbPixel::red).max.y, 10);
    settings.angle = Zuv::Angle::fromDegrees(90);
    EXPECT_LT(extentOf(&RgbPixel::red).max.x, 10);

    // The stroke of an L stands at its left.
    CutoutSettings letter;
    letter.text = L"L";
    letter.thickness = 10;
    letter.white = letter.sourceInfo.is3D = true;
    const CutoutSource source = MakeTextSource(letter);
    for (const bool isMirrored : {false, true}) {
        letter.reflectX = isMirrored;
        const std::vector<RgbPixel> pixels = DrawCutoutPreview(source, letter, side, side, {});
        // Row 10 of 41 crosses only the upright stroke of the L, well above its foot, so the first
        // bright pixel tells on which side the stroke stands.
        const auto* const row = &pixels[std::size_t(side / 4) * side];
        const auto stroke = std::find_if(row, row + side, [](RgbPixel p) { return p.green > 100; }) - row;
        EXPECT_EQ(stroke > side / 2, isMirrored) << stroke;
    }

    // In the list of cutouts, one that lies flat shows its upper side.
    settings.angle = {};
    // Almost no height is left, so a picture from the front would show next to nothing; green in
    // the middle proves that it is seen from above.
    settings.vScale = 0.01;
    ThumbInfo info;
    info.width = info.height = side;
    const auto thumb = Cutout::createFor(cube, settings, false)->makeMark(info);
    const auto* picture = dynamic_cast<const VectorThumb<std::uint16_t>*>(thumb.get());
    ASSERT_TRUE(picture);
    const auto at = [&](int x, int y) { return picture->pixels[std::size_t(y) * side + std::size_t(x)]; };
    EXPECT_EQ(at(1, 1), 0) << "black";
    // Five bits red, six green and five blue with the two bytes swapped: green, 0x07E0 in the
    // usual order, becomes 0xE007, and red with blue, 0xF81F, becomes 0x1FF8.
    constexpr std::uint16_t greenBits = 0xE007, others = 0x1FF8;  // the first byte is the low one
    EXPECT_TRUE(at(side / 2, side / 2) & greenBits);
    EXPECT_FALSE(at(side / 2, side / 2) & others);
}

// A room in the room.
TEST_F(PlacedModelsTest, IsStoredWithTheDocumentAndLooksTheSameAfterwards) {
    settings.fileName = Zuv::TextFromPath(std::filesystem::path(TEST_DATA) / "../../../../samples/room.3ds");
    const CutoutSource source = LoadCutoutSource(settings, nullptr, false);
    ASSERT_TRUE(source.model);
    SetCurrentApplicator(Cutout::createFor(source, settings, false));
    const PixelPoint at = pixelOf(Floor);
    press({at.x, at.y});
    FinishApplicatorStroke(document.paintingState, true);
    ASSERT_EQ(PlacedCutouts(document)->cutoutCount(), 1);
    // The number is looked up before the renaming below and stays valid after it. Name, colour and
    // link are all part of the comparison, so the changes made here must survive the storing.
    const std::uint16_t wall = document.findMaterialByName(L"Blue wall 1");
    ASSERT_TRUE(document.setMaterialTexts(wall, {L"next room.mov", L"Next door", true}));
    document.setMaterial(wall, L"Way out", document.materialColour(wall));

    EXPECT_EQ(differentWhenReopened(), 0);
}

// Two rooms in the room, whose materials the user has given other names, also each other's.
TEST_F(PlacedModelsTest, MaterialsKeepTheirNewNamesAndColours) {
    settings.fileName = Zuv::TextFromPath(std::filesystem::path(TEST_DATA) / "../../../../samples/room.3ds");
    const CutoutSource source = LoadCutoutSource(settings, nullptr, false);
    ASSERT_TRUE(source.model);
    const struct {
        int materials;
        bool areThePictures;
    } cases[] = {{Cutout3dEffect::ItsOwn, false},
                 {Cutout3dEffect::SharedByName, false},
                 {Cutout3dEffect::SharedByName, true}};
    for (const auto& [materials, areThePictures] : cases) {
        document.reset();
        MakeRoom(document, {});
        settings.materials = materials;
        // The document already has a material of this name before the rooms arrive, so sharing by
        // name has to settle on it instead of adding one.
        if (areThePictures) document.createMaterial(L"Blue wall", {90, 90, 90}, false, false);
        for (const Point<3>& place : {Floor, Point<3>{-1800, -1000, 0}}) {
            SetCurrentApplicator(Cutout::createFor(source, settings, false));
            const PixelPoint at = pixelOf(place);
            press({at.x, at.y});
            FinishApplicatorStroke(document.paintingState, true);
        }
        ASSERT_EQ(PlacedCutouts(document)->cutoutCount(), 2);
        std::set<std::uint16_t> walls;
        document.findMaterialsMatching(walls, L"blue wall*", 0);
        // Two rooms with their own materials bring a wall each; sharing by name leaves a single
        // one, and then the first and the last of the set are the same.
        ASSERT_EQ(walls.size(), materials == Cutout3dEffect::ItsOwn ? 2u : 1u);
        constexpr RgbPixel black{0, 0, 0};
        // Kept as a copy, because the next line overwrites the name. With two walls the names are
        // swapped, so restoring by name alone would mix them up. With one wall, the first call
        // only changes the colour and the second renames it.
        const std::wstring last = document.materialNameCopy(*walls.rbegin());
        document.setMaterial(*walls.rbegin(), document.materialNameCopy(*walls.begin()), {1, 2, 3});
        document.setMaterial(*walls.begin(), materials == Cutout3dEffect::ItsOwn ? last : L"Way out", black);
        EXPECT_EQ(differentWhenReopened(), 0) << materials << areThePictures;
    }
}

// Letters have many edges, where a slight turn or another shadow shows.
TEST_F(PlacedModelsTest, TextsLookTheSameWhenTheyAreReopened) {
    settings = {};
    settings.text = L"Rail";
    settings.size = 900;
    settings.white = settings.shadows = true;
    settings.angle = Zuv::Angle::fromDegrees(12.4);
    for (const CameraKind kind : {CameraKind::Perspective, CameraKind::CubeMap})
        for (const double thickness : {0.0, 40.0})
            for (const int style : {CutoutSettings::Plain, CutoutSettings::Blur}) {
                SCOPED_TRACE(testing::Message() << int(kind) << ' ' << thickness << ' ' << style);
                document.reset();
                MakeRoom(document, {kind, 640, kind == CameraKind::CubeMap ? 240 : 480});
                settings.thickness = thickness;
                // Thickness 0 stands for a flat text, which is not 3D and gets no twist; the angle
                // stays for both kinds.
                settings.sourceInfo.is3D = thickness != 0;
                settings.twist = Zuv::Angle::fromDegrees(thickness != 0 ? -33.6 : 0);
                settings.cutoutStyle = style;
                placeText();
                EXPECT_EQ(differentWhenReopened(), 0);
            }
}

// A text on white ground only, or as strong as that is bright. Later another ground shows there.
TEST_F(PlacedModelsTest, LocksAndGrainGoByWhatLayThereWhenItWasPlaced) {
    settings = {};
    settings.text = L"Rail";
    settings.size = 900;
    settings.white = true;
    // Fills the columns from "from" up to but not including "to" in the lowest layer, over the
    // full height. The tiles are then marked, as writing to the layer directly does not itself
    // bring the composite up to date here.
    const auto fillColumns = [&](int from, int to, RgbaPixel with) {
        TileBitmapAccess<RgbaPixel> ground(document.layers[0].colour);
        for (int y = 0; y < document.height(); ++y)
            for (int x = from; x < to; ++x) ground.write(x, y, with);
        for (int tile = 0; tile < document.tiles.tileCount(); ++tile) document.markTileDirty(tile);
    };
    constexpr RgbaPixel white{255, 255, 255, 255}, grey{128, 128, 128, 255};
    const struct {
        const char* name;
        Zuv::Handle<MattingTool> locks;
        Zuv::Handle<GrainTool> grain;
        RgbaPixel ground;  // of some columns
    } cases[] = {
        {"locks", Zuv::MakeHandle<Matte>(MatteSettings(), MatteLocks{.colour = true}), nullptr, grey},
        {"grain", nullptr, MakeGrain({.type = GrainSettings::Rgb}), grey},
        {"nothing shows", nullptr, MakeGrain({.type = GrainSettings::Rgb, .invert = true}), white},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        document.reset();
        MakeRoom(document, {});
        const int middle = pixelOf(Floor).x;
        // This ground lies there when the text is placed and decides where the lock or the grain
        // lets it show.
        fillColumns(middle + 20, middle + 40, c.ground);
        SetCurrentMattingTool(c.locks);
        SetCurrentGrainTool(c.grain);
        placeText();
        // Now the ground is changed on both sides of the middle. Working out the lock or grain
        // anew from this ground would give another text, so the restored one matches only if the
        // earlier result was stored with it.
        fillColumns(middle - 40, middle - 20, grey);
        fillColumns(middle + 20, middle + 40, white);
        EXPECT_EQ(differentWhenReopened(), 0);
    }
}

// Where the file is opened, the font may be missing. And older files, which don't tell to which letters the
// rests that they keep belong, may have them of a text that was put together from the wrong side.
TEST_F(PlacedModelsTest, TextsStayWholeWhenTheirLettersChange) {
    settings = {};
    settings.size = 900;
    settings.white = true;
    SetCurrentMattingTool(Zuv::MakeHandle<Matte>(MatteSettings(), MatteLocks{.colour = true}));
    // Starts from an empty room each time, so the same helper makes both the cutout to be stored
    // and the fresh one it is compared with.
    const auto place = [&](const wchar_t* font, const wchar_t* text) {
        document.reset();
        MakeRoom(document, {});
        settings.font.face = font;
        settings.text = text;
        placeText();
    };
    const struct {
        double thickness;
        const wchar_t *font, *text;
        bool isOlder;
    } cases[] = {{0, L"DejaVu Serif", L"Rail", false},
                 {40, L"DejaVu Serif", L"Rail", false},
                 {0, L"DejaVu Sans", L"\u05d0\u05d1!", true}};
    for (const auto& c : cases) {
        settings.thickness = c.thickness;
        settings.sourceInfo.is3D = c.thickness != 0;
        // Stored as "Rail" in one font, then restored with an entry changed, so that the stored
        // rests no longer fit the letters. The restored text must look like one placed afresh with
        // the changed font and text, not like a mixture of both.
        place(L"DejaVu Sans", L"Rail");
        TestDocument again;
        restoreInto(again, [&](const SettingsStore& stored) {
            stored.putString(L"Cutout", L"Face", c.font);
            stored.putString(L"Cutout", L"Text", c.text);
            if (c.isOlder) stored.putInt(L"CM", L"Shape", 0);
        });
        // Comes after restoreInto, which writes the cutouts of the fixture's document and needs
        // the first text to be still there.
        place(c.font, c.text);
        EXPECT_EQ(differentIn(again), 0) << c.thickness << c.isOlder;
    }
}

TEST_F(PlacedModelsTest, BlankTextsThatWerePlacedOnceStay) {
    settings = {};
    settings.text = L"Rail";
    placeText();
    TestDocument again;
    // A text of one space has nothing to draw, but an item that is in the file must not be dropped
    // for that when it is restored.
    restoreInto(again, [](const SettingsStore& stored) { stored.putString(L"Cutout", L"Text", L" "); });
    EXPECT_EQ(PlacedCutouts(again)->cutoutCount(), 1);
}

}  // namespace
