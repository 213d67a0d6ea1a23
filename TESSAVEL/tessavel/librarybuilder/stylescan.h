#pragma once

#include <deque>
#include <filesystem>
#include <functional>
#include <string>
#include <vector>

#include "zuvcore/handle.h"

class StyleCat;
class StyleLib;
class TsvStyle;

// Goes through a folder and those in it, and makes a style of each picture there: one category for each
// folder. It does one entry at a time, so that windows stay alive meanwhile.
class StyleScan {
public:
    // Fills a new style with the file. False when it can't.
    using Make = std::function<bool(TsvStyle& style, const std::wstring& path)>;
    // Whether styles can be made of such a file.
    using Takes = std::function<bool(const std::filesystem::path& file)>;

    StyleScan(Zuv::Handle<StyleLib> itsLibrary, std::filesystem::path itsSource, Takes takesFile,
              Make makeStyle);

    void count();  // the files, unless the user cancels
    // The next entry. False when there is none left; the function hears the name of a style before it is
    // made.
    bool next(const std::function<void(const std::wstring& name)>& tell);

    int total() const { return fileCount; }
    int percent() const { return fileCount > 0 ? int(100L * done / fileCount) : 0; }
    StyleLib& target() const { return *library; }
    // Those that can't be read, from the folder on. They have no styles.
    const std::vector<std::filesystem::path>& damaged() const { return damagedFiles; }

private:
    struct Folder {
        std::filesystem::path path;
        std::vector<std::filesystem::directory_entry> entries;  // in the order of their names
    };
    static Folder read(const std::filesystem::path& path);
    static bool isFolder(const std::filesystem::directory_entry& entry);

    void addStyle(const std::filesystem::path& file, const std::function<void(const std::wstring&)>& tell);
    StyleCat* categoryFor(const std::filesystem::path& folder);

    const Zuv::Handle<StyleLib> library;
    const std::filesystem::path source;
    const Takes takes;
    const Make make;

    std::deque<std::filesystem::path> pending;  // folders that are still to be read
    Folder folder;                              // the one that is being gone through
    std::size_t position = 0;                   // in it
    StyleCat* category = nullptr;               // for its files, once there is one
    int fileCount = 0, done = 0;
    std::vector<std::filesystem::path> damagedFiles;
};
