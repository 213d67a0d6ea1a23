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

Window MakeLogoWindow(const char* fileName, const char* name, const LogoWindowIds& ids) {
    InterfaceFile file;
    Window window;
    if (InterfaceFile::open(fileName, file) || file.createWindow(name, window)) return {};

    const auto control = [&](int id) { return Control(window.findControl({program().signature, id})); };
    const auto setPicture = [&](int id, const char* picture) {
        control(id).setContent(
            {.type = ControlContent::Type::Icon, .icon = Icon::fromFile(resource("icons") / picture)});
    };
    const CTessavelApp& app = TheApp();
    control(ids.panel).setBackgroundColour(panelColour);
    setPicture(ids.picture, "splash.svg");
    setPicture(ids.logo, "zuvlogo.svg");
    control(ids.name).setText(app.productName);
    control(ids.version).setText(Zuv::FormatWideString(Zuv::MessageText(3410), app.version));
    control(ids.name).setTextColour(textColour);
    control(ids.version).setTextColour(textColour);
    for (const int id : ids.otherTexts) control(id).setTextColour(textColour);
    return window;
}
