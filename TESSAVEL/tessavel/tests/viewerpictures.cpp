/*
 * Runs the viewer as a process of its own with -quit and checks what it leaves behind: an exit
 * code, a picture file and materials that can be looked up by pixel. The first test goes through
 * command lines that must fail in a certain way, then one that works. The second opens a rendered
 * picture in the program, renders it again behind the program's back and checks when the open
 * document is read anew. Both take the sample room.3ds and write to the temporary folder.
 */
#include <gtest/gtest.h>
#include <sys/wait.h>

#include <cstdlib>
#include <cstring>
#include <filesystem>

#include "platform/input.h"
#include "platform/testing/driver.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/properties/fileproperties.h"
#include "tessavel/testing/session.h"
#include "tvlmain/document/document.h"

using namespace Platform::Testing;
namespace fs = std::filesystem;

namespace {

class ViewerPictures : public testing::Test, protected Testing::Session {};

// Nobody is there to close a window, or to see that a picture is another one.
TEST(ViewerInAScript, EndsWithAnErrorWhenItCantDoAsAsked) {
    const fs::path model = fs::path(TEST_DATA) / "../../../samples/room.3ds",
                   picture = fs::temp_directory_path() / "rendered";
    // The words themselves are wrong for code 2, such as a size given as 640x480 instead of two
    // numbers. With code 1 the same form was understood but couldn't be carried out.
    constexpr int failed = 1, misspelt = 2;
    const struct {
        std::string words;
        int code;
    } cases[] = {
        {"-quit -shadow MODEL", misspelt},
        {"-quit MODEL '' 640x480 FILE.vmx", misspelt},
        {"-quit MODEL", misspelt},
        {"-quit MODEL plan 64 48 FILE.vmx", failed},
        {"-quit MODEL '' 64 48 FILE.JPEG", failed},
        {"-quit MODEL '' 64 48 FILE.vmp", failed},
        {"-quit MODEL '' 64 48 FILE.3DS", failed},  // a slip in a loop would write over all models
        {"-quit MODEL '' 64 48 FILE.vmx", 0},
    };
    // The words are copied, as the table is constant and the paths are put in here. What follows
    // FILE stays, so FILE.vmx becomes rendered.vmx in the temporary folder.
    for (auto [words, code] : cases) {
        for (const auto& [name, path] : {std::pair("MODEL", model), {"FILE", picture}})
            if (const std::size_t at = words.find(name); at != words.npos)
                words.replace(at, std::strlen(name), path);
        // The result of system is a wait status, so the exit code has to be taken out of it before
        // it can be compared.
        const int status = std::system((TARVEK_PROGRAM " " + words).c_str());
        EXPECT_TRUE(WIFEXITED(status) && WEXITSTATUS(status) == code) << words;
    }
    // Removing gives true only if there was a file, so this checks the one success and tidies up
    // in one step.
    EXPECT_TRUE(fs::remove(picture.string() + ".vmx"));
    for (const char* other : {".JPEG", ".vmp", ".3DS"}) EXPECT_FALSE(fs::exists(picture.string() + other));
}

// The viewer runs beside the program, without a window.
TEST_F(ViewerPictures, PictureOfAModelKnowsItsMaterials) {
    const fs::path model = fs::path(TEST_DATA) / "../../../samples/room.3ds";
    const fs::path picture = fs::temp_directory_path() / "rendered.vmx";
    // Gives the raw status, where 0 means success. Each successful call replaces the same picture,
    // which is how the open document comes to differ from its file.
    const auto render = [&](const fs::path& from, const std::string& size = "400 300") {
        const std::string words = " -quit '" + from.string() + "' '' " + size + " '" + picture.string() + "'";
        return std::system((TARVEK_PROGRAM + words).c_str());
    };
    EXPECT_NE(render("missing.3ds"), 0);
    ASSERT_EQ(render(model), 0);
    runProgram([&] {
        const VumoView* view = app.openDocumentFile(picture);
        ASSERT_TRUE(view);
        const VumoDocument& document = view->document();
        const auto materialAt = [&](int x, int y) {
            return document.materialNameCopy(document.baseMaterialAt(x, y));
        };
        EXPECT_EQ(materialAt(250, 230), L"Oak floor");
        EXPECT_EQ(materialAt(90, 130), L"Blue wall");

        // Rendered anew while it is open, it is read again when the user agrees: its window may have the only
        // copy of what was painted.
        ASSERT_EQ(render(model, "200 150"), 0);
        ShowDocumentDialog<FileProperties>(*app.frontDocumentView());
        EXPECT_EQ(app.openChosenFile(picture), view) << "nor behind a sheet";
        key(Platform::KeyChar::Escape);
        settle();
        // Button 2 declines, so the second round still finds a width of 400. Button 1 agrees, and
        // after the loop the width is the 200 of the new picture.
        for (const int button : {2, 1}) {
            EXPECT_EQ(document.width(), 400);
            bool wasAsked = false;
            whenAsked([&] {
                EXPECT_EQ(app.openChosenFile(picture), view) << "no question behind a dialog";
                wasAsked = answer(button);
            });
            EXPECT_EQ(app.openChosenFile(picture), view);
            EXPECT_TRUE(wasAsked);
        }
        EXPECT_EQ(document.width(), 200);
        EXPECT_EQ(app.openChosenFile(picture), view) << "without a question";
    });
    fs::remove(picture);
}

}  // namespace
