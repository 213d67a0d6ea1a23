#pragma once

#include "tessavel/documentwindow/pointpick.h"
#include "tessavel/tools/filter/setfilter.h"

// What the filter tool looks for in a picture ahead of its strokes.

// Waits for the user to show the picture whose regions are to be found.
class SetFilter::RegionPicker final : public PointPicker {
public:
    explicit RegionPicker(SetFilter& itsPanel) : panel(itsPanel) {}

    void start();

private:
    void ended(const PickPlace& place, Pick how) override;

    SetFilter& panel;
};
