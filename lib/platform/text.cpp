/*
 * Measures, shortens and draws wide strings with Qt's font metrics and painters. Each call makes
 * its font with fontFor and its QString with the local toQt, so nothing is kept between calls.
 * Measuring and drawing both expand tabs, but only drawing wraps: a measured size holds for text
 * that isn't broken at a width.
 */
#include "platform/text.h"

#include <QFontMetricsF>

#include "platform/internal/canvas.h"
#include "platform/internal/look.h"

namespace Platform {

using Internal::fontFor;
using Internal::toQt;

namespace {

QString toQt(std::wstring_view text) { return QString::fromWCharArray(text.data(), qsizetype(text.size())); }

}  // namespace

Size measureText(std::wstring_view text, SystemFont font) {
    const QSizeF size = QFontMetricsF(fontFor(font)).size(Qt::TextExpandTabs, toQt(text));
    return {size.width(), size.height()};
}

std::wstring cutInMiddle(std::wstring_view text, SystemFont font, double width) {
    return QFontMetricsF(fontFor(font)).elidedText(toQt(text), Qt::ElideMiddle, width).toStdWString();
}

void drawText(Context& context, std::wstring_view text, SystemFont font, const Rect& in,
              Alignment alignment) {
    const int flags = Qt::AlignTop | Qt::TextWordWrap | Qt::TextExpandTabs |
                      (alignment == Alignment::Left     ? Qt::AlignLeft
                       : alignment == Alignment::Centre ? Qt::AlignHCenter
                                                        : Qt::AlignRight);
    const Context::Canvas& canvas = context.canvas();
    for (std::size_t i = 0; i < canvas.planes.size(); i++) {
        QPainter& painter = *canvas.planes[i];
        // The planes get the same text, each in its own colour. Save and restore keep clip, font
        // and pen from reaching what is drawn later.
        painter.save();
        painter.setClipRect(toQt(in), Qt::IntersectClip);
        painter.setFont(fontFor(font));
        painter.setPen(canvas.colour(canvas.state.fill, i));
        painter.drawText(toQt(in), flags, toQt(text));
        painter.restore();
    }
}

}  // namespace Platform
