#pragma once

#include <functional>
#include <optional>

#include "tessavel/documentwindow/pointpick.h"

// Lets the user pick a direction of the world: the way a surface faces by a click, or that from one point to
// another by a drag. Meanwhile the status bar says what it would be under the mouse.
class AxisPicker final : public PointPicker {
public:
    // Told a unit vector or, when nothing was picked, none.
    using Ended = std::function<void(const std::optional<Zuv::Vector<3>>& axis)>;
    enum class Drag { FromPress, ToPress };  // which way a drag points
    explicit AxisPicker(Ended tell, Drag itsWay = Drag::FromPress, int itsCursor = 752)
        : whenEnded(std::move(tell)), way(itsWay), cursor(itsCursor) {}

    // What the button for it does: the second click ends it without a result.
    void toggle();

private:
    void pressed(const PickPlace& place) override;
    void moved(const PickPlace& place) override;
    void ended(const PickPlace& place, Pick how) override;
    std::optional<Zuv::Vector<3>> axisAt(const PickPlace& place, bool isDrag) const;

    const Ended whenEnded;
    const Drag way;
    const int cursor;
    std::optional<Zuv::Point<3>> start;  // of a drag, in millimetres
};
