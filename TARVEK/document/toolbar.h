#pragma once

#include "toolkit/commandtoolbar.h"

// The toolbar of a model's window.
class ModelToolbar final : public CommandToolbar {
public:
    static ModelToolbar* create(Platform::Window window);  // null when it can't be made

    explicit ModelToolbar(Platform::Object made);

private:
    void getDefaultIdentifiers(std::vector<std::string>& identifiers) const override;
};
