/*
 * Tells the cursor that overrides those of the widgets as a short text that tests can compare.
 */
#include "platform/testing/cursor.h"

#include <QCursor>
#include <QGuiApplication>
#include <QPixmap>

namespace Platform::Testing {

std::string shownCursor() {
    const QCursor* cursor = QGuiApplication::overrideCursor();
    if (!cursor) return "none";
    if (cursor->shape() == Qt::WaitCursor) return "wait";
    if (cursor->shape() == Qt::CrossCursor) return "cross";
    if (cursor->shape() != Qt::BitmapCursor) return "other";
    // Sizes are in points, not pixels: a picture of 64 by 64 pixels with a ratio of 2 gives
    // "32x32".
    const QSizeF size = cursor->pixmap().deviceIndependentSize();
    return std::to_string(qRound(size.width())) + "x" + std::to_string(qRound(size.height())) + " at " +
           std::to_string(cursor->hotSpot().x()) + "," + std::to_string(cursor->hotSpot().y());
}

}  // namespace Platform::Testing
