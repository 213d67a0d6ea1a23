/*
 * Fills two text fields from the given texts and, on acceptance, writes what they hold, trimmed,
 * back into the same record.
 */
#include "tessavel/layers/layerproperties.h"

#include "zuvcore/widestring.h"

LayerPropertiesDialog::LayerPropertiesDialog(LayerTexts texts)
    : ModalDialog("layermanager", "Layerproperties"), edited(std::move(texts)) {
    name.attach(window, 1);
    notes.attach(window, 2);
    name.setText(edited.name);
    notes.setText(edited.notes);
}

bool LayerPropertiesDialog::accept() {
    edited = {Zuv::TrimWhiteSpace(name.getText()), Zuv::TrimWhiteSpace(notes.getText())};
    return true;
}
