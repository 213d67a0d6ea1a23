#include "platform/internal/tabs.h"

#include <QPainter>
#include <QStyleOptionTab>
#include <QStyleOptionTabWidgetFrame>

#include "platform/internal/look.h"

namespace Platform::Internal {
namespace {

constexpr int Edge = 3;  // of the frame, and above the tabs

int widthOf(const QString& title) {
    return int(std::ceil(measureText(title.toStdWString(), SystemFont::SmallSystem).width)) +
           2 * themeMetric(Metric::TabCaps);
}

}  // namespace

QRect TabsWidget::tabRect(int tab) const {
    const int overlap = themeMetric(Metric::TabOverlap);
    int total = overlap, before = 0;
    for (int i = 0; i < tabs.size(); i++) {
        total += widthOf(tabs[i].title) - overlap;
        if (i < tab) before += widthOf(tabs[i].title) - overlap;
    }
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

void TabsWidget::paintStandard(QPainter& painter) {
    QStyleOptionTabWidgetFrame frame;
    frame.initFrom(this);
    frame.lineWidth = 1;
    frame.shape = QTabBar::RoundedNorth;
    frame.rect.setTop(themeMetric(Metric::TabFrame) + themeMetric(Metric::SmallTabHeight) - 1);
    style()->drawPrimitive(QStyle::PE_FrameTabWidget, &frame, &painter, this);

    painter.save();
    painter.setFont(fontFor(SystemFont::SmallSystem));
    const auto draw = [&](int i) {
        QStyleOptionTab option;
        option.initFrom(this);
        option.rect = tabRect(i);
        option.text = tabs[i].title;
        option.shape = QTabBar::RoundedNorth;
        option.position = tabs.size() == 1       ? QStyleOptionTab::OnlyOneTab
                          : i == 0               ? QStyleOptionTab::Beginning
                          : i + 1 == tabs.size() ? QStyleOptionTab::End
                                                 : QStyleOptionTab::Middle;
        if (i == current) option.state |= QStyle::State_Selected;
        style()->drawControl(QStyle::CE_TabBarTabShape, &option, &painter, this);
        painter.setPen(
            palette().color(isEnabled() ? QPalette::Active : QPalette::Disabled, QPalette::WindowText));
        painter.drawText(option.rect, Qt::AlignCenter, tabs[i].title);
    };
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

TabsBody::TabsBody(TabsWidget* itsTabs) : ControlBody(itsTabs, ControlKind::Tabs), tabs(*itsTabs) {
    features |= ControlFeature::SupportsEmbedding;
}

void TabsBody::setValue(int value) {
    tabs.current = std::clamp(value, minimum(), maximum()) - 1;
    showPage();
    tabs.update();
}

void TabsBody::setRange(int, int maximum) {
    tabs.tabs.resize(std::max(0, maximum));
    setValue(value());
}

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

void TabsBody::press(int tab) {
    if (tab == tabs.current) return;
    setValue(tab + 1);
    reportHit(tab + 1);
}

void TabsBody::showPage() {
    if (!autoToggle) return;
    for (int i = 0; i < tabs.tabs.size(); i++)
        if (const View pane(tabs.tabs[i].pane); pane.exists()) pane.setVisible(i == tabs.current);
}

}  // namespace Platform::Internal
