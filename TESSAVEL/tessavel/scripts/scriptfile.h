#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "tessavel/documentwindow/macvumodocument.h"
#include "zuvcore/handle.h"

// What the scripts of one run share.
struct ScriptState {
    ScriptState();

    // Nothing more is to run: the user has cancelled, or something couldn't be saved, and he knows that.
    bool stop = false;
    std::vector<std::wstring> words;     // of the present line
    std::vector<std::wstring> failures;  // what couldn't be done, and why: to be told at the end

    // Pictures with changes that the user hasn't saved, from before the run. No script may lose them.
    std::vector<Zuv::Handle<MacVumoDocument>> unsaved;
    bool leavesUnsavedAlone = false;  // they aren't even to be worked on
    void forgetSaved();               // takes out what has been saved since
};

// Does the commands of the file one after the other, most of them to the front document. An error ends this
// script alone.
void RunScriptFile(ScriptState& state, const std::filesystem::path& script);

// Words stand between blanks; quotes keep those together that hold some.
void SplitScriptLine(ScriptState& state, const std::wstring& line);
