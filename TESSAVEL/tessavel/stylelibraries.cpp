/*
 * Reads the list of style libraries from the preferences at the first request, then hands out
 * plain pointers while its own handles keep them alive.
 */
#include "tessavel/stylelibraries.h"

#include <utility>

#include "platform/files.h"
#include "tvlmain/preferences/preferences.h"
#include "tvlmain/styles/stylelib.h"

StyleLibraries::StyleLibraries() { install(); }
StyleLibraries::~StyleLibraries() = default;

std::vector<StyleLib*> StyleLibraries::openLibraries() {
    // Set before the loop, so a list without a valid library isn't read again either.
    if (!std::exchange(opened, true)) {
        std::vector<StyleLibraryEntry> entries;
        GetStyleLibraryList(entries);
        for (const StyleLibraryEntry& entry : entries) {
            const auto library =
                Zuv::MakeHandle<StyleLib>(Platform::pathFromText(entry.path), StyleLib::Quiet);
            if (library->isValid()) libraries.push_back(library);
        }
    }
    std::vector<StyleLib*> open;
    for (const auto& library : libraries) open.push_back(library.get());
    return open;
}
