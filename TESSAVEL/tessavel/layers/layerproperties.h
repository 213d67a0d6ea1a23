#pragma once

#include <string>

#include "toolkit/modaldialog.h"
#include "toolkit/textcontrol.h"

struct LayerTexts {
    std::wstring name, notes;
};

// Asks for a layer's name and the notes about it.
class LayerPropertiesDialog : public ModalDialog {
public:
    static constexpr int controlIds[] = {1, 2};  // of its interface file

    explicit LayerPropertiesDialog(LayerTexts texts);
    const LayerTexts& texts() const { return edited; }  // the new ones, when the user has agreed

private:
    Platform::View firstField() override { return name.control(); }
    bool accept() override;

    TextControl name, notes;
    LayerTexts edited;
};
