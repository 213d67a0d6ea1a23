#pragma once

#include <QWidget>

#include "platform/internal/object.h"
#include "platform/view.h"

namespace Platform::Internal {

class WindowBody;

// The body of a view. The view is its widget: parent, order, frame and visibility are the widget's own, and
// the body goes with it. Mouse and key events reach the widget only after the window has seen them, and only
// while the window takes input (input.h).
class ViewBody : public QObject, public ObjectBody {
    Q_OBJECT
public:
    // Becomes the widget's child and sees its events first.
    ViewBody(QWidget* widget, std::string classId);

    static ViewBody* of(
        const QWidget* widget);  // the view that the widget is, or null for inner parts of one
    static ViewBody* around(const QWidget* widget);  // the nearest view that the widget is or lies in

    QWidget* widget() const { return ownWidget; }
    View reference() const { return View(id()); }
    WindowBody* window() const;

    ObjectBody* container() const override;  // the parent view; of a root view the window
    Status standard(const Event& event) override;
    void vanish() override;
    void destroy() override;  // deletes the widget, and so the body

    ControlId controlId;

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    QWidget* ownWidget;
};

// The widget of views that draw by event: the program's own, panes, and the frames of windows. Painting sends
// the draw event; its standard behaviour is paintStandard.
class ViewWidget : public QWidget {
    Q_OBJECT
public:
    using QWidget::QWidget;
    virtual void paintStandard(QPainter&) {}

protected:
    void paintEvent(QPaintEvent* event) override;
};

// A plain view for an object of this class: hidden, without a parent.
ViewBody& makePlainView(const std::string& classId);

}  // namespace Platform::Internal
