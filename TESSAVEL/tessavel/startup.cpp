#include "tessavel/startup.h"

#include <algorithm>
#include <iostream>

#include "platform/eventkinds.h"
#include "platform/files.h"
#include "platform/folders.h"
#include "platform/interfacefile.h"
#include "platform/preferences.h"
#include "platform/program.h"
#include "platform/runloop.h"
#include "platform/safefile.h"
#include "platform/workspace.h"
#include "tessavel/colourpicker/pickerpalette.h"
#include "tessavel/cutouts/cutoutoperations.h"
#include "tessavel/palettes.h"
#include "tessavel/shortcuts/shortcutlist.h"
#include "tessavel/splashwindow.h"
#include "tessavel/tessavelapp.h"
#include "tessavel/tools/dynamics/brushdynamics.h"
#include "tessavel/tools/toolbox.h"
#include "toolkit/alerts.h"
#include "toolkit/cursors.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/preferences/papersizes.h"
#include "tvlmain/preferences/preferences.h"
#include "zuvcore/messages.h"
#include "zuvcore/pathtext.h"
#include "zuvvumo/tilememory.h"

// What happens between the start and the event loop, and after it.

using namespace Platform;
namespace fs = std::filesystem;

namespace {

void copyIfMissing(const fs::path& source, const fs::path& target) {
    std::error_code error;
    if (fs::exists(target, error) || makeFolder(target.parent_path())) return;
    std::string contents;
    Status status = readFile(source, contents);
    if (!status) status = replaceFile(target, contents);
    if (status)
        AlertText(Zuv::FormatWideString(Zuv::MessageText(90001), Zuv::TextFromPath(target)),
                  Zuv::FormatWideString(Zuv::MessageText(11130), status), AlertKind::Caution);
}

// Tiles that are given up are kept for the next ones while the user works, and given back when he pauses.
IdleTimer keepTileMemory() {
    int blocks, milliseconds;
    GetPrefTileFreeListSize(blocks);
    GetPrefTileFreeListTimeout(milliseconds);
    SetTileFreeListSize(blocks);
    return IdleTimer(std::max(milliseconds, 0) * 0.001, [] { FreeTileMemoryPools(false); });
}

}  // namespace

void SetUpUserFiles() {
    copyIfMissing(resource("Paper sizes.csv"), PaperSizesFile());
    const fs::path settings = preferences().file();
    copyIfMissing(resource(settings.filename()), settings);
}

void ReportDamagedPreferences() {
    if (preferences().readStatus())
        AlertText(Zuv::MessageText(90002),
                  Zuv::FormatWideString(Zuv::MessageText(90003), Zuv::TextFromPath(preferences().file())),
                  AlertKind::Caution);
}

int CTessavelApp::run() {
    if (std::exchange(running, true)) return 2;
    SetUpUserFiles();
    ResetToolPipeline();
    InterfaceFile file;
    if (InterfaceFile::open("tessavel", file) || file.createMenuBar("MenuBar")) {
        std::cerr << "tessavel: its menus are missing in " << resource("interface") << std::endl;
        return 1;
    }
    Workspace::setInvitation(Zuv::MessageText(90005));
    LoadCustomShortcuts();
    refreshShortcuts();
    listen();
    quiet = true;
    {
        const IdleTimer whenPausing = keepTileMemory();
        const SplashWindow splash;
        runApplicationLoop();
    }
    SaveCustomShortcuts();
    SaveToolboxOnQuit();
    ResetToolPipeline();  // the present tools may hold on to documents and windows
    SavePaletteStates();
    endDocumentsAndParts();
    if (SynchronisePreferences())
        std::wcerr << Zuv::FormatWideString(Zuv::MessageText(90004), Zuv::TextFromPath(preferences().file()))
                   << std::endl;
    UnregisterCursors();
    FreeTileMemoryPools(true);
    return 0;
}

void CTessavelApp::finishStartUp() {
    if (std::exchange(started, true)) return;
    lasting<PickerPalette>();  // colour buttons add to it
    TheCutoutManager();        // the engine tells it of changes
    SetUpTools();
    ClearBrushDynamics();
    quiet = false;
    RestorePalettes();
}
