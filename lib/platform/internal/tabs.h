#pragma once

#include "platform/internal/control.h"

namespace Platform::Internal {

// A row of tabs, centred over a frame. The panes are subviews that fill the frame. Where interface files give
// the pages of a tab widget, each tab shows its own; a program that deals them out itself turns autoToggle
// off.
class TabsWidget : public ViewWidget {
public:
    explicit TabsWidget(QWidget* parent) : ViewWidget(parent) {}

    struct Tab {
        QString title;
        std::uint64_t pane = 0;  // its page, by id
    };
    QList<Tab> tabs;
    int current = 0;  // from 0; -1 for none
    int pressed = -1;

    QSize sizeHint() const override { return {200, 120}; }
    void paintStandard(QPainter& painter) override;
    QRect tabRect(int tab) const;
    int tabAt(const QPoint& at) const;  // -1: none
    QRect pageRect() const;

    void mousePressEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;  // the arrows go to the neighbours
};

class TabsBody : public ControlBody {
public:
    explicit TabsBody(TabsWidget* itsTabs);

    int value() const override { return tabs.current + 1; }
    void setValue(int value) override;
    int minimum() const override { return tabs.tabs.isEmpty() ? 0 : 1; }
    int maximum() const override { return int(tabs.tabs.size()); }
    void setRange(int minimum, int maximum) override;
    void setTitle(const std::wstring& title) override;  // a line for each tab
    void addPage(ViewBody& pane, const QString& title);
    void press(int tab);  // the user's
    Focusing focusing() const override { return tabs.tabs.size() > 1 ? Focusing::ByTab : Focusing::Never; }
    void focusChanged(int part) override {
        ControlBody::focusChanged(part);
        tabs.update();
    }

    TabsWidget& tabs;

protected:
    bool followsPress() const override { return true; }

private:
    void showPage();
};

}  // namespace Platform::Internal
