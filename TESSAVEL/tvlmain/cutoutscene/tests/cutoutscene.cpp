/*
 * Checks how cutouts are shown while they are placed: the size of their textures, the mixing of
 * their colours, when the surface behind them is read anew, and which part of a window they take.
 * The first three tests compare plain values. The others build a room in a TestDocument and look
 * at it through Window, and the last one also renders a model and reads the alpha of the result.
 */
#include <gtest/gtest.h>

#include "platform/imagefile.h"
#include "tvlmain/cutoutscene/cutoutlook.h"
#include "tvlmain/cutoutscene/cutoutscene.h"
#include "tvlmain/cutoutscene/openglcapabilities.h"
#include "tvlmain/cutoutscene/shownsurface.h"
#include "tvlmain/testing/testroom.h"
#include "tvlmain/testing/viewof.h"
#include "zuvtarve/imagetexture.h"
#include "zuvtarve/smoothmodel.h"

TEST(OpenGLCapabilities, TexturesOfCutoutsKeepTheirShapeWithinTheLimit) {
    // 0x130 is the lowest version that passes as suitable. As 2048 is above the cap of 256, the
    // cap decides.
    OpenGLCapabilities plain{0x130, 2048, 2, false}, any = plain;
    any.hasNonPowerOfTwo = true;
    const struct {
        const OpenGLCapabilities& machine;
        int width, height;
        // 5000 by 3 is divided by 19.53, which leaves 0.15 for the height, rounded to 0 and raised
        // to 1. 200 by 100 needs no shrinking, but where sizes must be powers of two it lies in a
        // texture of 256 by 128.
        CutoutTextureSize size;
    } cases[] = {
        {plain, 1000, 500, {256, 128, 256, 128}}, {plain, 1000, 600, {256, 256, 256, 154}},
        {plain, 200, 100, {256, 128, 200, 100}},  {any, 200, 100, {200, 100, 200, 100}},
        {any, 5000, 3, {256, 1, 256, 1}},
    };
    for (const auto& c : cases) {
        const CutoutTextureSize size = ChooseCutoutTextureSize(c.machine, c.width, c.height);
        EXPECT_EQ(size.width, c.size.width);
        EXPECT_EQ(size.height, c.size.height);
        EXPECT_EQ(size.imageWidth, c.size.imageWidth);
        EXPECT_EQ(size.imageHeight, c.size.imageHeight);
    }
    EXPECT_EQ(PackOpenGLVersion("2.1.12 Mesa"), 0x211);
    EXPECT_EQ(PackOpenGLVersion("1.5.8 NVIDIA"), 0x158);
    // 0 is below 0x130, so a driver that tells no version counts as unsuitable.
    EXPECT_EQ(PackOpenGLVersion(""), 0);
}

// Opacity 0 shows the toolbox's colour, 100 the cutout's own.
TEST(CutoutLook, MixesTheColoursOfToolboxAndCutout) {
    const CutoutTools red{{200, 0, 0}, 0.25f};
    CutoutSettings settings;
    settings.solidColour = {0, 100, 0};
    EXPECT_EQ(LookOfCutout(settings, red, false, true), (CutoutLook{{200, 0, 0}, 0.75f, false, false}));
    EXPECT_EQ(LookOfCutout(settings, red, false, false), (CutoutLook{{200, 0, 0}, 1, false, false}));
    EXPECT_EQ(LookOfCutout(settings, red, true, false), (CutoutLook{{200, 0, 0}, 0.75f, true, true}));
    settings.white = true;
    // Only `white` differs from the case before; it turns 0.75 into 1.
    EXPECT_EQ(LookOfCutout(settings, red, true, false), (CutoutLook{{200, 0, 0}, 1, true, false}));
    settings.cutoutStyle = CutoutSettings::Outline;
    // An outline has one mixed colour: three quarters of 200 make 150, a quarter of 100 makes 25.
    EXPECT_EQ(LookOfCutout(settings, red, true, false), (CutoutLook{{150, 25, 0}, 1, false, false}));
}

// A sign for which half of the colour lies on the wall lets half of the wall through, as when it is placed.
TEST(CutoutLook, LetsThePictureThroughWhereTheColourDoesntCover) {
    CutoutTools half{{200, 0, 0}, 1};
    half.covering = 0.5f;
    EXPECT_EQ(LookOfCutout({}, half, false, false), (CutoutLook{{200, 0, 0}, 1, false, false, 0.5f}));
    EXPECT_EQ(LookOfCutout({}, half, false, true), (CutoutLook{{200, 0, 0}, 0, false, false, 1}));
    // The own 0.5 and half of the other 0.5 cover 0.75 together. The toolbox's colour has 0.25 of
    // that, a third, which is 1 - 0.5 / 0.75.
    half.own = 0.5f;
    EXPECT_EQ(LookOfCutout({}, half, false, true),
              (CutoutLook{{200, 0, 0}, 1 - 0.5f / 0.75f, false, false, 0.75f}));
}

namespace {

// View points and document pixels match one to one here, apart from the scrolling.
struct Window final : ViewOf {
    using ViewOf::ViewOf;
    Zuv::IntExtent contentBounds() const override { return {{0, 0}, {64, 48}}; }
    Zuv::Point<2> viewToPixel(const Zuv::Point<2>& point) const override {
        return {point.x, point.y + scrolled};
    }
    int scrolled = 0;
};

}  // namespace

// What moves over the picture with the mouse hides behind what stands there now.
TEST(ShownSurface, IsReadAnewWhenThePictureOrItsPlaceInTheWindowHasChanged) {
    UseTestTexts();
    TestDocument document;
    MakeRoom(document, {CameraKind::Parallel, 64, 96});
    Window view(document);
    // Copies the depths out, since the surface itself is good only until the next call of `of`.
    const auto shown = [&] {
        std::vector<float> depths;
        ShownSurface::of(view, view.cameraTransform()).readDepths(depths, PixelsInWindow(view), 0, 1);
        return depths;
    };
    const std::vector<float> atFirst = shown();
    EXPECT_EQ(shown(), atFirst);
    // The picture is the same, but the corner noted in Origin moves by 48 rows, so the kept
    // surface no longer matches.
    view.scrolled = 48;
    const std::vector<float> below = shown();
    EXPECT_NE(below, atFirst);
    // Now the window stays and the depths change, which the noted tiles have to reveal.
    document.compositeDepth->fill(0);
    EXPECT_NE(shown(), below);
}

// One that reaches close to the eye is as large.
TEST(CutoutScene, IsSeenHoweverFarItReachesBeyondTheWindow) {
    UseTestTexts();
    TestDocument document;
    MakeRoom(document, {CameraKind::Parallel, 64, 96});
    const Window view(document);
    CutoutSettings blurred;
    blurred.cutoutStyle = CutoutSettings::Blur;
    blurred.blurDistance = 4;
    // A single texel that covers fully, so no transparent edge of a picture can make the footprint
    // smaller.
    const std::vector<std::uint8_t> covered{255};
    const CutoutScene scene({Zuv::MakeHandle<RasterTexture>(Zuv::MakeHandle<MipMap>(
                                 std::vector<RgbPixel>(), covered, false, 1, 1, false)),
                             {}});
    // From the window's middle to beyond its left and upper edges.
    const auto seen = [&](double size) {
        const auto placing = Zuv::NonUniformTransform<3>::makeScaling(-size, size, 1);
        return scene.footprint(view, {.toWorld = placing}, blurred);
    };
    // Without this, the next check would also hold if both were empty.
    EXPECT_FALSE(seen(10).isEmpty());
    // Both sizes reach past the window's edges, so the same part must be left within it.
    EXPECT_EQ(seen(1e12), seen(10));
}

// A model's picture whose lowest row alone is opaque doesn't show that at its upper edge, too.
TEST(CutoutScene, EdgesOfPicturesThatDontRepeatStayApart) {
    UseTestTexts();
    TestDocument document;
    MakeRoom(document, {CameraKind::Parallel, 64, 96});
    const Window view(document);
    constexpr int side = 8;
    std::vector<std::uint8_t> texels(4 * side * side);
    // The last 32 bytes are the lowest of the 8 rows, opaque white. The rows above keep alpha 0.
    std::fill(texels.end() - 4 * side, texels.end(), std::uint8_t(255));
    // The texture is loaded from an encoded picture, so the texels are packed into one first.
    std::string png;
    using Platform::operator""_code;
    ASSERT_EQ(Platform::ImageExporter("PNGf"_code, {})
                  .encode(Platform::Image::owning(
                              texels, {.width = side, .height = side, .form = Platform::PixelForm::Rgba}),
                          png),
              Platform::NoError);
    const auto texture = Zuv::ImageTexture::load(png);
    ASSERT_TRUE(texture);
    const auto model = Zuv::NewSmoothModel();
    for (const int other : {0, 1}) {
        // 0 gives the corners (0, 0), (1, 0), (1, 1) and 1 gives (0, 0), (1, 1), (0, 1): the two
        // halves of a square. The same places serve as texture coordinates, so the picture fills
        // the square once.
        const std::array<Zuv::Vector<3>, 3> places{
            {{0, 0, 0}, {1, double(other), 0}, {double(1 - other), 1, 0}}};
        std::array<Zuv::Point<3>, 3> corners;
        for (int i = 0; i < 3; ++i) corners[i] = Zuv::ToPoint(places[i]);
        model->addTriangle(corners, {}, L"picture",
                           texture->makeReference(Zuv::TextureTransform(1, corners, places)));
    }
    model->finishModel();
    CutoutScene scene({{}, Zuv::Handle<Zuv::Model>(model.get())});
    const CutoutScene::Placing placing{.toWorld = Zuv::NonUniformTransform<3>::makeScaling(-1, 1, 1)};
    const Zuv::IntExtent part = scene.footprint(view, placing, {});
    const Platform::Image seen = scene.render(view, part, placing, {});
    const std::vector<std::uint8_t> pixels = seen.pixels(Platform::PixelForm::Rgba);
    const auto coverAt = [&](int y) {
        // The fourth byte of a pixel is its alpha; the column is the middle one, away from the
        // sides.
        return pixels.at(std::size_t(4) * (std::size_t(y) * seen.width() + seen.width() / 2) + 3);
    };
    // The footprint may have empty rows at the bottom, so the first covered one is sought from
    // there upwards.
    int lowest = seen.height() - 1;
    while (lowest > 0 && coverAt(lowest) == 0) --lowest;
    EXPECT_EQ(coverAt(lowest), 255);
    // If the texture repeated, smoothing would mix the opaque row into the top ones. The rows just
    // above the lowest aren't checked, since smoothing may rightly spread it there.
    for (int y = 0; y < lowest / 2; ++y) EXPECT_EQ(coverAt(y), 0) << y;
}
