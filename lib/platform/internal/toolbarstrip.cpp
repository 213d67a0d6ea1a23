/*
 * Lays out a toolbar's items in one row, paints them and turns clicks and keys into calls of
 * chosen. Painting, hit testing and the keyboard compute the layout afresh from items and the
 * width, so they agree without a stored copy. A button is an index into items, or one of two
 * negative numbers for no button and for the one that opens the menu. Items without room have an
 * empty place, which is also how the menu finds them. The body passes on focus and keys, and
 * ViewBody's event filter decides which presses arrive here.
 */
#include "platform/internal/toolbarstrip.h"

#include <QPainter>

#include "platform/eventkinds.h"
#include "platform/input.h"
#include "platform/internal/canvas.h"
#include "platform/internal/dispatch.h"
#include "platform/internal/look.h"
#include "platform/internal/painting.h"
#include "platform/menu.h"

namespace Platform::Internal {
namespace {

constexpr int IconSide = 24, Space = 20, SeparatorWidth = 11, Edge = 6, MoreWidth = 22;

bool isButton(const ToolbarItemBody& item) {
    return item.identifier != ToolbarItems::Separator && item.identifier != ToolbarItems::Space &&
           item.identifier != ToolbarItems::FlexibleSpace;
}

// A short label leaves the width at 24 + 16 = 40, while one measured at 50.2 gives 51 + 12 = 63. A
// flexible space counts as 0 here, since its share is known only once the others are added up.
int widthOf(const ToolbarItemBody& item) {
    if (item.identifier == ToolbarItems::Separator) return SeparatorWidth;
    if (item.identifier == ToolbarItems::Space) return Space;
    if (item.identifier == ToolbarItems::FlexibleSpace) return 0;
    return std::max(IconSide + 16,
                    int(std::ceil(measureText(item.label, SystemFont::SmallSystem).width)) + 12);
}

const ToolbarItemBody* itemOf(std::uint64_t id) { return dynamic_cast<ToolbarItemBody*>(findObject(id)); }

}  // namespace

ToolbarStrip::Layout ToolbarStrip::layOut() const {
    int fixed = 2 * Edge, flexible = 0;
    for (const std::uint64_t id : items)
        if (const ToolbarItemBody* item = itemOf(id)) {
            fixed += widthOf(*item);
            flexible += item->identifier == ToolbarItems::FlexibleSpace;
        }
    Layout layout;
    const bool fits = fixed <= width();
    // Too narrow a strip gives up room for the menu's button: at a width of 300 with 340 needed,
    // items must end by 300 - 6 - 22 = 272.
    const int end = width() - Edge - (fits ? 0 : MoreWidth);
    if (!fits) layout.more = QRect(end, 0, MoreWidth, height() - 1);
    int left = Edge;
    for (const std::uint64_t id : items) {
        const ToolbarItemBody* item = itemOf(id);
        int wide = item ? widthOf(*item) : 0;
        // Reached only with at least one flexible space counted, so the division is never by zero.
        // A width of 500 with 399 fixed and two such spaces gives each 101 / 2 = 50, and the odd
        // point stays free at the right.
        if (item && item->identifier == ToolbarItems::FlexibleSpace)
            wide = std::max(0, width() - fixed) / flexible;
        // Each item gets an entry, even a missing one, so that places and items share their
        // indexes. left moves on past an item without room too, so no later, narrower one slips in
        // before it.
        layout.places.push_back(left + wide <= end ? QRect(left, 0, wide, height() - 1) : QRect());
        left += wide;
    }
    return layout;
}

QRect ToolbarStrip::placeOf(int button) const {
    const Layout layout = layOut();
    return button == More                                      ? layout.more
           : button >= 0 && button < int(layout.places.size()) ? layout.places[std::size_t(button)]
                                                               : QRect();
}

std::vector<int> ToolbarStrip::buttons() const {
    const Layout layout = layOut();
    std::vector<int> found;
    for (int i = 0; i < int(items.size()); i++) {
        const ToolbarItemBody* item = itemOf(items[std::size_t(i)]);
        // Leaving out disabled items here keeps the mouse, the arrow keys and help away from them,
        // since buttonAt and takesKey build on this list.
        if (item && item->enabled && isButton(*item) && !layout.places[std::size_t(i)].isEmpty())
            found.push_back(i);
    }
    if (!layout.more.isEmpty()) found.push_back(More);
    return found;
}

void ToolbarStrip::paintStandard(QPainter& painter) {
    painter.fillRect(rect(), palette().button());
    painter.setPen(palette().color(QPalette::Mid));
    painter.drawLine(0, height() - 1, width(), height() - 1);
    painter.setFont(fontFor(SystemFont::SmallSystem));
    const Layout layout = layOut();
    const auto drawUnderMouse = [&](int button, const QRect& box) {
        if (button != hot && button != focused) return;
        painter.setPen(button == focused ? QPen(palette().color(QPalette::Highlight), 1.5) : QPen(Qt::NoPen));
        painter.setBrush(button != hot
                             ? Qt::NoBrush
                             : palette().brush(button == pressed ? QPalette::Mid : QPalette::Midlight));
        painter.setRenderHint(QPainter::Antialiasing);
        painter.drawRoundedRect(box.adjusted(1, 2, -1, -2), 4, 4);
    };
    if (!layout.more.isEmpty()) {
        drawUnderMouse(More, layout.more);
        painter.setPen(palette().color(QPalette::WindowText));
        painter.drawText(layout.more, Qt::AlignCenter, QStringLiteral("»"));
    }
    for (std::size_t i = 0; i < items.size(); i++) {
        const ToolbarItemBody* item = itemOf(items[i]);
        const QRect box = layout.places[i];
        if (!item || box.isEmpty()) continue;
        if (item->identifier == ToolbarItems::Separator) {
            painter.setPen(palette().color(QPalette::Mid));
            painter.drawLine(box.center().x(), 8, box.center().x(), height() - 10);
        }
        if (!isButton(*item)) continue;
        if (item->enabled) drawUnderMouse(int(i), box);
        painter.setOpacity(item->enabled ? 1 : 0.4);
        const auto context = contextFor(painter);
        item->icon.draw(*context, {box.center().x() - IconSide / 2.0 + 0.5, 6, IconSide, IconSide});
        painter.setPen(palette().color(QPalette::WindowText));
        painter.drawText(box.adjusted(0, IconSide + 8, 0, -3), Qt::AlignHCenter | Qt::AlignTop,
                         QString::fromStdWString(item->label));
        // Back to full, or the next button's highlight would be drawn faint after a disabled one.
        painter.setOpacity(1);
    }
}

int ToolbarStrip::buttonAt(const QPoint& at) const {
    for (const int button : buttons())
        if (placeOf(button).contains(at)) return button;
    return None;
}

void ToolbarStrip::press(int button) {
    if (button == More)
        guardedCommand("the rest of a toolbar", [this] { openMenu(); });
    else if (button >= 0 && button < int(items.size()) && chosen)
        if (const ToolbarItemBody* item = itemOf(items[std::size_t(button)])) chosen(*item);
}

void ToolbarStrip::openMenu() {
    const Layout layout = layOut();
    const Menu menu = Menu::create(0);
    std::vector<std::uint64_t> listed;
    for (std::size_t i = 0; i < items.size(); i++) {
        const ToolbarItemBody* item = itemOf(items[i]);
        if (!item || !isButton(*item) || !layout.places[i].isEmpty()) continue;
        menu.append(item->label).setEnabled(item->enabled);
        // Row 1 of the menu is listed[0]. Ids are kept instead of pointers, because an item may be
        // gone by the time the menu closes.
        listed.push_back(items[i]);
    }
    // A copy, since events run while the menu is open and the strip may not outlive it. Nothing
    // after popUp touches the strip's own members.
    const auto here = chosen;
    const int wanted =
        menu.popUp(view.convert(Point{double(layout.more.left()), double(layout.more.bottom())},
                                Coordinates::View, Coordinates::Workspace));
    menu.dispose();
    if (wanted < 1) return;
    if (const ToolbarItemBody* item = itemOf(listed[std::size_t(wanted) - 1])) here(*item);
}

void ToolbarStrip::focusChanged(bool has) {
    const std::vector<int> all = buttons();
    focused = has && !all.empty() ? all.front() : None;
    update();
}

bool ToolbarStrip::takesKey(char32_t key) {
    if (key == KeyChar::Space || key == KeyChar::Return || key == KeyChar::Enter) {
        press(focused);
        return true;
    }
    if (key != KeyChar::Left && key != KeyChar::Right) return false;
    const std::vector<int> all = buttons();
    if (all.empty()) return true;
    const auto now = std::find(all.begin(), all.end(), focused);
    // The focus may sit on a button that has since been disabled or lost its room, and then starts
    // over at the first.
    if (now == all.end())
        focused = all.front();
    else if (key == KeyChar::Right)
        focused = now + 1 == all.end() ? all.front() : now[1];
    else
        focused = now == all.begin() ? all.back() : now[-1];
    update();
    return true;
}

HelpContent ToolbarStrip::helpAt(Point where, Rect& about) const {
    const int button = buttonAt(QPoint(int(where.x), int(where.y)));
    const ToolbarItemBody* item = button >= 0 ? itemOf(items[std::size_t(button)]) : nullptr;
    if (!item || item->help.empty()) return {};
    about = fromQt(placeOf(button));
    return {item->help, {}, item->command};
}

void ToolbarStripBody::focusChanged(int part) {
    ViewBody::focusChanged(part);
    strip.focusChanged(part != Window::FocusNone);
}

Status ToolbarStripBody::claim(const Event& event) {
    const bool isDown = event.is(Events::KeyDown) || event.is(Events::KeyRepeat);
    // Caps Lock doesn't count as a modifier. With any other held, the key goes on to ViewBody,
    // which looks for Tab.
    const bool plain = !(event.valueOr(Params::KeyModifiers, 0) & ~CapsLock);
    if (isDown && plain && strip.takesKey(event.valueOr(Params::KeyCharacter, 0))) return NoError;
    return ViewBody::claim(event);
}

void ToolbarStrip::mousePressEvent(QMouseEvent* event) {
    hot = pressed = buttonAt(event->position().toPoint());
    update();
}

void ToolbarStrip::mouseMoveEvent(QMouseEvent* event) {
    const int at = buttonAt(event->position().toPoint());
    // While a mouse button is down, only the strip's button it went down on can light up. Dragging
    // from button 0 to 1 gives None, and back on 0 it lights again.
    const int now = event->buttons() && at != pressed ? None : at;
    if (now != std::exchange(hot, now)) update();
}

void ToolbarStrip::mouseReleaseEvent(QMouseEvent* event) {
    // Cleared before press, which may open a menu or run a command. Letting go elsewhere presses
    // nothing.
    const int button = std::exchange(pressed, None);
    update();
    if (button != None && button == buttonAt(event->position().toPoint())) press(button);
}

void ToolbarStrip::leaveEvent(QEvent*) {
    if (std::exchange(hot, None) != None) update();
}

}  // namespace Platform::Internal
