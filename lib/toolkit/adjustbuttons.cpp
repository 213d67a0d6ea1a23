/*
 * Draws two bands of colour in a control, the plain ramp and the changed one. The base class does
 * the drawing and asks mapColour for the colour at each place, while the derived classes keep the
 * settings. Each setter stores its value and invalidates the control, so the change shows at the
 * next drawing.
 */
#include "toolkit/adjustbuttons.h"

#include <algorithm>
#include <cmath>

#include "platform/context.h"
#include "zuvcore/rounding.h"

using namespace Platform;
using Zuv::Angle;

namespace {

// How strongly a change from -100 to 100 percent acts: 0, 1 for no change, up to almost without end.
double strength(double percent) { return Angle::fromDegrees((percent / 100 + 1) * 45).tan(); }

Colour grey(double shade) { return {shade, shade, shade}; }

}  // namespace

Status ColourAdjustButton::attach(Window window, int controlId) {
    if (const Status status = AnyControl::attach(window, controlId)) return status;
    installHandler(control(), {Events::ControlDraw});
    return NoError;
}

Status ColourAdjustButton::handleEvent(HandlerCall& call, const Event& event) {
    const Status status = call.callNext(event);
    Context* const context = event.valueOr(Params::DrawContext, nullptr);
    if (!context) return status;
    const Rect bounds = control().bounds();
    // Two fifths for each band leave a fifth between them: at a height of 50 the bands are 20 high
    // and start at 0 and 30.
    const double height = std::round(bounds.height * 0.4);
    for (const bool before : {true, false}) {
        const Rect band{0, before ? 0 : bounds.height - height, bounds.width, height};
        // The clip ends with restore(); otherwise the second band would be cut down to the first.
        context->save();
        context->clip(band);
        context->fillAxialShading({0, 0}, {bounds.width, 0},
                                  [&](double place) { return mapColour(place, before); });
        context->setStrokeColour(Colour(0.6, 0.61, 0.63));
        context->strokeRect(band.inset(0.5, 0.5));
        context->restore();
    }
    return status;
}

void AdjustLevelsButton::setLevels(int count) {
    // At least 2, since mapColour divides by one less.
    levels = std::clamp(count, 2, 256);
    control().invalidate();
}

Colour AdjustLevelsButton::mapColour(double place, bool before) const {
    if (before) return grey(place);
    const double step = 255.0 / (levels - 1);
    // Goes to the nearest level. With 4 levels the step is 85: place 0.4 is 102, 102 / 85 + 0.5 =
    // 1.7 gives level 1, and the shade is 85 / 255.
    const double level = std::floor(Zuv::RoundToByte(place * 255) / step + 0.5);
    return grey(Zuv::RoundToByte(level * step) / 255.0);
}

void AdjustHueButton::setHue(double degrees) {
    shift = degrees;
    control().invalidate();
}

Colour AdjustHueButton::mapColour(double place, bool before) const {
    return Colour::fromHLS(Angle::fromDegrees(360 * place + (before ? 0 : shift)), 0.5, 1);
}

void AdjustSaturationButton::setSaturation(double percent) {
    change = percent;
    control().invalidate();
}

Colour AdjustSaturationButton::mapColour(double place, bool before) const {
    // At 50 percent the strength is tan 67.5° = 2.41, so place 0.5 would come to 1.21 and is held
    // at 1.
    return Colour::fromHLS(Angle(), 0.5, before ? place : std::min(1.0, strength(change) * place));
}

void AdjustContrastButton::setContrast(double contrastPercent, double brightnessPercent) {
    // Near 100 the tangent grows without end, so a fixed large factor takes its place.
    factor = contrastPercent > 99 ? 1e6 : strength(contrastPercent);
    brightness = brightnessPercent / 100 * 2 + 1;
    control().invalidate();
}

Colour AdjustContrastButton::mapColour(double place, bool before) const {
    // Contrast turns the ramp about its middle and brightness lifts it. At contrast 0 and
    // brightness 50 the factor is 1 and brightness 2, so 0.2 becomes 0.7.
    return grey(before ? place : (place - 0.5) * factor + brightness * 0.5);
}
