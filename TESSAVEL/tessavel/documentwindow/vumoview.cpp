#include "tessavel/documentwindow/vumoview.h"

VumoView* GetWindowView(Platform::Window) { return nullptr; }

Zuv::Handle<VumoView> CreateDocumentView(MacVumoDocument&) { return {}; }
