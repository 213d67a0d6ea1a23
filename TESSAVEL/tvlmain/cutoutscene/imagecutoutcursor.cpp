#include "tvlmain/cutoutscene/imagecutoutcursor.h"

#include "tvlmain/cutoutscene/cutoutscene.h"
#include "tvlmain/cutoutscene/openglcapabilities.h"
#include "tvlmain/preferences/preferences.h"
#include "zuvcore/errors.h"

namespace {

constexpr int ShowsCutouts = 2;  // of the preference

// That of the last cutout: hovering, pressing and dragging each make a cursor of their own for it.
Zuv::Handle<CutoutScene>& sharedScene() {
    static auto& scene = *new Zuv::Handle<CutoutScene>;  // never destroyed
    return scene;
}

}  // namespace

ImageCutoutCursor::ImageCutoutCursor(const CutoutSource& source) {
    std::int32_t wanted = ShowsCutouts;
    GetPrefCutoutCursor(wanted);
    if (wanted != ShowsCutouts || !source || !HasSuitableOpenGL()) return;
    Zuv::Handle<CutoutScene>& last = sharedScene();
    if (!last || !last->isFor(source)) last = Zuv::MakeHandle<CutoutScene>(source);
    if (!last->isEmpty()) scene = last;
}

bool ImageCutoutCursor::draw(Platform::Context& context, const Zuv::NonUniformTransform<3>& placement,
                             VumoViewBase& view, const CutoutSettings& settings,
                             const Zuv::Extent<3>& shown) const {
    if (!scene || !HasSuitableOpenGL()) return false;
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
