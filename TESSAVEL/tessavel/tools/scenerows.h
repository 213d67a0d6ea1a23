#pragma once

#include "tessavel/documentwindow/frontdocument.h"
#include "toolkit/controltable.h"
#include "zuvcore/units.h"

// Rows for lengths and points of the scene. Panels hold them in millimetres; they show in the unit of the
// front document.

template <class Panel, class Get, class Set>
ControlRow<Panel> LengthRow(int id, Get get, Set set) {
    return ControlRow<Panel>::template make<DistanceControl, double>(
        id, [] { return std::make_unique<DistanceControl>(); },
        [](DistanceControl& field, double millimetres) {
            field.setUnit(FrontDisplayUnit());
            field.setValue(millimetres);
        },
        &DistanceControl::getValue, get, set);
}

template <class Panel, class Get, class Set>
ControlRow<Panel> PointRow(int id, Get get, Set set) {
    const auto unit = [] { return Zuv::MillimetresPerUnit(FrontDisplayUnit()); };
    return ControlRow<Panel>::template make<Point3Control, Zuv::Point<3>>(
        id, [] { return std::make_unique<Point3Control>(); },
        [=](Point3Control& field, const Zuv::Point<3>& point) {
            field.setValue(ToPoint(ToVector(point) / unit()));
        },
        [=](Point3Control& field) { return ToPoint(ToVector(field.getValue()) * unit()); }, get, set);
}

// Its symbol, beside them.
template <class Panel>
ControlRow<Panel> UnitRow(int id) {
    return ControlRow<Panel>::text(
        id, [](Panel&) { return FrontLengthSymbol(); }, [](Panel&, const std::wstring&) {});
}
