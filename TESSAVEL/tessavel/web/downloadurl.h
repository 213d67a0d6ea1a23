#pragma once

#include <filesystem>
#include <map>
#include <set>
#include <string>

#include "tvlmain/import/webfiles.h"

// Fetches a file from the web, by http or https, while a small window shows how far it is. Escape ends it.
// False when there is no file: the user knows why, unless it was he who ended it.
//
// With showDetails the window names the address, too. With useCache a file that was fetched already in this
// run is taken as it is. The files go when the program ends.
bool DownloadURL(const std::wstring& address, std::filesystem::path& file, bool showDetails, bool useCache);

// The engine's way to them.
class FetchedFiles final : public WebFiles {
public:
    FetchedFiles() { install(); }
    void announce(const std::vector<std::wstring>& addresses) override;
    bool fetch(const std::wstring& address, std::filesystem::path& file) override;

private:
    void beginMany() override;
    void endMany() override;

    // Since the outermost FetchingMany.
    struct Many {
        std::map<std::wstring, std::wstring> failures;  // by address: what the user is to know
        std::set<std::wstring> silentHosts;             // to wait for them once is enough
        bool isEnded = false;                           // by the user
    };
    Many many;
    int depth = 0;
};
