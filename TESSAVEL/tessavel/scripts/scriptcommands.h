#pragma once

#include <filesystem>
#include <span>
#include <string>

#include "zuvcore/errors.h"

class MacVumoDocument;

enum class ScriptStep {
    Done,        // or it is no command, and nothing happened
    EndsScript,  // what follows would be done to another document than it is meant for
    StopsAll,    // the user knows why
};

// Says why a line couldn't be done. The script goes on.
class LineFailed : public Zuv::ZuvError {
public:
    using ZuvError::ZuvError;
};

std::wstring FailedToRead(const std::filesystem::path& file, int status);

// The words of one line. Files that it names are looked for from the folder on.
ScriptStep DoScriptCommand(std::span<const std::wstring> words, const std::filesystem::path& folder);

// Its changes go to its file, if there are some. False when they can't: the user knows, and is asked nothing.
bool SaveUnasked(MacVumoDocument& document);
