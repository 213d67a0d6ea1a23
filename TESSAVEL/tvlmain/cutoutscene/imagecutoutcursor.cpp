/*
 * Draws the picture or model of a cutout at the mouse. A cursor takes the shared scene if that was
 * made for the same source, otherwise replaces it. Drawing first finds the part of the view that
 * the cutout covers, then renders just that part when the view asks for it.
 */
#include "tvlmain/cutoutscene/imagecutoutcursor.h"

#include "tvlmain/cutoutscene/cutoutscene.h"
#include "tvlmain/cutoutscene/openglcapabilities.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/preferences/preferences.h"
#include "zuvcore/errors.h"

namespace {

bool wantsPictures() {
    std::int32_t wanted = PictureCursor;
    GetPrefCutoutCursor(wanted);
    return wanted == PictureCursor;
}

// That of the last cutout: hovering, pressing and dragging each make a cursor of their own for it.
Zuv::Handle<CutoutScene>& sharedScene() {
    static auto& scene = *new Zuv::Handle<CutoutScene>;  // never destroyed
    return scene;
}

// Locks begin here only while there is no active view and they haven't begun yet; the document's
// buffers must be ensured first.
void beginLocks(const CutoutTools& tools, PixelPoint mouse, VumoDocument& document) {
    if (!tools.locks || tools.haveLocksBegun || GetActiveView()) return;
    EnsureDocumentBuffers(document.paintingState);
    tools.locks->beginStroke(mouse.x, mouse.y, document);
}

}  // namespace

// With pictures unwanted, no source or an empty scene, the cursor's own scene stays unset and
// draw() returns false.
ImageCutoutCursor::ImageCutoutCursor(const CutoutSource& source) {
    if (!wantsPictures() || !source) return;
    Zuv::Handle<CutoutScene>& last = sharedScene();
    if (!last || !last->isFor(source)) last = Zuv::MakeHandle<CutoutScene>(source);
    if (!last->isEmpty()) scene = last;
}

bool ImageCutoutCursor::isShown() const { return scene && HasSuitableOpenGL(); }

bool ImageCutoutCursor::draw(Platform::Context& context, const Zuv::NonUniformTransform<3>& placement,
                             PixelPoint mouse, VumoViewBase& view, const CutoutSettings& settings,
                             const Zuv::Extent<3>& shown) const {
    if (!isShown()) return false;
    const CutoutScene::Placing placing{placement, shown, tools ? *tools : ToolsForNextCutout()};
    const Zuv::IntExtent part = scene->footprint(view, placing, settings);
    // The lambda captures locals by reference, so it must not be kept beyond this call.
    if (!part.isEmpty())
        view.drawPicture(context, part, [&]() -> Platform::Image {
            beginLocks(placing.tools, mouse, view.document());
            try {
                return scene->render(view, part, placing, settings);
            } catch (const Zuv::ZuvError&) {
                // This call still returns true, with an empty image.
                GiveUpOpenGL();
                return {};
            }
        });
    return true;
}

PreparedCutoutCursors::PreparedCutoutCursors() {
    // std::launch::async runs the check on another thread, so construction needn't wait for its
    // result.
    if (wantsPictures()) preparing = std::async(std::launch::async, HasSuitableOpenGL);
}
