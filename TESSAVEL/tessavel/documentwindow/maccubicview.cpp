/*
 * Steers a perspective look into a cube map: three axes (right, up, forward) say where it looks,
 * and the zoom gives the focal length. Mouse, keys and commands first turn the axes, then call
 * show, which takes the zoom, recomputes the geometry and asks for a new picture. Until then rayAt
 * and the face transforms still lack the new direction, so a ray under the mouse must be taken
 * before turning. Conversions between view points and pixels go through directions in the cube's
 * camera frame.
 */
#include "tessavel/documentwindow/maccubicview.h"

#include <cmath>
#include <numbers>

#include "platform/input.h"
#include "tessavel/documentwindow/macvumodocument.h"
#include "tessavel/panels.h"
#include "tvlmain/preferences/preferences.h"
#include "zuvcore/rounding.h"
#include "zuvvumo/cubemap.h"

using namespace Platform;
using Zuv::Vector;

namespace {

constexpr double StraightUp = std::numbers::pi / 2;

// The nearest whole ratio that shows no more than this one.
ZoomRatio wholeRatio(double viewPointsForPixel) {
    // Both branches round towards the smaller ratio, so at least as much of the picture shows: 2.7
    // becomes 2:1, and 0.4 becomes 1:3, as 1 / 0.4 = 2.5 is rounded up. The results stay between
    // 1:16 and 16:1.
    constexpr double most = 16;
    if (viewPointsForPixel >= 1) return {int(std::min(viewPointsForPixel, most)), 1};
    return {1, int(std::ceil(std::min(1 / std::max(viewPointsForPixel, 1 / most), most)))};
}

double diagonal(const Rect& room) { return std::hypot(room.width, room.height); }

}  // namespace

MacCubicView::MacCubicView(MacVumoDocument& itsDocument, Window itsWindow)
    : VumoView(itsDocument, itsWindow) {
    for (const Control bar : {horizontalBar, verticalBar}) {  // there is nothing to scroll
        bar.setViewSize(0);
        bar.setRange(0, 0);
    }
}

void MacCubicView::placeWindow() {
    Zuv::IntPoint size;
    GetPrefCubicViewSize(size);
    placeNewWindow(size.x, size.y);
    lookAtTarget();
    if (zoomHistory().empty()) recordCurrentZoom();
    // Comes last, so that layouts during the placing neither record a zoom nor overwrite the
    // preferred size.
    isPlaced = true;
}

void MacCubicView::layoutControls() {
    VumoView::layoutControls();
    // The smallest zoom depends on the view's size, so a resized view may have to change its zoom.
    // The geometry must follow the size in either case, which is why show is called even for the
    // same zoom.
    const ZoomRatio zoom = permitted(currentZoom);
    show(zoom, isPlaced && zoom != currentZoom);
    if (!isPlaced || screenMode() != Normal) return;
    const Bounds frame = window().bounds(WindowPart::Structure);
    SetPrefCubicViewSize({frame.width(), frame.height()});
}

// ---- Pixels and view points

double MacCubicView::focalLengthAt(ZoomRatio zoom) const { return faceSize / 2.0 * zoom.num / zoom.den; }

// The picture counts from its first pixel's middle, the view from its corner.
void MacCubicView::updateGeometry() {
    const Rect room = contentView().bounds();
    faceSize = document().height();
    focalLength = focalLengthAt(currentZoom);
    centre = {(room.width - 1) / 2, (room.height - 1) / 2};
    updateFaceTransforms();
}

Vector<3> MacCubicView::rayAt(const Zuv::Point<2>& p) const {
    return cornerRay + right * (p.x - 0.5) - up * (p.y - 0.5);
}

MacCubicView::Seen MacCubicView::seen(const Vector<3>& way) const {
    // Dividing by z is left to the caller, who must look at its sign first. For the way straight
    // ahead z is 1 and the result is the view's middle.
    const double z = dot(way, forward);
    return {(centre.x + 0.5) * z + focalLength * dot(way, right),
            (centre.y + 0.5) * z - focalLength * dot(way, up), z};
}

Zuv::Point<2> MacCubicView::viewToPixel(const Zuv::Point<2>& p) const {
    const Vector<3> d = rayAt(p);
    const double largest = std::max({std::abs(d.x), std::abs(d.y), std::abs(d.z)});
    int face = d.z > 0 ? 0 : 2;
    // The direction leaves the cube through the face of its largest component. For (0.2, -0.9,
    // 0.4) that is y, and its sign picks face 5. On a tie x goes before y, and y before z.
    if (std::abs(d.y) == largest) face = d.y > 0 ? 4 : 5;
    if (std::abs(d.x) == largest) face = d.x > 0 ? 1 : 3;
    const Zuv::Point<3> pixel =
        faceTransforms[std::size_t(face)].preMultiply(Zuv::Point<3>{p.x - 0.5, p.y - 0.5, 1});
    return {pixel.x / pixel.z, pixel.y / pixel.z};
}

Zuv::Point<2> MacCubicView::pixelToView(const Zuv::Point<2>& pixel) const {
    const Seen p = seen(CubePixelToDirection(faceSize, pixel));
    if (p.z <= 0) return {-100, -100};
    return {p.x / p.z, p.y / p.z};
}

Zuv::IntExtent MacCubicView::visibleRect() const {
    const Rect room = contentView().bounds();
    const auto pixels = [this](double length) {
        return Zuv::RoundToPixel(length * currentZoom.den / currentZoom.num);
    };
    return {{0, 0}, {pixels(room.width) - 1, pixels(room.height) - 1}};
}

FaceRects MacCubicView::visibleFaceRects() const {
    const Rect room = contentView().bounds();
    ViewPolygon corners;
    for (const Point p : {Point{0, 0}, {room.width, 0}, {room.width, room.height}, {0, room.height}})
        corners.push_back(Zuv::Point<3>{} + rayAt(p));
    FaceRects region(document());
    region.addPolygon(corners, 0);
    return region;
}

Vector<3> MacCubicView::viewDirection(Zuv::Angle& toEdge) const {
    const Vector<3> edge = rayAt({0, contentView().bounds().height / 2});
    // Sine and cosine both carry the length of the edge's ray, which therefore needn't be a unit
    // vector.
    toEdge = Zuv::Angle::fromXY(dot(edge, forward), edge.cross(forward).length());
    return forward;
}

// ---- Turning

double MacCubicView::heading() const { return std::atan2(right.z, right.x); }
double MacCubicView::elevation() const { return std::atan2(forward.y, std::hypot(forward.x, forward.z)); }

void MacCubicView::turnTo(double toHeading, double toElevation) {
    toElevation = std::clamp(toElevation, -StraightUp, StraightUp);
    right = {std::cos(toHeading), 0, std::sin(toHeading)};
    forward =
        Vector<3>{-right.z, 0, right.x} * std::cos(toElevation) + Vector<3>{0, std::sin(toElevation), 0};
    up = forward.cross(right);
}

// The horizon stays level. Straight up or down there is none, and nothing turns about the way there.
void MacCubicView::turnTo(const Vector<3>& direction) {
    forward = direction.unit();
    const Vector<3> level = Vector<3>{0, 1, 0}.cross(forward);
    // The length is the cosine of the elevation. Below 0.01, within some 0.6 degrees of the
    // vertical, it says too little, and the former right axis stays; the two products after it
    // make the axes perpendicular again.
    if (level.length() > 0.01) right = level.unit();
    up = forward.cross(right).unit();
    right = up.cross(forward);
}

void MacCubicView::turnTo(const Vector<3>& direction, Point where, ZoomRatio zoom) {
    const Rect room = contentView().bounds();
    const Vector<3> d = direction.unit();
    const Vector<3> r =
        Vector<3>{where.x - room.width / 2, room.height / 2 - where.y, focalLengthAt(zoom)}.unit();
    // From the horizon up to the direction, past straight up when it shows beyond that.
    double height = std::asin(std::clamp(d.y / std::hypot(r.y, r.z), -1.0, 1.0));
    if (d.z * right.x < d.x * right.z) height = std::copysign(std::numbers::pi, d.y) - height;
    // Tilting by e gives the ray r the height r.y * cos(e) + r.z * sin(e), which is hypot(r.y,
    // r.z) * sin(e + atan2(r.y, r.z)). Set equal to d.y, this yields e. The sine has two
    // solutions; the line above takes the second when the direction lies behind the present level
    // heading.
    const double e = std::clamp(height - std::atan2(r.y, r.z), -StraightUp, StraightUp);
    const bool isVertical = std::hypot(d.x, d.z) < 1e-6;
    // After the tilt the ray has the level parts r.x to the right and r.z * cos(e) - r.y * sin(e)
    // ahead; the heading is what still separates them from the direction's own. A vertical
    // direction has none, so the present heading stays.
    turnTo(isVertical ? heading()
                      : std::atan2(d.z, d.x) - std::atan2(r.z * std::cos(e) - r.y * std::sin(e), r.x),
           e);
}

void MacCubicView::turnBy(double fieldsToTheRight, double fieldsUp) {
    const Rect room = contentView().bounds();
    const auto field = [this](double length) { return 2 * std::atan2(length / 2, focalLength); };
    // Headings grow to the left, hence the minus. A width of 800 at a focal length of 400 is a
    // field of 90 degrees.
    turnTo(heading() - fieldsToTheRight * field(room.width), elevation() + fieldsUp * field(room.height));
}

void MacCubicView::autoScroll(Point mouse) {
    constexpr double step = 0.1;
    const Rect room = contentView().bounds();
    const auto beyond = [](double at, double length) { return at < 0 ? -1 : at > length ? 1 : 0; };
    const int across = beyond(mouse.x, room.width), down = beyond(mouse.y, room.height);
    if (!across && !down) return;
    turnBy(across * step, -down * step);
    show(currentZoom, false);
}

void MacCubicView::dragScroll(Point from, Point to) {
    turnTo(rayAt(from), to, currentZoom);
    show(currentZoom, false);
}

Vector<3> MacCubicView::target() const {
    const ProjectionParams& camera = document().camera;
    const auto projection = document().projection();
    if (!projection || camera.viewTarget == camera.eye) return {0, 0, 1};
    return projection->toProjection().preMultiply(camera.viewTarget) - Zuv::Point<3>{};
}

void MacCubicView::lookAtTarget() {
    const double half = document().camera.viewAngle.radians() / 2;
    ZoomRatio zoom;
    // The camera's angle is taken across the view's diagonal. With a diagonal of 1000, faces of
    // 1000 pixels and 90 degrees, the tangent of the half is 1 and the zoom 1:1. An angle of zero
    // would divide by zero.
    if (half != 0)
        zoom = wholeRatio(diagonal(contentView().bounds()) / (document().height() * std::tan(half)));
    turnTo(target());
    show(permitted(zoom), true);
}

// ---- Zoom

// The picture's diagonal then spans some 120 degrees.
ZoomRatio MacCubicView::minZoom() const {
    const ZoomRatio widest =
        wholeRatio(diagonal(contentView().bounds()) / (document().height() * std::sqrt(3.0)));
    // However large the window, 1:1 stays permitted.
    return widest.den > 1 ? widest : ZoomRatio{1, 1};
}

ZoomRatio MacCubicView::permitted(ZoomRatio zoom) const {
    if (zoom.num < 1 || zoom.den < 1 || IsLarger(minZoom(), zoom)) zoom = minZoom();
    if (IsLarger(zoom, maxZoom())) zoom = maxZoom();
    // The whole-number division leaves n:1 or 1:n: 5:2 becomes 2:1, and 2:5 becomes 1:2.
    const int less = std::min(zoom.num, zoom.den);
    return {zoom.num / less, zoom.den / less};
}

void MacCubicView::show(ZoomRatio zoom, bool record) {
    currentZoom = zoom;
    fine.reset();
    sharpenTimer.stop();  // the next drawing sets it again
    updateGeometry();
    isStale = true;
    redrawContent();
    pictureMoved();
    InvalidateNavigator();
    refreshZoomStatus();
    if (record) recordCurrentZoom();
}

void MacCubicView::setZoom(ZoomRatio zoom, const Zuv::Point<2>* pixel, bool, bool record) {
    zoom = permitted(zoom);
    const Rect room = contentView().bounds();
    const bool turns = pixel && *pixel != viewToPixel({room.width / 2, room.height / 2});
    if (!turns && zoom == currentZoom) return;
    if (turns) turnTo(CubePixelToDirection(faceSize, *pixel));
    show(zoom, record);
}

Point MacCubicView::zoomAbout(Point where, ZoomRatio zoom) {
    // Limited before the turn, which needs the focal length that show will then set.
    zoom = permitted(zoom);
    turnTo(rayAt(where), where, zoom);
    show(zoom, true);
    return where;
}

void MacCubicView::zoomToRect(const Zuv::Point<2>& a, const Zuv::Point<2>& b) {
    const Vector<3> corners[] = {CubePixelToDirection(faceSize, a).unit(),
                                 CubePixelToDirection(faceSize, b).unit()};
    const Vector<3> middle = corners[0] + corners[1];
    if (middle.length() < 1e-9) return;
    turnTo(middle);
    const Rect room = contentView().bounds();
    double viewPointsForPixel = maxZoom().num;
    for (const Vector<3>& corner : corners) {
        // A corner stays in view while its offset from the middle is at most half the room. For
        // faces of 1000 pixels, a room 800 wide and a corner 45 degrees aside, that allows 0.8,
        // which wholeRatio lowers to 1:2. A corner with no offset gives infinity, which the
        // minimum passes over.
        const double ahead = dot(corner, forward) / faceSize;
        viewPointsForPixel = std::min({viewPointsForPixel, ahead * room.width / std::abs(dot(corner, right)),
                                       ahead * room.height / std::abs(dot(corner, up))});
    }
    show(permitted(wholeRatio(viewPointsForPixel)), true);
}

// ---- Keys and commands

bool MacCubicView::turnByKey(char32_t character, bool sideways) {
    switch (character) {
        case KeyChar::PageUp:
            sideways ? turnBy(-1, 0) : turnBy(0, 1);
            return true;
        case KeyChar::PageDown:
            sideways ? turnBy(1, 0) : turnBy(0, -1);
            return true;
        case KeyChar::Home:
        case KeyChar::End: {
            const bool home = character == KeyChar::Home;
            const Vector<3> t = target();
            if (!sideways)
                turnTo(heading(), home ? StraightUp : -StraightUp);
            else if (t.x != 0 || t.z != 0)
                turnTo(std::atan2(-t.x, t.z) + (home ? 0 : std::numbers::pi), elevation());
            return true;
        }
    }
    return false;
}

Status MacCubicView::handleEvent(HandlerCall& call, const Event& event) {
    constexpr Code lookAtTargetCommand = "zOiv"_code;
    if (event.is(Events::CommandProcess) && event.valueOr(Params::Command, {}).id == lookAtTargetCommand) {
        lookAtTarget();
        return NoError;
    }
    if (event.is(Events::CommandUpdateStatus)) {
        const CommandStatus status(event);
        if (status.isDisabled) return NoError;
        if (status.id() == lookAtTargetCommand) return status.enable();
    }
    if ((event.is(Events::KeyDown) || event.is(Events::KeyRepeat)) &&
        turnByKey(event.valueOr(Params::KeyCharacter, 0),
                  event.valueOr(Params::KeyModifiers, 0) & CommandKey)) {
        show(currentZoom, true);
        return NoError;
    }
    return VumoView::handleEvent(call, event);
}
