#pragma once

#include "tvlmain/styles/stylehosts.h"

// The style libraries that the user's settings name, open from when they are first asked for.
class StyleLibraries final : public StyleBrowser {
public:
    StyleLibraries();
    ~StyleLibraries() override;

    std::vector<StyleLib*> openLibraries() override;

private:
    bool opened = false;
    std::vector<Zuv::Handle<StyleLib>> libraries;
};
