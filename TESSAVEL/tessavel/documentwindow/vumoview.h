#pragma once

#include "platform/window.h"
#include "tvlmain/program.h"
#include "zuvcore/handle.h"

class MacVumoDocument;

// A window of a document.
class VumoView : public VumoViewBase, public Zuv::Handlable {
public:
    virtual Platform::Window window() const = 0;
    virtual MacVumoDocument& macDocument() const = 0;
};

// The view of a document window; null for any other window.
VumoView* GetWindowView(Platform::Window window);

// A view of the kind that the document's projection needs, in a window of its own. Null when it can't be
// made.
Zuv::Handle<VumoView> CreateDocumentView(MacVumoDocument& document);
