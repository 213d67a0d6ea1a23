#pragma once

#include <QWidget>

#include "platform/control.h"
#include "platform/internal/view.h"

namespace Platform::Internal {

// The body of a control: a view with a value, shown by one of Qt's widgets or one that looks alike. What only
// some kinds have is declared by their own bodies (buttons.h, fields.h, ranges.h, …).
class ControlBody : public ViewBody {
public:
    ControlBody(QWidget* widget, Code controlKind);

    const Code kind;
    Code command = 0;
    Control::Action action;
    bool autoToggle = true;

    // All of these are for code: they report nothing.
    virtual std::wstring title() const { return {}; }
    virtual void setTitle(const std::wstring&) {}
    virtual int value() const { return 0; }
    virtual void setValue(int) {}
    virtual int minimum() const { return 0; }
    virtual int maximum() const { return 0; }
    virtual void setRange(int, int) {}

    Status standard(const Event& event) override;

protected:
    // Tells handlers what the user did, once the value is changed. Safe from any slot of Qt's.
    void reportHit(int part);
    // Runs the action function instead, when there is one.
    bool runAction(int part);

    // Lets the widget make what it does of the key behind a TextInput event.
    Status typeIntoWidget(const Event& event);

    bool endsTyping() const override { return followsPress(); }
};

// Gives a widget of Qt's the draw event of views. Qt's own painting is its standard look.
bool drawsByEvent(const QWidget& widget);  // someone may want to hear of it
void renderOwnLook(QWidget& widget, QPainter& painter);

template <class Widget>
class Drawn : public Widget, public StandardLook {
public:
    using Widget::Widget;

    void paintStandard(QPainter& painter) override {
        ownLook = true;
        renderOwnLook(*this, painter);
        ownLook = false;
    }

protected:
    void paintEvent(QPaintEvent* event) override {
        if (ownLook || !drawsByEvent(*this))
            Widget::paintEvent(event);
        else
            paintByEvent(*this, *event);
    }

private:
    bool ownLook = false;
};

// Shows a push button as the one that the Return key presses.
void markAsDefault(View button, bool isDefault);

// A code as interface files write it, in four characters; 0 for anything else.
Code codeOf(const QString& text);

// The widgets of interface files, by the name of their class there. Null for one that isn't a control.
QWidget* makeControlWidget(const QString& className, QWidget* parent);
// Makes a control of such a widget once its properties are set. Null for any other widget.
ControlBody* makeControl(QWidget& widget);
ControlBody* makeControl(Code kind, const std::wstring& title);  // outside any window, visible

}  // namespace Platform::Internal
