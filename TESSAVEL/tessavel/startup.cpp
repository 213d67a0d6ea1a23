#include "platform/eventkinds.h"
#include "platform/interfacefile.h"
#include "platform/runloop.h"
#include "tessavel/tessavelapp.h"
#include "tvlmain/document/enginecontext.h"

using namespace Platform;

// What happens between the start and the event loop, and after it.

int CTessavelApp::run() {
    ResetToolPipeline();
    InterfaceFile file;
    if (InterfaceFile::open("tessavel", file) || file.createMenuBar("MenuBar")) return 1;
    refreshShortcuts();
    installHandler(EventTarget::application(), {Events::OpenDocuments, Events::QuitApplication});
    runApplicationLoop();
    return 0;
}
