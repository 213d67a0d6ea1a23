/*
 * Draws what a click or a drag of the tool would place. For each drawing, draw asks the tool for
 * the target under the mouse and shows the next cutout there; a drag with an anchor adds the line,
 * the outline of a grid and a mark for each further cutout. The places come from CutoutPositions,
 * as they do in placeAll, but without a source of chance. The cursor keeps no state besides the
 * tool: drag, turn and loaded cutout are the tool's own, and hovering can make it load another
 * one.
 */
#include <algorithm>

#include "tvlmain/document/document.h"
#include "tvlmain/multicutout/cutoutpositions.h"
#include "tvlmain/multicutout/multicutout.h"
#include "tvlmain/program.h"
#include "zuvcore/rounding.h"

using Zuv::Point;
using Zuv::Vector;

namespace {

constexpr RgbPixel DragColour{255, 255, 0}, GridColour{0, 255, 255};

// The next cutout under the mouse and, in a drag, where the others will stand.
class MultiCutoutCursor final : public PseudoCursor {
public:
    explicit MultiCutoutCursor(const Zuv::Handle<MultiCutout>& itsTool) : tool(itsTool) {}
    void draw(Platform::Context& context, PixelPoint mouse, VumoViewBase& view) override;
    bool isDrag() const override { return tool->drag().has_value(); }

private:
    using Target = MultiCutout::Target;
    void drawDrag(Platform::Context& context, PixelPoint mouse, VumoViewBase& view, const Target& end) const;
    void drawGrid(Platform::Context& context, VumoViewBase& view, const Target& end) const;
    void drawCutouts(Platform::Context& context, PixelPoint mouse, VumoViewBase& view,
                     const Target& at) const;

    const Zuv::Handle<MultiCutout> tool;
};

void markPlace(Platform::Context& context, VumoViewBase& view, const Point<3>& place) {
    Point<3> pixel, same;
    // The place is both ends of a segment, so that the clipping tells whether it is in view.
    // Whatever isn't Whole gets no mark.
    if (view.document().projection()->projectSegment(pixel, same, place, place, false) == SegmentClip::Whole)
        view.drawDiamondMarker(context, {Zuv::RoundToPixel(pixel.x), Zuv::RoundToPixel(pixel.y)});
}

void MultiCutoutCursor::draw(Platform::Context& context, PixelPoint mouse, VumoViewBase& view) {
    VumoDocument& document = view.document();
    const auto& drag = tool->drag();
    // Hovering outside the picture shows nothing, but a drag goes on there, as its targets lie on
    // the stored plane.
    if (!document.projection() || (!drag && !document.tiles.contains(mouse.x, mouse.y))) return;
    // Drawn before the target is asked for, so it shows even where the mouse has none. With Shift
    // it is short, as the plane is taken again at each point.
    if (drag) view.drawLine(context, drag->planeStart, mouse);
    const auto at = tool->targetAt(document, mouse);
    if (!at) return;
    drawCutouts(context, mouse, view, *at);
    if (drag && drag->anchor) drawDrag(context, mouse, view, *at);
}

void MultiCutoutCursor::drawDrag(Platform::Context& context, PixelPoint mouse, VumoViewBase& view,
                                 const Target& end) const {
    const MultiCutoutSettings& settings = tool->settings();
    if (settings.mode == MultiCutoutSettings::Single) return;
    view.drawColouredLine(context, DragColour, tool->drag()->anchorPixel, mouse);
    if (settings.mode == MultiCutoutSettings::Grid) drawGrid(context, view, end);
    // The null pointer stands in the place where placeAll passes its random numbers.
    const auto places =
        CutoutPositions(settings, tool->drag()->anchor->point, end.point, end.normal, nullptr);
    // Begins at 1, because drawCutouts has already drawn the one under the mouse.
    for (std::size_t i = 1; i < places.size(); ++i) markPlace(context, view, places[i]);
}

void MultiCutoutCursor::drawGrid(Platform::Context& context, VumoViewBase& view, const Target& end) const {
    const MultiCutoutSettings& settings = tool->settings();
    const auto steps = GridStepsOf(settings, tool->drag()->anchor->point, end.point, end.normal);
    if (!steps) return;
    // There is one step less than there are columns or rows: 3 columns and 2 rows are 2 column
    // steps wide and 1 row step high.
    const Vector<3> across = steps->column * (settings.repeatX - 1),
                    down = steps->row * (settings.repeatY - 1);
    const Point<3> corners[] = {end.point, end.point + across, end.point + across + down, end.point + down};
    for (std::size_t i = 0; i < std::size(corners); ++i) {
        Point<3> from, to;
        // Unlike a mark, a side that is only partly in view is drawn, from and to being the ends
        // of what is left. The remainder by 4 closes the outline: the last side goes from corner 3
        // to corner 0.
        if (view.document().projection()->projectSegment(from, to, corners[i], corners[(i + 1) % 4], false) !=
            SegmentClip::Nothing)
            view.drawColouredLine(context, GridColour, {Zuv::RoundToPixel(from.x), Zuv::RoundToPixel(from.y)},
                                  {Zuv::RoundToPixel(to.x), Zuv::RoundToPixel(to.y)});
    }
}

void MultiCutoutCursor::drawCutouts(Platform::Context& context, PixelPoint mouse, VumoViewBase& view,
                                    const Target& at) const {
    VumoDocument& document = view.document();
    const MultiCutoutSettings& settings = tool->settings();
    const auto& drag = tool->drag();
    // Without a drag the sources are collected at each drawing, silently, so the preview follows
    // the selection. In a drag they are those of its beginning. The local list must outlive the
    // reference below.
    const CutoutSources hovering = drag ? CutoutSources() : CollectCutoutSources(settings, document, false);
    const CutoutSources& sources = drag ? drag->sources : hovering;
    if (sources.isEmpty()) return;
    const std::size_t index = settings.movesSelection() ? 0 : MultiCutout::nextSource(sources);
    const MultiCutout::Loaded& next = tool->load(sources, index, document);
    const CutoutSettings& its = next.cutout.settings;
    SurfaceFrame frame;
    if (settings.usesStyles()) {
        // In a drag only the turn of the reference is kept, as origin and normal are replaced by
        // those of the target.
        frame = drag ? drag->reference
                     : document.surfaceFrameAt(mouse, its.frameOptions(), next.cutout.isText, nullptr);
        frame.origin = at.point;
        frame.normal = at.normal;
        DrawCutoutAt(frame, next.shape, its, context, mouse, view);
        return;
    }
    frame = sources.placed[index]->data().frame;
    // The offset in world units: 20 at 10 millimetres per unit makes 2.
    const double raised = its.offset / MillimetresPerWorldUnit(document.camera);
    // Compares the two points that lie the offset back along each normal, as frameFor does. With
    // equal normals the offset cancels out, and the way is simply from the origin to the target.
    const Vector<3> way = (at.point - at.normal * raised) - (frame.origin - frame.normal * raised);
    frame.origin += way;
    DrawCutoutAt(frame, next.shape, its, context, mouse, view);
    // The others of a selection go the same way as the first, as in placeAll, so marks suffice for
    // them.
    if (settings.movesSelection())
        for (std::size_t i = 1; i < sources.count(); ++i)
            markPlace(context, view, sources.placed[i]->data().frame.origin + way);
}

}  // namespace

Zuv::Handle<PseudoCursor> NewMultiCutoutCursor(const Zuv::Handle<MultiCutout>& tool) {
    return Zuv::MakeHandle<MultiCutoutCursor>(tool);
}
