#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "tessavel/documentwindow/macvumodocument.h"
#include "tessavel/scripts/runreport.h"
#include "zuvcore/handle.h"

// What the scripts of one run share.
struct ScriptState {
    ScriptState();

    // Nothing more is to run: the user has cancelled, or the disk is full.
    bool stop = false;
    std::vector<std::wstring> words;  // of the present line
    RunReport report;

    // A picture couldn't be opened, saved or closed: what follows isn't to be done to another one, nor is it
    // to close the picture. That lasts until the next one opens.
    bool awaitsOpen = false;
    std::vector<Zuv::Handle<MacVumoDocument>> notSaved;  // these stay as they are

    // Pictures with changes that the user hasn't saved, or is making in a dialog, from before the run. No
    // script may lose them.
    std::vector<Zuv::Handle<MacVumoDocument>> unsaved;
    bool leavesUnsavedAlone = false;  // they aren't even to be worked on
    void forgetSaved();               // takes out what has been saved since
};

// Does the commands of the file one after the other, most of them to the front document. An error ends this
// script alone.
void RunScriptFile(ScriptState& state, const std::filesystem::path& script);

// Words stand between blanks; quotes keep those together that hold some.
void SplitScriptLine(ScriptState& state, const std::wstring& line);
