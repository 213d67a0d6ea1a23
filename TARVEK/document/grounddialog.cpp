/*
 * Asks for the side and height of a square ground in the units people read, with the model's size
 * shown beside them, and hands the answer to the document in the model's own lengths.
 */
#include "tarvek/document/grounddialog.h"

#include <algorithm>
#include <cmath>

#include "tarvek/app/tarvekapp.h"
#include "tarvek/document/tarvekdoc.h"
#include "toolkit/modaldialog.h"
#include "toolkit/numberfields.h"

namespace {

class GroundDialog : public ModalDialog {
public:
    GroundDialog() : ModalDialog("tarvek", "GroundPlane") {
        int id = 1;
        for (DoubleControl* field : {&modelSize, &side, &height}) {
            field->attach(window, id++);
            field->setDecimals(2);
        }
        modelSize.setEnabled(false);
    }

    void edit(CTarvekDoc& document) {
        const double factor = document.model->units().factor;
        const double unit = factor > 0 ? factor : 1;  // a length of the model times this is what people read
        modelSize.setValue(unit * document.place.size);
        side.setValue(4 * unit * document.place.size);
        // Surveyed ground lies far above the sea, or below it.
        const double lowest = document.model->extent().min.z;
        // The lowest point is offered if it is farther from 0 than the model is large: at size 10,
        // a lowest of 450 is kept and one of -0.3 becomes 0.
        height.setValue(std::abs(lowest) > document.place.size ? unit * lowest : 0);
        // The side is held to at least 1 as shown, so an entry of 0 with a factor of 0.01 gives
        // 100 in the model.
        if (run()) document.addGroundPlane(std::max(side.getValue(), 1.0) / unit, height.getValue() / unit);
    }

private:
    Platform::View firstField() override { return side.control(); }

    DoubleControl modelSize, side, height;
};

}  // namespace

void EditGroundPlane(CTarvekDoc& document) { TheApp().lasting<GroundDialog>().edit(document); }
