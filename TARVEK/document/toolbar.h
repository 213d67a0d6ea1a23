#pragma once

#include "toolkit/commandtoolbar.h"

// The toolbar of a model's window.
class ModelToolbar final : public CommandToolbar {
public:
    static void create(Platform::Window window);

    explicit ModelToolbar(Platform::Object made);

private:
    void getDefaultIdentifiers(std::vector<std::string>& identifiers) const override;
};
