#pragma once

#include <string>
#include <vector>

#include "tvlmain/styles/tsvstyle.h"
#include "zuvcore/handle.h"

class StyleLib;

struct MultiFillSettings {
    std::wstring library;   // its name, among the open ones
    std::wstring category;  // its path, with all that is below it; empty: the whole library
    bool suspendDrawing = false;
    bool selectLast = false;  // the tools end with the settings of the last style
};

// What a run does, in its order: by the paths of the categories, and in each by the names of the styles.
struct MultiFillList {
    enum Problem { None, NoLibrary, NoCategory, NothingToApply };

    explicit MultiFillList(const MultiFillSettings& settings);

    Problem problem = None;
    std::vector<Zuv::Handle<TsvStyle>> styles;
    int applied = 0;             // how many of them do something to the picture
    Zuv::Handle<TsvStyle> last;  // of the uppermost category that has any
};

// Whether the style paints or is a command. All others only set up tools.
bool IsAppliedStyle(TsvStyle& style);

// Says why nothing can be done. Nothing for None.
void ReportMultiFillProblem(const MultiFillSettings& settings, MultiFillList::Problem problem);
