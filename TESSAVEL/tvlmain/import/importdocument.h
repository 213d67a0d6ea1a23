#pragma once

#include "tvlmain/document/document.h"

// A document without a window, from which another one takes its layers.
class VumoImportDocument final : public VumoDocument {
public:
    void setModified(bool) override {}
};
