/*
 * Gives CommandToolbar a class identifier of its own and a default set of items, grouped by
 * separators.
 */
#pragma once

#include "toolkit/commandtoolbar.h"

// The toolbar of a model's window.
class ModelToolbar final : public CommandToolbar {
public:
    static constexpr const char* ClassId = "tarvek.toolbar.main";
    explicit ModelToolbar(Platform::Object made);

private:
    void getDefaultIdentifiers(std::vector<std::string>& identifiers) const override;
};
