#pragma once

#include <QMouseEvent>
#include <QWidget>
#include <optional>

#include "platform/helptag.h"
#include "platform/internal/object.h"
#include "platform/view.h"

namespace Platform::Internal {

class WindowBody;

// The body of a view. The view is its widget: parent, order, frame and visibility are the widget's own, and
// the body goes with it. Mouse and key events reach the widget only after the window has seen them, and only
// while the window takes input (input.h).
class ViewBody : public QObject, public ObjectBody {
public:
    // Becomes the widget's child and sees its events first. A guest is a piece of Qt's own, such as its file
    // dialog, which does with the mouse and the keys what it likes.
    ViewBody(QWidget* widget, std::string classId, bool guest = false);
    ~ViewBody() override;

    // The view that the widget is, or null for inner parts of one.
    static ViewBody* of(const QWidget* widget);
    static ViewBody* around(const QWidget* widget);  // the nearest view that the widget is or lies in

    QWidget* widget() const { return ownWidget; }
    View reference() const { return View(id()); }
    WindowBody* window() const;
    std::vector<ViewBody*> subviews() const;  // from back to front

    ObjectBody* container() const override;  // the parent view; of a root view the window
    Status claim(const Event& event) override;
    Status standard(const Event& event) override;
    Status initialise() override;
    void vanish() override;
    void destroy() override;  // deletes the widget, and so the body

    // The widget's place keeps the fractions that Qt's whole numbers would lose.
    Rect frame() const;
    void setFrame(const Rect& frame);
    void setStates(bool enabled, bool active);
    virtual void markDirty(const QRegion& part) { ownWidget->update(part); }
    bool isEnabled() const { return enabled; }
    bool isActive() const { return active; }
    bool isGuest() const { return guest; }

    std::uint64_t addTrackingArea(std::optional<Rect> part);
    bool removeTrackingArea(std::uint64_t area);

    // How the focus comes to a view: only text fields take it at a click, so that a click into a palette
    // leaves the keys to the document.
    enum class Focusing { Never, ByTab, ByClick };
    virtual Focusing focusing() const;
    // Qt's part of a change of the focus. Positive parts and the next and previous one gain it.
    virtual void focusChanged(int part);

    ControlId controlId;
    HelpContent help;
    std::function<HelpContent(Point where, Rect& about)> helpAt;
    View::Layout layout;
    std::uint32_t features = 0;

protected:
    virtual int partAt(Point) const { return 1; }
    virtual bool followsPress() const { return false; }  // the widget itself makes something of it
    virtual bool endsTyping() const { return false; }    // a click on it takes the focus from a text field

    bool isPressed() const { return pressIsQts; }  // and followed by the widget

    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    struct TrackingArea {
        std::uint64_t id;
        std::optional<Rect> part;
        bool inside = false;
    };

    void watch(QWidget* part);
    bool pressed(const QMouseEvent& press, Point where);
    Status click(const Event& event);
    void mouseIsAt(std::optional<Point> where);
    void frameMayHaveChanged();

    QWidget* ownWidget;
    Rect exactFrame, knownFrame;
    std::vector<TrackingArea> trackingAreas;
    bool enabled = true, active = true;
    const bool guest;
    bool pressIsQts = false;  // the widget follows the present press itself
};

// Draws a standard look anywhere, through a painter that is set up for it.
class StandardLook {
public:
    virtual void paintStandard(QPainter& painter) = 0;

protected:
    ~StandardLook() = default;
};

// What paintEvent of a view's widget does: sends the draw event, whose standard behaviour is the widget's
// StandardLook.
void paintByEvent(QWidget& widget, QPaintEvent& event);
// Its middle: the draw event, for a part of the widget's view, into any painter.
void sendDraw(QWidget& widget, QPainter& painter, const QRegion& part);

// The widget of views that draw by event: the program's own, panes, and the frames of windows. Painting sends
// the draw event; its standard behaviour is paintStandard.
class ViewWidget : public QWidget, public StandardLook {
public:
    using QWidget::QWidget;
    void paintStandard(QPainter&) override {}

protected:
    void paintEvent(QPaintEvent* event) override { paintByEvent(*this, *event); }
};

// A plain view for an object of this class: hidden, without a parent.
ViewBody& makePlainView(const std::string& classId);

// Holds the widgets of views that are in no window.
QWidget& outsideWindows();

}  // namespace Platform::Internal
