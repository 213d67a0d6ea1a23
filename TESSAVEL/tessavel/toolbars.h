/*
 * Declares a command toolbar that adds only its class identifier and its default items to the base
 * class.
 */
#pragma once

#include "toolkit/commandtoolbar.h"

// That of the style browser.
class TessavelBrowserToolbar final : public CommandToolbar {
public:
    static constexpr const char* ClassId = "tessavel.toolbar.browser";
    explicit TessavelBrowserToolbar(Platform::Object made);

private:
    void getDefaultIdentifiers(std::vector<std::string>& identifiers) const override;
};
