#include "tessavel/layers/layerproperties.h"

#include "platform/input.h"
#include "platform/interfacefile.h"
#include "platform/runloop.h"
#include "zuvcore/widestring.h"

using namespace Platform;

LayerPropertiesDialog::LayerPropertiesDialog(LayerTexts texts) : edited(std::move(texts)) {
    InterfaceFile file;
    if (InterfaceFile::open("layermanager", file) || file.createWindow("Layerproperties", window)) return;
    installHandler(window, {Events::WindowClose, Events::CommandProcess, Events::KeyDown});
    name.attach(window, 1);
    notes.attach(window, 2);
    name.setText(edited.name);
    notes.setText(edited.notes);
}

LayerPropertiesDialog::~LayerPropertiesDialog() {
    removeHandler();
    window.dispose();
}

bool LayerPropertiesDialog::run() {
    if (!window) return false;
    window.show();
    window.select();
    window.setFocus(name.control());
    name.control().selectText(0, int(edited.name.size()));
    runModalLoop(window);
    return accepted;
}

Status LayerPropertiesDialog::handleEvent(HandlerCall&, const Event& event) {
    const Code command = event.valueOr(Params::Command, {}).id;
    const bool accepts = event.is(Events::CommandProcess) && command == "ok  "_code;
    const bool cancels = event.is(Events::WindowClose) || isCancelKey(event) ||
                         (event.is(Events::CommandProcess) && command == "not!"_code);
    if (!accepts && !cancels) return EventNotHandled;
    if (accepts) {
        edited = {Zuv::TrimWhiteSpace(name.getText()), Zuv::TrimWhiteSpace(notes.getText())};
        accepted = true;
    }
    window.hide();
    quitModalLoop(window);
    return NoError;
}
