/*
 * Declares the pick behind two of the construct panel's buttons; one class serves both materials
 * and differs only in the sample it is given.
 */
#pragma once

#include "tessavel/documentwindow/pointpick.h"
#include "tessavel/tools/construct/setconstruct.h"

// Waits for the user to show a material in the picture.
class SetConstruct::MaterialPicker final : public PointPicker {
public:
    MaterialPicker(SetConstruct& itsPanel, Sample itsWhat) : panel(itsPanel), what(itsWhat) {}

    void start();

private:
    void pressed(const PickPlace& place) override;
    void moved(const PickPlace& place) override;
    void ended(const PickPlace& place, Pick how) override;
    static std::optional<std::wstring> materialAt(const PickPlace& place);

    // The panel owns its pickers, so it outlives this reference.
    SetConstruct& panel;
    const Sample what;
};
