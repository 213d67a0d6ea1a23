/*
 * Draws a swatch over a button's standard look and reports presses through notifyChanged.
 * SwatchButton handles the events and leaves the picture to drawSwatch; ColourButton fills it with
 * a patch of its colour and can offer a menu that adds this colour to the palette all such buttons
 * share.
 */
#include "toolkit/swatchbuttons.h"

#include "platform/context.h"
#include "platform/interfacefile.h"
#include "toolkit/colourmanagement.h"

using namespace Platform;

UserPalette& userPalette() {
    // Never deleted, so it can still be used while static objects are destroyed at exit.
    static auto& palette = *new UserPalette;
    return palette;
}

Status SwatchButton::attach(Window window, int controlId) {
    if (const Status status = AnyControl::attach(window, controlId)) return status;
    installHandler(control(), {Events::ControlDraw, Events::ControlClick, Events::KeyDown,
                               Events::ControlGetClickActivation});
    return NoError;
}

Rect SwatchButton::swatchRect() const { return control().bounds().inset(1, 1); }  // inside the border

Status SwatchButton::handleEvent(HandlerCall& call, const Event& event) {
    if (event.is(Events::ControlDraw)) {
        // The standard look comes first, else it would cover the swatch.
        const Status status = call.callNext(event);
        if (Context* context = event.valueOr(Params::DrawContext, nullptr))
            drawSwatch(*context, swatchRect());
        return status;
    }
    if (const int presses = pressesOf(event)) {
        notifyChanged(presses);
        // Other handlers still get the press after it has been reported.
        return EventNotHandled;
    }
    return AnyControl::handleEvent(call, event);
}

void ColourButton::setColour(std::uint8_t newRed, std::uint8_t newGreen, std::uint8_t newBlue) {
    if (newRed == red && newGreen == green && newBlue == blue) return;
    red = newRed;
    green = newGreen;
    blue = newBlue;
    control().invalidate();
}

void ColourButton::drawSwatch(Context& context, const Rect& in) {
    context.drawImage(
        in, ColourManagement::instance().patchImage(red, green, blue, int(in.width), int(in.height)));
}

void ColourButton::enablePaletteMenu() {
    const EventKind kinds[] = {Events::ControlContextualClick};
    addEventTypes(kinds);
}

Status ColourButton::handleEvent(HandlerCall& call, const Event& event) {
    // attach doesn't ask for this event: it takes enablePaletteMenu to have it sent here.
    if (!event.is(Events::ControlContextualClick)) return SwatchButton::handleEvent(call, event);
    showPaletteMenu(event.valueOr(Params::MouseLocation, {}));
    return NoError;
}

void ColourButton::showPaletteMenu(Point where) const {
    const UserPalette& palette = userPalette();
    InterfaceFile file;
    Menu menu;
    // A status other than NoError counts as true, so any failure ends this without a menu.
    if (!palette.has || !palette.add || InterfaceFile::open("colourpicker", file) ||
        file.createMenu("addtopalette", menu))
        return;
    const std::uint8_t r = red, g = green, b = blue;  // the button may change while the menu is open
    menu.findCommand("cpAd"_code).setEnabled(!palette.has(r, g, b));
    if (menu.popUp(where) == 1) palette.add(r, g, b);
    menu.dispose();
}
