/*
 * Paints onto layers full of reproducible noise and compares 32-bit checksums of the outcome with
 * stored ones, so that a change of a single bit in a picture shows. The fixture builds the room,
 * fills its layer from a seeded generator and offers short ways to fill, splatter, mirror or
 * filter it. The first test draws one stroke for each combination of brush, camera and blending,
 * and sums the layer itself. The second runs whole-picture work in a flat room and a panorama, and
 * sums the flattened document. Tools are global state, so each case has to set or reset them
 * before it paints.
 */
#include <cmath>
#include <functional>
#include <vector>

#include "tvlmain/brush/brushapplicator.h"
#include "tvlmain/compositing/capturer.h"
#include "tvlmain/cutout/cutout.h"
#include "tvlmain/filler/filler.h"
#include "tvlmain/filters/filters.h"
#include "tvlmain/fog/fog.h"
#include "tvlmain/grain/grain.h"
#include "tvlmain/import/rasterimport.h"
#include "tvlmain/light/lightapplicator.h"
#include "tvlmain/matte/matte.h"
#include "tvlmain/painter/painter.h"
#include "tvlmain/stages/blendtype.h"
#include "tvlmain/stereo/stereopair.h"
#include "tvlmain/testing/strokes.h"
#include "tvlmain/testing/testroom.h"
#include "tvlmain/texture/reflecter.h"
#include "tvlmain/texture/texturesettings.h"
#include "zuvcore/random.h"

namespace {

// Paints on a layer that holds colours of all strengths.
class EverywhereAlike : public Strokes {
protected:
    // Builds an empty room and gives its layer the same noise each time, since the generator
    // starts from the same seed. A sum therefore doesn't depend on the rooms made before.
    void makeRoom(const RoomCamera& camera) {
        document.reset();
        MakeRoom(document, camera);
        Zuv::QuickRandom random(1);
        const auto byte = [&] { return std::uint8_t(random.next() >> 8); };
        TileHandle holder;
        document.layerColourPixel(0, 0, holder);  // makes the plane
        // The tile was only asked for so that the plane exists; it is let go before the rows are
        // written.
        holder = nullptr;
        std::vector<RgbaPixel> row(static_cast<std::size_t>(document.width()));
        for (int y = 0; y < document.height(); ++y) {
            for (RgbaPixel& pixel : row) {
                // About a quarter of the pixels are clear, a quarter opaque and the rest anything
                // between. Two bytes are drawn here for each pixel, used or not, and four more
                // below. Braces evaluate from left to right, so the order of draws is fixed;
                // changing it, or the number of draws, changes every later pixel and with it the
                // stored sums.
                const std::uint8_t alphas[] = {0, 255, byte(), byte()};
                pixel = {byte(), byte(), byte(), alphas[byte() % 4]};
            }
            layer().writeRow(0, y, row);
        }
        // The rows went straight into the bitmap, so the document has to be told that the layer
        // has changed.
        document.invalidateLayer(*document.currentLayerRecord());
    }
    // Half a ball that sticks out of the wall: it has a surface of its own in every pixel.
    void addBall(PixelPoint middle, int radius) {
        // How many depth codes the ball rises for each pixel of its height.
        constexpr double codesForPixel = 800000;
        TileBitmapAccess<std::uint32_t> depths(document.baseDepth);
        for (int y = middle.y - radius; y <= middle.y + radius; ++y)
            for (int x = middle.x - radius; x <= middle.x + radius; ++x) {
                // This is the square of the height, by Pythagoras, and the root is taken below.
                // With a radius of 60 it is 3600 in the middle, so the surface moves 60 pixels, or
                // 48,000,000 codes. The depths are unsigned: the wall must lie deeper than that,
                // or the subtraction wraps round.
                const double height =
                    radius * radius - (x - middle.x) * (x - middle.x) - (y - middle.y) * (y - middle.y);
                // The loops run over a square; in its corners, outside the circle, the value is
                // negative and has no root.
                if (height > 0)
                    depths.write(x, y, depths.read(x, y) - std::uint32_t(std::sqrt(height) * codesForPixel));
            }
        document.invalidateLayer(*document.currentLayerRecord());
    }
    RgbaBitmap& layer() { return *document.currentLayerRecord()->colour; }

    // A checksum of the current layer.
    std::uint32_t picture() { return sumOf(layer()); }
    // Mixes each byte in by an exclusive or and a multiplication that wraps at 32 bits, as FNV-1a
    // does, so the order of pixels and channels counts as well as their values. Without
    // ofTransparent, pixels of zero alpha are left out, and colours that nobody can see don't
    // affect the sum.
    static std::uint32_t sumOf(const RgbaBitmap& plane, bool ofTransparent = true) {
        std::uint32_t sum = 2166136261;
        std::vector<RgbaPixel> row(static_cast<std::size_t>(plane.width()));
        for (int y = 0; y < plane.height(); ++y) {
            plane.readRow(0, y, row);
            for (const RgbaPixel p : row) {
                if (p.alpha == 0 && !ofTransparent) continue;
                for (const std::uint8_t byte : {p.red, p.green, p.blue, p.alpha})
                    sum = (sum ^ byte) * 16777619;
            }
        }
        return sum;
    }

    // A stroke of one point. What comes out is decided by the tools that are current when it is
    // called, so they must be set first.
    void fill() { paint(Zuv::MakeHandle<Filler>(false), {{1000, 150}}); }
    // Takes away the recolour tool that the test sets before each case, so that only the filter
    // gives colours.
    void fillWith(const FilterSettings& filter) {
        SetCurrentEffectTool(MakeFilter(filter));
        SetCurrentRecolourTool(nullptr);
        fill();
    }
    // Unlike fillWith, this leaves the recolour tool as it is, so the image passes through it.
    void fillWithImage(TextureSettings::Mode mode) {
        TextureSettings settings;
        settings.type = TextureSettings::Image;
        settings.mode = mode;
        SetCurrentTextureTool(MakeTextureTool(settings, {.raster = image()}));
        fill();
    }
    void addStereoLayer() {
        CaptureStereoPair(document, StereoSettings::RedGreenBlue, Zuv::Angle::fromDegrees(1), 1e9);
    }
    // The composite is drawn into the reflecter first, and finish then makes the picture of it, so
    // the three calls can't change places. The result replaces the pixels of the current layer.
    void becomeMirrored(PixelPoint at) {
        Reflecter reflecter(document, at);
        CompositeForCapture(document, reflecter);
        reflecter.finish({.strength = 0.1, .size = 40});
        layer().shareAllTiles(*reflecter.picture(), true);
        document.invalidateLayer(*document.currentLayerRecord());
    }
    // Takes the settings by value because it changes them.
    void splatter(PainterSettings settings) {
        settings.splatter = true;
        settings.cellSize = settings.cellSizeY = 20;
        // The painter's generator is shared by all painters. Without a new start, the marks would
        // depend on how many numbers earlier cases had drawn.
        Painter::random = Zuv::QuickRandom(1);
        paint(Painter::create(settings), {{1000, 150}});
    }
    // An image of 100 by 100 without a file. Red and blue wrap at 256 while green counts the rows,
    // so neighbouring pixels differ: number 300 is red 44, green 3 and blue 144.
    static Zuv::Handle<RasterTexture> image() {
        constexpr int Side = 100;
        RasterArray pixels;
        pixels.width = pixels.height = Side;
        for (int i = 0; i < Side * Side; ++i)
            pixels.colour.push_back({std::uint8_t(i), std::uint8_t(i / Side), std::uint8_t(i * i)});
        return MakeTexture(pixels, TextureKind::Tiled);
    }
};

}  // namespace

// The sums are those of one processor and thread, without vector code: others must paint the same.
TEST_F(EverywhereAlike, StrokesComeOutTheSameToTheLastBit) {
    using enum BlendType;
    const struct {
        const char* name;
        int type;
        CameraKind camera;
        bool continuous;
        int blend;
        float opacity;
        bool locked;
        // What picture() must return after the stroke.
        std::uint32_t picture;
    } cases[] = {
        {"flat", RoundBrush, CameraKind::Perspective, false, int(Normal), 1, false, 907089315u},
        {"flat, thin", RoundBrush, CameraKind::Perspective, false, int(Normal), 0.37f, false, 857015209u},
        {"flat, many marks", RoundBrush, CameraKind::Perspective, true, int(Normal), 1, false, 1758033841u},
        {"flat, multiplied", RoundBrush, CameraKind::Perspective, true, int(Multiply), 1, false, 688268171u},
        {"flat, locked", RoundBrush, CameraKind::Perspective, true, int(Normal), 1, true, 3288016289u},
        {"surface", RoundBrush3d, CameraKind::Perspective, false, int(Normal), 1, false, 1923227658u},
        {"surface, many marks", RoundBrush3d, CameraKind::Perspective, true, int(Normal), 1, false,
         188722471u},
        {"panorama", RoundBrush, CameraKind::CubeMap, false, int(Normal), 1, false, 1458760992u},
        {"panorama, many marks", RoundBrush, CameraKind::CubeMap, true, int(Normal), 1, false, 1723600094u},
        {"panorama's surfaces", RoundBrush3d, CameraKind::CubeMap, true, int(Normal), 1, false, 4101323120u},
    };
    for (const auto& c : cases) {
        // A new room for each case, so that no stroke falls on the paint of another.
        makeRoom({c.camera, 320, 240});
        BrushSettings brush;
        brush.type = c.type;
        // Both sizes are set whatever the type, so that one set of settings serves the flat
        // brushes and those for surfaces.
        brush.size = 150;
        brush.modelSize = 3000;
        brush.continuous = c.continuous;
        // The unlocked cases pass null, so the matte of the locked one doesn't carry over to the
        // case after it.
        SetCurrentMattingTool(
            c.locked ? new Matte(MatteSettings{.colourTolerance = 120}, MatteLocks{.colour = true})
                     : nullptr);
        SetCurrentBlendTool(Zuv::MakeHandle<Blender>(c.opacity, c.blend));
        SetCurrentRecolourTool(Zuv::MakeHandle<LinearRecolour>(RgbPixel{200, 30, 90}, 0.8f));
        paint(BrushApplicator::create(brush), {{100, 100}, {130, 140}, {300, 180}, {310, 60}});
        EXPECT_EQ(picture(), c.picture) << c.name;
    }
}

// Wide enough that all cores take part.
TEST_F(EverywhereAlike, WholePicturesComeOutTheSameToTheLastBit) {
    constexpr RoomCamera flat{CameraKind::Perspective, 2100, 200}, panorama{CameraKind::CubeMap, 0, 350};

    const struct {
        const char* name;
        RoomCamera camera;
        // Sets the tools that the case needs and paints. It runs in the loop below, not while the
        // table is built, and so finds the room of its own camera.
        std::function<void()> work;
        std::uint32_t picture;
    } cases[] = {
        {"a lock, fog and a grain", flat,
         [&] {
             SetCurrentMattingTool(
                 Zuv::MakeHandle<Matte>(MatteSettings{.colourTolerance = 120}, MatteLocks{.colour = true}));
             SetCurrentFogTool(Zuv::MakeHandle<Fog>(FogSettings()));
             SetCurrentGrainTool(MakeGrain(GrainSettings()));
             fill();
         },
         990556278u},
        {"noise", flat,
         [&] {
             SetCurrentTextureTool(MakeTextureTool({}, {}));
             fill();
         },
         4123708194u},
        {"noise in a panorama", panorama,
         [&] {
             SetCurrentTextureTool(MakeTextureTool({}, {}));
             fill();
         },
         3605362795u},
        {"a picture on surfaces", flat, [&] { fillWithImage(TextureSettings::Autowrapped); }, 62324940u},
        {"a picture on a panorama's surfaces", panorama, [&] { fillWithImage(TextureSettings::Autowrapped); },
         1850131750u},
        {"lines along surfaces", flat,
         [&] {
             fillWith({.kind = FilterSettings::Halftone,
                       .halfType = FilterSettings::LineScreen,
                       .crosshatch = true});
         },
         4007234608u},
        {"lines along a panorama's surfaces", panorama,
         [&] { fillWith({.kind = FilterSettings::Halftone, .halfType = FilterSettings::LineScreen}); },
         2843713632u},
        {"diffusion", flat, [&] { fillWith({.kind = FilterSettings::Halftone}); }, 1042998610u},
        {"scatter", panorama, [&] { fillWith({.kind = FilterSettings::Noise}); }, 3345711925u},
        {"a soft disc", flat, [&] { fillWith({.kind = FilterSettings::Smooth, .range = 20}); }, 3385659218u},
        {"emboss", panorama, [&] { fillWith({.kind = FilterSettings::Emboss}); }, 3789443692u},
        {"majority", flat, [&] { fillWith({.kind = FilterSettings::Majority}); }, 3040413047u},
        {"regions", flat, [&] { fillWith({.kind = FilterSettings::Classify}); }, 2290748448u},
        {"a panorama's regions", panorama,
         [&] { fillWith({.kind = FilterSettings::Classify, .restore = true}); }, 4264246209u},
        {"light", flat,
         [&] {
             paint(LightApplicator::create({}), {{1000, 150}});
         },
         1027037735u},
        {"a cutout and its shadow", flat,
         [&] {
             document.cutoutDefaults.lightDirection = {0.6, -1.2, 1};
             paint(Cutout::createForImage(image(), {.size = 3000, .shadows = true}, false), {{1000, 150}});
         },
         157121670u},
        {"a stereo pair", flat, [&] { addStereoLayer(); }, 3876180934u},
        {"a panorama's stereo pair", panorama, [&] { addStereoLayer(); }, 3903224372u},
        {"a mirror", flat,
         [&] {
             becomeMirrored({1000, 150});
         },
         4066392778u},
        {"a panorama's mirror", panorama,
         [&] {
             becomeMirrored({175, 300});
         },
         3169505011u},
        {"marks all alike, with fog and a grain", flat,
         [&] {
             SetCurrentFogTool(Zuv::MakeHandle<Fog>(FogSettings()));
             SetCurrentGrainTool(MakeGrain(GrainSettings()));
             splatter({});
         },
         2181595313u},
        {"marks that all differ", flat,
         [&] {
             PainterSettings marks{.shape = PainterSettings::RectangularPen, .wobble = 50, .depthScale = 3};
             marks.useDynamics = true;
             marks.twist = 180;
             splatter(marks);
         },
         279408788u},
        {"marks that look at the picture", flat,
         [&] {
             SetCurrentMattingTool(
                 Zuv::MakeHandle<Matte>(MatteSettings{.colourTolerance = 120}, MatteLocks{.colour = true}));
             splatter({.shape = PainterSettings::Images,
                       .multiMarks = {{.image = image(), .size = 40}},
                       .strict = true});
         },
         236770096u},
        {"marks in a panorama", panorama, [&] { splatter({.length = 40, .wobble = 50}); }, 2055013073u},
        {"long marks in a panorama", panorama, [&] { splatter({.wobble = 50}); }, 4181028660u},
    };
    // Each room is built once and its cases run in it in turn, so all that a case changes in the
    // pixels and layers has to be undone before the next.
    for (const RoomCamera& camera : {flat, panorama}) {
        makeRoom(camera);
        addBall({300, 120}, 60);
        // The layer as it was before any case; its tiles are shared back after each one.
        const RgbaBitmap before(layer());
        const std::size_t layers = document.layers.size();
        for (const auto& c : cases) {
            // There is one room of each kind, so the kind alone tells whether a case belongs here.
            if (c.camera.kind != camera.kind) continue;
            // Drops the tools of the case before. The recolour tool has to come after this, and
            // before the work, which may replace it.
            ResetToolPipeline();
            SetCurrentRecolourTool(Zuv::MakeHandle<LinearRecolour>(RgbPixel{200, 30, 90}, 0.8f));
            c.work();
            // The sum is taken of the composite and not of the layer, since a case may add layers
            // of its own; flattening brings the composite up to date first.
            document.flattenAll();
            EXPECT_EQ(sumOf(*document.compositeColour, false), c.picture) << c.name;
            // Removes the layers that the case added, then puts the old pixels back into the
            // remaining one and reports the change.
            document.layers.resize(layers);
            layer().shareAllTiles(before, true);
            document.invalidateLayer(*document.currentLayerRecord());
        }
    }
}
