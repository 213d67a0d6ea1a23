/*
 * Shows a dragged cutout as the present mouse position would leave it. Each draw solves the drag
 * anew into a change, makes one placement of that, and hands it to the picture or outline, the
 * box, the crop lines, the axes and the marks, so that they agree. The geometry held here is in
 * the cutout's own coordinates and goes through the placement just before it is drawn.
 */
#include "tvlmain/tweak/tweakoutline.h"

#include "tvlmain/cutout/cutoutimp.h"
#include "tvlmain/document/document.h"
#include "tvlmain/program.h"
#include "tvlmain/tweak/tweakhandles.h"
#include "zuvcore/rounding.h"

using Zuv::Point;

TweakCutoutPC::TweakCutoutPC(const Zuv::Handle<Zuv::Handlable>& owner, TweakDrag& drag,
                             const std::vector<Point<3>>& others)
    : owner_(owner), drag_(drag), picture_(drag.cutout.item->source) {
    const CFloatingCutoutItemImp& item = *drag.cutout.item;
    // An image set in the cutout's own data goes before that of its source.
    const auto& image = item.data().imageSource ? item.data().imageSource : item.source.image;
    picture_.tools = ToolsOfPlacedCutout(*drag.cutout.item);
    // Without an outline, a model whose picture can't be drawn shows as its box and axes.
    if (!drag.cutout.isModel)
        for (const auto& polyline : CutoutOutlineOf(image.get())) {
            auto& own = outline_.emplace_back();
            own.reserve(polyline.size());
            for (const PixelPoint& p : polyline) own.push_back({double(p.x), double(p.y), 0});
        }
    // Dividing by the placement before the drag ties the others to the cutout, so the new
    // placement carries them along. One that is 3 units from the hook gets its mark 6 units away
    // once the drag doubles the cutout.
    for (const Point<3>& other : others) others_.push_back(drag.cutout.toWorld.preDivide(other));
}

void TweakCutoutPC::draw(Platform::Context& context, PixelPoint mouse, VumoViewBase& view) {
    const TweakedCutout& cutout = drag_.cutout;
    const auto projection = view.document().projection();
    // The mouse's pixels mean something for the drag only in the cutout's own document, which is
    // compared by address.
    if (&view.document() != &cutout.document() || !projection) return;
    bool crops = false;
    const CutoutChange change = SolveTweakTransform(drag_, mouse, crops);
    const Placement placement = cutout.placement(change);
    if (!picture_.draw(context, placement, mouse, view, change.settings, change.frame.extent))
        drawOutline(context, view, placement);
    drawBox(context, view, placement);
    // An empty extent stands for the whole cutout, so there is no cut to show then.
    if (crops && !change.frame.extent.isEmpty()) drawCrop(context, view, placement, change.frame.extent);
    if (drag_.slide) view.drawLine(context, drag_.slide->from, mouse);
    drawAxes(context, view, placement);
    for (const Point<3>& other : others_) {
        const Point<3> world = placement.preMultiply(other);
        Point<3> pixel, same;
        // A segment from the point to itself projects the point alone; Whole then means that it
        // shows.
        if (projection->projectSegment(pixel, same, world, world, false) == SegmentClip::Whole)
            view.drawDiamondMarker(context, {Zuv::RoundToPixel(pixel.x), Zuv::RoundToPixel(pixel.y)});
    }
}

void TweakCutoutPC::drawOutline(Platform::Context& context, VumoViewBase& view,
                                const Placement& placement) const {
    for (const auto& polyline : outline_) {
        // Needs at least one point in each polyline. The last point isn't joined to the first, so
        // a closed outline has to repeat it.
        Point<3> before = placement.preMultiply(polyline.front());
        for (std::size_t i = 1; i < polyline.size(); ++i) {
            const Point<3> next = placement.preMultiply(polyline[i]);
            view.drawLine3d(context, before, next);
            before = next;
        }
    }
}

void TweakCutoutPC::drawBox(Platform::Context& context, VumoViewBase& view,
                            const Placement& placement) const {
    using namespace TweakHandle;
    // The corners go round each ring, so that neighbours in the list share an edge; the remainder
    // by 4 joins the last, TopLeft, to BottomLeft again.
    constexpr int rings[2][4] = {{BottomLeft, BottomRight, TopRight, TopLeft},
                                 {NearLeft, NearRight, FarRight, FarLeft}};
    for (int ring = 0; ring < (drag_.cutout.isModel ? 2 : 1); ++ring)
        for (int corner = 0; corner < 4; ++corner)
            view.drawLine3d(context, placement.preMultiply(drag_.cutout.handleAt(rings[ring][corner])),
                            placement.preMultiply(drag_.cutout.handleAt(rings[ring][(corner + 1) % 4])));
}

// Lines across the box where the part that shows ends.
void TweakCutoutPC::drawCrop(Platform::Context& context, VumoViewBase& view, const Placement& placement,
                             const Zuv::Extent<3>& shown) const {
    const Zuv::Extent<3>& box = drag_.cutout.box;
    const int up = drag_.cutout.upAxis();
    const auto drawCut = [&](int axis, int along, double part) {
        // At 0 and 1 the cut would lie on the edge of the box; written this way the test turns
        // away NaN too.
        if (!(part > 0 && part < 1)) return;
        // Starts from the middle, so that the axis which is neither cut nor followed stays halfway
        // through the box. With a box from -2 to 6, a part of 0.25 puts the cut at 0.
        Point<3> from = Point<3>::midPoint(box.min, box.max);
        from[axis] = box.min[axis] + (box.max[axis] - box.min[axis]) * part;
        Point<3> to = from;
        from[along] = box.min[along];
        to[along] = box.max[along];
        view.drawLine3d(context, placement.preMultiply(from), placement.preMultiply(to));
    };
    for (const Point<3>& bound : {shown.min, shown.max}) {
        drawCut(0, up, bound.x);
        drawCut(up, 0, bound[up]);
        if (!drag_.cutout.isModel) continue;
        drawCut(0, 1, bound.x);
        drawCut(1, 0, bound.y);
    }
}

void TweakCutoutPC::drawAxes(Platform::Context& context, VumoViewBase& view,
                             const Placement& placement) const {
    // The hook moves too when the drag scales around another point, so it takes the new placement.
    // The directions lose their scaled length in unit() but keep a turn or a mirroring.
    const Point<3> hook = placement.preMultiply(drag_.cutout.hook);
    for (std::size_t axis = 0; axis < 3; ++axis) {
        PixelPoint start, end;
        if (ProjectAxis(view.document(), hook, placement.preMultiply(drag_.cutout.directions[axis]).unit(),
                        start, end))
            view.drawColouredLine(context, TweakAxisColours[axis], start, end);
    }
}
