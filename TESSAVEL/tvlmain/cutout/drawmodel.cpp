// Draws a model into the planes of a cutout.
#include "toolkit/progress.h"
#include "tvlmain/cutout/cutoutdefaults.h"
#include "tvlmain/cutout/cutoutimp.h"
#include "tvlmain/cutout/modelcamera.h"
#include "tvlmain/cutout/modellight.h"
#include "tvlmain/cutout/tessavelreporter.h"
#include "tvlmain/document/document.h"
#include "tvlmain/program.h"
#include "zuvtarve/buffer.h"

namespace {

// Has each row painted as soon as it is drawn.
class TessavelBuffer final : public Zuv::Buffer {
public:
    using Paint =
        std::function<void(int row, const ModelRow& drawn, int first, int end, const float* coverage)>;
    TessavelBuffer(int left, int itsWidth, const Zuv::Camera& itsCamera, Paint itsPaint)
        : Buffer(itsWidth),
          x(left),
          camera(itsCamera),
          paint(std::move(itsPaint)),
          codes(itsWidth),
          coverage(itsWidth) {}

    bool takesPackedColour() const override { return true; }
    void putLine(int row, const Line& line) override {
        int first = width, end = 0;
        for (int i = 0; i < width; ++i) {
            coverage[i] = line.materials[i] ? 1 : 0;
            if (!line.materials[i]) continue;
            codes[i] = camera.depthCode(line.depths[i]);
            first = std::min(first, i);
            end = i + 1;
        }
        if (first < end)
            paint(row, {x, codes.data(), line.materials.data(), line.colours.data()}, first, end,
                  coverage.data());
    }

private:
    const int x;
    const Zuv::Camera& camera;
    const Paint paint;
    std::vector<std::uint32_t> codes;
    std::vector<float> coverage;
};

}  // namespace

bool CutoutImp::drawModel(VumoDocument& document, VumoViewBase& view, const SurfaceFrame& at,
                          const Zuv::NonUniformTransform<3>& placement, const FaceRects& region) {
    const auto projection = document.projection();
    if (!projection) return true;
    document.paintingState.coverageBitmap()->clearAll();  // an earlier cutout of the run doesn't matter
    const auto lights = LightOfPlacedModel(placement, CurrentCutoutDefaults().lightDirection);
    Zuv::RenderOptions options;
    options.smooth = settings_.smooth;
    options.white = settings_.white;
    options.section = at.extent;
    ProgressRange range;
    try {
        TessavelReporter reporter;
        for (int face = 0; face < region.count(); ++face) {
            const Zuv::IntExtent& area = region[face];
            range.step(double(face + 1) / region.count());
            if (area.isEmpty()) continue;
            const TessavelCamera camera(placement, *projection, area);
            FaceRects changed(document);
            TessavelBuffer buffer(
                area.min.x, area.max.x - area.min.x + 1, camera,
                [&](int row, const ModelRow& drawn, int first, int end, const float* coverage) {
                    model3dEffect->drawn = model3dTexture->drawn = drawn;
                    const int y = area.min.y + row;
                    changed.unite(applyCoverageRow(document, area.min.x, y, first, end, coverage));
                    if ((y + 1) % document.tiles.tileHeight != 0) return;
                    if (!changed.isEmpty()) view.invalidate(changed, false);
                    changed = FaceRects(document);
                });
            source_.model->render(camera, *lights, buffer, reporter, options);
            if (!changed.isEmpty()) view.invalidate(changed, false);
        }
    } catch (const Zuv::Reporter::Abandoned&) {
        return false;
    }
    return true;
}
