#pragma once

#include <filesystem>
#include <vector>

#include "tvlmain/preferences/preferences.h"
#include "tvlmain/styles/stylehosts.h"
#include "tvlmain/styles/stylelib.h"

// The open style libraries. Those that were open when the program last ended open again when somebody first
// asks for one.
class StyleLibraries final : public StyleBrowser {
public:
    StyleLibraries();
    ~StyleLibraries() override;

    std::vector<StyleLib*> openLibraries() override;
    void forget(const StyleItem& item) override;
    void fileReplaced(const std::filesystem::path& file) override;

    // Null when the file can't be read. The user knows why.
    StyleLib* open(const std::filesystem::path& file, bool locked = false);
    // Of several with its name, tools and scripts find this one from now on.
    void prefer(StyleLib& library);
    // A new one with one category, in place of what the file held. Null when it can't be written.
    StyleLib* create(const std::filesystem::path& file);
    // False when its changes can't be written: it stays open, and the user knows.
    bool close(StyleLib& library);

    // They outlast the program even when it is killed, and so do pasted ones. Other changes of libraries wait
    // until these are closed.
    void keepNewStyles(const StyleCat& category) const;

    // Writes all changes. False when a library can't be written, and the user doesn't want to lose its
    // changes.
    bool saveBeforeQuitting();
    // For the next start. Without the browser's window it begins where this one did.
    void saveState(const StyleItem* current) const;
    void saveState();

    StyleItem* startingPlace();  // where the last run ended: a library or category, or null

private:
    void restore();

    bool restored = false;
    std::vector<Zuv::Handle<StyleLib>> libraries;
    std::vector<Zuv::Handle<StyleLib>> givenUp;  // their changes go when the program ends
    Zuv::Handle<StyleLib> startingLibrary;
    std::vector<StyleLibraryEntry>
        outOfReach;  // on disks that don't answer or aren't there: the next start looks for them again
};
