#pragma once

#include <QComboBox>

#include "platform/internal/fields.h"

// Pop-up buttons: they show the chosen item of a menu and open it over themselves.
namespace Platform::Internal {

class PopUpBody;

class PopUpWidget : public Drawn<QComboBox> {
public:
    using Drawn::Drawn;
    void showPopup() override;

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void initStyleOption(QStyleOptionComboBox* option) const override;
    void wheelEvent(QWheelEvent* event) override { event->ignore(); }  // it would change on the way past it

private:
    PopUpBody* body() const;
};

class PopUpBody : public ControlBody {
public:
    explicit PopUpBody(PopUpWidget* button);  // its items become the menu's

    int value() const override { return chosen; }
    void setValue(int value) override;
    int minimum() const override { return 1; }
    int maximum() const override { return last; }
    void setRange(int minimum, int maximum) override;
    Focusing focusing() const override { return Focusing::ByTab; }

    Status standard(const Event& event) override;  // the space and arrow keys open it
    void vanish() override;
    void setMenu(Menu itsMenu);
    void open();

    Menu menu;

protected:
    bool followsPress() const override { return true; }
    int partAt(Point) const override { return ControlPart::Button; }

private:
    int chosen = 1, last = 0;
};

ControlBody* bodyOfComboBox(QWidget* widget);  // editable ones are combo boxes

}  // namespace Platform::Internal
