#pragma once

#include <filesystem>

#include "tvlmain/styles/settingsstore.h"
#include "tvlmain/styles/stylelib.h"

// Base of tests that keep settings in a style. It stands in a library of its own, whose file goes with it.
class TestStyle {
protected:
    ~TestStyle() {
        GlobalSettingsStore() = SettingsStore();
        library = nullptr;
        std::filesystem::remove(file);
    }

    const std::filesystem::path file = std::filesystem::temp_directory_path() / "teststyle.xml";
    Zuv::Handle<StyleLib> library = Zuv::MakeHandle<StyleLib>(file, StyleLib::Create | StyleLib::Quiet);
    TsvStyle* style = library->addCategory(nullptr, L"C")->addStyle(L"S");
};
