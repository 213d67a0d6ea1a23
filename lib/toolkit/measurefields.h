#pragma once

#include <cstdint>

#include "toolkit/textcontrol.h"
#include "zuvcore/geometry.h"

// Fields for a length, and for several numbers with strokes between them: 0.00/0.60/0.80. getValue reads what
// stands in the field; a text that makes no sense counts as the value set last. A number that stands there as
// it was shown keeps the decimals that don't show, also when those beside it are typed anew. setValue reports
// nothing.

// Holds millimetres and shows them in its unit (zuvcore/units.h).
class DistanceControl : public TextControl {
public:
    double getValue() const;
    void setValue(double millimetres);
    void setUnit(std::int32_t lengthUnit);  // the length stays, also one that was typed

private:
    void showValue() override { setValue(getValue()); }
    void show();

    double distance = 0;
    std::int32_t unit = 2;
    std::wstring text;
};

class VectorControl : public TextControl {
public:
    // A field for directions keeps its vectors at unit length, and is blank without one.
    explicit VectorControl(bool unitVector) : isDirection(unitVector) {}

    Zuv::Vector<3> getValue() const;
    void setValue(const Zuv::Vector<3>& vector);
    void clear();

private:
    void showValue() override { setValue(getValue()); }

    const bool isDirection;
    Zuv::Vector<3> vector;
    std::wstring text;
};

// Shows the normal and the plane's distance from the origin.
class PlaneControl : public TextControl {
public:
    Zuv::Plane getValue() const;
    void setValue(const Zuv::Plane& plane);

private:
    void showValue() override { setValue(getValue()); }

    Zuv::Plane plane;
    std::wstring text;
};

class Point2Control : public TextControl {
public:
    Zuv::Point<2> getValue() const;
    void setValue(const Zuv::Point<2>& point);

private:
    void showValue() override { setValue(getValue()); }

    Zuv::Point<2> point;
    std::wstring text;
};

class Point3Control : public TextControl {
public:
    Zuv::Point<3> getValue() const;
    void setValue(const Zuv::Point<3>& point);

private:
    void showValue() override { setValue(getValue()); }

    Zuv::Point<3> point;
    std::wstring text;
};

// Two whole numbers.
class IPoint2Control : public TextControl {
public:
    Zuv::IntPoint getValue() const;
    void setValue(Zuv::IntPoint pair);

private:
    Zuv::IntPoint pair;
};
using IVector2Control = IPoint2Control;
