/*
 * Makes and ends the application object and answers what others ask of it: which documents are
 * open, which view is in front, which palettes are hidden and which keys belong to a few commands.
 * The constructor publishes the object before it makes the lasting parts, and the destructor
 * withdraws it after they have gone. Documents stay in a list in the order of opening, from which
 * untitled numbers are worked out afresh. Palettes that were hidden wait in a second list until a
 * toggle finds none visible.
 */
#include "tessavel/tessavelapp.h"

#include <algorithm>
#include <cstdlib>
#include <cwchar>

#include "dwg/readmodeldwg.h"
#include "platform/eventkinds.h"
#include "platform/input.h"
#include "platform/locale.h"
#include "platform/runloop.h"
#include "platform/workspace.h"
#include "tessavel/dialogue.h"
#include "tessavel/documentwindow/documentviews.h"
#include "tessavel/documentwindow/frontdocument.h"
#include "tessavel/documentwindow/macvumodocument.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/identity.h"
#include "tessavel/panels.h"
#include "tessavel/shortcuts/shortcutlist.h"
#include "tessavel/stylebrowser/stylelibraries.h"
#include "tessavel/tools/enginetoolbox.h"
#include "tessavel/tools/toolcommands.h"
#include "tessavel/web/downloadurl.h"
#include "toolkit/textcontrol.h"
#include "tvlmain/preferences/preferences.h"
#include "zuvcore/messages.h"
#include "zuvtarve/modelfiles.h"

using namespace Platform;

namespace {

// Set while the application lives. TheApp() follows it without a check, so nobody may call that
// before the constructor has begun or after the destructor.
CTessavelApp* theApp = nullptr;

void readProgressWishes(ProgressWindow::Wishes& wishes) {
    std::wstring delays;
    GetPrefProgressBarDelay(delays);
    // Reading stops at the first number that doesn't parse, and the delays after it keep their
    // values: "0.5,2" sets two of the three.
    std::swscanf(delays.c_str(), L"%lf,%lf,%lf", &wishes.delays[0], &wishes.delays[1], &wishes.delays[2]);
    GetPrefProgressBarVisible(wishes.visible);
    if (Zuv::IntPoint corner; GetPrefProgressBarPosition(corner)) wishes.corner = corner;
}

}  // namespace

CTessavelApp& TheApp() { return *theApp; }

// The shortcuts stand in the order of the Key enum, from UndoKey to LockDisplayKey. They hold
// until refreshShortcuts looks the commands up in the menus.
CTessavelApp::CTessavelApp()
    : version(TessavelVersion),
      productName(Zuv::MessageText(10000)),
      systemText(systemName()),
      debug(std::getenv("TESSAVELDEBUG")),
      timing(std::getenv("TESSAVELTIMING")),
      shortcuts{{{'z', 0},
                 {'z', MenuKey::Shift},
                 {'[', MenuKey::NoCommand},
                 {']', MenuKey::NoCommand},
                 {'<', MenuKey::NoCommand | MenuKey::Shift},
                 {'>', MenuKey::NoCommand | MenuKey::Shift},
                 {'q', MenuKey::NoCommand}}} {
    // Comes first, because a part may call TheApp() while it is being made.
    theApp = this;
    // The engine and the tools rely on these.
    lasting<DocumentViews>();
    lasting<Dialogue>();
    lasting<WorkProgress>().askPreferences = readProgressWishes;
    lasting<Panels>();
    lasting<EngineToolbox>();
    lasting<ToolDocuments>();
    lasting<PickerColours>();
    lasting<LentTools>();
    lasting<StyleLibraries>();
    lasting<FetchedFiles>();
    Zuv::InstallDrawingReader(Zuv::ReadModelDwg);
    typingRules().toolKey = ToolKeyInField;
    // This and the next rule reach into the running application, so the destructor takes the rules
    // back before anything else ends.
    typingRules().documentWindow = [this] { return documentBehindFields(); };
    typingRules().lengthUnit = FrontDisplayUnit;
}

CTessavelApp::~CTessavelApp() {
    typingRules() = {};
    endDocumentsAndParts();
    theApp = nullptr;
}

// Windows go before their documents, and the parts last, so that they are still there while the
// documents end.
void CTessavelApp::endDocumentsAndParts() {
    for (const auto& document : openDocuments) document->dropWindows();
    openDocuments.clear();
    givenUp.clear();
    endParts();
}

// ---- Documents

void CTessavelApp::addDocument(const Zuv::Handle<MacVumoDocument>& document) {
    openDocuments.push_back(document);
}

// Gives up the list's handle, which may have been the last one: a caller that goes on using the
// document needs a handle of its own. A document that isn't in the list changes nothing.
void CTessavelApp::removeDocument(const MacVumoDocument& document) { std::erase(openDocuments, &document); }

int CTessavelApp::nextUntitledNumber() const {
    const auto isTaken = [this](int number) {
        return std::any_of(openDocuments.begin(), openDocuments.end(), [=](const auto& document) {
            int taken = 0;
            return document->getUntitledNumber(taken) && taken == number;
        });
    };
    // With 1 and 3 taken, this stops at 2.
    int number = 1;
    while (isTaken(number)) ++number;
    return number;
}

void CTessavelApp::updateAllDocuments(int changes) {
    // Works on a copy of the list, so that a document may come or go meanwhile without upsetting
    // the loop.
    for (const auto& document : Documents(openDocuments)) document->invalidateViews(changes);
}

// ---- Windows

VumoView* CTessavelApp::frontDocumentView() const {
    for (Window window = Window::first(); window; window = window.next())
        if (window.windowClass() == WindowClass::Document && window.isVisible())
            if (VumoView* view = GetWindowView(window)) return view;
    return nullptr;
}

void CTessavelApp::toggleHiddenPalettes() {
    std::vector<Window> visible;
    for (Window window = Window::first(); window; window = window.next()) {
        // The comparison below relies on the order of the WindowClass values: whatever stands
        // before Floating counts as asking something and stays visible.
        const WindowClass is = window.windowClass();
        const bool asksSomething =
            is < WindowClass::Floating || is == WindowClass::Sheet || is == WindowClass::SheetAlert;
        if (window.isVisible() && !asksSomething && is != WindowClass::Overlay && !GetWindowView(window))
            visible.push_back(window);
    }
    if (visible.empty()) {
        // The list is emptied before the first window shows, so isTemporarilyHidden no longer
        // counts any of them.
        for (const Window window : std::exchange(hiddenPalettes, {})) window.show();
        return;
    }
    // The user may have brought back some of those that were hidden before: the others still wait.
    std::erase_if(hiddenPalettes, [](Window window) { return window.isVisible(); });
    for (const Window window : visible) window.hide();
    // Adds to those still waiting: if A was hidden and the user then showed B, this toggle leaves
    // A and B in the list, and the next one brings back both.
    hiddenPalettes.insert(hiddenPalettes.end(), visible.begin(), visible.end());
}

bool CTessavelApp::isTemporarilyHidden(Window window) const {
    return std::find(hiddenPalettes.begin(), hiddenPalettes.end(), window) != hiddenPalettes.end();
}

// ---- Keys

bool CTessavelApp::matchesShortcut(char32_t character, std::uint32_t modifiers, Key key,
                                   std::uint32_t keyCode) const {
    // The key is an index, so KeyCount itself must not be passed.
    return shortcuts[key].matches(character, modifiers, keyCode);
}

void CTessavelApp::refreshShortcuts() {
    // In the order of the Key enum, since the position here is also the index into shortcuts.
    static constexpr Code commands[KeyCount] = {"undo"_code, "redo"_code, "aDec"_code, "aInc"_code,
                                                "aAdc"_code, "aAin"_code, "dLoc"_code};
    for (std::size_t key = 0; key < KeyCount; ++key) LookupCommandShortcut(commands[key], shortcuts[key]);
}
