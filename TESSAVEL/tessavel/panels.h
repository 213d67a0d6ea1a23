#pragma once

#include "tvlmain/document/documentchange.h"

// Has views and palettes show a document as it has become.
class Panels final : public DocumentDisplay {
public:
    Panels() { install(); }

    void documentChanged(VumoDocument& document, int what) override;
};

// For views, which the overview follows.
void InvalidateNavigator();      // one shows something else
void UpdateNavigatorControls();  // it can be zoomed otherwise
