#include <vector>

#include "tvlmain/brush/brushapplicator.h"
#include "tvlmain/matte/matte.h"
#include "tvlmain/stages/blendtype.h"
#include "tvlmain/testing/strokes.h"
#include "tvlmain/testing/testroom.h"
#include "zuvcore/random.h"

namespace {

// Paints on a layer that holds colours of all strengths.
class EverywhereAlike : public Strokes {
protected:
    void makeRoom(CameraKind kind) {
        document.reset();
        MakeRoom(document, {kind, 320, 240});
        Zuv::QuickRandom random(1);
        const auto byte = [&] { return std::uint8_t(random.next() >> 8); };
        TileHandle holder;
        for (int y = 0; y < document.height(); ++y)
            for (int x = 0; x < document.width(); ++x) {
                const std::uint8_t alphas[] = {0, 255, byte(), byte()};
                *document.layerColourPixel(x, y, holder) = {byte(), byte(), byte(), alphas[byte() % 4]};
            }
    }

    // A checksum of the current layer.
    std::uint32_t picture() {
        std::uint32_t sum = 2166136261;
        TileHandle holder;
        for (int y = 0; y < document.height(); ++y)
            for (int x = 0; x < document.width(); ++x) {
                const RgbaPixel p = *document.layerColourPixel(x, y, holder);
                for (const std::uint8_t byte : {p.red, p.green, p.blue, p.alpha})
                    sum = (sum ^ byte) * 16777619;
            }
        return sum;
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
        std::uint32_t picture;
    } cases[] = {
        {"flat", RoundBrush, CameraKind::Perspective, false, int(Normal), 1, false, 907089315u},
        {"flat, thin", RoundBrush, CameraKind::Perspective, false, int(Normal), 0.37f, false, 857015209u},
        {"flat, many marks", RoundBrush, CameraKind::Perspective, true, int(Normal), 1, false, 1758033841u},
        {"flat, multiplied", RoundBrush, CameraKind::Perspective, true, int(Multiply), 1, false, 3628556458u},
        {"flat, locked", RoundBrush, CameraKind::Perspective, true, int(Normal), 1, true, 3288016289u},
        {"surface", RoundBrush3d, CameraKind::Perspective, false, int(Normal), 1, false, 1923227658u},
        {"surface, many marks", RoundBrush3d, CameraKind::Perspective, true, int(Normal), 1, false,
         188722471u},
        {"panorama", RoundBrush, CameraKind::CubeMap, false, int(Normal), 1, false, 1458760992u},
        {"panorama, many marks", RoundBrush, CameraKind::CubeMap, true, int(Normal), 1, false, 1723600094u},
        {"panorama's surfaces", RoundBrush3d, CameraKind::CubeMap, true, int(Normal), 1, false, 4101323120u},
    };
    for (const auto& c : cases) {
        makeRoom(c.camera);
        BrushSettings brush;
        brush.type = c.type;
        brush.size = 150;
        brush.modelSize = 3000;
        brush.continuous = c.continuous;
        SetCurrentMattingTool(
            c.locked ? new Matte(MatteSettings{.colourTolerance = 120}, MatteLocks{.colour = true})
                     : nullptr);
        SetCurrentBlendTool(Zuv::MakeHandle<Blender>(c.opacity, c.blend));
        SetCurrentRecolourTool(Zuv::MakeHandle<LinearRecolour>(RgbPixel{200, 30, 90}, 0.8f));
        paint(BrushApplicator::create(brush), {{100, 100}, {130, 140}, {300, 180}, {310, 60}});
        EXPECT_EQ(picture(), c.picture) << c.name;
    }
}
