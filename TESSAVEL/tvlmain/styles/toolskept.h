#pragma once

#include <functional>

#include "tvlmain/programpart.h"

class TsvStyle;

// Who knows the toolbox and all tools' settings.
class ToolsKeeper : public ProgramPart<ToolsKeeper> {
public:
    // Copies all of them, those that no style would hold included. What it returns puts them back, as often
    // as it is called.
    virtual std::function<void()> copyTools() {
        return [] {};
    }
};

// The toolbox and all tools as they are now, for as long as others are loaded; then they come back.
class ToolsKept {
public:
    ToolsKept() : restore_(ToolsKeeper::current().copyTools()) {}
    ~ToolsKept() { restore_(); }
    ToolsKept(const ToolsKept&) = delete;
    ToolsKept& operator=(const ToolsKept&) = delete;

    void putBack() const { restore_(); }  // already now, before the next ones are loaded

private:
    const std::function<void()> restore_;
};

// Saves them into the style without the pictures that would show it.
void SaveToolsWithoutPictures(TsvStyle& style);
