/*
 * Paints icon views, image wells and placards from the content or title that their widget holds.
 * The kind decides the way: an icon view is its content alone, an image well puts a field and a
 * frame around it, and what remains is drawn as a placard with its title. Both ways with content
 * end in the same function, which fits it into a rectangle.
 */
#include "platform/internal/pictures.h"

#include <QPainter>
#include <QStyleOptionFrame>

#include "platform/internal/painting.h"

namespace Platform::Internal {

void drawContent(QPainter& painter, const ControlContent& content, const QRect& in, bool enabled) {
    using Type = ControlContent::Type;
    if (in.isEmpty() || content.type == Type::Text) return;
    painter.save();
    // Multiplied, so a painter already at 0.5 draws disabled content at 0.2. It comes before the
    // context is made, because that draws with the painter as it is set up then.
    if (!enabled) painter.setOpacity(painter.opacity() * 0.4);
    const auto context = contextFor(painter);
    const Rect room{double(in.x()), double(in.y()), double(in.width()), double(in.height())};
    if (content.type == Type::Image) {
        if (content.image) {
            const double width = content.image.width(), height = content.image.height();
            // Shrinks but never enlarges, and keeps the proportions: an image of 100 by 50 in a
            // room of 40 by 40 gets the scale 0.4, is shown as 40 by 20 and starts 10 below the
            // room's top.
            const double scale = std::min({1.0, room.width / width, room.height / height});
            const double shownWidth = std::round(width * scale), shownHeight = std::round(height * scale);
            context->drawImage(
                {room.x + std::floor((room.width - shownWidth) / 2),
                 room.y + std::floor((room.height - shownHeight) / 2), shownWidth, shownHeight},
                content.image);
        }
    } else {
        const Icon icon =
            content.type == Type::IconResource ? Icon::numbered(content.resource) : content.icon;
        icon.draw(*context, room);
    }
    painter.restore();
}

void PictureWidget::paintStandard(QPainter& painter) {
    if (kind == ControlKind::IconView) {
        drawContent(painter, content, rect(), isEnabled());
        return;
    }
    QStyleOptionFrame option;
    option.initFrom(this);
    option.lineWidth = 1;
    if (kind == ControlKind::ImageWell) {
        option.state |= QStyle::State_Sunken;
        painter.fillRect(rect().adjusted(1, 1, -1, -1), palette().base());
        style()->drawPrimitive(QStyle::PE_Frame, &option, &painter, this);
        const int inset = themeMetric(Metric::ImageWellThickness);
        drawContent(painter, content, rect().adjusted(inset, inset, -inset, -inset), isEnabled());
        return;
    }
    painter.fillRect(rect(), palette().button());
    painter.setPen(palette().color(QPalette::Mid));
    // A thin pen draws the right and bottom lines one pixel beyond the rectangle's size; without
    // the -1 they would fall outside the widget.
    painter.drawRect(rect().adjusted(0, 0, -1, -1));
    painter.setPen(
        palette().color(isEnabled() ? QPalette::Active : QPalette::Disabled, QPalette::ButtonText));
    painter.drawText(rect().adjusted(6, 0, -6, 0), Qt::AlignVCenter | Qt::AlignLeft, title);
}

void PictureBody::setTitle(const std::wstring& title) {
    picture.title = QString::fromStdWString(title);
    picture.update();
}

}  // namespace Platform::Internal
