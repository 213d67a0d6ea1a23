/*
 * Draws the border, title bar, buttons and shadow of a window in the workspace, and lets the mouse
 * move, resize, zoom, collapse and close it. partAt() tells what lies under a point, and follow()
 * starts the action that belongs to it. Dragging, resizing and holding a button each run a loop of
 * their own until the mouse is let go or the action is cancelled. The window may go away during
 * such a loop, so each asks its reference after waiting, before touching the window or the frame
 * again. The loop of a button and the painting share the states hot and pressed.
 */
#include "platform/internal/frame.h"

#include <QHelpEvent>
#include <QMouseEvent>
#include <QPainter>
#include <QPainterPath>
#include <QToolTip>
#include <algorithm>

#include "platform/eventkinds.h"
#include "platform/input.h"
#include "platform/internal/input.h"
#include "platform/internal/look.h"
#include "platform/workspace.h"

namespace Platform::Internal {
namespace {

const QColor activeTitle(0xdd, 0xe3, 0xec), quietTitle(0xec, 0xed, 0xf0), paletteTitle(0xe2, 0xe4, 0xe9);
const QColor activeLine(0x72, 0x7a, 0x88), quietLine(0x9a, 0x9f, 0xa8);
const QColor activeText(0x22, 0x26, 0x2d), quietText(0x7d, 0x83, 0x8c);

constexpr int edge = 4;         // how far inside the frame an edge can be grabbed
constexpr int pictureEdge = 1;  // the same of the left one where strokes begin in the content
constexpr int corner = 14;      // the same of the lower corners, along both edges

int titleHeightOf(const WindowBody& window) {
    const WindowClass kind = window.windowClass();
    // A height of 0 stands for no title bar. Sheet alerts get none even if their options ask for
    // it. The constructor keeps the result, so later changes of the options don't alter the
    // height.
    if (!window.options().titleBar || kind == WindowClass::SheetAlert) return 0;
    return window.isPalette() ? 19 : kind == WindowClass::Sheet ? 22 : 26;
}

bool hasBorder(const WindowBody& window) {
    // Decides about the shadow too: the constructor makes one for windows with a border.
    return window.windowClass() != WindowClass::Overlay && !window.options().transparent;
}

}  // namespace

// A soft edge on what lies behind the window. Its own widget, since a widget can't let the mouse through in
// parts.
class Frame::Shadow final : public QWidget {
public:
    // Pixels that the shadow reaches out, and by which it is shifted down: 6 show above the
    // window, 9 at each side and 12 below.
    static constexpr int reach = 9, drop = 3;

    explicit Shadow(QWidget* parent) : QWidget(parent) {
        setAttribute(Qt::WA_TransparentForMouseEvents);
        hide();
    }

protected:
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        painter.setPen(Qt::NoPen);
        painter.setRenderHint(QPainter::Antialiasing);
        // Rings of the same faint black: the nearer to the window, the more of them lie over each other.
        for (int ring = 0; ring < reach; ring++) {
            // Inset and radius add up to reach in each ring, so that the round corners share their
            // centres. The alpha rises from 2 in the outermost ring to 10 in the innermost.
            QPainterPath path;
            path.addRoundedRect(QRectF(rect()).adjusted(ring, ring, -ring, -ring), reach - ring,
                                reach - ring);
            // The path fills by the odd-even rule, so nothing is painted where the two shapes
            // overlap.
            path.addRect(rect().adjusted(reach, reach - drop, -reach,
                                         -reach - drop));  // left out: the window is there
            painter.fillPath(path, QColor(0, 0, 0, 2 + ring));
        }
    }
};

Frame::Frame(WindowBody& itsWindow, QWidget* parent)
    : ViewWidget(parent),
      ownWindow(&itsWindow),
      titleHeight(titleHeightOf(itsWindow)),
      border(hasBorder(itsWindow)) {
    // Qt doesn't erase the ground of such a widget, so paintStandard() has to fill all of it
    // before it draws.
    setAttribute(Qt::WA_OpaquePaintEvent);
    hide();
    // Lies beside the frame in the same parent, since a child would be cut off at the frame's
    // edges. That is why the destructor has to delete it.
    if (border) shadow = new Shadow(parent);
}

Frame::~Frame() { delete shadow; }

void Frame::placeShadow() {
    if (!shadow) return;
    shadow->setGeometry(geometry().adjusted(-Shadow::reach, -Shadow::reach + Shadow::drop, Shadow::reach,
                                            Shadow::reach + Shadow::drop));
    // isHidden() asks about the frame itself, so the shadow is set rightly even while the parent
    // isn't on the screen yet.
    shadow->setVisible(!isHidden());
}

void Frame::moveEvent(QMoveEvent*) { placeShadow(); }
void Frame::resizeEvent(QResizeEvent*) { placeShadow(); }
void Frame::showEvent(QShowEvent*) { cameOrWent(); }
void Frame::hideEvent(QHideEvent*) { cameOrWent(); }

void Frame::cameOrWent() {
    placeShadow();
    // It invites the user to open a document, or no longer.
    if (ownWindow && ownWindow->windowClass() == WindowClass::Document) workspaceArea().update();
}

// Clicks in the title bar are the root view's, which the program's handlers see before the window moves.
class Frame::View final : public ViewBody {
public:
    explicit View(Frame& itsFrame) : ViewBody(&itsFrame, PlainViewClass), frame(itsFrame) {}

protected:
    // Buttons and edges are both reported as Structure; Frame::partAt() tells them apart.
    int partAt(Point where) const override {
        return int(frame.partAt(QPoint(int(where.x), int(where.y))) == Frame::Part::Title
                       ? HitPart::TitleBar
                       : HitPart::Structure);
    }
    bool followsPress() const override { return true; }

private:
    const Frame& frame;
};

ViewBody* Frame::makeView() { return new View(*this); }

void Frame::mousePressEvent(QMouseEvent* event) {
    // The loops reckon in coordinates of the workspace. Those of the frame would shift under the
    // mouse as the window moves.
    const QPointF where = mapTo(&workspaceArea(), event->position());
    guarded("a drag of a window", [&] {
        follow(partAt(event->position().toPoint()), {where.x(), where.y()});
    });
}

Frame::Part Frame::partAt(QPoint where) const {
    if (!ownWindow || !rect().contains(where)) return Part::None;
    // Buttons go before edges, and edges before the title, where their areas meet.
    for (const Part button : {Part::Close, Part::Zoom, Part::Collapse})
        if (buttonRect(button).contains(where)) return button;
    if (ownWindow->options().resizable && !ownWindow->isCollapsed()) {
        // Distances from the last pixel, which has 0. In a frame of 300 by 200, (298, 190) gives
        // right 1 and bottom 9, and (290, 197) gives 9 and 2: both are the lower right corner. At
        // (290, 190) both are 9, too far inside for either edge, so the corner is an L and not a
        // square.
        const int right = width() - 1 - where.x(), bottom = height() - 1 - where.y();
        const int left = ownWindow->windowClass() == WindowClass::Document ? pictureEdge : edge;
        if (bottom < edge || (bottom < corner && right < edge) || (bottom < corner && where.x() < left)) {
            if (right < corner) return Part::BottomRight;
            if (where.x() < corner) return Part::BottomLeft;
            return Part::Bottom;
        }
        // Beside the title bar the sides don't resize, so that the bar can be grabbed up to its
        // ends.
        if (where.y() >= titleHeight) {
            if (right < edge) return Part::Right;
            if (where.x() < left) return Part::Left;
        }
    }
    return where.y() < titleHeight ? Part::Title : Part::None;
}

QRect Frame::buttonRect(Part part) const {
    const WindowOptions& options = ownWindow->options();
    // Buttons are placed from the right, and one that is missing leaves no gap. With a bar of 26
    // in a width of 300 the side is 18: Close begins at 277 and the next one at 257.
    const int side = titleHeight - (ownWindow->isPalette() ? 5 : 8);
    int right = width() - (titleHeight - side) / 2 - 1;
    for (const auto& [button, has] :
         {std::pair(Part::Close, options.closeBox), std::pair(Part::Zoom, options.zoomBox),
          std::pair(Part::Collapse, options.collapseBox)}) {
        if (!has) continue;
        if (button == part) return {right - side, (titleHeight - side) / 2, side, side};
        right -= side + 2;
    }
    // Empty for a button that the window lacks: no point lies in it, and drawButton() leaves it
    // out.
    return {};
}

void Frame::drawButton(QPainter& painter, Part part) const {
    const QRect box = buttonRect(part);
    if (box.isEmpty()) return;
    // Looks pressed while the mouse is over it. When the mouse slides off, pressed stays and hot
    // goes, so the button comes back when the mouse does.
    const bool lit = hot == part, down = pressed == part && lit;
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    QColor sign = ownWindow->active || ownWindow->isPalette() ? QColor(0x4a, 0x50, 0x5a) : quietText;
    if (lit) {
        const QColor red(0xd8, 0x4b, 0x42), grey(0xc3, 0xc9, 0xd2);
        painter.setPen(Qt::NoPen);
        painter.setBrush((part == Part::Close ? red : grey).darker(down ? 115 : 100));
        painter.drawRoundedRect(box, 3, 3);
        if (part == Part::Close) sign = Qt::white;
    }
    const double inset = ownWindow->isPalette() ? 4 : 5.5;
    const QRectF mark = QRectF(box).adjusted(inset, inset, -inset, -inset);
    painter.setPen(QPen(sign, 1.4, Qt::SolidLine, Qt::RoundCap));
    painter.setBrush(Qt::NoBrush);
    if (part == Part::Close) {
        painter.drawLine(mark.topLeft(), mark.bottomRight());
        painter.drawLine(mark.topRight(), mark.bottomLeft());
    } else if (part == Part::Zoom) {
        painter.drawRect(mark);
    } else {
        painter.drawLine(QPointF(mark.left(), mark.center().y()), QPointF(mark.right(), mark.center().y()));
    }
    painter.restore();
}

void Frame::paintStandard(QPainter& painter) {
    if (!ownWindow) return;
    // Palettes are drawn as active at all times.
    const bool small = ownWindow->isPalette(), lively = ownWindow->active || small;
    painter.save();
    // Where a point is no whole number of pixels, its last pixel may lie half outside.
    const QRect all = rect().adjusted(-1, -1, 1, 1);
    painter.fillRect(all, palette().window());
    if (titleHeight > 0) {
        const QRect bar(0, 0, width(), titleHeight);
        painter.fillRect(bar, small ? paletteTitle : lively ? activeTitle : quietTitle);
        painter.setPen(lively ? activeLine.lighter(130) : quietLine.lighter(115));
        painter.drawLine(0, titleHeight - 1, width(), titleHeight - 1);

        // Ends up left of the leftmost button, since the loop goes from right to left. That is
        // where the title has to stop.
        int right = width() - 8;
        for (const Part part : {Part::Close, Part::Zoom, Part::Collapse}) {
            drawButton(painter, part);
            if (const QRect box = buttonRect(part); !box.isEmpty()) right = box.left() - 6;
        }
        painter.setFont(fontFor(small ? SystemFont::SmallSystem : SystemFont::EmphasizedSystem));
        painter.setPen(lively ? activeText : quietText);
        // In the middle of the bar when there is room beside the buttons, as document titles are read; a
        // palette's starts at the left, where the eye looks for it.
        QRect room(small ? 7 : 10, 0, 0, titleHeight - 1);
        room.setRight(right);
        QString text = ownWindow->title;
        if (ownWindow->modified) text.prepend(QStringLiteral("\u2022 "));
        // Shortened after the mark is added, so that it counts in the width. The middle goes,
        // which keeps the start and the extension of a file's name.
        text = painter.fontMetrics().elidedText(text, Qt::ElideMiddle, room.width());
        const int wide = painter.fontMetrics().horizontalAdvance(text);
        // Centred in the whole bar, not in the room. In a width of 300 with three buttons, right
        // is 231: a title of 100 runs from 100 to 200 and is centred, one of 180 would end at 240
        // and starts at 10 instead.
        const int centred = (width() - wide) / 2;
        if (!small && centred + wide <= right) room.setLeft(std::max(room.left(), centred));
        painter.drawText(room, Qt::AlignLeft | Qt::AlignVCenter, text);
    }
    if (border) {
        // The strips between the enlarged rectangle and the inside, so the line covers a pixel
        // outside the frame as well.
        for (const QRect& edge : QRegion(all) - rect().adjusted(1, 1, -1, -1))
            painter.fillRect(edge, lively ? activeLine : quietLine);
    }
    painter.restore();
}

void Frame::follow(Part part, Point from) {
    if (!ownWindow) return;
    WindowBody& body = *ownWindow;
    switch (part) {
        case Part::None:
            return;
        case Part::Title:
            // A double click on any other window, except a sheet, starts a drag like a single one.
            if (body.windowClass() == WindowClass::Document && body.options().zoomBox && clickCount() == 2)
                body.zoom();
            else if (body.windowClass() != WindowClass::Sheet)  // that one hangs at its window
                drag(body, from);
            return;
        case Part::Close:
            // holdButton() is false when the window has gone, so body isn't used after that.
            if (holdButton(body, part)) body.reference().close();
            return;
        case Part::Collapse:
            if (holdButton(body, part)) body.setCollapsed(!body.isCollapsed());
            return;
        case Part::Zoom:
            if (holdButton(body, part)) body.zoom();
            return;
        default:
            // The edges and lower corners are left.
            resizeFrom(body, part, from);
    }
}

// True when the mouse is let go over the button.
bool Frame::holdButton(WindowBody& body, Part part) {
    pressed = part;
    setHot(part);
    update();
    // body may be destroyed while trackMouse() waits, and this frame with it. The reference can
    // still be asked.
    const Window self = body.reference();
    for (;;) {
        const TrackedMouse mouse = trackMouse();
        if (!self.exists()) return false;
        // Worked out anew each time, as the window may have moved meanwhile.
        const QPoint origin = mapTo(&workspaceArea(), QPoint());
        const QPoint here = QPointF(mouse.where.x, mouse.where.y).toPoint() - origin;
        setHot(buttonRect(part).contains(here) ? part : Part::None);
        if (mouse.step != MouseStep::Up && mouse.step != MouseStep::Cancelled) continue;
        // hot has just been set from the place where the mouse was let go. A cancelled press
        // chooses nothing, even over the button.
        const bool chosen = mouse.step == MouseStep::Up && hot == part;
        pressed = Part::None;
        update();
        return chosen;
    }
}

void Frame::drag(WindowBody& body, Point from) {
    const Window self = body.reference();
    // Each step reckons from here and not from the last one, so rounding doesn't add up, and a
    // cancelled drag can go back.
    const Bounds original = body.bounds(WindowPart::Content);
    bool moved = false;
    for (;;) {
        const TrackedMouse mouse = trackMouse();
        if (!self.exists()) return;
        if (mouse.step == MouseStep::Up) break;
        if (mouse.step == MouseStep::Cancelled) {
            if (moved) body.changeContent(original, UserDrag | OriginChanged, &original);
            break;
        }
        // The title bar stays where the mouse can reach it.
        const Bounds usable = Workspace::usableBounds();
        // Limits the mouse, not the window: grabbed at 100 with the usable area beginning at 0, a
        // mouse at -50 gives -100, and the grabbed point stops at the edge.
        const int dx = int(std::clamp(mouse.where.x, double(usable.left), double(usable.right)) - from.x);
        const int dy = int(std::clamp(mouse.where.y, double(usable.top), double(usable.bottom)) - from.y);
        if (!moved) {
            // A click that trembles by two pixels moves nothing and tells the program nothing.
            // Once three are reached, the window follows by the whole distance.
            if (std::abs(dx) < 3 && std::abs(dy) < 3) continue;
            moved = true;
            body.tell(Events::WindowDragStarted);
            // The handler of the event may have closed the window.
            if (!self.exists()) return;
        }
        body.changeContent(original.offset(dx, dy), UserDrag | OriginChanged, &original);
        if (!self.exists()) return;
    }
    // Sent after a cancelled drag too, so that a start is followed by its end as long as the
    // window exists.
    if (moved && self.exists()) body.tell(Events::WindowDragCompleted);
}

void Frame::resizeFrom(WindowBody& body, Part part, Point from) {
    const Window self = body.reference();
    const Bounds original = body.bounds(WindowPart::Content);
    const bool left = part == Part::Left || part == Part::BottomLeft;
    const bool right = part == Part::Right || part == Part::BottomRight;
    // True for the lower edge and both lower corners.
    const bool bottom = part != Part::Left && part != Part::Right;
    for (;;) {
        const TrackedMouse mouse = trackMouse();
        // Letting go changes nothing more; the last movement has set the size already.
        if (!self.exists() || mouse.step == MouseStep::Up) return;
        // When cancelled, this stays as it is and gives the window its old bounds back.
        Bounds wanted = original;
        if (mouse.step != MouseStep::Cancelled) {
            const int dx = int(mouse.where.x - from.x), dy = int(mouse.where.y - from.y);
            // The right edge stays while the left one moves. With content from 100 to 400 and a
            // smallest width of 120, the left edge stops at 280, however far the mouse goes.
            if (left) wanted.left = std::min(original.left + dx, original.right - int(body.smallest.width));
            if (right) wanted.right += dx;
            if (bottom) wanted.bottom += dy;
        }
        body.changeContent(wanted, UserResize | SizeChanged | (left ? OriginChanged : 0), &original);
        if (!self.exists() || mouse.step == MouseStep::Cancelled) return;
    }
}

void Frame::setHot(Part part) {
    // Other parts don't light up, so they count as none.
    if (part != Part::Close && part != Part::Collapse && part != Part::Zoom) part = Part::None;
    if (part == hot) return;
    hot = part;
    // Repaints the title bar alone, where all buttons are.
    update(0, 0, width(), titleHeight);
}

bool Frame::event(QEvent* event) {
    if (event->type() != QEvent::ToolTip) return ViewWidget::event(event);
    const auto& help = static_cast<const QHelpEvent&>(*event);
    // An empty text shows no tip. With the rectangle given, Qt takes the tip away once the mouse
    // leaves the title bar.
    if (ownWindow && partAt(help.pos()) == Part::Title)
        QToolTip::showText(help.globalPos(), ownWindow->proxyFile, this, QRect(0, 0, width(), titleHeight));
    return true;
}

// Puts out a button that was lit when the mouse went out of the frame.
void Frame::leaveEvent(QEvent*) { setHot(Part::None); }

}  // namespace Platform::Internal
