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

protected:
    friend class FetchingMany;
    virtual void beginMany() {}
    virtual void endMany() {}
};

// Around work that fetches one file after another, as for a document's cutouts. What can't be had is tried
// once and told at the end, all in one; when the user ends one download, he ends those that were to follow.
class FetchingMany {
public:
    FetchingMany() { WebFiles::current().beginMany(); }
    ~FetchingMany() { WebFiles::current().endMany(); }
    FetchingMany(const FetchingMany&) = delete;
    FetchingMany& operator=(const FetchingMany&) = delete;
};
