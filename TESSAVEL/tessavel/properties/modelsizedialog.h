#pragma once

#include <optional>

#include "tessavel/tools/axispicker.h"
#include "toolkit/droplistcontrol.h"
#include "toolkit/lengthunitcontrol.h"
#include "toolkit/measurefields.h"
#include "toolkit/modaldialog.h"
#include "toolkit/numberfields.h"

// Gives a document its scale: the user measures something in the picture and types how long it really is.
class ModelSizeDialog final : public ModalDialog {
public:
    static constexpr int controlIds[] = {1, 2, 3, 4, 5, 7, 8};

    explicit ModelSizeDialog(VumoDocument& document);

private:
    class LengthPicker;

    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    Platform::View firstField() override { return length.control(); }
    bool accept() override;
    void measure();
    void pickDirection();
    void showMeasured(double distance);
    void update();

    VumoDocument& document;
    DoubleControl length;
    LengthUnitControl unit;
    DropListControl constraint;
    VectorControl direction{true};
    AnyControl pick, ok;
    TextControl measured;

    double measuredDistance = 0;  // in the document's world; 0 until something was measured
    AxisPicker axisPicker{[this](const std::optional<Zuv::Vector<3>>& axis) {
        if (axis) direction.setValue(*axis);
    }};
};

bool RunModelSizeDialog(VumoDocument& document);  // true when the user agreed
