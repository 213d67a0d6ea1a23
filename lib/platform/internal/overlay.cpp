/*
 * Keeps all that the views draw in an image of the frame's size in device pixels, and paints the
 * widget from that image. A view marked dirty adds to the region that the frame and its views
 * share; the next paint event draws that region anew, then copies the exposed rectangles to the
 * widget.
 */
#include "platform/internal/overlay.h"

#include <QPaintEvent>
#include <QPainter>

#include "platform/internal/painting.h"

namespace Platform::Internal {

class OverlayFrame::View final : public ViewBody {
public:
    explicit View(OverlayFrame& itsFrame) : ViewBody(&itsFrame, PlainViewClass), frame(itsFrame) {}
    void markDirty(const QRegion& part) override {
        frame.dirty += part;
        ViewBody::markDirty(part);
    }

private:
    OverlayFrame& frame;
};

OverlayFrame::OverlayFrame(WindowBody& itsWindow, QWidget* parent) : Frame(itsWindow, parent) {
    setAttribute(Qt::WA_OpaquePaintEvent, false);
    setAttribute(Qt::WA_TransparentForMouseEvents, itsWindow.options().ignoresClicks);
}

ViewBody* OverlayFrame::makeView() { return new View(*this); }

void OverlayFrame::paintEvent(QPaintEvent* event) {
    const double scale = devicePixelRatioF();
    // A new size or another screen's scale starts an empty picture, all of it dirty: 100 by 50 at
    // scale 2 needs 200 by 100 pixels.
    if (picture.size() != size() * scale) {
        picture = QImage(size() * scale, QImage::Format_ARGB32_Premultiplied);
        picture.setDevicePixelRatio(scale);
        picture.fill(Qt::transparent);
        dirty = rect();
    }
    if (!dirty.isEmpty()) {
        // Emptied before the drawing, so that what a view marks meanwhile stays for the next paint
        // event.
        const QRegion part = std::exchange(dirty, {}) & rect();
        QPainter painter(&picture);
        painter.setClipRegion(part);
        sendDraw(*this, painter, part);
    }
    QPainter painter(this);
    for (const QRect& r : event->region())
        painter.drawImage(r, picture,
                          QRectF(r.x() * scale, r.y() * scale, r.width() * scale, r.height() * scale));
}

}  // namespace Platform::Internal
