#pragma once

#include <functional>
#include <optional>

#include "tessavel/documentwindow/pointpick.h"
#include "zuvcore/plane.h"

// Lets the user pick a plane of the world, in millimetres: a surface by a click, facing him, or the one
// across a drag. Meanwhile the status bar says what it would be under the mouse.
class PlanePicker final : public PointPicker {
public:
    // Told none when nothing was picked.
    using Ended = std::function<void(const std::optional<Zuv::Plane>& plane)>;
    PlanePicker(int itsCursor, Ended tell) : cursor(itsCursor), whenEnded(std::move(tell)) {}

    void start();

private:
    void pressed(const PickPlace& place) override;
    void moved(const PickPlace& place) override;
    void ended(const PickPlace& place, Pick how) override;
    Zuv::Plane planeAt(const PickPlace& place, bool isDrag) const;

    const int cursor;
    const Ended whenEnded;
    std::optional<Zuv::Point<3>> from;  // where the mouse was pressed, in millimetres
    Zuv::Plane surfaceThere;
};
