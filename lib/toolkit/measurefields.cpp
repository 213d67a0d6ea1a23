/*
 * Number fields that don't lose what rounding hides. Each control but IPoint2Control keeps the
 * exact value together with the text it made of it. getValue compares the field with that text and
 * reads numbers only when they differ; setValue replaces both. So the two must change together, or
 * an untouched field would give a wrong value.
 */
#include "toolkit/measurefields.h"

#include <array>
#include <cmath>
#include <optional>

#include "toolkit/numbertext.h"
#include "zuvcore/units.h"

namespace {

const std::wstring Blank = L" ";  // for a direction that there isn't

// No direction comes of a vector too short or too long to be measured.
bool hasDirection(const Zuv::Vector<3>& v) {
    // The square of 1e-200 is 0 and that of 1e200 infinite, so neither can be brought to unit
    // length. NaN fails the first test.
    const double square = dot(v, v);
    return square > 0 && std::isfinite(square);
}

// What was typed in place of a text that showed these numbers; none when that still stands there, or nothing
// that makes sense.
template <std::size_t Count>
std::optional<std::array<double, Count>> typedOver(const std::wstring& text,
                                                   const std::array<double, Count>& numbers,
                                                   const std::wstring& typed) {
    // Say 0.3333 and 0.5 were shown as 0.33/0.50 and 0.33/0.70 is typed: the first number reads
    // the same as before and becomes 0.3333 again, the second is 0.7. If the old text was blank
    // there is nothing to compare, and the numbers count as typed.
    std::array<double, Count> before, now;
    if (typed == text || !TextToNumbers(typed, now)) return {};
    if (TextToNumbers(text, before))
        for (std::size_t i = 0; i < Count; i++)
            if (now[i] == before[i]) now[i] = numbers[i];
    return now;
}

// The order must be that of the text, since typedOver matches numbers by their place.
template <class Triple>
std::array<double, 3> numbersOf(const Triple& t) {
    return {t.x, t.y, t.z};
}
std::array<double, 2> numbersOf(const Zuv::Point<2>& p) { return {p.x, p.y}; }
std::array<double, 4> numbersOf(const Zuv::Plane& plane) {
    const Zuv::Vector<3>& n = plane.normal();
    return {n.x, n.y, n.z, plane.offset()};
}

}  // namespace

double DistanceControl::getValue() const {
    const std::wstring shown = getText();
    // At 10 mm to the unit, 12.3456 mm shows as 1.235; untouched, it still gives 12.3456.
    if (shown == text) return distance;
    const std::optional<double> number = TextToNumber(shown, unit);
    return number ? *number * Zuv::MillimetresPerUnit(unit) : distance;
}

void DistanceControl::setValue(double millimetres) {
    distance = millimetres;
    show();
}

void DistanceControl::setUnit(std::int32_t lengthUnit) {
    // Read before the unit changes, because a typed number is meant in the old one.
    distance = getValue();
    unit = lengthUnit;
    show();
}

void DistanceControl::show() {
    text = NumberToText(distance / Zuv::MillimetresPerUnit(unit), 3);
    showText(text);
}

Zuv::Vector<3> VectorControl::getValue() const {
    const auto typed = typedOver(text, numbersOf(vector), getText());
    if (!typed) return vector;
    const Zuv::Vector<3> read{(*typed)[0], (*typed)[1], (*typed)[2]};
    if (!isDirection) return read;
    // 0/3/4 typed as a direction gives 0/0.6/0.8; 0/0/0 leaves the vector as it was.
    return hasDirection(read) ? read.unit() : vector;
}

void VectorControl::setValue(const Zuv::Vector<3>& newVector) {
    if (isDirection && !hasDirection(newVector)) {
        clear();
        return;
    }
    vector = isDirection ? newVector.unit() : newVector;
    text = NumbersToText(numbersOf(vector), 2);
    showText(text);
}

// While the field is blank, getValue gives the zero vector, for directions too.
void VectorControl::clear() {
    vector = {};
    text = Blank;
    showText(text);
}

Zuv::Plane PlaneControl::getValue() const {
    const auto typed = typedOver(text, numbersOf(plane), getText());
    if (!typed) return plane;
    const auto& [x, y, z, distance] = *typed;
    const Zuv::Vector<3> normal{x, y, z};
    if (!hasDirection(normal)) return plane;
    // The typed normal n may have any length; the point p is chosen so that dot(n, p) is the typed
    // distance. For 0/0/2/6 it is 2 * 6 / 4 = 3 along z, and 2 * 3 = 6.
    return {normal, Zuv::Point<3>() + normal * (distance / dot(normal, normal))};
}

void PlaneControl::setValue(const Zuv::Plane& newPlane) {
    plane = newPlane;
    // A plane without a usable normal is kept all the same, and getValue returns it while the
    // field stays blank.
    text = hasDirection(plane.normal()) ? NumbersToText(numbersOf(plane), 2) : Blank;
    showText(text);
}

Zuv::Point<2> Point2Control::getValue() const {
    const auto typed = typedOver(text, numbersOf(point), getText());
    return typed ? Zuv::Point<2>{(*typed)[0], (*typed)[1]} : point;
}

void Point2Control::setValue(const Zuv::Point<2>& newPoint) {
    point = newPoint;
    text = NumbersToText(numbersOf(point), 2);
    showText(text);
}

Zuv::Point<3> Point3Control::getValue() const {
    const auto typed = typedOver(text, numbersOf(point), getText());
    return typed ? Zuv::Point<3>{(*typed)[0], (*typed)[1], (*typed)[2]} : point;
}

void Point3Control::setValue(const Zuv::Point<3>& newPoint) {
    point = newPoint;
    text = NumbersToText(numbersOf(point), 2);
    showText(text);
}

// Whole numbers show in full, so no text is kept to compare with; what can't be read gives the
// last pair.
Zuv::IntPoint IPoint2Control::getValue() const {
    int xy[2];
    return TextToIntegers(getText(), xy) ? Zuv::IntPoint{xy[0], xy[1]} : pair;
}

void IPoint2Control::setValue(Zuv::IntPoint newPair) {
    pair = newPair;
    showText(std::to_wstring(pair.x) + L'/' + std::to_wstring(pair.y));
}
