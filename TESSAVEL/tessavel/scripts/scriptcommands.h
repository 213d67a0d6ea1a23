#pragma once

#include <filesystem>
#include <string>

#include "zuvcore/errors.h"

class MacVumoDocument;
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

// Its changes go to its file, if there are some. False when they can't: an alert has said why, and
// nothing is asked.
bool SaveUnasked(MacVumoDocument& document, ScriptState& state);
// Drops its changes.
void CloseUnasked(MacVumoDocument& document, ScriptState& state);
