/*
 * Draws with one or more QPainters, the planes of a Canvas. Setters change the Canvas's state or
 * the painters, and the drawing calls use what is set at that moment; a shape goes to every plane,
 * in the colour worked out for that plane. The path is kept in coordinates after the transform,
 * and is taken back through the inverse of the current transform when it is stroked, filled or
 * measured. Stroking or filling the path also empties it.
 */
#include "platform/context.h"

#include <QWidget>
#include <algorithm>
#include <cmath>

#include "platform/devicescale.h"
#include "platform/internal/canvas.h"
#include "platform/internal/painting.h"

namespace Platform {

using Internal::fromQt;
using Internal::toQt;

Context::Context(std::unique_ptr<Canvas> canvas) : canvas_(std::move(canvas)) {}
Context::~Context() = default;

// The painters keep the clip and their transform, the state keeps colours, line and its own copy
// of the transform. Both are pushed and popped together, or they would disagree.
void Context::save() {
    for (QPainter* painter : canvas_->planes) painter->save();
    canvas_->saved.push_back(canvas_->state);
}

void Context::restore() {
    // A restore without a save returns before any painter is touched, so that it can't undo a save
    // made elsewhere on the same painter.
    if (canvas_->saved.empty()) return;
    for (QPainter* painter : canvas_->planes) painter->restore();
    canvas_->state = std::move(canvas_->saved.back());
    canvas_->saved.pop_back();
}

void Context::translate(double dx, double dy) { canvas_->transform(QTransform::fromTranslate(dx, dy)); }
void Context::scale(double sx, double sy) { canvas_->transform(QTransform::fromScale(sx, sy)); }

void Context::clip(const Rect& rect) {
    const Rect lasting = rect.empty() ? Rect{} : rect;
    for (QPainter* painter : canvas_->planes) painter->setClipRect(toQt(lasting), Qt::IntersectClip);
}

void Context::clip(const Area& area) {
    // A single rectangle is its own bounds and needs no path. From two on the bounds could take in
    // gaps between them.
    if (area.rects().size() < 2) return clip(area.bounds());
    QPainterPath path;
    for (const Rect& rect : area.rects()) path.addRect(toQt(rect));
    for (QPainter* painter : canvas_->planes) painter->setClipPath(path, Qt::IntersectClip);
}

void Context::setFillColour(const Colour& colour) { canvas_->state.fill = colour; }
void Context::setStrokeColour(const Colour& colour) { canvas_->state.stroke = colour; }
void Context::setLineWidth(double width) { canvas_->state.lineWidth = width; }
void Context::setInterpolation(Interpolation interpolation) { canvas_->state.interpolation = interpolation; }

void Context::setLineDash(double phase, std::span<const double> lengths) {
    canvas_->state.dashPhase = phase;
    canvas_->state.dashes = QList<qreal>(lengths.begin(), lengths.end());
    // Qt wants pairs of drawn and left out. An odd list is repeated once: 4, 2, 1 becomes 4, 2, 1,
    // 4, 2, 1, where the second 4 is left out.
    if (lengths.size() % 2) canvas_->state.dashes.append(canvas_->state.dashes);
}

// The path

void Context::beginPath() { canvas_->path = {}; }
void Context::moveTo(Point p) { canvas_->path.moveTo(canvas_->state.transform.map(toQt(p))); }

void Context::lineTo(Point p) {
    // Qt would start an empty path at 0, 0 and draw a line from there.
    if (canvas_->path.elementCount() == 0) return moveTo(p);
    canvas_->path.lineTo(canvas_->state.transform.map(toQt(p)));
}

void Context::curveTo(Point control1, Point control2, Point end) {
    const QTransform& t = canvas_->state.transform;
    // An empty path starts at the first control point, not at 0, 0. moveTo applies the transform
    // itself and so gets the point as it came.
    if (canvas_->path.elementCount() == 0) moveTo(control1);
    canvas_->path.cubicTo(t.map(toQt(control1)), t.map(toQt(control2)), t.map(toQt(end)));
}

void Context::closePath() { canvas_->path.closeSubpath(); }

void Context::addRect(const Rect& rect) {
    moveTo({rect.x, rect.y});
    lineTo({rect.right(), rect.y});
    lineTo({rect.right(), rect.bottom()});
    lineTo({rect.x, rect.bottom()});
    closePath();
}

bool Context::pathEmpty() const { return canvas_->path.isEmpty(); }

Rect Context::pathBounds() const {
    // In today's coordinates, which may differ from those in which the points were added.
    return fromQt(canvas_->state.transform.inverted().map(canvas_->path).controlPointRect());
}

void Context::strokePath() {
    // The painter applies the current transform again, so the points land where they were put
    // while the line width follows the current scale. A point added at 10 without scaling becomes
    // 5 under a scale of 2 and is drawn at 10, with a line of width 1 drawn 2 wide.
    canvas_->stroke(canvas_->state.transform.inverted().map(canvas_->path));
    beginPath();
}

void Context::fillPath() {
    canvas_->fill(canvas_->state.transform.inverted().map(canvas_->path), canvas_->state.fill);
    beginPath();
}

// Rectangles, patterns, shadings

void Context::fillRect(const Rect& rect) {
    for (std::size_t i = 0; i < canvas_->planes.size(); i++)
        canvas_->planes[i]->fillRect(toQt(rect), canvas_->colour(canvas_->state.fill, i));
}

void Context::strokeRect(const Rect& rect) {
    QPainterPath path;
    path.addRect(toQt(rect));
    canvas_->stroke(path);
}

void Context::clearRect(const Rect& rect) {
    // A widget paints into its window's own image, where a hole would show in all that lies beneath it.
    if (dynamic_cast<QWidget*>(canvas_->planes[0]->device())) return;
    for (QPainter* painter : canvas_->planes) {
        const QPainter::CompositionMode usual = painter->compositionMode();
        // In this mode the colour below has no effect. The usual mode is put back because the
        // painter goes on being used.
        painter->setCompositionMode(QPainter::CompositionMode_Clear);
        painter->fillRect(toQt(rect), Qt::black);
        painter->setCompositionMode(usual);
    }
}

void Context::fillRect(const Rect& rect, const Image& pattern) {
    if (!pattern || rect.empty()) return;
    // Worked out before the transform is undone below, as the rectangle is given in the current
    // coordinates.
    const QRegion pixels = canvas_->coveredPixels(canvas_->planes[0]->deviceTransform().mapRect(toQt(rect)));
    if (pixels.isEmpty()) return;
    save();
    // Leaves the transform that the context began with, so that tiles keep their size and line up
    // between separate fills. The restore at the end brings back the transform and the render
    // hint.
    canvas_->transform(canvas_->state.transform.inverted());
    const std::vector<QImage> tiles = canvas_->inks(Internal::screenImage(pattern), {}, {});
    for (std::size_t i = 0; i < tiles.size(); i++) {
        QPainter& painter = *canvas_->planes[i];
        painter.setRenderHint(QPainter::SmoothPixmapTransform, false);
        // One by one: Qt would wake threads for all parts together, which takes longer than to fill them.
        const QTransform fromDevice = painter.deviceTransform().inverted();
        for (const QRect& part : pixels) painter.fillRect(fromDevice.mapRect(QRectF(part)), QBrush(tiles[i]));
    }
    restore();
}

void Context::fillAxialShading(Point from, Point to, const std::function<Colour(double)>& colourAt) {
    const QPointF start = toQt(from), along = toQt(to) - start;
    const double length = std::hypot(along.x(), along.y());
    const QRectF area = canvas_->clipBounds();
    // Equal ends give no direction to shade along. Written this way, the test also catches a
    // length that is not a number.
    if (!(length > 0) || area.isEmpty()) return;

    constexpr int steps = 1024;  // as many colours as Qt keeps of a gradient
    std::vector<Colour> colours;
    // Called 1025 times, both ends included, and before the loop over the planes, so that the
    // function isn't asked again for each plane.
    for (int i = 0; i <= steps; i++) colours.push_back(colourAt(double(i) / steps));

    // The band between both ends, wide enough to reach across the whole clip.
    const double reach = std::hypot(area.width(), area.height()) +
                         std::hypot(start.x() - area.center().x(), start.y() - area.center().y());
    // At right angles to the shading and longer than the way from the start to any corner of the
    // clip. For a shading straight down, along is 0, 100 and aside is -reach, 0.
    const QPointF aside(-along.y() / length * reach, along.x() / length * reach);
    const QPolygonF band({start + aside, start - aside, start + along - aside, start + along + aside});

    for (std::size_t plane = 0; plane < canvas_->planes.size(); plane++) {
        QLinearGradient gradient(start, start + along);
        QGradientStops stops;
        for (int i = 0; i <= steps; i++)
            stops.append({double(i) / steps, canvas_->colour(colours[i], plane)});
        gradient.setStops(stops);
        QPainter& painter = *canvas_->planes[plane];
        painter.setPen(Qt::NoPen);
        painter.setBrush(gradient);
        // The polygon ends at both points. The gradient alone would go on with its end colours
        // beyond them.
        painter.drawPolygon(band);
    }
}

void Context::drawImage(const Rect& rect, const Image& image) { canvas_->draw(rect, image); }

double deviceScale(const Context& context) {
    // The determinant says how much areas grow, its root how much lengths do: 2 by 2 gives 2, and
    // so does 1 by 4. It is negative where y is flipped, hence the absolute value.
    return std::sqrt(std::abs(context.canvas().planes[0]->deviceTransform().determinant()));
}

}  // namespace Platform
