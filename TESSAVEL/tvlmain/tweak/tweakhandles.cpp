/*
 * Shows the handles, axes and marks of a cutout and finds which of them the mouse is on. The
 * constructor projects them into pixels once, and both drawing and hitTest work on these stored
 * pixels, so a cutout that has moved needs a new object. Where several lie within reach, handles
 * go before axes, and axes before the marks of other cutouts. A hit also moves the caller's pixel
 * to a fixed place, from which a drag can start.
 */
#include "tvlmain/tweak/tweakhandles.h"

#include <cmath>
#include <cstdlib>

#include "tvlmain/document/document.h"
#include "tvlmain/program.h"
#include "zuvcore/rounding.h"
#include "zuvvumo/cubemap.h"

using Zuv::Point;
using Zuv::Vector;

namespace {

enum Cursor : int {
    Nothing = 523,
    TurnAbove = 733,
    OtherCutout = 734,
    Sideways = 737,
    UpAndDown = 738,
    Rising = 739,
    Falling = 740,
    TurnAcross = 741,
    TurnAway = 743,
    HookCursor = 757,
    Slant = 765,
};

PixelPoint rounded(const Point<3>& pixel) { return {Zuv::RoundToPixel(pixel.x), Zuv::RoundToPixel(pixel.y)}; }

bool isStartSeen(SegmentClip clip) { return clip == SegmentClip::EndMoved || clip == SegmentClip::Whole; }

bool isNear(PixelPoint a, PixelPoint b, double reach) {
    return std::abs(double(a.x) - b.x) < reach && std::abs(double(a.y) - b.y) < reach;
}

bool isNearSegment(PixelPoint mouse, PixelPoint from, PixelPoint to, double reach) {
    const Vector<2> way{double(to.x) - from.x, double(to.y) - from.y},
        toMouse{double(mouse.x) - from.x, double(mouse.y) - from.y};
    const double length = dot(way, way);
    // How far along the segment the nearest point lies, held between its ends. From (0, 0) to (10,
    // 0) with the mouse at (4, 3), part is 0.4 and beside is (0, 3). An axis that couldn't be
    // projected ends at the hook where it starts, so a length of 0 does occur.
    const double part = length > 0 ? std::clamp(dot(way, toMouse) / length, 0.0, 1.0) : 0;
    const Vector<2> beside = toMouse - way * part;
    return std::abs(beside.x) < reach && std::abs(beside.y) < reach;
}

}  // namespace

bool ProjectAxis(const VumoDocument& document, const Point<3>& from, const Vector<3>& direction,
                 PixelPoint& start, PixelPoint& end) {
    const auto projection = document.projection();
    if (!projection) return false;
    // Far beyond everything that the picture can hold.
    const double length =
        1e6 * DepthUnit(document.camera) * (double(NoDepth) / 2 + projection->depthOffset());
    Point<3> first, second;
    const SegmentClip clip =
        projection->projectSegment(first, second, from, from + direction * length, false);
    if (!isStartSeen(clip) && clip != SegmentClip::TwoPieces) return false;
    start = rounded(first);
    end = rounded(second);
    return true;
}

CutoutAxesPC::CutoutAxesPC(const TweakedCutout& cutout, const std::vector<Point<3>>& others)
    : document_(&cutout.document()),
      faceSize_(cutout.document().projection() ? cutout.document().projection()->faceSize() : 0) {
    using namespace TweakHandle;
    const auto projection = cutout.document().projection();
    // addSide and addHandle use the projection unchecked, so they may only run after this return.
    if (!projection) return;
    // Each call adds its first corner and the middle of its side, so going round adds no corner
    // twice.
    addSide(cutout, BottomLeft, BottomRight, Bottom);
    addSide(cutout, BottomRight, TopRight, Right);
    addSide(cutout, TopRight, TopLeft, Top);
    addSide(cutout, TopLeft, BottomLeft, Left);
    if (cutout.isModel) {
        addSide(cutout, NearLeft, NearRight, Near);
        addSide(cutout, NearRight, FarRight, None);
        addSide(cutout, FarRight, FarLeft, Far);
        addSide(cutout, FarLeft, NearLeft, None);
    }
    const Point<3> hook = cutout.toWorld.preMultiply(cutout.hook);
    // The first axis decides for all three: if it can't be projected, there is neither a hook
    // handle nor any axis line.
    showsAxes_ = ProjectAxis(cutout.document(), hook, cutout.axes[0], hook_, axisEnds_[0]);
    if (showsAxes_) {
        // Before the others: a plant's foot lies close to its lower edge, and is there to be moved.
        handles_.insert(handles_.begin(), {hook_, Hook, hook, hook});
        for (std::size_t axis : {1u, 2u})
            if (!ProjectAxis(cutout.document(), hook, cutout.axes[axis], hook_, axisEnds_[axis]))
                axisEnds_[axis] = hook_;
    }
    for (std::size_t i = 0; i < others.size(); ++i) {
        Point<3> pixel, same;
        // A segment of no length projects a single point. Marks out of view are skipped, so each
        // one keeps its index in the list.
        if (projection->projectSegment(pixel, same, others[i], others[i], false) == SegmentClip::Whole)
            others_.emplace_back(rounded(pixel), int(i));
    }
    dropCrowdedHandles();
}

void CutoutAxesPC::addSide(const TweakedCutout& cutout, int first, int second, int side) {
    const auto projection = cutout.document().projection();
    Point<3> from, to;
    const SegmentClip clip =
        projection->projectSegment(from, to, cutout.toWorld.preMultiply(cutout.handleAt(first)),
                                   cutout.toWorld.preMultiply(cutout.handleAt(second)), false);
    if (clip == SegmentClip::Nothing) return;
    sides_.emplace_back(rounded(from), rounded(to));
    addHandle(cutout, first);
    if (side != TweakHandle::None) addHandle(cutout, side);
}

void CutoutAxesPC::addHandle(const TweakedCutout& cutout, int number) {
    const Point<3> place = cutout.toWorld.preMultiply(cutout.handleAt(number));
    const Point<3> opposite = cutout.toWorld.preMultiply(cutout.oppositeOf(number));
    Point<3> from, to;
    if (isStartSeen(cutout.document().projection()->projectSegment(from, to, place, opposite, false)))
        handles_.push_back({rounded(from), number, opposite, place});
}

// Seen from the side, several lie on one place: the last of them is the one to drag.
void CutoutAxesPC::dropCrowdedHandles() {
    constexpr int crowded = 3;
    // erase_if shifts the elements while it runs, so the comparison goes over a copy. Top (9) at
    // (100, 50) is dropped when the hook (15) is at (102, 51): 2 and 1 are both below 3.
    std::erase_if(handles_, [&, all = handles_](const Handle& handle) {
        return std::ranges::any_of(all, [&](const Handle& other) {
            return other.number > handle.number && isNear(other.pixel, handle.pixel, crowded);
        });
    });
}

void CutoutAxesPC::draw(Platform::Context& context, PixelPoint, VumoViewBase& view) {
    if (&view.document() != document_) return;
    for (const auto& [from, to] : sides_) view.drawLine(context, from, to);
    for (const Handle& handle : handles_) view.drawSquareMarker(context, handle.pixel);
    if (showsAxes_)
        for (std::size_t axis = 0; axis < axisEnds_.size(); ++axis)
            view.drawColouredLine(context, TweakAxisColours[axis], hook_, axisEnds_[axis]);
    for (const auto& [place, index] : others_) view.drawDiamondMarker(context, place);
}

// A drag goes to and from the opposite handle: which way that is depends on how the view is turned.
int CutoutAxesPC::cursorOf(const Handle& handle, const VumoViewBase& view) const {
    if (handle.number == TweakHandle::Hook) return HookCursor;
    const auto projection = view.document().projection();
    // Near the handle, the line also shows in a panorama whose view doesn't reach to the other end.
    const Point<3> from = projection->worldToPixel(handle.place),
                   to = projection->worldToPixel(handle.place + (handle.opposite - handle.place) * 0.01);
    const Point<2> a = view.pixelToView({from.x, from.y}), b = view.pixelToView({to.x, to.y});
    const double dx = b.x - a.x, dy = b.y - a.y;
    // A step of (2, 1) in the view has a positive product and gets Falling; (2, -1) gets Rising.
    if (TweakHandle::isCorner(handle.number)) return dx * dy > 0 ? Falling : Rising;
    return std::abs(dx) > std::abs(dy) ? Sideways : UpAndDown;
}

// On a panorama the line is the way between two directions.
bool CutoutAxesPC::isOnLine(PixelPoint mouse, PixelPoint from, PixelPoint to, int reach) const {
    if (faceSize_ == 0) return isNearSegment(mouse, from, to, reach);
    const Vector<3> at = CubePixelToDirection(faceSize_, mouse).unit(),
                    a = CubePixelToDirection(faceSize_, from).unit(),
                    b = CubePixelToDirection(faceSize_, to).unit(), across = a.cross(b).unit();
    // The product of at and across is the sine of the angle by which the mouse is off the line. A
    // face spans 2 units, so with 1000 pixels and a reach of 5 the limit is 0.01. The cross
    // products keep the mouse between the ends: with a = (1, 0, 0) and b = (0, 1, 0), (-0.7, 0.7,
    // 0) is on the circle but fails the last test.
    return std::abs(dot(at, across)) < reach * 2.0 / faceSize_ && dot(a.cross(at), across) >= 0 &&
           dot(at.cross(b), across) >= 0;
}

int CutoutAxesPC::hitTest(PixelPoint& mouse, const VumoViewBase& view, int& cursor) const {
    cursor = Nothing;
    if (&view.document() != document_) return TweakHandle::Elsewhere;
    constexpr double reachOnScreen = 5;
    const ZoomRatio zoom = view.zoom();
    // Five pixels on the screen are 10 of the image at a zoom of 1:2; at 16:1 they would round to
    // 0, hence the least value of 1.
    const int reach = std::max(1, Zuv::RoundToPixel(reachOnScreen * zoom.den / zoom.num));
    const auto isAt = [&](PixelPoint place) {
        if (faceSize_ == 0) return isNear(place, mouse, reach);
        // The mouse's face is mouse.x / faceSize_, which is 2 for x = 2300 and faces of 1000. The
        // place is put into that face's coordinates, so a handle just over a cube edge can still
        // be near.
        return isNear(CubeFaceCoords(faceSize_, place.x, place.y, mouse.x / faceSize_), mouse, reach);
    };
    for (const Handle& handle : handles_) {
        if (!isAt(handle.pixel)) continue;
        cursor = cursorOf(handle, view);
        mouse = handle.pixel;
        return handle.number;
    }
    for (int axis = 0; showsAxes_ && axis < 3; ++axis) {
        if (!isOnLine(mouse, hook_, axisEnds_[std::size_t(axis)], reach)) continue;
        const int number = TweakHandle::AcrossAxis + axis;
        cursor = TweakAxisCursor(number, {});
        // An axis is dragged from the hook, wherever on the line the mouse was.
        mouse = hook_;
        return number;
    }
    for (const auto& [place, index] : others_) {
        if (!isAt(place)) continue;
        cursor = OtherCutout;
        mouse = place;
        // 0 becomes -1 and 1 becomes -2, so a mark can't be mistaken for a handle or for None.
        return ~index;
    }
    return TweakHandle::None;
}

int TweakAxisCursor(int handle, const TweakKeys& keys) {
    constexpr struct {
        int control, shift, none;
    } cursors[] = {{TurnAcross, 784, TurnAway}, {TurnAbove, 786, TurnAcross}, {TurnAway, 785, TurnAbove}};
    // Only AcrossAxis to DepthAxis have a row. Control gives the cursor that the next axis has
    // without keys, just as TweakDrag gives it that axis's plane.
    const auto& cursor = cursors[handle - TweakHandle::AcrossAxis];
    return keys.option ? Slant : keys.control ? cursor.control : keys.shift ? cursor.shift : cursor.none;
}
