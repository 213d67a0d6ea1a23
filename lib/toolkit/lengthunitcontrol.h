#pragma once

#include "toolkit/droplistcontrol.h"
#include "zuvcore/units.h"

// A pop-up button with the units of length to choose from. Values are their codes.
class LengthUnitControl final : public DropListControl {
public:
    explicit LengthUnitControl(std::int32_t firstUnit = Zuv::NoLengthUnit) : first(firstUnit) {}

    Platform::Status attach(Platform::Window window, int controlId) override;
    std::int32_t getValue() const { return first + DropListControl::getValue() - 1; }
    void setValue(std::int32_t unit) { DropListControl::setValue(unit - first + 1); }

private:
    const std::int32_t first;
};
