#pragma once

#include "toolkit/commandtoolbar.h"

// That of the style browser.
class TessavelBrowserToolbar final : public CommandToolbar {
public:
    explicit TessavelBrowserToolbar(Platform::Object made);

    // For a window, which disposes of the object after itself. Null when it can't be made.
    static TessavelBrowserToolbar* create(Platform::Window window);

private:
    void getDefaultIdentifiers(std::vector<std::string>& identifiers) const override;
};
