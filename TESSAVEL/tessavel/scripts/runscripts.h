#pragma once

#include <filesystem>
#include <string>
#include <vector>

using ScriptFiles = std::vector<std::filesystem::path>;
struct ScriptState;

void RunScriptCommand();          // asks for scripts, and runs them on the front document
void RunScriptOnFolderCommand();  // asks for folders, too

// All documents in the folder and in those within it are opened, worked on, saved and closed, with each
// script anew. True when nothing more is to run. What is open with unsaved changes is left alone.
bool RunScriptsOnFolder(const ScriptFiles& scripts, const std::filesystem::path& folder, ScriptState& state);
bool RunScriptsOnDocument(const ScriptFiles& scripts, const std::filesystem::path& file, ScriptState& state);
