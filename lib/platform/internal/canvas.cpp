/*
 * Draws paths and images through one or more QPainters, called planes, and converts colours to the
 * canvas's space on the way. Transforms, fills and strokes go to all planes alike; for a CMYK
 * space, plane 0 carries the first three inks as red, green and blue, and the next one carries
 * black as grey. Images on a raster device are stretched here, for just the pixels that can be
 * reached, while other paint engines get the whole image. The functions at the end lead between
 * Context, Image and Qt's own types.
 */
#include "platform/internal/canvas.h"

#include <QPaintEngine>
#include <algorithm>
#include <cmath>

#include "platform/internal/colourconversion.h"
#include "platform/internal/painting.h"
#include "platform/internal/stretch.h"

namespace Platform {

using Internal::ColourConversion;
using Internal::ImageReader;

// The painters are only borrowed and are restored here, so they must outlive the canvas.
Context::Canvas::~Canvas() { finish(); }

void Context::Canvas::add(QPainter& painter) {
    // Matched by the one extra restore in finish.
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    planes.push_back(&painter);
}

void Context::Canvas::finish() {
    // One restore for each state still saved and one for the save in add: with two saved states
    // each painter gets three. Clearing the planes makes a second call harmless.
    for (QPainter* painter : planes)
        for (std::size_t i = 0; i <= saved.size(); i++) painter->restore();
    planes.clear();
}

void Context::Canvas::transform(const QTransform& by) {
    for (QPainter* painter : planes) painter->setWorldTransform(by, true);
    // Same order as setWorldTransform with true: the new transform works first, then those before
    // it. The copy in state must stay in step with the painters.
    state.transform = by * state.transform;
}

namespace {

QColor deviceColour(const Colour& wanted) {
    // Parts beyond the range are cut off: 1.5 becomes 1 and -0.2 becomes 0.
    const auto part = [](double value) { return value > 0 ? std::min(value, 1.0) : 0.0; };  // not a number: 0
    return QColor::fromRgbF(part(wanted.red()), part(wanted.green()), part(wanted.blue()),
                            part(wanted.alpha()));
}

}  // namespace

QColor Context::Canvas::colour(const Colour& wanted, std::size_t plane) const {
    QColor colour = deviceColour(wanted);
    // Without a conversion the colour is used as it is.
    if (const auto conversion = ColourConversion::between({}, space, intent)) {
        const QRgb device = colour.rgb();
        const int alpha = colour.alpha();
        std::uint8_t out[4];
        conversion->convert(&device, out, 1);
        // For CMYK the four bytes are the inks in order, split over two planes. Otherwise they lie
        // as in a QRgb in memory, blue first, so red is out[2]. Alpha takes no part in the
        // conversion and is put back below.
        if (space.model() == ColourModel::Cmyk)
            colour = plane == 0 ? QColor(out[0], out[1], out[2]) : QColor(out[3], out[3], out[3]);
        else
            colour = QColor(out[2], out[1], out[0]);
        colour.setAlpha(alpha);
    }
    return colour;
}

void Context::Canvas::fill(const QPainterPath& shape, const Colour& with) {
    QPainterPath whole = shape;
    // The path is copied because the fill rule belongs to it. With the winding rule, overlapping
    // parts that run the same way leave no hole, as Qt's default odd-even rule would.
    whole.setFillRule(Qt::WindingFill);
    for (std::size_t i = 0; i < planes.size(); i++) planes[i]->fillPath(whole, colour(with, i));
}

void Context::Canvas::stroke(const QPainterPath& line) {
    // Written as a negation so that a width that is not a number is turned away too. It also keeps
    // the dash lengths below from being divided by zero.
    if (!(state.lineWidth > 0)) return;
    QPen pen(Qt::black, state.lineWidth, Qt::SolidLine, Qt::FlatCap, Qt::SvgMiterJoin);
    pen.setMiterLimit(10);
    if (!state.dashes.isEmpty()) {
        // Qt counts dashes in line widths.
        QList<qreal> dashes = state.dashes;
        // A dash of 6 with a line of width 2 becomes 3. The offset is measured in the same unit.
        for (qreal& length : dashes) length /= state.lineWidth;
        pen.setDashPattern(dashes);
        pen.setDashOffset(state.dashPhase / state.lineWidth);
    }
    for (std::size_t i = 0; i < planes.size(); i++) {
        pen.setColor(colour(state.stroke, i));
        planes[i]->strokePath(line, pen);
    }
}

namespace {

// The device pixels that anything drawn now can reach.
QRect reachable(const QPainter& painter) {
    const QPaintEngine* engine = painter.paintEngine();
    QRect pixels(0, 0, engine->paintDevice()->width(), engine->paintDevice()->height());
    const QRegion system = engine->systemClip();
    // An empty system clip means that there is none, not that nothing may be drawn.
    if (!system.isEmpty()) pixels &= system.boundingRect();
    if (painter.hasClipping())
        pixels &= painter.deviceTransform().mapRect(painter.clipBoundingRect()).toAlignedRect();
    return pixels;
}

// The pixels whose centres lie inside.
QRect covered(const QRectF& area, const QRect& within) {
    // Pixel n has its centre at n + 0.5, so an area from 0.6 to 3.4 covers pixels 1 and 2: the
    // edges become 1 and 3. Areas that share an edge neither overlap nor leave a gap. Clamping
    // comes first, so that a huge coordinate fits into an int.
    const auto edge = [](double at, int low, int high) {
        return static_cast<int>(std::ceil(std::clamp(at, double(low), double(high)) - 0.5));
    };
    const int right = within.x() + within.width(), bottom = within.y() + within.height();
    const int left = edge(area.left(), within.x(), right), top = edge(area.top(), within.y(), bottom);
    return {left, top, edge(area.right(), within.x(), right) - left,
            edge(area.bottom(), within.y(), bottom) - top};
}

std::shared_ptr<const ColourConversion> conversionOf(const Image& image, const ColourSpace& from,
                                                     const ColourSpace& to, RenderingIntent intent) {
    const Image::Data* data = image.data();
    // A proof profile in the image brings its own intent and overrules the caller's. Otherwise the
    // image's intent fills in for Default.
    if (data && data->proof) return ColourConversion::between(from, to, data->proofIntent, data->proof);
    return ColourConversion::between(from, to, intent == RenderingIntent::Default ? image.intent() : intent);
}

// Premultiplied pixels, in place. The second image, if any, takes the black of a CMYK target.
void convert(QImage& pixels, QImage* black, const ColourConversion& conversion) {
    std::vector<QRgb> converted(pixels.width());
    for (int y = 0; y < pixels.height(); y++) {
        auto* row = reinterpret_cast<QRgb*>(pixels.scanLine(y));
        auto* blackRow = black ? reinterpret_cast<QRgb*>(black->scanLine(y)) : nullptr;
        // The conversion needs the plain colours, so alpha is divided out first and multiplied in
        // again afterwards.
        for (int x = 0; x < pixels.width(); x++) row[x] = qUnpremultiply(row[x]);
        conversion.convert(row, converted.data(), converted.size());
        for (int x = 0; x < pixels.width(); x++) {
            // Alpha comes from the source row, since for CMYK the fourth byte of the converted
            // pixel is the black ink.
            const int alpha = qAlpha(row[x]);
            if (!black) {
                row[x] = qPremultiply((converted[x] & 0xFFFFFF) | QRgb(alpha) << 24);
                continue;
            }
            const auto* ink = reinterpret_cast<const std::uint8_t*>(&converted[x]);
            row[x] = qPremultiply(qRgba(ink[0], ink[1], ink[2], alpha));
            // Both planes get the same alpha, so that they blend alike with what lies below.
            blackRow[x] = qPremultiply(qRgba(ink[3], ink[3], ink[3], alpha));
        }
    }
}

}  // namespace

QRectF Context::Canvas::clipBounds() const {
    const QPainter& painter = *planes[0];
    // On a raster device the system clip counts as well, so the bounds are found in device pixels
    // and mapped back. Elsewhere the painter's clip, or else its viewport, is enough.
    if (painter.paintEngine()->type() == QPaintEngine::Raster)
        return painter.deviceTransform().inverted().mapRect(QRectF(reachable(painter)));
    return painter.hasClipping() ? painter.clipBoundingRect()
                                 : painter.worldTransform().inverted().mapRect(QRectF(painter.viewport()));
}

QRegion Context::Canvas::coveredPixels(const QRectF& onDevice) const {
    const QRect pixels = covered(onDevice, reachable(*planes[0]));
    const QRegion system = planes[0]->paintEngine()->systemClip();
    // reachable uses only the bounding box of the system clip; here its exact shape is applied, so
    // the result may consist of several rectangles.
    return system.isEmpty() ? QRegion(pixels) : system & pixels;
}

// Returns one image for each plane, in the order of planes: two for CMYK, otherwise one.
std::vector<QImage> Context::Canvas::inks(QImage pixels, const ColourSpace& from, const Image& image) const {
    const auto conversion = conversionOf(image, from, space, intent);
    if (space.model() == ColourModel::Cmyk) {
        QImage black(pixels.size(), pixels.format());
        convert(pixels, &black, *conversion);
        return {std::move(pixels), std::move(black)};
    }
    if (conversion) convert(pixels, nullptr, *conversion);
    return {std::move(pixels)};
}

void Context::Canvas::draw(const Rect& rect, const Image& image) {
    if (!image || rect.empty()) return;
    QPainter& painter = *planes[0];
    if (painter.paintEngine()->type() != QPaintEngine::Raster) {
        // A page takes the image as it is. It stretches it when it is printed or shown.
        painter.save();
        painter.setRenderHint(QPainter::SmoothPixmapTransform, state.interpolation == Interpolation::High);
        painter.setRenderHint(QPainter::LosslessImageRendering);
        painter.drawImage(Internal::toQt(rect), Internal::screenImage(image));
        painter.restore();
        return;
    }

    const QTransform device = painter.deviceTransform();
    // mapRect returns an upright rectangle and so loses a flip; the signs of the scales keep it
    // for the stretching.
    const Internal::Placement placement{.on = device.mapRect(Internal::toQt(rect)),
                                        .mirrored = device.m11() < 0,
                                        .upsideDown = device.m22() < 0};
    const QRegion parts = coveredPixels(placement.on);
    if (parts.isEmpty()) return;

    const ImageReader reader(*image.data(), deviceColour(state.fill).rgba());
    // Only the parts that show are stretched, so a large image behind a small clip costs little.
    for (const QRect& part : parts) {
        const std::vector<QImage> pixels =
            inks(Internal::stretched(reader, placement, part, state.interpolation), reader.space(), image);
        for (std::size_t i = 0; i < planes.size(); i++) {
            const QTransform usual = planes[i]->worldTransform();
            // The device transform is the world transform followed by the view's. This choice
            // makes the two cancel out, so the stretched pixels land one to one and topLeft counts
            // in device pixels. The usual transform has to come back before anything else is
            // drawn.
            planes[i]->setWorldTransform(planes[i]->deviceTransform().inverted() * usual);
            planes[i]->drawImage(part.topLeft(), pixels[i]);
            planes[i]->setWorldTransform(usual);
        }
    }
}

}  // namespace Platform

namespace Platform::Internal {

std::unique_ptr<Context> contextFor(QPainter& painter) {
    return std::make_unique<Context>(std::make_unique<Context::Canvas>(painter));
}

// Plane 0 only: with a CMYK canvas, what is drawn with this painter doesn't reach the black plane.
QPainter& painterOf(Context& context) { return *context.canvas().planes[0]; }

// The whole image in its own size, converted to the default colour space. An empty image gives a
// null QImage.
QImage screenImage(const Image& image) {
    if (!image) return {};
    const ImageReader reader(*image.data());
    QImage pixels(image.width(), image.height(),
                  image.hasAlpha() ? QImage::Format_ARGB32_Premultiplied : QImage::Format_RGB32);
    // QImage reports a failed allocation by being null, and its rows must not be written then.
    if (pixels.isNull()) throw std::bad_alloc();
    for (int y = 0; y < pixels.height(); y++)
        reader.readPremultiplied(0, y, pixels.width(), reinterpret_cast<QRgb*>(pixels.scanLine(y)));
    if (const auto conversion = conversionOf(image, reader.space(), {}, RenderingIntent::Default))
        convert(pixels, nullptr, *conversion);
    return pixels;
}

Image fromQImage(const QImage& image, const ColourSpace& space) {
    if (image.isNull()) return {};
    const bool alpha = image.hasAlphaChannel();
    // The Image reads these pixels where they lie. The release function holds a share of the
    // QImage, so they last as long as that function is kept; const keeps Qt from detaching and
    // moving them.
    const auto kept = std::make_shared<const QImage>(
        image.convertToFormat(alpha ? QImage::Format_RGBA8888 : QImage::Format_RGBX8888));
    return Image::over(
        kept->constBits(),
        {.width = kept->width(),
         .height = kept->height(),
         .form = alpha ? PixelForm::Rgba : PixelForm::Rgbx,
         .rowBytes = static_cast<std::size_t>(kept->bytesPerLine())},
        [kept] {}, space);
}

}  // namespace Platform::Internal
