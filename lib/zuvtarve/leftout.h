#pragma once

#include <set>
#include <string>

namespace Zuv {

// What a file holds, or names, and its model doesn't have.
struct LeftOut {
    // Of drawings
    int solids = 0;           // with curved surfaces, mostly
    int ofOtherPrograms = 0;  // that only they know how to draw
    int damaged = 0;

    // Pictures for its surfaces that can't be found or read.
    std::set<std::wstring> pictures;
    void addPicture(std::wstring_view path);  // as the file has it

    std::wstring text() const;  // for the user; empty when nothing is missing
};

}  // namespace Zuv
