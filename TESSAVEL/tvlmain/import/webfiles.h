#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "tvlmain/programpart.h"

// Files on the web, which the program fetches for the engine.
class WebFiles : public ProgramPart<WebFiles> {
public:
    // Addresses that one style library names, or one document: the user is asked once for all of them, before
    // the first file is fetched.
    virtual void announce(const std::vector<std::wstring>& /*addresses*/) {}
    // Where it lies on this computer now. False when it can't be had, which the user knows then,
    // or when he doesn't want it.
    virtual bool fetch(const std::wstring& /*address*/, std::filesystem::path& /*file*/) { return false; }
};
