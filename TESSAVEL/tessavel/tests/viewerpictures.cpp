#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/testing/session.h"
#include "tvlmain/document/document.h"

namespace fs = std::filesystem;

namespace {

class ViewerPictures : public testing::Test, protected Testing::Session {};

// The viewer runs beside the program, without a window.
TEST_F(ViewerPictures, PictureOfAModelKnowsItsMaterials) {
    const fs::path model = fs::path(TEST_DATA) / "../../../samples/room.3ds";
    const fs::path picture = fs::temp_directory_path() / "rendered.vmx";
    const auto render = [&](const fs::path& from) {
        const std::string words = " -quit '" + from.string() + "' '' 400 300 '" + picture.string() + "'";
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
    });
    fs::remove(picture);
}

}  // namespace
