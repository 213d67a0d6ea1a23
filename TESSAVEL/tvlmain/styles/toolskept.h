#pragma once

#include <functional>

#include "tvlmain/programpart.h"
#include "tvlmain/pseudocursor/hiding.h"
#include "tvlmain/styles/stylehosts.h"

class TsvStyle;

// Who knows the toolbox and all tools' settings.
class ToolsKeeper : public ProgramPart<ToolsKeeper> {
public:
    // Copies all of them, those that no style would hold included. What it returns puts them back, as often
    // as it is called. The windows wait until it is gone.
    virtual std::function<void()> copyTools() {
        return [] {};
    }
};

// The toolbox and all tools as they are now, for as long as others are loaded; then they come back. Meanwhile
// the program works by itself: the user sees nothing of these tools under the mouse, and none is recorded.
class ToolsKept {
public:
    ToolsKept() : restore_(ToolsKeeper::current().copyTools()) {}
    ~ToolsKept() { restore_(); }
    ToolsKept(const ToolsKept&) = delete;
    ToolsKept& operator=(const ToolsKept&) = delete;

    void putBack() const { restore_(); }  // already now, before the next ones are loaded

private:
    const PseudoCursorHidden hidden_;
    const StyleRecordingPaused unrecorded_;
    const std::function<void()> restore_;
};

// Saves them into the style without the pictures that would show it.
void SaveToolsWithoutPictures(TsvStyle& style);
