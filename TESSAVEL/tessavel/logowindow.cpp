/*
 * Loads a named window from an interface file, then fills in the pictures, the product's name and
 * version and the shared colours, finding each control by its place in the list of ids.
 */
#include "tessavel/logowindow.h"

#include "platform/control.h"
#include "platform/interfacefile.h"
#include "platform/program.h"
#include "tessavel/tessavelapp.h"
#include "zuvcore/messages.h"

using namespace Platform;

namespace {

const Colour textColour{47 / 255.0, 105 / 255.0, 178 / 255.0};
const Colour panelColour{182 / 255.0, 216 / 255.0, 254 / 255.0};

}  // namespace

Window MakeLogoWindow(const char* fileName, const char* name, std::span<const int> controlIds) {
    InterfaceFile file;
    Window window;
    // Both calls give something that counts as true when they fail, so either failure ends in an
    // empty window.
    if (InterfaceFile::open(fileName, file) || file.createWindow(name, window)) return {};

    // Indexes into controlIds, which therefore needs at least these first five ids, in this order;
    // a span doesn't check its index.
    enum Place { Name, Version, Logo, Picture, Panel, OtherTexts };
    const auto control = [&](std::size_t place) {
        return Control(window.findControl({program().signature, controlIds[place]}));
    };
    const auto setPicture = [&](Place place, const char* picture) {
        control(place).setContent(
            {.type = ControlContent::Type::Icon, .icon = Icon::fromFile(resource("icons") / picture)});
    };
    const CTessavelApp& app = TheApp();
    control(Panel).setBackgroundColour(panelColour);
    setPicture(Picture, "splash.svg");
    setPicture(Logo, "zuvlogo.svg");
    control(Name).setText(app.productName);
    control(Version).setText(Zuv::FormatWideString(Zuv::MessageText(3410), app.version));
    control(Name).setTextColour(textColour);
    control(Version).setTextColour(textColour);
    // With seven ids this colours places 5 and 6; with just five, nothing.
    for (std::size_t place = OtherTexts; place < controlIds.size(); ++place)
        control(place).setTextColour(textColour);
    return window;
}
