/*
 * Draws the shape of a cutout under the mouse, set into the world of the view's document. Each
 * cursor finds a SurfaceFrame, which says where the cutout lies and which way it faces, and hands
 * it to drawAt; they differ in which parts of the frame follow the mouse. DrawCutoutAt turns such
 * a frame into a placement and draws the picture or, failing that, a box or outlines.
 * PolyOutline3dPC is the exception: its world points are worked out once, in create, and it stays
 * where it is.
 */
#include "tvlmain/pseudocursor/cutoutpc.h"

#include "tvlmain/cutout/cutoutplacement.h"
#include "tvlmain/document/document.h"
#include "tvlmain/program.h"

using Zuv::Point;

namespace {

// The outline's pixels are taken as points of the plane z = 0, which the placement then carries
// into the world.
std::vector<Point<3>> toWorld(const std::vector<PixelPoint>& polyline, const Zuv::Transform<3>& placement) {
    std::vector<Point<3>> world;
    world.reserve(polyline.size());
    for (const PixelPoint& p : polyline)
        world.push_back(placement.preMultiply(Point<3>{double(p.x), double(p.y), 0}));
    return world;
}

void drawPolyline(const std::vector<Point<3>>& polyline, Platform::Context& context, VumoViewBase& view) {
    // Starting at 1 leaves out polylines of no or one point. Nothing joins the last point to the
    // first, so a closed outline has to repeat its first point.
    for (std::size_t i = 1; i < polyline.size(); ++i) view.drawLine3d(context, polyline[i - 1], polyline[i]);
}

std::array<Point<3>, 8> boxInWorld(const Zuv::Extent<3>& box, const Zuv::Transform<3>& placement) {
    std::array<Point<3>, 8> corners;
    // Keeps the corner order of Extent::corner, on which drawBox3d depends to tell the edges.
    for (int i = 0; i < 8; ++i) corners[std::size_t(i)] = placement.preMultiply(box.corner(i));
    return corners;
}

}  // namespace

Zuv::Handle<PseudoCursor> PolyOutline3dPC::create(const CutoutOutline& outline, const VumoViewBase& view,
                                                  const Zuv::Transform<3>& placement,
                                                  const Zuv::Extent<3>& modelBox) {
    auto cursor = Zuv::MakeHandle<PolyOutline3dPC>();
    // Without a projection the cursor stays empty, and its draw then adds nothing; callers still
    // get a valid handle.
    if (!view.document().projection()) return cursor;
    // A model is shown by its box alone, even if there is an outline too.
    if (!modelBox.isEmpty())
        cursor->box_ = boxInWorld(modelBox, placement);
    else
        for (const auto& polyline : outline) cursor->polylines_.push_back(toWorld(polyline, placement));
    return cursor;
}

// The mouse position is ignored, as the points already lie in the world.
void PolyOutline3dPC::draw(Platform::Context& context, PixelPoint, VumoViewBase& view) {
    if (box_) view.drawBox3d(context, *box_);
    for (const auto& polyline : polylines_) drawPolyline(polyline, context, view);
}

void DrawCutoutAt(const SurfaceFrame& frame, const CutoutShape& shape, const CutoutSettings& settings,
                  Platform::Context& context, PixelPoint mouse, VumoViewBase& view) {
    // Settings are in real lengths and the placement in world units, so the document's camera has
    // to supply the scale between them.
    const double millimetres = MillimetresPerWorldUnit(view.document().camera);
    const bool isModel = !shape.modelBox.isEmpty();
    const auto placement = isModel ? CutoutModelTransform(frame, shape.modelBox, settings, millimetres)
                                   : CutoutImageTransform(frame, shape.imageRect, settings, millimetres);
    // When the picture has drawn itself, the box or outline is left out.
    if (shape.picture.draw(context, placement, mouse, view, settings, frame.extent)) return;
    if (isModel)
        view.drawBox3d(context, boxInWorld(shape.modelBox, placement));
    else
        for (const auto& polyline : shape.outline) drawPolyline(toWorld(polyline, placement), context, view);
}

Zuv::Handle<PseudoCursor> Poly3dPC::create(CutoutShape shape, CutoutSettings settings, bool isText) {
    const Zuv::Handle<Poly3dPC> cursor = new Poly3dPC(std::move(shape), std::move(settings));
    // Used at each draw, where it goes into the search for the surface frame.
    cursor->isText_ = isText;
    return cursor;
}

void Poly3dPC::draw(Platform::Context& context, PixelPoint mouse, VumoViewBase& view) {
    VumoDocument& document = view.document();
    // The order matters: the depth is asked for only once the pixel is known to lie within the
    // document. Where there is no surface, nothing is drawn.
    if (shape_.isEmpty() || !document.projection() || !document.tiles.contains(mouse.x, mouse.y) ||
        document.compositeDepthAt(mouse.x, mouse.y) == NoDepth)
        return;
    drawAt(document.surfaceFrameAt(mouse, settings_.frameOptions(), isText_, nullptr), context, mouse, view);
}

Zuv::Handle<PseudoCursor> PolyPlaneHook3dPC::create(CutoutShape shape, CutoutSettings settings,
                                                    const SurfaceFrame& frame, PixelPoint hookPixel,
                                                    const WorldPlane& hookPlane) {
    const Zuv::Handle<PolyPlaneHook3dPC> cursor =
        new PolyPlaneHook3dPC(std::move(shape), std::move(settings));
    cursor->frame_ = frame;
    // The cutout faces as the hook's plane does, whatever normal the frame came with; the rest of
    // the frame is kept.
    cursor->frame_.normal = hookPlane.plane().normal();
    cursor->hookPixel_ = hookPixel;
    cursor->hookPlane_ = hookPlane;
    return cursor;
}

void PolyPlaneHook3dPC::draw(Platform::Context& context, PixelPoint mouse, VumoViewBase& view) {
    const Zuv::Handle<ViewProj> projection = view.document().projection();
    if (!projection) return;
    // A copy, so that the line at the end still runs to the mouse itself.
    PixelPoint at = mouse;
    // The depth comes from the hook's plane and not from the document, so the cutout can also be
    // drawn where no surface lies under the mouse.
    const double depth = hookPlane_.clippedDepthAt(hookPixel_, at);
    frame_.origin = projection->pixelToWorld(at.x, at.y, depth);
    drawAt(frame_, context, mouse, view);
    view.drawLine(context, hookPixel_, mouse);
}

Zuv::Handle<PseudoCursor> PolyOriented3dPC::create(CutoutShape shape, CutoutSettings settings,
                                                   const SurfaceFrame& frame) {
    const Zuv::Handle<PolyOriented3dPC> cursor = new PolyOriented3dPC(std::move(shape), std::move(settings));
    // Origin and normal are replaced at each draw; what else the frame holds, such as its extent,
    // stays as given here.
    cursor->frame_ = frame;
    return cursor;
}

void PolyOriented3dPC::draw(Platform::Context& context, PixelPoint mouse, VumoViewBase& view) {
    VumoDocument& document = view.document();
    if (shape_.isEmpty() || !document.projection() || !document.tiles.contains(mouse.x, mouse.y)) return;
    const std::uint32_t depth = document.compositeDepthAt(mouse.x, mouse.y);
    // Off the surface nothing is drawn, and the frame keeps its last origin and normal.
    if (depth == NoDepth) return;
    bool noDepth = false;
    // Both are set anew from the surface under the mouse, so nothing adds up from one draw to the
    // next.
    frame_.origin = document.pixelToWorld(mouse.x, mouse.y, depth);
    frame_.normal = document.surfacePlaneWithCutouts(mouse, nullptr, noDepth).normal();
    drawAt(frame_, context, mouse, view);
}
