#pragma once

#include <string>

#include "platform/window.h"
#include "toolkit/textcontrol.h"

struct LayerTexts {
    std::wstring name, notes;
};

// Asks for a layer's name and the notes about it.
class LayerPropertiesDialog : public EventHandler {
public:
    static constexpr int controlIds[] = {1, 2};  // of its interface file

    explicit LayerPropertiesDialog(LayerTexts texts);
    ~LayerPropertiesDialog() override;

    bool run();  // true when the user agrees: then texts() are the new ones
    const LayerTexts& texts() const { return edited; }

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;

    Platform::Window window;
    TextControl name, notes;
    LayerTexts edited;
    bool accepted = false;
};
