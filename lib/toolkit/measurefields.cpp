#include "toolkit/measurefields.h"

#include <cmath>

#include "toolkit/numbertext.h"
#include "zuvcore/units.h"

namespace {

const std::wstring Blank = L" ";  // for a direction that there isn't

// No direction comes of a vector too short or too long to be measured.
bool hasDirection(const Zuv::Vector<3>& v) {
    const double square = dot(v, v);
    return square > 0 && std::isfinite(square);
}

}  // namespace

double DistanceControl::getValue() const {
    const std::wstring shown = getText();
    if (shown == text) return distance;
    const std::optional<double> number = TextToNumber(shown, unit);
    return number ? *number * Zuv::MillimetresPerUnit(unit) : distance;
}

void DistanceControl::setValue(double millimetres) {
    distance = millimetres;
    show();
}

void DistanceControl::setUnit(std::int32_t lengthUnit) {
    distance = getValue();
    unit = lengthUnit;
    show();
}

void DistanceControl::show() {
    text = NumberToText(distance / Zuv::MillimetresPerUnit(unit), 3);
    showText(text);
}

Zuv::Vector<3> VectorControl::getValue() const {
    const std::wstring shown = getText();
    if (shown == text) return vector;
    double xyz[3];
    if (!TextToNumbers(shown, xyz)) return vector;
    const Zuv::Vector<3> read{xyz[0], xyz[1], xyz[2]};
    if (!isDirection) return read;
    return hasDirection(read) ? read.unit() : vector;
}

void VectorControl::setValue(const Zuv::Vector<3>& newVector) {
    if (isDirection && !hasDirection(newVector)) {
        clear();
        return;
    }
    vector = isDirection ? newVector.unit() : newVector;
    text = NumbersToText(std::array{vector.x, vector.y, vector.z}, 2);
    showText(text);
}

void VectorControl::clear() {
    vector = {};
    text = Blank;
    showText(text);
}

Zuv::Plane PlaneControl::getValue() const {
    const std::wstring shown = getText();
    if (shown == text) return plane;
    double numbers[4];
    if (!TextToNumbers(shown, numbers)) return plane;
    const Zuv::Vector<3> normal{numbers[0], numbers[1], numbers[2]};
    if (!hasDirection(normal)) return plane;
    return {normal, Zuv::Point<3>() + normal * (numbers[3] / dot(normal, normal))};
}

void PlaneControl::setValue(const Zuv::Plane& newPlane) {
    plane = newPlane;
    const Zuv::Vector<3>& n = plane.normal();
    text = hasDirection(n) ? NumbersToText(std::array{n.x, n.y, n.z, plane.offset()}, 2) : Blank;
    showText(text);
}

Zuv::Point<2> Point2Control::getValue() const {
    double xy[2];
    return TextToNumbers(getText(), xy) ? Zuv::Point<2>{xy[0], xy[1]} : point;
}

void Point2Control::setValue(const Zuv::Point<2>& newPoint) {
    point = newPoint;
    showText(NumbersToText(std::array{point.x, point.y}, 2));
}

Zuv::Point<3> Point3Control::getValue() const {
    double xyz[3];
    return TextToNumbers(getText(), xyz) ? Zuv::Point<3>{xyz[0], xyz[1], xyz[2]} : point;
}

void Point3Control::setValue(const Zuv::Point<3>& newPoint) {
    point = newPoint;
    showText(NumbersToText(std::array{point.x, point.y, point.z}, 2));
}

Zuv::IntPoint IPoint2Control::getValue() const {
    int xy[2];
    return TextToIntegers(getText(), xy) ? Zuv::IntPoint{xy[0], xy[1]} : pair;
}

void IPoint2Control::setValue(Zuv::IntPoint newPair) {
    pair = newPair;
    showText(std::to_wstring(pair.x) + L'/' + std::to_wstring(pair.y));
}
