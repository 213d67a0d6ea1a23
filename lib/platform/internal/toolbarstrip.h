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
    std::wstring label, help;
    Icon icon;
    Code command = 0;
    bool enabled = true;
    QPointer<QWidget> strip;  // that shows it
};

// Draws a toolbar's items in a row and follows the presses on them. What has no room in it goes into a menu
// at its end. While it has the focus, the arrow keys go from button to button, Space and Return press.
class ToolbarStrip : public ViewWidget {
public:
    explicit ToolbarStrip(QWidget* parent) : ViewWidget(parent) { setMouseTracking(true); }
    static constexpr int Height = 52;

    std::vector<std::uint64_t> items;
    View view;
    std::function<void(const ToolbarItemBody& item)> chosen;

    void paintStandard(QPainter& painter) override;

    std::vector<int> buttons() const;  // those that can be pressed, from left to right
    QRect placeOf(int button) const;

    void focusChanged(bool has);
    bool takesKey(char32_t key);
    HelpContent helpAt(Point where, Rect& about) const;

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void leaveEvent(QEvent* event) override;

private:
    static constexpr int None = -1, More = -2;  // the button that opens the menu

    struct Layout {
        std::vector<QRect> places;  // of the items, empty for those in the menu
        QRect more;                 // empty when all have room
    };
    Layout layOut() const;
    int buttonAt(const QPoint& at) const;
    void press(int button);
    void openMenu();

    int pressed = None, hot = None, focused = None;
};

class ToolbarStripBody : public ViewBody {
public:
    ToolbarStripBody(ToolbarStrip* itsStrip, std::string classId)
        : ViewBody(itsStrip, std::move(classId)), strip(*itsStrip) {
        strip.view = reference();
        helpAt = [this](Point where, Rect& about) { return strip.helpAt(where, about); };
    }

    Focusing focusing() const override { return Focusing::ByTab; }
    void focusChanged(int part) override;
    Status claim(const Event& event) override;

protected:
    bool followsPress() const override { return true; }

private:
    ToolbarStrip& strip;
};

}  // namespace Platform::Internal
