/*
 * Runs a slider in a pop-up window that writes into a field for numbers. open() sets the slider
 * from the field, moves the window so that the thumb lies under the mouse and tries to take hold
 * of it. dragTo() and pressAt() then reach the field through moveThumb() and setField(). As all
 * fields share the window, open() has to set its range and value anew before the others are used.
 */
#include "toolkit/sliderbutton.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "platform/interfacefile.h"
#include "platform/program.h"
#include "toolkit/numberfields.h"
#include "toolkit/popuparrow.h"
#include "zuvcore/rounding.h"

using namespace Platform;

namespace {

constexpr int SliderId = 1;

Window sliderWindow() {
    static Window window;  // for all fields
    if (window.exists()) return window;
    InterfaceFile file;
    InterfaceFile::open(sharedFolder("zuvtoolkit") / "interface/slidercontrol", file);
    file.createWindow("Slider", window);
    window.setLevel(WindowLevel::PopUp);
    window.setIndependentActivation(true);
    return window;
}

Control sliderIn(Window window) { return Control(window.findControl({program().signature, SliderId})); }

// Where the middle of the slider's thumb can be, in the workspace.
struct Track {
    // The thumb's middle stays half a thumb away from both ends. A frame from 100, 120 wide, with
    // a thumb of 20 gives a start of 110 and a length of 100. The length is at least 1 because
    // moveThumb() divides by it.
    explicit Track(Control itsSlider) : slider(itsSlider) {
        const Rect frame = slider.convert(slider.bounds(), Coordinates::View, Coordinates::Workspace);
        start = frame.x + thumb / 2;
        length = std::max(1.0, frame.width - thumb);
    }
    double middleOfThumb() const {
        const double from = slider.minimum(), to = slider.maximum();
        // At 25 of 0 to 100 on that track the middle lies at 135. An empty range would divide by
        // zero, so it gives the start.
        return start + (from == to ? 0 : length * (slider.value() - from) / (to - from));
    }

    const Control slider;
    const double thumb = themeMetric(Metric::SliderHandleLength);
    double start, length;
};

}  // namespace

CSliderButton::CSliderButton(AnyControl& anyField, const SliderRange& itsRange, int itsDecimals)
    : field(anyField),
      range(itsRange),
      decimals(itsDecimals),
      arrow(std::make_unique<PopupArrowControl>(*this, anyField)) {
    // Lets handleEvent() move the arrow along when the field moves or changes its size.
    installHandler(field.control(), {Events::ControlBoundsChanged});
}

CSliderButton::CSliderButton(IntegerControl& itsField, int minimum, int maximum)
    : CSliderButton(itsField, {SliderScale::Integer, double(minimum), double(maximum)}, 0) {
    // Just one of the two pointers gets set, and fieldValue() and setField() choose by it.
    integerField = &itsField;
}

CSliderButton::CSliderButton(DoubleControl& itsField, const SliderRange& itsRange, int itsDecimals)
    : CSliderButton(static_cast<AnyControl&>(itsField), itsRange, itsDecimals) {
    realField = &itsField;
}

CSliderButton::~CSliderButton() = default;

void CSliderButton::setIntegerRange(int minimum, int maximum) { setValueRange(minimum, maximum, 0); }

void CSliderButton::setValueRange(double minimum, double maximum, int itsDecimals) {
    range.minimum = minimum;
    range.maximum = maximum;
    decimals = itsDecimals;
}

void CSliderButton::setVisible(bool visible) { arrow->setVisible(visible); }
void CSliderButton::setEnabled(bool enabled) { arrow->setEnabled(enabled); }

Status CSliderButton::handleEvent(HandlerCall&, const Event&) {
    arrow->place();
    return EventNotHandled;
}

double CSliderButton::fieldValue() const {
    bool isPercent = false;
    return integerField ? integerField->getPercent(isPercent) : realField->getValue();
}

// What the user has typed as a percentage stays one.
void CSliderButton::setField(double value) {
    if (realField) {
        realField->setValue(value);
    } else {
        bool isPercent = false;
        integerField->getPercent(isPercent);
        const int whole = Zuv::RoundToPixel(value);
        isPercent ? integerField->setPercent(whole) : integerField->setValue(whole);
    }
    field.notifyChanged(0);
}

// Starts from the field's value, so it needs no open window.
void CSliderButton::nudge(bool up, bool large) { setField(range.stepped(fieldValue(), up, large, decimals)); }

Window CSliderButton::window() const { return sliderWindow(); }

void CSliderButton::open(Point mouse) {
    const Window popUp = window();
    const Control slider = sliderIn(popUp);
    // Whole numbers are slider positions themselves. Real ones use 0 to 100 as hundredths of the
    // way along their scale, so dragging reaches at most 101 values.
    if (integerField)
        slider.setRange(int(range.minimum), int(range.maximum));
    else
        slider.setRange(0, 100);
    const int from = slider.minimum(), to = slider.maximum();
    // The difference is taken as double because that of two ints can overflow. The value has to be
    // set before the window is placed, which measures from the thumb.
    slider.setValue(Zuv::RoundToPixel(from + (double(to) - from) * range.wayTo(fieldValue())));

    // The thumb comes to lie under the mouse.
    const Rect frame =
        field.control().convert(field.control().bounds(), Coordinates::View, Coordinates::Workspace);
    const Bounds now = popUp.bounds(WindowPart::Structure);
    // With the thumb's middle at 300 and the mouse at 340 the window moves 40 to the right. Its
    // top comes 4 below the field.
    popUp.setBounds(WindowPart::Structure,
                    now.offset(Zuv::RoundToPixel(mouse.x - Track(slider).middleOfThumb()),
                               Zuv::RoundToPixel(frame.bottom()) + 4 - now.top));
    // May push the window away from the mouse, which is why the thumb isn't simply taken as held
    // below.
    popUp.constrain();
    popUp.show();
    popUp.bringToFront();
    grip.reset();
    // Zero keeps the first takeThumb() from seeing a change of side.
    distance = 0;
    takeThumb(mouse);
}

void CSliderButton::takeThumb(Point mouse) {
    const Track track(sliderIn(window()));
    // With a thumb of 20, a mouse 7 left of the middle grips it at -7, and the thumb doesn't jump.
    // From -30 to 25 the mouse has passed over it between two events: the signs differ, and it is
    // gripped in the middle.
    const double before = std::exchange(distance, mouse.x - track.middleOfThumb());
    if (std::abs(distance) <= track.thumb / 2)
        grip = distance;
    else if (distance * before < 0)
        grip = 0;  // in one go past it
}

void CSliderButton::dragTo(Point mouse) {
    if (!grip) takeThumb(mouse);
    // Until the mouse has reached the thumb, neither slider nor field changes.
    if (grip) moveThumb(mouse.x - *grip);
}

void CSliderButton::pressAt(Point mouse) {
    // Later drags keep the thumb's middle under the mouse.
    grip = 0;
    moveThumb(mouse.x);
}

void CSliderButton::moveThumb(double middle) {
    const Control slider = sliderIn(window());
    const Track track(slider);
    const double way = std::clamp((middle - track.start) / track.length, 0.0, 1.0);
    const int from = slider.minimum(), to = slider.maximum();
    const int position = Zuv::RoundToPixel(from + (double(to) - from) * way);
    slider.setValue(position);
    // Worked out from the rounded position, not from the mouse, so that the field agrees with what
    // the slider shows. An empty range gives its minimum instead of 0 / 0.
    setField(from == to ? range.minimum : range.valueAt((double(position) - from) / (double(to) - from)));
}

void CSliderButton::close() { window().hide(); }
