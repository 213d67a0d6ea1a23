#include "tvlmain/cutoutscene/imagecutoutcursor.h"

#include "tvlmain/cutoutscene/cutoutscene.h"
#include "tvlmain/cutoutscene/openglcapabilities.h"
#include "tvlmain/preferences/preferences.h"
#include "zuvcore/errors.h"

namespace {

bool wantsPictures() {
    constexpr std::int32_t pictures = 2;
    std::int32_t wanted = pictures;
    GetPrefCutoutCursor(wanted);
    return wanted == pictures;
}

// That of the last cutout: hovering, pressing and dragging each make a cursor of their own for it.
Zuv::Handle<CutoutScene>& sharedScene() {
    static auto& scene = *new Zuv::Handle<CutoutScene>;  // never destroyed
    return scene;
}

}  // namespace

ImageCutoutCursor::ImageCutoutCursor(const CutoutSource& source) {
    if (!wantsPictures() || !source) return;
    Zuv::Handle<CutoutScene>& last = sharedScene();
    if (!last || !last->isFor(source)) last = Zuv::MakeHandle<CutoutScene>(source);
    if (!last->isEmpty()) scene = last;
}

bool ImageCutoutCursor::isShown() const { return scene && HasSuitableOpenGL(); }

bool ImageCutoutCursor::draw(Platform::Context& context, const Zuv::NonUniformTransform<3>& placement,
                             VumoViewBase& view, const CutoutSettings& settings,
                             const Zuv::Extent<3>& shown) const {
    if (!isShown()) return false;
    const CutoutScene::Placing placing{placement, shown, tools ? *tools : ToolsForNextCutout()};
    const Zuv::IntExtent part = scene->footprint(view, placing, settings);
    if (!part.isEmpty())
        view.drawPicture(context, part, [&]() -> Platform::Image {
            try {
                return scene->render(view, part, placing, settings);
            } catch (const Zuv::ZuvError&) {
                GiveUpOpenGL();
                return {};
            }
        });
    return true;
}

PreparedCutoutCursors::PreparedCutoutCursors() {
    if (wantsPictures()) preparing = std::async(std::launch::async, HasSuitableOpenGL);
}
