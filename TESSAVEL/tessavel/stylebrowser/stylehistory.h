#pragma once

#include <string>
#include <vector>

#include "tvlmain/styles/stylelib.h"

// The categories that the user has looked at in the style browser, the oldest first, with the style that was
// selected there last. Categories and styles are kept by their names, so that they are found again after
// their library was read anew.
class StyleBrowserHistory {
public:
    // What is newer than the present entry goes.
    void record(const StyleCat& category, const TsvStyle* style);

    bool canGo(int steps) const;  // -1 is back, 1 forward
    struct Place {
        StyleCat* category = nullptr;  // null when there is none any more
        TsvStyle* style = nullptr;     // may be null
    };
    Place go(int steps);

    void forgetMissing();  // closed libraries, and categories that were deleted
    // Before a category takes that path.
    void rename(const StyleCat& category, const std::wstring& newPath);

private:
    struct Entry {
        Zuv::Handle<StyleLib> library;
        std::wstring category, style;
    };

    std::vector<Entry> entries;
    std::size_t present = 0;
};
