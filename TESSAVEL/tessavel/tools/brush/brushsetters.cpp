/*
 * Brings values chosen for a brush or stamp into their limits, stores them in the style's
 * BrushSettings and applies them. Size and bristle count can be given outright or as a percentage;
 * a percentage other than 0 rules, and UpdateBrushSizes derives the plain number from it.
 * CSetBrush::apply calls that function, so a setter of the plain number has to clear the
 * percentage first.
 */
#include "tessavel/tools/brush/brushsetters.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "tessavel/documentwindow/frontdocument.h"
#include "tessavel/tools/dynamics/brushdynamics.h"
#include "tvlmain/brush/brushtable.h"
#include "tvlmain/document/document.h"
#include "zuvcore/rounding.h"
#include "zuvcore/units.h"

namespace {

// The area of the ellipse that the mark fills, with both half-axes at least 1. A size of 20 with
// an aspect of 0.5 gives pi * 10 * 5, about 157.
double markArea(const BrushSettings& brush) {
    const double radius = std::max(brush.size / 2.0, 1.0);
    return std::numbers::pi * radius * std::max(radius * brush.aspect, 1.0);
}

}  // namespace

void SetBrushType(CBrushStyle& style, int kind) {
    if (style.brush.type != kind) style.change(&BrushSettings::type, kind);
}

void SetBrushSize(CBrushStyle& style, int pixels) {
    style.brush.sizeDocPercent = 0;
    // CBrushStyle::change deduces its type from the member and from the value, so the two must
    // agree exactly; hence the cast.
    style.change(&BrushSettings::size, int(RowOf<&BrushSettings::size>(BrushTable).nearest(pixels)));
}

void SetBrushDocPercent(CBrushStyle& style, double percent) {
    style.change(&BrushSettings::sizeDocPercent, std::clamp(percent, 0.01, 100.0));
}

void SetBrushModelSize(CBrushStyle& style, double size) {
    // modelSize is kept in millimetres, whatever unit is shown: 0.5 in metres becomes 500.
    const double unit = Zuv::MillimetresPerUnit(FrontDisplayUnit());
    style.change(&BrushSettings::modelSize, std::clamp(size * unit, LeastModelSize, LargestModelSize));
}

void SetBrushAngle(CBrushStyle& style, double degrees) {
    style.change(&BrushSettings::angle, Zuv::Angle::fromDegrees(degrees));
}

void SetBrushAspect(CBrushStyle& style, double aspect) {
    if (IsImageBrush(style.brush.type))
        style.change(&BrushSettings::rasterAspect,
                     RowOf<&BrushSettings::rasterAspect>(BrushImageTable).nearest(aspect));
    else
        style.change(&BrushSettings::aspect, std::clamp(aspect, NarrowestMark, 1.0));
}

void SetBrushSoftness(CBrushStyle& style, int percent) {
    // The record holds the opposite of softness: 30 asks for a hardness of 70.
    style.change(&BrushSettings::hardness,
                 int(RowOf<&BrushSettings::hardness>(BrushTable).nearest(100 - percent)));
}

void SetBrushSpacingMode(CBrushStyle& style, int mode) {
    style.brush.spaced = mode == 1;
    style.change(&BrushSettings::continuous, mode == 2);
}

void SetBrushSpacing(CBrushStyle& style, double sizes) {
    const double least = RowOf<&BrushSettings::spacing>(BrushTable).least();
    style.change(&BrushSettings::spacing, std::clamp(sizes, least, WidestSpacing));
}

void SetBrushConstraintAxis(CBrushStyle& style, const Zuv::Vector<3>& axis) {
    const double length = axis.length();
    // A length of zero, infinity or NaN leaves the former axis and applies nothing.
    if (length > 0 && std::isfinite(length)) style.change(&BrushSettings::constraintAxis, axis.unit());
}

void SetBrushHook(CBrushStyle& style, double x, double y) {
    style.brush.hookX = std::clamp(x, -FarthestHook, FarthestHook);
    style.change(&BrushSettings::hookY, std::clamp(y, -FarthestHook, FarthestHook));
}

void SetBrushBristles(CBrushStyle& style, int count) {
    style.brush.bristlesPercent = 0;
    // The limit goes by the present size and aspect and is at least 1, as the clamp needs.
    style.change(&BrushSettings::bristles, std::clamp(count, 1, MostBristles(style.brush)));
}

void SetBrushBristlesPercent(CBrushStyle& style, double percent) {
    style.change(&BrushSettings::bristlesPercent, float(std::clamp(percent, 0.01, 100.0)));
}

void SetBrushUseDynamics(CBrushStyle& style, bool use) {
    style.brush.useDynamics = use;
    style.apply();
    if (use) ShowBrushDynamics(true);
}

int MostBristles(const BrushSettings& brush) { return std::max(Zuv::RoundToPixel(markArea(brush)), 1); }

// In a document 800 wide, 25 percent gives 200. Without a front document, each percent counts as
// one pixel.
void UpdateBrushSizes(BrushSettings& brush) {
    const VumoDocument* document = FrontDocument();
    const double hundredth = document ? document->width() / 100.0 : 1;
    const auto derive = [&](int& size, double percent) {
        if (percent != 0) size = std::max(Zuv::RoundToPixel(percent * hundredth), 1);
    };
    if (!IsSurfaceBrush(brush.type)) derive(brush.size, brush.sizeDocPercent);
    if (brush.type == MultiImageBrush)
        for (MultiMarkSettings& mark : brush.marks) derive(mark.size, mark.docPercent);
    // Has to follow the size, from which markArea is worked out.
    if (brush.type == BristleBrush && brush.bristlesPercent != 0)
        brush.bristles = std::max(Zuv::RoundToPixel(brush.bristlesPercent / 100 * markArea(brush)), 1);
}
