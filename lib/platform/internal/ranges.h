/*
 * Ties controls with a range to Qt's widgets, which hold the value and the limits themselves. What
 * the user does to a slider or scroll bar comes back through Qt's signals and ends in the action
 * function or a hit. What the program sets there is silent, since the signals are blocked
 * meanwhile.
 */
#pragma once

#include <QProgressBar>
#include <QScrollBar>
#include <QSlider>

#include "platform/internal/control.h"

// Controls with a range: sliders, scroll bars, progress bars.
namespace Platform::Internal {

class RangeBody : public ControlBody {
public:
    RangeBody(QAbstractSlider* slider, Code controlKind);

    int value() const override { return slider.value(); }
    void setValue(int value) override;
    int minimum() const override { return slider.minimum(); }
    int maximum() const override { return slider.maximum(); }
    void setRange(int minimum, int maximum) override;
    Focusing focusing() const override {
        return kind == ControlKind::Slider ? Focusing::ByTab : Focusing::Never;
    }

    QAbstractSlider& slider;

protected:
    bool followsPress() const override { return true; }
    bool endsTyping() const override { return kind == ControlKind::Slider; }

private:
    void triggered(int qtAction);
    void changed();

    // Set before Qt changes the value and taken, back to 0, by the change that follows. 0 there
    // means no step, and the hit names the indicator.
    int stepPart = 0;  // the arrow or page part that changes the value now
};

class ProgressBody : public ControlBody {
public:
    explicit ProgressBody(QProgressBar* itsBar)
        : ControlBody(itsBar, ControlKind::ProgressBar), bar(*itsBar) {}

    int value() const override { return bar.value(); }
    void setValue(int value) override { bar.setValue(value); }
    int minimum() const override { return bar.minimum(); }
    int maximum() const override { return bar.maximum(); }
    void setRange(int minimum, int maximum) override { bar.setRange(minimum, maximum); }

private:
    QProgressBar& bar;
};

}  // namespace Platform::Internal
