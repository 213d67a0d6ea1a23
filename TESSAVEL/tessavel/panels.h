#pragma once

#include "tvlmain/document/documentchange.h"
#include "tvlmain/program.h"

// Passes on to the palettes what the engine says about documents.
class Panels final : public DocumentPanels {
public:
    Panels() { install(); }

    void refreshLayers() override;
    void invalidateNavigator() override;
    void updateNavigatorControls() override;
    void updateMaterials(const VumoDocument* document, bool force) override;
    void materialsChanged(const VumoDocument& document) override;

private:
    struct Display final : DocumentDisplay {
        Display() { install(); }
        void documentChanged(VumoDocument& document, int what) override;
    } display;
};
