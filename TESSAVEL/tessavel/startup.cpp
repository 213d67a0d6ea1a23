#include "tessavel/startup.h"

#include <algorithm>
#include <array>
#include <iostream>
#include <utility>

#include "platform/download.h"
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
#include "tessavel/documentwindow/macvumodocument.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/palettes.h"
#include "tessavel/shortcuts/shortcutlist.h"
#include "tessavel/splashwindow.h"
#include "tessavel/tessavelapp.h"
#include "tessavel/tools/dynamics/brushdynamics.h"
#include "tessavel/tools/toolbox.h"
#include "tessavel/web/webconsent.h"
#include "toolkit/alerts.h"
#include "toolkit/cursors.h"
#include "tvlmain/cutout/cutoutdefaults.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/document/writtenfile.h"
#include "tvlmain/preferences/papersizes.h"
#include "tvlmain/preferences/preferences.h"
#include "tvlmain/styles/stylevalues.h"
#include "zuvcore/messages.h"
#include "zuvcore/pathtext.h"
#include "zuvvumo/documentstatus.h"
#include "zuvvumo/filestatus.h"
#include "zuvvumo/tilememory.h"

// What happens between the start and the event loop, and after it.

using namespace Platform;
namespace fs = std::filesystem;

namespace {

Status copyIfMissing(const fs::path& source, const fs::path& target) {
    std::error_code error;
    if (fs::exists(target, error)) return NoError;
    if (const Status status = makeFolder(target.parent_path())) return status;
    std::string contents;
    if (const Status status = readFile(source, contents)) return status;
    return replaceFile(target, contents);
}

// What comes with the program, and the user's copy of it.
std::array<std::pair<fs::path, fs::path>, 2> userFiles() {
    const fs::path settings = preferences().file();
    return {{{resource("Paper sizes.csv"), PaperSizesFile()}, {resource(settings.filename()), settings}}};
}

// Tiles that are given up are kept for the next ones while the user works, and given back when he pauses.
IdleTimer keepTileMemory() {
    int blocks, milliseconds;
    GetPrefTileFreeListSize(blocks);
    GetPrefTileFreeListTimeout(milliseconds);
    SetTileFreeListSize(blocks);
    return IdleTimer(std::max(milliseconds, 0) * 0.001, [] { FreeTileMemoryPools(false); });
}

bool isOnWeb(const std::wstring& file) { return !webHost(file).empty(); }

// What the next start finds in the settings is fetched without a question.
void leaveOutRefusedFiles(const WebConsent& consent) {
    ForEachFilename(*GetDefaultStyleDictionary(), [&](std::wstring& file) {
        if (isOnWeb(file) && !consent.hasAgreed(file)) file.clear();
    });
}

}  // namespace

void SetUpUserFiles() {
    for (const auto& [source, target] : userFiles()) copyIfMissing(source, target);
}

void ReportMissingSettings() {
    for (const auto& [source, target] : userFiles())
        if (const Status status = copyIfMissing(source, target)) {
            AlertText(Zuv::FormatWideString(Zuv::MessageText(90001), Zuv::TextFromPath(target)),
                      WriteErrorText(MacErrorToStatus(status, WriteFailed)), AlertKind::Caution);
            break;  // the others fail for the same reason
        }
    if (preferences().readStatus())
        AlertText(Zuv::MessageText(90002),
                  Zuv::FormatWideString(Zuv::MessageText(90003), Zuv::TextFromPath(preferences().file())),
                  AlertKind::Caution);
}

int CTessavelApp::run() {
    if (std::exchange(running, true)) return 2;
    SetUpUserFiles();
    LoadCutoutDefaults();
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
    KeepSettings();
    const WebConsent consent = lasting<WebConsent>();
    ResetToolPipeline();  // the present tools may hold on to documents and windows
    endDocumentsAndParts();
    leaveOutRefusedFiles(consent);  // the tools have stored their settings once more
    if (SynchronisePreferences())
        std::wcerr << Zuv::FormatWideString(Zuv::MessageText(90004), Zuv::TextFromPath(preferences().file()))
                   << std::endl;
    UnregisterCursors();
    FreeTileMemoryPools(true);
    return 0;
}

void KeepSettings() {
    SaveCustomShortcuts();
    SaveToolboxOnQuit();
    leaveOutRefusedFiles(TheApp().lasting<WebConsent>());
    SavePaletteStates();
    if (const auto* palette = TheApp().ifMade<PickerPalette>()) palette->save();
}

void CTessavelApp::finishStartUp() {
    if (std::exchange(started, true)) return;
    lasting<PickerPalette>();  // colour buttons add to it
    ForEachFilename(*GetDefaultStyleDictionary(), [&](const std::wstring& file) {
        if (isOnWeb(file)) lasting<WebConsent>().agree(file);
    });
    TheCutoutManager();  // the engine tells it of changes
    SetUpTools();
    ClearBrushDynamics();
    quiet = false;
    RestorePalettes();
    // What is being printed has opened before, where the toolbars are now.
    for (const auto& document : openDocuments)
        for (const auto& view : document->views()) view->placeWindow();
}
