/*
 * Works out the fall-off curves of generated marks. evaluate() shapes the distance with the
 * parameter in force and multiplies the result by the peak. setPressure() derives both anew from
 * the parameter as set up, so pressures may come in any order without adding up.
 */
#include "tvlmain/penmask/maskprofile.h"

#include <cmath>
#include <numbers>

namespace {

// From 1 at 0 down to 0 at 1.
double RaisedCosine(double t) { return (std::cos(std::numbers::pi * t) + 1) * 0.5; }

// Without pressure a soft mark is as soft as can be, or gone.
void SetSoftPressure(MaskProfile& profile, float pressure) {
    if (pressure >= 1) {
        profile.peak = 1;
        if (profile.pressureSetsParameter) profile.current = profile.parameter;
    } else if (pressure > 0) {
        if (profile.pressureSetsPeak)
            profile.peak = float(std::pow(RaisedCosine(1 - pressure), profile.parameter));
        // Slides from the parameter at full pressure towards 1 at none: 0.4 becomes 0.7 at half
        // pressure.
        if (profile.pressureSetsParameter) profile.current = 1 - (1 - profile.parameter) * pressure;
    } else {
        if (profile.pressureSetsPeak) profile.peak = 0;
        if (profile.pressureSetsParameter) profile.current = 1;
    }
}

}  // namespace

float SoftMaskProfile::evaluate(double r) const {
    if (r >= 1) return 0;
    return r <= 0 ? peak : float(std::pow(RaisedCosine(r), current)) * peak;
}

void SoftMaskProfile::setPressure(float pressure) { SetSoftPressure(*this, pressure); }

double SoftMaskProfile::parameterFor(double x) const {
    if (x <= 0.5) return 1;
    // Solves RaisedCosine(x) to the power p = x, so that the curve has height x at distance x. At
    // 0.5 this gives 1; nearer to the centre it would give more, hence the limit above.
    return x >= 1 ? 0 : std::log(x) / std::log(RaisedCosine(x));
}

float NegInvSoftMaskProfile::evaluate(double r) const {
    if (r >= 1) return 0;
    return r <= 0 ? peak : float(1 - std::pow(RaisedCosine(1 - r), current)) * peak;
}

void NegInvSoftMaskProfile::setPressure(float pressure) { SetSoftPressure(*this, pressure); }

double NegInvSoftMaskProfile::parameterFor(double x) const {
    if (x >= 0.5) return 1;
    return x <= 0 ? 0 : std::log(1 - x) / std::log(RaisedCosine(1 - x));
}

float PlateauMaskProfile::evaluate(double r) const {
    if (r >= 1) return 0;
    // With a current of 1 this holds for every r that gets here, so the division by 1 - current is
    // never by zero.
    return r <= current ? peak : float((1 - r) / (1 - current)) * peak;
}

void PlateauMaskProfile::setPressure(float pressure) {
    if (pressure >= 1) {
        peak = 1;
        if (pressureSetsParameter) current = parameter;
    } else {
        const float p = pressure > 0 ? pressure : 0;
        if (pressureSetsPeak) peak = p;
        if (pressureSetsParameter) current = p * parameter;
    }
}

double PlateauMaskProfile::parameterFor(double x) const {
    if (x <= 0.5) return 1;
    return x >= 1 ? 0 : 1 / x - 1;
}
