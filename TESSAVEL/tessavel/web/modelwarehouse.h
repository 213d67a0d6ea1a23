#pragma once

#include <filesystem>
#include <string>

#include "tvlmain/programpart.h"

// A place on the web with 3D models. What knows one derives from this and installs itself; there is none yet.
class ModelWarehouse : public ProgramPart<ModelWarehouse> {
public:
    virtual bool isThere() { return false; }
    // Has the user choose a model, in windows of its own. The file that was fetched; nothing when he chose
    // none.
    virtual std::filesystem::path browseModal() { return {}; }
};

// Has the user choose a model and save it as a SketchUp file. Its path; nothing without one.
std::wstring BrowseModelWarehouse();
