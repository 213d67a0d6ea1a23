#pragma once

#include <filesystem>
#include <optional>

#include "platform/menu.h"
#include "toolkit/prefstore.h"

// The files that the user opened or saved last, kept in the preferences and listed in a menu. They are found
// again when they were renamed in their folder; what is gone or in the trash isn't listed, nor, for as long
// as it doesn't answer, what lies on a disk that is out of reach.
class RecentFileList {
public:
    void add(const std::filesystem::path& file);  // or moves it to the top
    int count();
    void clearAll();

    // Lists them in the menu, the latest first. Its last item stays when it is the one that clears the list
    // (command "cLme").
    void fillMenu(Platform::Menu menu);
    // The file that this item of the filled menu stands for, counted from 1.
    std::optional<std::filesystem::path> resolve(int item) const;

private:
    void load();

    RecentAliases files;  // the oldest first
    RecentAliases shown;  // the menu's items
    bool loaded = false;
};
