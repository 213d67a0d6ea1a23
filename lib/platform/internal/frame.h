#pragma once

#include "platform/internal/window.h"

namespace Platform::Internal {

// The widget of a window's root view. It draws what surrounds the content: the title bar with its buttons,
// and a line on the other sides.
class Frame : public ViewWidget {
public:
    Frame(WindowBody& itsWindow, QWidget* parent);
    ~Frame() override;
    virtual ViewBody* makeView();  // called once

    WindowBody* window() const { return ownWindow; }  // null when the window is gone
    void forgetWindow() { ownWindow = nullptr; }

    // None: the content.
    enum class Part { None, Title, Close, Collapse, Zoom, Left, Right, Bottom, BottomLeft, BottomRight };
    Part partAt(QPoint where) const;
    QMargins margins() const { return {border, std::max(border, titleHeight) + stripHeight, border, border}; }

    // Room between the title bar and the content, for a toolbar.
    int stripHeight = 0;

    void paintStandard(QPainter& painter) override;

    // The mouse went down on a part of the frame, there in the workspace: follows it until it is up.
    void follow(Part part, Point from);
    void setHot(Part part);                           // the button under the mouse
    QWidget* shadowWidget() const { return shadow; }  // belongs right behind it; null for none

protected:
    void mousePressEvent(QMouseEvent* event) override;
    bool event(QEvent* event) override;
    void leaveEvent(QEvent* event) override;
    void moveEvent(QMoveEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    class View;
    class Shadow;
    void placeShadow();
    void cameOrWent();
    QRect buttonRect(Part part) const;
    void drawButton(QPainter& painter, Part part) const;
    void drag(WindowBody& body, Point from);
    void resizeFrom(WindowBody& body, Part part, Point from);
    bool holdButton(WindowBody& body, Part part);

    WindowBody* ownWindow;
    QPointer<QWidget> shadow;
    const int titleHeight, border;
    Part hot = Part::None, pressed = Part::None;
};

}  // namespace Platform::Internal
