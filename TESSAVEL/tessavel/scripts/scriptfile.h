#pragma once

#include <filesystem>
#include <string>
#include <vector>

// What scripts that run one after the other share.
struct ScriptState {
    // Nothing more is to run: the user has cancelled, or something couldn't be saved, and he knows that.
    bool stop = false;
    std::vector<std::wstring> words;     // of the present line
    std::vector<std::wstring> failures;  // the lines that couldn't be done, and why: to be told at the end
};

// Does the commands of the file one after the other, most of them to the front document. An error ends this
// script alone.
void RunScriptFile(ScriptState& state, const std::filesystem::path& script);

// Words stand between blanks; quotes keep those together that hold some.
void SplitScriptLine(ScriptState& state, const std::wstring& line);
