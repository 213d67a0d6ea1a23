/*
 * Tests that a picture laid at its own size comes out pixel for pixel, whether as grain, texture
 * or cutout, and at half size as the mean of its pixels. For each way of laying it, a Lie
 * describes size, hook, turn and mirroring; the fixture translates that into the settings of the
 * tool and paints on a white document. What is seen is then compared with expected(), which works
 * out the covered pixels of the picture by itself. The last test goes the other way and cuts a
 * clone out of a document.
 */
#include <cmath>
#include <functional>

#include "tvlmain/cutout/cutout.h"
#include "tvlmain/grain/grain.h"
#include "tvlmain/import/rasterimport.h"
#include "tvlmain/texture/capturetexture.h"
#include "tvlmain/texture/tests/texturestrokes.h"
#include "zuvcore/random.h"

namespace {

// Grey tones that the least blur changes: a chequerboard, lines, and noise.
RasterArray finePicture(int width, int height) {
    RasterArray image;
    image.width = width, image.height = height;
    Zuv::QuickRandom random(7);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            // For a height of 16, rows 0 to 4 are the chequerboard, 5 to 10 the lines and 11 to 15
            // the noise. The seed is fixed, so the picture is the same each time.
            const bool isDark = y < height / 3 ? (x + y) % 2 == 0 : x % 5 == 2 || y % 4 == 1;
            const auto grey = std::uint8_t(y > 2 * height / 3 ? random.unit() * 255 : isDark ? 0 : 255);
            image.colour.push_back({grey, grey, grey});
        }
    return image;
}

// How a picture lies on the document.
struct Lie {
    // The sizes of the picture and of the document, in pixels.
    PixelPoint size, document;
    bool byMiddle = false;  // which hangs on the pixel, else its corner does
    int quarterTurns = 0;   // clockwise
    bool isMirrored = false;
    int reduced = 1;  // to a half
    // In pixels of the picture, before it is reduced. The middle of an odd side lies within a
    // pixel: 10.5 for 21.
    Zuv::Point<2> hook() const {
        return byMiddle ? Zuv::Point<2>{size.x / 2.0, size.y / 2.0} : Zuv::Point<2>{};
    }
    Zuv::Angle angle() const { return Zuv::Angle::fromDegrees(90.0 * quarterTurns); }
};
std::ostream& operator<<(std::ostream& out, const Lie& lie) {
    return out << lie.size.x << " × " << lie.size.y << " on " << lie.document.x << " × " << lie.document.y
               << (lie.byMiddle ? ", by its middle" : "") << ", turned " << lie.quarterTurns
               << (lie.isMirrored ? ", mirrored" : "") << ", 1:" << lie.reduced;
}

// From here the largest picture, 21 × 15, fits into the smallest document, 63 × 49, however it is
// turned: upwards it needs 21 of 25 rows, downwards it ends at 46.
constexpr PixelPoint Place{31, 25};

class OwnSize : public TextureTools {
protected:
    // Measured between neighbours at depth 0. Textures and cutouts take their size in millimetres,
    // so this times the picture's width makes one of its pixels as large as one of the document's.
    double millimetresPerPixel() {
        return document.pixelToWorld(0, 0, 0).distance(document.pixelToWorld(1, 0, 0)) *
               MillimetresPerWorldUnit(document.camera);
    }
    void layGrain(const RasterArray& image, const Lie& lie) {
        GrainSettings settings;
        settings.type = GrainSettings::Raster;
        settings.scale = 1.0f / float(lie.reduced);
        settings.angle = lie.angle();
        settings.hookX = float(lie.hook().x);
        settings.hookY = float(lie.hook().y);
        settings.hookFloat = true;
        ResetToolPipeline();  // paints in black
        SetCurrentGrainTool(MakeGrain(settings, {.raster = MakeTexture(image, TextureKind::TiledMask)}));
        paint(Zuv::MakeHandle<CoverAll>(), {{Place.x, Place.y}});
        // The tools are set globally, so they are taken off again before the next way paints.
        SetCurrentGrainTool(nullptr);
        SetCurrentRecolourTool(nullptr);
    }
    void layTexture(const RasterArray& image, const Lie& lie, int mode) {
        TextureSettings settings;
        settings.type = TextureSettings::Image;
        settings.mode = mode;
        settings.angle = lie.angle();
        settings.reflectX = lie.isMirrored;
        settings.hookX = float(lie.hook().x);
        settings.hookY = float(lie.hook().y);
        settings.hookFloat = true;
        settings.repeatX = settings.repeatY = false;
        settings.size = float(image.width * millimetresPerPixel() / lie.reduced);
        // How many pixels of the document one of the picture takes along a side: 1, or 0.5 at half
        // size.
        const double texel = 1.0 / lie.reduced;
        // Flat textures are scaled by shares of the document, not in millimetres: 20 pixels on a
        // width of 64 are 0.3125. Both scales refer to the width, except for stretched ones, whose
        // vertical scale refers to the height: 16 on 50 are 0.32.
        if (settings.isFlat())
            settings.hScale = settings.vScale = float(texel * image.width / lie.document.x);
        if (mode == TextureSettings::StretchedTwoD)
            settings.vScale = float(texel * image.height / lie.document.y);
        placements.forget();
        paintAll(MakeTextureTool(settings, {.raster = MakeTexture(image, TextureKind::Tiled)}), Place);
    }
    void placeCutout(const RasterArray& image, const Lie& lie) {
        CutoutSettings settings;
        settings.vertical = false;
        settings.measure = CutoutSettings::Width;
        settings.size = image.width * millimetresPerPixel() / lie.reduced;
        settings.angle = lie.angle();
        settings.reflectX = lie.isMirrored;
        settings.hookPoint = {lie.hook().x, lie.hook().y, 0};
        SetCurrentApplicator(
            Cutout::createForImage(MakeTexture(image, TextureKind::AsStored), settings, false));
        press({Place.x, Place.y});
        FinishApplicatorStroke(document.paintingState, true);
    }

    // The mean of what the pixel covers of the picture, which begins with a whole pixel.
    double expected(const RasterArray& image, const Lie& lie, PixelPoint pixel, bool& isInside) {
        // Quarter turns have only 0, 1 and -1 here, but the cosine of 90° comes out as a tiny
        // number; rounding removes it.
        const double c = std::round(lie.angle().cos()), s = std::round(lie.angle().sin());
        // Takes one side of the picture, as a direction on the document, and returns the first of
        // its pixels that the document's pixel covers. It clears isInside when the covered ones
        // aren't all in the picture.
        const auto texels = [&](Zuv::Vector<2> side, double hook, int count) {
            const double start = side.x * Place.x + side.y * Place.y - hook / lie.reduced;
            const double along = side.x * pixel.x + side.y * pixel.y;
            // Sides that run up or to the left end where others begin.
            const double first =
                side.x + side.y > 0 ? along - std::ceil(start) : along - std::floor(start) - 1;
            const int from = int(std::lround(first * lie.reduced));
            isInside = isInside && from >= 0 && from + lie.reduced <= count;
            return from;
        };
        isInside = true;
        // After one turn clockwise the columns run down the document and the rows run to the left,
        // as y points down.
        const int column = texels({c, s}, lie.hook().x, image.width),
                  row = texels({-s, c}, lie.hook().y, image.height);
        double sum = 0;
        // Outside the picture nothing is added, and the caller drops the result. A mirrored
        // picture is read from its right end.
        for (int y = row; isInside && y < row + lie.reduced; ++y)
            for (int x = column; x < column + lie.reduced; ++x)
                sum += image.colour[std::size_t(y * image.width + (lie.isMirrored ? image.width - 1 - x : x))]
                           .red;
        return sum / (lie.reduced * lie.reduced);
    }
};

}  // namespace

// Wherever they hang, also turned and mirrored, and as the mean of their pixels at half size.
TEST_F(OwnSize, PicturesComeOutToThePixel) {
    using Lay = std::function<void(const RasterArray&, const Lie&)>;
    const auto texture = [&](int mode) -> Lay {
        return [this, mode](const RasterArray& image, const Lie& lie) { layTexture(image, lie, mode); };
    };
    // layGrain passes no mirroring on, so grain sits those cases out.
    const struct {
        const char* name;
        Lay lay;
        bool canMirror = true;
    } ways[] = {
        {"grain", [&](const RasterArray& image, const Lie& lie) { layGrain(image, lie); }, false},
        {"flat texture", texture(TextureSettings::TwoD)},
        {"stretched", texture(TextureSettings::StretchedTwoD)},
        {"on the surface", texture(TextureSettings::Tangent)},
        {"along the view", texture(TextureSettings::Front)},
        {"wrapped", texture(TextureSettings::Wrapped)},
        {"wrapped by itself", texture(TextureSettings::Autowrapped)},
        {"on each surface", texture(TextureSettings::Autoplane)},
        {"cutout", [&](const RasterArray& image, const Lie& lie) { placeCutout(image, lie); }},
    };
    // 128 cases. Even and odd sizes of both picture and document are paired, since the middle of
    // an odd side falls on half a pixel.
    std::vector<Lie> lies;
    for (const PixelPoint size : {PixelPoint{20, 16}, {21, 15}})
        for (const PixelPoint documentSize : {PixelPoint{64, 50}, {63, 49}})
            for (const bool byMiddle : {false, true})
                for (const int turns : {0, 1, 2, 3})
                    for (const bool isMirrored : {false, true})
                        for (const int reduced : {1, 2})
                            lies.push_back({size, documentSize, byMiddle, turns, isMirrored, reduced});
    for (const auto& way : ways)
        for (const Lie& lie : lies) {
            if (lie.isMirrored && !way.canMirror) continue;
            // One with an odd side may keep either end whole.
            if (lie.isMirrored && lie.reduced == 2 && lie.size.x % 2 != 0) continue;
            SCOPED_TRACE(testing::Message() << way.name << ' ' << lie);
            makePicture(lie.document.x, lie.document.y, [](int, int) {
                return RgbaPixel{255, 255, 255, 255};
            });
            const RasterArray image = finePicture(lie.size.x, lie.size.y);
            way.lay(image, lie);
            double difference = 0;
            int seen = 0;
            for (int y = 0; y < lie.document.y; ++y)
                for (int x = 0; x < lie.document.x; ++x) {
                    bool isInside;
                    const double ought = expected(image, lie, {x, y}, isInside);
                    if (!isInside) continue;
                    ++seen;
                    difference = std::max(difference, std::abs(document.compositeColourAt(x, y).red - ought));
                }
            // The picture may lose one pixel along each side where it starts between pixels: 21 ×
            // 15 at half size needs at least 9 × 6. This also keeps a case from passing without
            // any comparison.
            EXPECT_GE(seen, (lie.size.x / lie.reduced - 1) * (lie.size.y / lie.reduced - 1));
            EXPECT_LE(difference, 1);
        }
}

TEST_F(OwnSize, WhatIsCutOutOfThePictureIsTheSame) {
    const RasterArray image = finePicture(63, 50);
    makePicture(image.width, image.height, [&](int x, int y) {
        const RgbPixel p = image.colour[std::size_t(y * image.width + x)];
        return RgbaPixel{p.red, p.green, p.blue, 255};
    });
    // The second pixel is the far corner and isn't part of the clone: 41 - 10 gives 31 columns and
    // 45 - 8 gives 37 rows. The clone's first pixel is the one at 10, 8, and the colours must be
    // equal, without any tolerance.
    const auto clone = CloneTexture(document, {10, 8}, {41, 45});
    ASSERT_TRUE(clone);
    ASSERT_EQ(clone->image->width(), 31);
    ASSERT_EQ(clone->image->height(), 37);
    for (int y = 0; y < 37; ++y)
        for (int x = 0; x < 31; ++x)
            ASSERT_EQ(clone->image->colourPixels()[y * 31 + x],
                      image.colour[std::size_t((8 + y) * image.width + 10 + x)])
                << x << ' ' << y;
}
