#pragma once

#include <cstdint>
#include <filesystem>
#include <memory>
#include <string>
#include <typeindex>
#include <utility>
#include <vector>

#include "toolkit/eventhandler.h"
#include "toolkit/recentfiles.h"

// The base of a program's application object: one for each run. It owns what lasts the whole run. Main thread
// only.
class ProgramApp : public EventHandler {
public:
    ProgramApp();
    ~ProgramApp() override;

    // ---- What lasts the whole run: windows, dialogs, settings
    //
    //     TheApp().lasting<LayerManager>().show();
    //
    // makes the one LayerManager on first use. It goes after the event loop has ended, the last made first.

    template <class Part>
    Part& lasting() {
        if (Part* made = ifMade<Part>()) return *made;
        auto part = std::make_shared<Part>();  // may use others, which then outlive it
        lastingParts.emplace_back(typeid(Part), part);
        return *part;
    }
    // The same if somebody has used it already, else null.
    template <class Part>
    Part* ifMade() const {
        return static_cast<Part*>(findLasting(typeid(Part)));
    }

    void addRecentFile(const std::filesystem::path& file) { recentFiles.add(file); }
    RecentFileList recentFiles;

    // ---- Numbers as the user writes them

    std::wstring localiseNumberText(const std::wstring& text) const;
    std::wstring delocaliseNumberText(const std::wstring& text) const;

    // ---- State that others read

    bool active = false;  // the user is working with this program
    bool shiftHeld = false, controlHeld = false, optionHeld = false;

protected:
    // Once the event loop has ended. What still shows goes first: a dialog may hold on to a document.
    void endParts();
    void noteHeldKeys(std::uint32_t modifiers);

private:
    void* findLasting(std::type_index type) const;

    std::vector<std::pair<std::type_index, std::shared_ptr<void>>> lastingParts;
    const wchar_t decimalSeparator;
};
