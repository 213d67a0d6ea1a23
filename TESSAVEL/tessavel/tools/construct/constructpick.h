#pragma once

#include <optional>

#include "tessavel/documentwindow/pointpick.h"
#include "tessavel/tools/construct/setconstruct.h"

// Waits for the user to show a plane or a material in the picture.
class SetConstruct::Picker final : public PointPicker {
public:
    Picker(SetConstruct& itsPanel, Sample itsWhat) : panel(itsPanel), what(itsWhat) {}

    void start();

private:
    void pressed(const PickPlace& place) override;
    void moved(const PickPlace& place) override;
    void ended(const PickPlace& place, Pick how) override;

    void explain() const;  // what to click
    // The surface at the place or, at the end of a drag, the plane across it. In millimetres.
    Zuv::Plane planeAt(const PickPlace& place, bool isDrag) const;
    static std::optional<std::wstring> materialAt(const PickPlace& place);

    SetConstruct& panel;
    const Sample what;
    bool dragging = false;
    Zuv::Point<3> pressPoint;  // in millimetres
};
