#include "platform/internal/toolbarstrip.h"

#include <QPainter>

#include "platform/internal/look.h"
#include "platform/internal/painting.h"

namespace Platform::Internal {
namespace {

constexpr int IconSide = 24, Space = 20, SeparatorWidth = 11, Edge = 6;

bool isButton(const ToolbarItemBody& item) {
    return item.identifier != ToolbarItems::Separator && item.identifier != ToolbarItems::Space &&
           item.identifier != ToolbarItems::FlexibleSpace;
}

int widthOf(const ToolbarItemBody& item) {
    if (item.identifier == ToolbarItems::Separator) return SeparatorWidth;
    if (item.identifier == ToolbarItems::Space) return Space;
    if (item.identifier == ToolbarItems::FlexibleSpace) return 0;
    return std::max(IconSide + 16,
                    int(std::ceil(measureText(item.label, SystemFont::SmallSystem).width)) + 12);
}

const ToolbarItemBody* itemOf(std::uint64_t id) { return dynamic_cast<ToolbarItemBody*>(findObject(id)); }

}  // namespace

QRect ToolbarStrip::itemRect(std::size_t wanted) const {
    int fixed = 2 * Edge, flexible = 0;
    for (const std::uint64_t id : items)
        if (const ToolbarItemBody* item = itemOf(id)) {
            fixed += widthOf(*item);
            flexible += item->identifier == ToolbarItems::FlexibleSpace;
        }
    int left = Edge;
    for (std::size_t i = 0; i < items.size(); i++) {
        const ToolbarItemBody* item = itemOf(items[i]);
        if (!item) continue;
        int wide = widthOf(*item);
        if (item->identifier == ToolbarItems::FlexibleSpace) wide = std::max(0, width() - fixed) / flexible;
        if (i == wanted) return left + wide <= width() - Edge ? QRect(left, 0, wide, height() - 1) : QRect();
        left += wide;
    }
    return {};
}

void ToolbarStrip::paintStandard(QPainter& painter) {
    painter.fillRect(rect(), palette().button());
    painter.setPen(palette().color(QPalette::Mid));
    painter.drawLine(0, height() - 1, width(), height() - 1);
    painter.setFont(fontFor(SystemFont::SmallSystem));
    for (std::size_t i = 0; i < items.size(); i++) {
        const ToolbarItemBody* item = itemOf(items[i]);
        const QRect box = itemRect(i);
        if (!item || box.isEmpty()) continue;
        if (item->identifier == ToolbarItems::Separator) {
            painter.setPen(palette().color(QPalette::Mid));
            painter.drawLine(box.center().x(), 8, box.center().x(), height() - 10);
        }
        if (!isButton(*item)) continue;
        if (item->enabled && int(i) == hot) {
            painter.setPen(Qt::NoPen);
            painter.setBrush(palette().color(int(i) == pressed ? QPalette::Mid : QPalette::Midlight));
            painter.setRenderHint(QPainter::Antialiasing);
            painter.drawRoundedRect(box.adjusted(1, 2, -1, -2), 4, 4);
        }
        painter.setOpacity(item->enabled ? 1 : 0.4);
        const auto context = contextFor(painter);
        item->icon.draw(*context, {box.center().x() - IconSide / 2.0 + 0.5, 6, IconSide, IconSide});
        painter.setPen(palette().color(QPalette::WindowText));
        painter.drawText(box.adjusted(0, IconSide + 8, 0, -3), Qt::AlignHCenter | Qt::AlignTop,
                         QString::fromStdWString(item->label));
        painter.setOpacity(1);
    }
}

int ToolbarStrip::buttonAt(const QPoint& at) const {
    for (std::size_t i = 0; i < items.size(); i++)
        if (itemRect(i).contains(at)) {
            const ToolbarItemBody* item = itemOf(items[i]);
            return item && item->enabled && isButton(*item) ? int(i) : -1;
        }
    return -1;
}

void ToolbarStrip::mousePressEvent(QMouseEvent* event) {
    hot = pressed = buttonAt(event->position().toPoint());
    update();
}

void ToolbarStrip::mouseMoveEvent(QMouseEvent* event) {
    const int at = buttonAt(event->position().toPoint());
    const int now = event->buttons() && at != pressed ? -1 : at;
    if (now != std::exchange(hot, now)) update();
}

void ToolbarStrip::mouseReleaseEvent(QMouseEvent* event) {
    const int item = std::exchange(pressed, -1);
    update();
    if (item >= 0 && item == buttonAt(event->position().toPoint()) && chosen)
        if (const ToolbarItemBody* body = itemOf(items[item])) chosen(*body);
}

void ToolbarStrip::leaveEvent(QEvent*) {
    if (std::exchange(hot, -1) >= 0) update();
}

}  // namespace Platform::Internal
