#pragma once

#include <QPointer>

#include "platform/internal/view.h"
#include "platform/toolbar.h"

namespace Platform::Internal {

class ToolbarItemBody : public ObjectBody {
public:
    explicit ToolbarItemBody(const std::string& itsIdentifier)
        : ObjectBody("platform.toolbaritem"), identifier(itsIdentifier) {}

    const std::string identifier;
    std::wstring label;
    Icon icon;
    Code command = 0;
    bool enabled = true;
    QPointer<QWidget> strip;  // that shows it
};

// Draws a toolbar's items in a row and follows the presses on them.
class ToolbarStrip : public ViewWidget {
public:
    explicit ToolbarStrip(QWidget* parent) : ViewWidget(parent) { setMouseTracking(true); }
    static constexpr int Height = 52;

    std::vector<std::uint64_t> items;
    std::function<void(const ToolbarItemBody& item)> chosen;

    QRect itemRect(std::size_t item) const;  // empty where there is no more room
    void paintStandard(QPainter& painter) override;

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void leaveEvent(QEvent* event) override;

private:
    int buttonAt(const QPoint& at) const;  // -1: none that can be pressed
    int pressed = -1, hot = -1;
};

class ToolbarStripBody : public ViewBody {
public:
    using ViewBody::ViewBody;

protected:
    bool followsPress() const override { return true; }
};

}  // namespace Platform::Internal
