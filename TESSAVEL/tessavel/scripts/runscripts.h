#pragma once

#include <filesystem>
#include <string>
#include <vector>

using ScriptFiles = std::vector<std::filesystem::path>;
using ScriptFailures = std::vector<std::wstring>;

void RunScriptCommand();          // asks for scripts, and runs them on the front document
void RunScriptOnFolderCommand();  // asks for folders, too

// All documents in the folder and in those within it are opened, worked on, saved and closed, with each
// script anew. True when nothing more is to run.
// Lines that couldn't be done are added to the failures.
bool RunScriptsOnFolder(const ScriptFiles& scripts, const std::filesystem::path& folder,
                        ScriptFailures& failures);
bool RunScriptsOnDocument(const ScriptFiles& scripts, const std::filesystem::path& file,
                          ScriptFailures& failures);
