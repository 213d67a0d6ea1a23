#pragma once

#include "tessavel/tools/toolstyle.h"
#include "tvlmain/brush/brushsettings.h"

// The settings of a tool whose record is a BrushSettings: those of the brush and of the stamp.
class CBrushStyle : public CToolStyle {
public:
    using CToolStyle::CToolStyle;
    virtual void apply() = 0;

    BrushSettings brush = FirstBrush();

    // One plain value: sets and applies it.
    template <class Value>
    void change(Value BrushSettings::*member, Value value) {
        brush.*member = value;
        apply();
    }
};

// Each brings a value into its limits, sets and applies it. Plain flags have none: CBrushStyle::change.

void SetBrushType(CBrushStyle& style, int kind);
void SetBrushSize(CBrushStyle& style, int pixels);
void SetBrushDocPercent(CBrushStyle& style, double percent);  // of the document's width
void SetBrushModelSize(CBrushStyle& style, double size);      // in the unit that lengths are shown in
void SetBrushAngle(CBrushStyle& style, double degrees);
void SetBrushAspect(CBrushStyle& style, double aspect);  // of the image or, for other kinds, the drawn mark
void SetBrushSoftness(CBrushStyle& style, int percent);
void SetBrushSpacingMode(CBrushStyle& style, int mode);  // 0 where the mouse was seen, 1 spaced, 2 continuous
void SetBrushSpacing(CBrushStyle& style, double sizes);
void SetBrushConstraintAxis(CBrushStyle& style, const Zuv::Vector<3>& axis);  // nothing without a direction
void SetBrushHook(CBrushStyle& style, double x, double y);
void SetBrushBristles(CBrushStyle& style, int count);
void SetBrushBristlesPercent(CBrushStyle& style, double percent);

// Brings it up when they are switched on.
void SetBrushUseDynamics(CBrushStyle& style, bool use);

int MostBristles(const BrushSettings& brush);  // one for each pixel of the mark

// Derives the sizes that go by the front document's width.
void UpdateBrushSizes(BrushSettings& brush);
