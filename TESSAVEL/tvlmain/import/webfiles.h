#pragma once

#include <filesystem>
#include <string>

#include "tvlmain/programpart.h"

// Files on the web, which the program fetches for the engine.
class WebFiles : public ProgramPart<WebFiles> {
public:
    // Where it lies on this computer now. False when it can't be had, which the user knows then.
    virtual bool fetch(const std::wstring& /*address*/, std::filesystem::path& /*file*/) { return false; }
};
