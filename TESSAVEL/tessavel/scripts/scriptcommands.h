#pragma once

#include <filesystem>
#include <string>

#include "zuvcore/errors.h"

class MacVumoDocument;
struct ScriptState;

enum class ScriptStep {
    Done,        // or it is no command, and nothing happened
    EndsScript,  // what follows would be done to another document than it is meant for
    StopsAll,    // an alert has said why
};

// Says why a line couldn't be done. The script goes on.
class LineFailed : public Zuv::ZuvError {
public:
    using ZuvError::ZuvError;
};

std::wstring FailedToRead(const std::filesystem::path& file, int status);

// What the words of the present line say. Files that it names are looked for from the folder on.
ScriptStep DoScriptCommand(const ScriptState& state, const std::filesystem::path& folder);

// Its changes go to its file, if there are some. False when they can't: an alert has said why, and
// nothing is asked.
bool SaveUnasked(MacVumoDocument& document);
