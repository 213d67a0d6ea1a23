#pragma once

#include <array>
#include <cstdint>
#include <filesystem>
#include <string>
#include <utility>
#include <vector>

#include "platform/menu.h"
#include "platform/window.h"
#include "toolkit/programapp.h"
#include "zuvcore/handle.h"

class MacVumoDocument;
struct NewDocumentParams;
class VumoView;

// The application object, made in main and reached through TheApp(). It keeps the open documents and answers
// the commands that no window has taken.
class CTessavelApp : public ProgramApp {
public:
    CTessavelApp();
    ~CTessavelApp() override;

    int run();  // until the user quits; the program's exit code
    // Shows the palettes, once. Files that wait to be opened come after it.
    void finishStartUp();
    bool hasStarted() const { return started; }

    // ---- Documents, in the order in which they were opened

    using Documents = std::vector<Zuv::Handle<MacVumoDocument>>;
    const Documents& documents() const { return openDocuments; }
    void addDocument(const Zuv::Handle<MacVumoDocument>& document);
    void removeDocument(const MacVumoDocument& document);
    int nextUntitledNumber() const;  // the lowest that no document without a file has

    // Shows the file's window, which may be there already. Null when it can't be opened: the user knows why.
    VumoView* openDocumentFile(const std::filesystem::path& file);
    // For the user, who may want to see what the viewer has written into an open file meanwhile.
    VumoView* openChosenFile(const std::filesystem::path& file);
    VumoView* newDocument(const NewDocumentParams& params);  // the same
    void showOpenDialog();
    // For the user: the file belongs to another document that is open. Nothing when it doesn't.
    std::wstring whyNotToOverwrite(const std::filesystem::path& file, const MacVumoDocument* by) const;

    void updateAllDocuments(int changes);  // has all views that show one of the channels drawn anew

    // These ask about each modified document in turn. Whoever asks calls documentClosed when its document has
    // been dealt with, and the one that is under way goes on; or it cancels it.
    void quit();
    void closeAll();
    void saveAll();
    void documentClosed(const MacVumoDocument& document);
    void cancelQuit();
    void cancelCloseAll();
    void cancelSaveAll();
    bool isQuitting() const { return quitting; }
    bool isClosingAll() const { return closingAll; }
    bool isSavingAll() const { return savingAll; }

    // ---- Windows

    VumoView* frontDocumentView() const;  // of the frontmost document window that has one, else null
    void toggleHiddenPalettes();          // hides all palettes, or shows those that it has hidden
    bool isTemporarilyHidden(Platform::Window window) const;

    // ---- Keys that also work where menus don't reach

    enum Key {
        UndoKey,
        RedoKey,
        DecreaseKey,
        IncreaseKey,
        AlternateDecreaseKey,
        AlternateIncreaseKey,
        LockDisplayKey,
        KeyCount
    };
    bool matchesShortcut(char32_t character, std::uint32_t modifiers, Key key,
                         std::uint32_t keyCode = 0) const;
    void refreshShortcuts();  // takes them from the menus, where the user may have changed them

    // ---- State that others read

    const std::wstring version, productName, systemText;  // the last one names the desktop's system
    const bool debug, timing;  // environment variables TESSAVELDEBUG and TESSAVELTIMING
    // The program itself changes settings or loads something on trial: nothing is to be reported.
    bool quiet = false;
    bool spaceHeld = false;  // the mouse drags documents

private:
    void listen();  // to all that reaches the application
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    Platform::Status processCommand(const Platform::Event& event);
    Platform::Status updateCommand(const Platform::Event& event);
    Platform::Status handleKey(const Platform::Event& event);
    void noteModifiers(std::uint32_t modifiers);
    static bool isTyping();                         // the keys go to a text field
    Platform::Window documentBehindFields() const;  // gets the commands chosen while somebody types
    void relabelMenu(Platform::Menu menu);
    void printFiles(const std::vector<std::filesystem::path>& files);

    void quitNext();
    void endLoop();

    void endDocumentsAndParts();

    Documents openDocuments;
    Documents givenUp;  // their changes go when the program quits: the user has said so
    bool running = false, started = false;
    bool quitting = false, closingAll = false, savingAll = false;
    std::array<Platform::MenuShortcut, KeyCount> shortcuts;
    std::vector<Platform::Window> hiddenPalettes;
};

CTessavelApp& TheApp();

// Makes a tool's settings change without alerts while it lives.
class QuietApp {
public:
    QuietApp() : before(std::exchange(TheApp().quiet, true)) {}
    ~QuietApp() { TheApp().quiet = before; }
    QuietApp(const QuietApp&) = delete;
    QuietApp& operator=(const QuietApp&) = delete;

private:
    const bool before;
};
