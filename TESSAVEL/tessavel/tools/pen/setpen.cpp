/*
 * Keeps the pen's settings in two records, one for lines and one for shapes, and lets drawsShapes
 * choose which of them apply turns into the current applicator. The setters at the end change a
 * field and then call apply. Fields that both records have are written to both, so a switch of
 * type keeps them.
 */
#include "tessavel/tools/pen/setpen.h"

#include <algorithm>
#include <cmath>

#include "tessavel/documentwindow/frontdocument.h"
#include "tessavel/tools/pen/pentable.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/styles/settingsstore.h"
#include "tvlmain/toolboxstate.h"
#include "zuvcore/units.h"

void CSetPen::apply() const {
    // While another tool is in use the settings may change, but its applicator must stay.
    if (Toolbox().toolMode != ToolMode::Pen) return;
    if (drawsShapes)
        SetCurrentApplicator(Shape::create(shape));
    else
        SetCurrentApplicator(Pen::create(pen));
}

void CSetPen::reset() {
    pen = {};
    shape = {};
    drawsShapes = false;
    shareWithShape();
}

void CSetPen::load() {
    const bool isStyle = GlobalSettingsStore().hasStyle();
    loadTable(PenLineTable, pen);
    // Has to follow the loading of the pen: a stored thickness of 5000 is first limited to 100 and
    // then copied.
    shareWithShape();
    // The type comes before the rest, as drawsShapes decides what is read below. Preferences hold
    // everything, a style only what its type uses.
    takeType(getInt(L"Type", PenLines));
    if (!isStyle || drawsShapes) loadTable(PenShapeTable, shape);
    if (isStyle && drawsShapes) return;

    const int place = getInt(L"ConstraintType", 0);
    // The number -1 stands for a constraint outside the list. Other numbers beyond the list leave
    // the constraint as it was.
    if (place == -1)
        pen.constraintType = Constraint::HorizontalVertical;
    else if (place >= 0 && place < int(std::size(ListedConstraints)))
        pen.constraintType = ListedConstraints[place];
    if (!isStyle || pen.constraintType == Constraint::Axis)
        takeAxis(getVector(L"ConstraintAxis", pen.constraintAxis));
    loadTable(PenPolygonTable, pen);
}

// Writes under the same conditions as load reads, so the two must change together.
void CSetPen::save() const {
    const bool isStyle = GlobalSettingsStore().hasStyle();
    saveTable(PenLineTable, pen);
    putInt(L"Type", type());
    if (!isStyle || drawsShapes) saveTable(PenShapeTable, shape);
    if (isStyle && drawsShapes) return;

    putInt(L"ConstraintType", PlaceOfConstraint(pen.constraintType));
    if (!isStyle || pen.constraintType == Constraint::Axis) putVector(L"ConstraintAxis", pen.constraintAxis);
    saveTable(PenPolygonTable, pen);
}

void CSetPen::turn(int degrees) {
    if (!drawsShapes) return;
    // Rounds before it adds, so that 12.6 degrees turned by 1 become 14.
    shape.angle = Zuv::Angle::fromDegrees(std::round(shape.angle.degrees()) + degrees);
    // A shape that is being drawn takes the new angle and goes on; only otherwise is a new
    // applicator made.
    if (!Shape::updateSettings(shape, GetActiveApplicator())) apply();
}

int CSetPen::type() const {
    if (drawsShapes) return shape.kind == ShapeSettings::Rectangle ? PenRectangle : PenEllipse;
    return pen.polyline ? PenPolyline : PenLines;
}

void CSetPen::takeType(int type) {
    // A type of 77 changes nothing, while -1 passes and ends as PenLines. Below, only the chosen
    // kind's field is written, so the other kind remembers its own.
    if (type < -1 || type >= PenTypeCount) return;
    drawsShapes = type == PenRectangle || type == PenEllipse;
    if (drawsShapes)
        shape.kind = type == PenRectangle ? ShapeSettings::Rectangle : ShapeSettings::Ellipse;
    else
        pen.polyline = type == PenPolyline;
}

void CSetPen::takeAxis(const Zuv::Vector<3>& axis) {
    // An axis of no or infinite length keeps the old one; {0, 3, 0} becomes {0, 1, 0}.
    const double length = axis.length();
    if (length > 0 && std::isfinite(length)) pen.constraintAxis = axis.unit();
}

void CSetPen::shareWithShape() {
    shape.antiAlias = pen.antiAlias;
    shape.threed = pen.threed;
    shape.thickness = pen.thickness;
    shape.width = pen.width;
}

// ---- Setters

void SetPenType(CSetPen& settings, int type) {
    settings.takeType(type);
    settings.apply();
}

void SetPenThreed(CSetPen& settings, bool threed) {
    settings.pen.threed = settings.shape.threed = threed;
    settings.apply();
}

void SetPenAntiAlias(CSetPen& settings, bool antiAlias) {
    settings.pen.antiAlias = settings.shape.antiAlias = antiAlias;
    settings.apply();
}

void SetPenThickness(CSetPen& settings, int pixels) {
    settings.pen.thickness = settings.shape.thickness =
        int(RowOf<&PenSettings::thickness>(PenLineTable).nearest(pixels));
    settings.apply();
}

void SetPenWidth(CSetPen& settings, double width) {
    // The limits are in millimetres, so the width is converted before it is limited.
    const double unit = Zuv::MillimetresPerUnit(FrontDisplayUnit());
    settings.pen.width = settings.shape.width =
        float(RowOf<&PenSettings::width>(PenLineTable).nearest(width * unit));
    settings.apply();
}

void SetPenFilled(CSetPen& settings, bool filled) {
    (settings.drawsShapes ? settings.shape.filled : settings.pen.filledPoly) = filled;
    settings.apply();
}

void SetPenAngle(CSetPen& settings, Zuv::Angle angle) {
    settings.shape.angle = angle;
    settings.apply();
}

void SetPenConstraintType(CSetPen& settings, int place) {
    const bool isListed = place > 0 && place < int(std::size(ListedConstraints));
    const Constraint::Type type = ListedConstraints[isListed ? place : 0];
    // Choosing the same constraint again must not replace the applicator.
    if (settings.pen.constraintType == type) return;
    settings.pen.constraintType = type;
    settings.apply();
}

void SetPenConstraintAxis(CSetPen& settings, const Zuv::Vector<3>& axis) {
    settings.takeAxis(axis);
    settings.apply();
}
