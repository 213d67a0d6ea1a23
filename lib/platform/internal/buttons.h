#pragma once

#include <QCheckBox>
#include <QPushButton>
#include <QRadioButton>

#include "platform/internal/control.h"

// Controls that one presses: check boxes, push and bevel buttons, radio groups, pop-up arrows.
namespace Platform::Internal {

class ButtonBody : public ControlBody {
public:
    ButtonBody(QAbstractButton* button, Code controlKind, int itsPart);

    std::wstring title() const override;
    void setTitle(const std::wstring& title) override;
    int value() const override;
    void setValue(int value) override;
    int maximum() const override { return 1; }

    Status standard(const Event& event) override;

    // A pop-up arrow belongs to a field, whose keys do the same.
    Focusing focusing() const override {
        return kind == ControlKind::PopUpArrow ? Focusing::Never : Focusing::ByTab;
    }

protected:
    bool followsPress() const override { return true; }
    int partAt(Point) const override { return part; }

    QAbstractButton& button;

private:
    const int part;
};

class CheckBoxWidget : public Drawn<QCheckBox> {
public:
    using Drawn::Drawn;

protected:
    void nextCheckState() override;
    bool hitButton(const QPoint& at) const override { return rect().contains(at); }
};

class CheckBoxBody : public ButtonBody {
public:
    explicit CheckBoxBody(CheckBoxWidget* box)
        : ButtonBody(box, ControlKind::CheckBox, ControlPart::CheckBox) {}
    int value() const override;
    void setValue(int value) override;  // 2: neither on nor off
    int maximum() const override { return 2; }
};

// A button with a picture or a short text. One that can be on shows it by its sunken look.
class BevelWidget : public QAbstractButton, public StandardLook {
public:
    using QAbstractButton::QAbstractButton;
    ControlContent content;

    QSize sizeHint() const override;
    void paintStandard(QPainter& painter) override;

protected:
    void paintEvent(QPaintEvent* event) override { paintByEvent(*this, *event); }
    void nextCheckState() override;
};

class BevelBody : public ButtonBody {
public:
    explicit BevelBody(BevelWidget* button);
    int value() const override { return current; }
    void setValue(int value) override;
    void toggle() { current = !current; }

private:
    int current;
};

class ArrowWidget : public QAbstractButton, public StandardLook {
public:
    using QAbstractButton::QAbstractButton;
    QSize sizeHint() const override { return {18, 18}; }
    void paintStandard(QPainter& painter) override;

protected:
    void paintEvent(QPaintEvent* event) override { paintByEvent(*this, *event); }
};

// A view around radio buttons. Its value tells which of them is on, from 1.
class RadioGroupBody : public ControlBody {
public:
    explicit RadioGroupBody(ViewWidget* pane);
    int value() const override;
    void setValue(int value) override;
    int minimum() const override { return 1; }
    int maximum() const override { return int(buttons().size()); }
    void setTitle(const std::wstring& title) override;  // a line for each button
    Focusing focusing() const override { return Focusing::ByTab; }
    void focusChanged(int part) override;
    Status standard(const Event& event) override;  // the arrow keys choose

protected:
    bool followsPress() const override { return true; }

private:
    QList<QRadioButton*> buttons() const;
    void listen();
};

}  // namespace Platform::Internal
