// Draws a model into the planes of a cutout.
#include <algorithm>
#include <utility>

#include "toolkit/progress.h"
#include "tvlmain/cutout/cutoutimp.h"
#include "tvlmain/cutout/cutoutplacement.h"
#include "tvlmain/cutout/modelbuffers.h"
#include "tvlmain/cutout/modelcamera.h"
#include "tvlmain/cutout/modellight.h"
#include "tvlmain/cutout/tessavelreporter.h"
#include "tvlmain/document/document.h"
#include "tvlmain/program.h"
#include "zuvtarve/triangle.h"

namespace {

// The renderer takes preparing for the first half of its work. In a large picture that is soon done, and the
// rows are what the user waits for.
class RowReporter final : public Zuv::Reporter {
public:
    explicit RowReporter(Zuv::Reporter& itsReporter) : reporter(itsReporter) {}
    // Squeezes the two halves into a single step of the wrapped reporter: step 0 at fraction 0.5
    // comes out as 0.025, a later step at 0.5 as 0.525. The answer of the wrapped reporter goes
    // back unchanged.
    bool progress(int /*steps*/, int step, double fraction) override {
        constexpr double Preparing = 0.05;
        return reporter.progress(1, 0,
                                 step == 0 ? Preparing * fraction : Preparing + (1 - Preparing) * fraction);
    }

private:
    Zuv::Reporter& reporter;
};

// Notes for each pixel whether the triangle that it shows is turned to the light.
class FacingNotes {
public:
    // Placement, projection and plane are kept by reference, so they must outlive this object. The
    // light is brought to length one because FacingOf compares a dot product with a fixed
    // threshold.
    FacingNotes(const Zuv::NonUniformTransform<3>& itsPlacement, const ViewProj& itsProjection,
                const Zuv::Vector<3>& towardsLight, FacingBitmap& into)
        : placement(itsPlacement), projection(itsProjection), light(towardsLight.unit()), plane(into) {}

    // `first` and `end` are indices into the row, `end` excluded; the document's column is row.x
    // plus the index. `i` runs on from one span to the next, so it stays in step with the pixels
    // when the row comes in several pieces. Pixels without a hit keep their former value.
    void note(const ModelRow& row, int y, int first, int end) {
        int i = first;
        plane.changeRow(row.x + first, y, end - first, [&](std::span<Facing> pixels) {
            for (Facing& pixel : pixels) {
                if (const Zuv::Triangle* const hit = row.hits[i]) pixel = facingOf(*hit, row.x + i, y);
                ++i;
            }
        });
    }

private:
    // The same for all of a triangle.
    Facing facingOf(const Zuv::Triangle& triangle, int x, int y) {
        // Neighbouring pixels mostly show the same triangle, so the last answer is kept. `last`
        // starts as null and thus can't match the first triangle. The triangles must stay at their
        // addresses while rows are drawn.
        if (std::exchange(last, &triangle) == &triangle) return facing;
        const auto corner = [&](int i) { return placement.preMultiply(triangle.corners[i]->position); };
        // The corners are placed first, so that the normal lies in the same space as the viewing
        // ray and the light.
        const Zuv::Plane surface(corner(0), corner(1), corner(2));
        return facing = FacingOf(surface.normal(), projection.viewingRay(x, y), light);
    }

    const Zuv::NonUniformTransform<3>& placement;
    const ViewProj& projection;
    const Zuv::Vector<3> light;
    FacingBitmap& plane;
    const Zuv::Triangle* last = nullptr;
    Facing facing = Facing::Unknown;
};

}  // namespace

// False means that the work was abandoned; rows applied before that stay in the planes. Without a
// projection there is nothing to draw, and that counts as success.
bool CutoutImp::drawModel(VumoDocument& document, VumoViewBase& view, const SurfaceFrame& at,
                          const Zuv::NonUniformTransform<3>& placement, const FaceRects& region,
                          const CutoutLight& light) {
    const auto projection = document.projection();
    if (!projection) return true;
    document.paintingState.coverageBitmap()->clearAll();  // an earlier cutout of the run doesn't matter
    const auto lights = LightOfPlacedModel(placement, light.direction);
    Zuv::RenderOptions options;
    options.smooth = settings_.smooth;
    options.white = settings_.white;
    options.section = at.extent;
    ProgressRange range;
    try {
        TessavelReporter reporter;
        RowReporter rows(reporter);
        // Shadows that are cast afterwards, or later, leave out what shows the model itself.
        ModelShadow shadow;
        // The shadows have to be built before rendering, because the function stored in `shadow`
        // asks the model for them. At strength 0 `shadow` stays as it was made, and the building
        // is spared.
        if (light.ownShadowStrength > 0) {
            source_.model->buildShadows(*ShadowLightOfPlacedModel(placement, light.direction), reporter,
                                        at.extent, options.white);
            shadow = {[&](const Zuv::Point<3>& p) { return source_.model->shadowed(p, 0); },
                      light.ownShadowStrength, light.ownShadowColour};
        }
        // What lies beyond the edges of a cube map's face shows in its blur.
        const int around = document.isCubeMap() ? LongestCubeStep * ReachOfStyle(settings_) : 0;
        const auto blurSteps =
            BlurStepsOfCutout(settings_, *projection, placement.preMultiply(source_.middle()));
        FacingNotes facing(placement, *projection, light.direction, *cutoutBlender->target->facing());
        for (int face = 0; face < region.count(); ++face) {
            const Zuv::IntExtent& area = region[face];
            // Stands before the test for an empty area, so that the progress also moves on past
            // faces that are skipped.
            range.step(double(face + 1) / region.count());
            if (area.isEmpty()) continue;
            // An area from 0 to 255 with 8 around it is drawn from -8 to 263.
            const Zuv::IntExtent drawnArea({area.min.x - around, area.min.y - around},
                                           {area.max.x + around, area.max.y + around});
            const TessavelCamera camera(placement, *projection, area, around);
            FaceRects changed(document);
            const auto buffer = MakeModelBuffer(
                settings_, blurSteps[std::size_t(face)], drawnArea, camera,
                [&](int row, const ModelRow& drawn, int first, int end, const float* coverage) {
                    model3dEffect->drawn = model3dTexture->drawn = drawn;
                    const int y = drawnArea.min.y + row;
                    // Rows in the margin serve the blur alone and must not reach the document.
                    if (y < area.min.y || y > area.max.y) return;
                    // Indices count from the left of the widened area. With 0 to 255 and 8 around,
                    // `first` is at least 8 and `end` at most 264, which leaves columns 0 to 255.
                    first = std::max(first, around);
                    end = std::min(end, area.max.x + 1 - drawnArea.min.x);
                    changed.unite(applyCoverageRow(document, drawnArea.min.x, y, first, end, coverage));
                    facing.note(drawn, y, first, end);
                    // The view is told once per row of tiles: with a height of 256 after y = 255,
                    // 511 and so on. Then the collecting starts afresh.
                    if ((y + 1) % document.tiles.tileHeight != 0) return;
                    if (!changed.isEmpty()) view.invalidate(changed, false);
                    changed = FaceRects(document);
                },
                shadow);
            source_.model->render(camera, *lights, *buffer, rows, options);
            // Shows the rows after the last full row of tiles, which the test in the callback
            // didn't reach.
            if (!changed.isEmpty()) view.invalidate(changed, false);
        }
    } catch (const Zuv::Reporter::Abandoned&) {
        return false;
    }
    return true;
}
