/*
 * Lays out, paints and switches a centred row of tabs above a framed page. Painting and hit
 * testing both take their boxes from tabRect, which works them out afresh from the titles, so they
 * agree after a change of title or size. Clicks and arrow keys end in TabsBody::press, which
 * changes the value, shows the matching pane and reports the hit. The widget counts tabs from 0,
 * the body's value from 1.
 */
#include "platform/internal/tabs.h"

#include <QPainter>
#include <QPainterPath>

#include "platform/internal/look.h"

namespace Platform::Internal {
namespace {

constexpr int Edge = 3;  // of the frame, and above the tabs

// Measured in the font that paintStandard sets, and rounded up so that no fraction of the text is
// lost.
int widthOf(const QString& title) {
    return int(std::ceil(measureText(title.toStdWString(), SystemFont::SmallSystem).width)) +
           2 * themeMetric(Metric::TabCaps);
}

}  // namespace

// Neighbours share the overlap, so a tab adds its width less the overlap, and the total starts
// with one overlap to make up for the last tab. Three tabs of 60 with an overlap of 10 make 10 + 3
// × 50 = 160; in a width of 200 they start at 20, 70 and 120. The index must be a valid one.
QRect TabsWidget::tabRect(int tab) const {
    const int overlap = themeMetric(Metric::TabOverlap);
    int total = overlap, before = 0;
    for (int i = 0; i < tabs.size(); i++) {
        total += widthOf(tabs[i].title) - overlap;
        if (i < tab) before += widthOf(tabs[i].title) - overlap;
    }
    // Tabs too wide for the widget start at its left edge and run out on the right.
    const int left = std::max(0, (width() - total) / 2) + before;
    return {left, themeMetric(Metric::TabFrame), widthOf(tabs[tab].title),
            themeMetric(Metric::SmallTabHeight)};
}

int TabsWidget::tabAt(const QPoint& at) const {
    for (int i = 0; i < tabs.size(); i++)
        if (tabRect(i).contains(at)) return i;
    return -1;
}

QRect TabsWidget::pageRect() const {
    return rect().adjusted(Edge, themeMetric(Metric::TabFrame) + themeMetric(Metric::SmallTabHeight) + Edge,
                           -Edge, -Edge);
}

// The style's own tabs don't keep to the sizes that callers lay out by.
void TabsWidget::paintStandard(QPainter& painter) {
    const QColor line = palette().color(QPalette::Mid), page = palette().color(QPalette::Window);
    // The last row of the tabs, so that their feet and the frame's upper line coincide: with 3
    // above and a height of 20 the tabs cover rows 3 to 22, and this is 22.
    const int top = themeMetric(Metric::TabFrame) + themeMetric(Metric::SmallTabHeight) - 1;
    painter.save();
    painter.setPen(line);
    painter.setBrush(page);
    painter.drawRect(0, top, width() - 1, height() - top - 1);

    painter.setFont(fontFor(SystemFont::SmallSystem));
    const auto draw = [&](int i) {
        const bool chosen = i == current;
        const QRect box = tabRect(i).adjusted(0, chosen ? 0 : 1, -1, 0);
        QPainterPath shape;
        shape.moveTo(box.bottomLeft());
        shape.lineTo(box.left(), box.top() + 4);
        shape.quadTo(box.topLeft(), QPointF(box.left() + 4, box.top()));
        shape.lineTo(box.right() - 4, box.top());
        shape.quadTo(box.topRight(), QPointF(box.right(), box.top() + 4));
        shape.lineTo(box.bottomRight());
        painter.setPen(line);
        painter.setBrush(chosen ? page : page.darker(107));
        painter.drawPath(shape);
        // The chosen tab and its page are one sheet.
        painter.setPen(chosen ? page : line);
        // For the chosen tab the line is a pixel shorter at both ends, so that it wipes out the
        // frame between the tab's sides but leaves the sides themselves.
        painter.drawLine(box.left() + chosen, top, box.right() - chosen, top);
        painter.setPen(
            palette().color(isEnabled() ? QPalette::Active : QPalette::Disabled, QPalette::WindowText));
        painter.drawText(box, Qt::AlignCenter, tabs[i].title);
        if (!chosen || !hasFocus()) return;
        painter.setPen(QPen(palette().color(QPalette::Highlight), 1));
        painter.setBrush(Qt::NoBrush);
        painter.drawRoundedRect(box.adjusted(4, 2, -4, -3), 2, 2);
    };
    // The chosen tab comes last, to lie over its neighbours where they overlap.
    for (int i = 0; i < tabs.size(); i++)
        if (i != current) draw(i);
    if (current >= 0 && current < tabs.size()) draw(current);
    painter.restore();
}

void TabsWidget::mousePressEvent(QMouseEvent* event) {
    const int tab = tabAt(event->position().toPoint());
    if (tab >= 0)
        if (auto* body = dynamic_cast<TabsBody*>(ViewBody::of(this))) body->press(tab);
}

void TabsWidget::keyPressEvent(QKeyEvent* event) {
    // Other keys leave next equal to current and are passed on. An arrow at either end of the row
    // is swallowed without effect.
    const int next = current + (event->key() == Qt::Key_Right) - (event->key() == Qt::Key_Left);
    auto* body = dynamic_cast<TabsBody*>(ViewBody::of(this));
    if (next == current || !body)
        event->ignore();
    else if (next >= 0 && next < tabs.size())
        body->press(next);
}

TabsBody::TabsBody(TabsWidget* itsTabs) : ControlBody(itsTabs, ControlKind::Tabs), tabs(*itsTabs) {
    features |= ControlFeature::SupportsEmbedding;
}

// Without tabs both limits are 0, which makes current -1. With three tabs a value of 7 becomes 3,
// and current 2.
void TabsBody::setValue(int value) {
    tabs.current = std::clamp(value, minimum(), maximum()) - 1;
    showPage();
    tabs.update();
}

// Only the maximum counts: it is the number of tabs. Setting the value again pulls current back
// into the range.
void TabsBody::setRange(int, int maximum) {
    tabs.tabs.resize(std::max(0, maximum));
    setValue(value());
}

// The new tabs have no panes. Clearing leaves current alone, so the same tab stays chosen if there
// are enough lines.
void TabsBody::setTitle(const std::wstring& title) {
    tabs.tabs.clear();
    for (const QString& line : QString::fromStdWString(title).split('\n', Qt::SkipEmptyParts))
        tabs.tabs.append({line});
    setValue(value());
}

void TabsBody::addPage(ViewBody& pane, const QString& title) {
    tabs.tabs.append({title, pane.id()});
    const QRect room = tabs.pageRect();
    pane.setFrame({double(room.x()), double(room.y()), double(room.width()), double(room.height())});
    pane.layout = {true, true, true, true};
    showPage();
}

// The value changes before the hit is reported, so that whoever handles it finds the new one.
void TabsBody::press(int tab) {
    if (tab == tabs.current) return;
    setValue(tab + 1);
    reportHit(tab + 1);
}

// Panes are kept by id and looked up each time, so tabs without a pane, or whose pane is gone, are
// passed over.
void TabsBody::showPage() {
    if (!autoToggle) return;
    for (int i = 0; i < tabs.tabs.size(); i++)
        if (const View pane(tabs.tabs[i].pane); pane.exists()) pane.setVisible(i == tabs.current);
}

}  // namespace Platform::Internal
