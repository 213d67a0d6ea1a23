/*
 * Places an arrow beside a number field and runs the slider from a press on it. The question about
 * click activation notes whether the field has the focus; the press then stays inside followMouse
 * until the slider is closed, and afterwards the field gets its focus back.
 */
#include "toolkit/popuparrow.h"

#include <cmath>

#include "platform/input.h"
#include "toolkit/sliderbutton.h"

using namespace Platform;

PopupArrowControl::PopupArrowControl(CSliderButton& itsSlider, AnyControl& itsField)
    : sliderButton(itsSlider), field(itsField) {
    // The arrow goes into the field's own parent, so that place() can derive its frame from the
    // field's. It must be set as the control before place() uses it.
    const Control arrow = Control::create(ControlKind::PopUpArrow, {});
    field.control().parent().addSubview(arrow);
    setControl(arrow);
    place();
    installHandler(arrow, {Events::ControlClick, Events::ControlGetClickActivation});
}

void PopupArrowControl::place() {
    const Rect beside = field.control().frame();
    // A field 22 high gets an arrow of 16, with 3 left above and below.
    const double side = std::round(beside.height) - 6;  // a little lower than the field, and centred
    control().setFrame({beside.right() + 5, beside.y + 3, side, side});
}

Status PopupArrowControl::handleEvent(HandlerCall& call, const Event& event) {
    if (event.is(Events::ControlGetClickActivation)) {
        fieldHadFocus = field.control() == control().window().focus();  // the click ends the typing
        return AnyControl::handleEvent(call, event);
    }
    if (!pressesOf(event) || !field.isEnabled()) return NoError;
    followMouse(event.valueOr(Params::MouseLocation, {}));
    if (fieldHadFocus) {
        const Window window = control().window();
        Window::setUserFocus(window);
        window.setFocus(field.control());
    }
    return NoError;
}

void PopupArrowControl::followMouse(Point pressed) {
    constexpr double tremble = 3;  // what a pen goes during a mere click
    struct Open {
        CSliderButton& slider;
        ~Open() { slider.close(); }
    };
    sliderButton.open(pressed);
    // Made right after opening, so that each return below closes the slider.
    const Open open{sliderButton};
    const Window window = sliderButton.window();
    bool held = true, dragged = false, clicked = false;
    while (window.isVisible()) {
        const TrackedMouse mouse = trackMouse();
        switch (mouse.step) {
            case MouseStep::Cancelled:
                return;
            case MouseStep::Key:
                passOnInput();
                return;
            case MouseStep::Up:
                // Letting go after a drag ends it. After a mere click, clicked stays true, so
                // later releases leave the slider open and only end the dragging.
                if (dragged && !clicked) return;
                clicked = true;
                held = false;
                break;
            case MouseStep::Down:
                if (!window.bounds(WindowPart::Structure).contains(mouse.where)) {
                    // On the arrow itself it would open the slider again.
                    const Point here = View::convert(mouse.where, {}, control());
                    if (!control().bounds().contains(here)) passOnInput();
                    return;
                }
                held = dragged = true;
                sliderButton.pressAt(mouse.where);
                break;
            default:
                // Measured from the first press: 2 across and 2 down is 2.8 and still a click, 3
                // and 1 is 3.2 and a drag. Coming back doesn't undo it.
                if (std::hypot(mouse.where.x - pressed.x, mouse.where.y - pressed.y) > tremble)
                    dragged = true;
                if (held && dragged) sliderButton.dragTo(mouse.where);
        }
    }
}
