#pragma once

#include <filesystem>
#include <string>

#include "zuvcore/errors.h"

class MacVumoDocument;
class VumoView;
struct ScriptState;

// Says why a line couldn't be done. The script goes on.
class LineFailed : public Zuv::ZuvError {
public:
    using ZuvError::ZuvError;
};

std::wstring FailedToRead(const std::filesystem::path& file, int status);

// What the words of the present line say, if they begin with a command. Files that it names are looked for
// from the folder on.
void DoScriptCommand(ScriptState& state, const std::filesystem::path& folder);

// Before a style library is used: an open one whose file has changed, and that has unsaved changes itself, is
// a LineFailed.
void CheckLibrary(const std::filesystem::path& file);

// As its file is now: what is open without unsaved changes may be older. Null when it can't be read: an alert
// has said why.
VumoView* OpenUnasked(const std::filesystem::path& file);
// Its changes go to its file, if there are some. False when they can't: an alert has said why, and
// nothing is asked.
bool SaveUnasked(MacVumoDocument& document, ScriptState& state);
// Drops its changes.
void CloseUnasked(MacVumoDocument& document, ScriptState& state);
