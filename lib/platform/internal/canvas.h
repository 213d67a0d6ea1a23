#pragma once

#include <QPainter>
#include <QPainterPath>
#include <vector>

#include "platform/context.h"
#include "platform/internal/imagedata.h"

namespace Platform {

// The painters behind a context. There is one, save in a CMYK bitmap: its first paints cyan, magenta and
// yellow as red, green and blue, its second black as grey.
struct Context::Canvas {
    struct State {
        Colour fill, stroke;
        double lineWidth = 1;
        double dashPhase = 0;
        QList<qreal> dashes;
        Interpolation interpolation = Interpolation::High;
        QTransform transform;  // since the context began
    };

    Canvas() = default;
    explicit Canvas(QPainter& painter) { add(painter); }
    virtual ~Canvas();
    Canvas(const Canvas&) = delete;
    Canvas& operator=(const Canvas&) = delete;

    void add(QPainter& painter);  // its state is put back in the end
    void finish();
    void transform(const QTransform& by);
    QColor colour(const Colour& wanted, std::size_t plane) const;
    void fill(const QPainterPath& path, const Colour& with);
    void stroke(const QPainterPath& path);
    void draw(const Rect& rect, const Image& image);
    // Premultiplied pixels of an image, which have this space now, as each painter takes them.
    std::vector<QImage> inks(QImage pixels, const ColourSpace& from, const Image& image) const;
    QRectF clipBounds() const;  // where anything can show, in the present coordinates
    // The device pixels that an image or a pattern there covers, as far as they are to be drawn anew. Under a
    // long thin line that is little of its bounds.
    QRegion coveredPixels(const QRectF& onDevice) const;

    std::vector<QPainter*> planes;
    ColourSpace space;
    RenderingIntent intent = RenderingIntent::Default;
    State state;
    std::vector<State> saved;
    QPainterPath path;  // in the coordinates the context began with
};

}  // namespace Platform

namespace Platform::Internal {

inline QPointF toQt(Point p) { return {p.x, p.y}; }
inline QRectF toQt(const Rect& r) { return {r.x, r.y, r.width, r.height}; }
inline Rect fromQt(const QRectF& r) { return {r.x(), r.y(), r.width(), r.height()}; }

}  // namespace Platform::Internal
