/*
 * Gives the multi-fill tests a style library of their own in a temporary file, and short ways to
 * fill and use it. The constructor writes the empty library and closes it; a test then calls
 * openLibrary inside the running program, adds styles, calls choose and clicks. The helpers that
 * touch categories go through the library pointer, so openLibrary has to come first.
 */
#pragma once

#include <gtest/gtest.h>

#include <filesystem>

#include "platform/testing/driver.h"
#include "tessavel/stylebrowser/stylebrowser.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tessavel/tools/multifill/setmultifill.h"
#include "tessavel/tools/toolbox.h"
#include "tvlmain/styles/stylelib.h"

// Red sits in the lowest byte and blue in the highest, the reverse of the usual web notation.
constexpr int Red = 0x0000FF, Green = 0x00FF00, Blue = 0xFF0000;  // as styles store them

class MultiFillTool : public testing::Test, protected ::Testing::Session {
protected:
    MultiFillTool() {
        // The file name is fixed, so a file left by an earlier run has to go before a new library
        // is made.
        std::filesystem::remove(file);
        const auto made = Zuv::MakeHandle<StyleLib>(file, StyleLib::Create | StyleLib::Quiet);
        made->setName(L"Fills");
        made->close();
    }
    ~MultiFillTool() override {
        // The session ends before its library file is deleted.
        endSession();
        std::filesystem::remove(file);
    }

    void openLibrary() {
        library = OpenStyleLibrary(file);
        // A failed ASSERT leaves only this function; the test body itself goes on.
        ASSERT_TRUE(library);
    }
    // Makes the category when it isn't there yet, so tests can name categories freely.
    StyleCat& category(const wchar_t* path) {
        StyleCat* const found = library->findCategory(path);
        return found ? *found : *library->addCategory(nullptr, path);
    }
    TsvStyle& addStyle(const wchar_t* in, const wchar_t* name, const wchar_t* toolbox, int colour) {
        TsvStyle& style = *category(in).addStyle(name);
        style.setVersion(4);
        style.setInt(L"FldAvail", 0xFF);
        style.setInt(L"FldActive", 0xFF);
        style.setString(L"Toolbox\\ToolState", toolbox);
        style.setInt(L"Toolbox\\Col", colour);
        // Read last, when all the keys above are set. A test that sets more keys afterwards has to
        // read them again.
        style.readStyleKeys();
        return style;
    }
    TsvStyle& addCommand(const wchar_t* in, const wchar_t* name, int command) {
        TsvStyle& style = *category(in).addStyle(name);
        style.setInt(L"Command", command);
        style.readStyleKeys();
        return style;
    }
    void choose(const wchar_t* categoryName) {
        ChooseTool(ToolMode::MultiFill);
        MultiFillPanel()->settings.setLibrary(library);
        // Null leaves the tool without a category; a name that is new creates an empty one.
        MultiFillPanel()->settings.setCategory(categoryName ? &category(categoryName) : nullptr);
    }
    static void clickMiddle(const VumoView& view) {
        Platform::Testing::click(
            ::Testing::onWorkspace(view, view.document().width() / 4, view.document().height() / 4));
    }

    const std::filesystem::path file = std::filesystem::temp_directory_path() / "multifill.xml";
    StyleLib* library = nullptr;
};

// Their tools, as styles hold them.
constexpr const wchar_t* Fill = L"2003,0,1,0,0,0";
constexpr const wchar_t* Brush = L"2001,0,1,0,0,0";
