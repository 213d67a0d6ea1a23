/*
 * Checks the help palette and its pages: that the page follows the tool, that a new picture opens
 * beside the window, and that links lead somewhere. The tests that need the palette show it inside
 * runProgram and most read the name of its page's file through shown; the one for dead links reads
 * the files under help directly.
 */
#include "tessavel/helpassistant/helpassistant.h"

#include <gtest/gtest.h>

#include "platform/files.h"
#include "platform/program.h"
#include "platform/testing/driver.h"
#include "platform/webview.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tessavel/tools/toolcommands.h"

using namespace Platform;
using namespace Platform::Testing;
namespace fs = std::filesystem;

namespace {

class HelpPages : public testing::Test, protected ::Testing::Session {
protected:
    // Found anew at each call, by the number 1 under which the palette attaches its page.
    static Control page() {
        return Control(TheApp().lasting<HelpAssistant>().window().findControl({program().signature, 1}));
    }
    static std::string shown() { return shownPage(page()).filename(); }
};

TEST_F(HelpPages, FollowTheToolAndEachHasOne) {
    runProgram([&] {
        TheApp().lasting<HelpAssistant>().show();
        ASSERT_TRUE(page().isVisible());
        for (const ToolChoice& choice : ToolChoices()) {
            if (!choice.isAvailable()) continue;
            choice.choose(false);
            EXPECT_EQ(shown(), "applicator_" + std::to_string(HelpPageNumber()) + ".htm") << choice.buttonId;
        }
        ChooseTool(ToolMode::Fill);
        {
            // quiet lives only in this block, and Fill is back before it ends.
            const QuietToolbox quiet;
            ChooseTool(ToolMode::Brush);
            EXPECT_EQ(shown(), "applicator_2003.htm") << "the program itself changes tools";
            ChooseTool(ToolMode::Fill);
        }
    });
}

TEST_F(HelpPages, StayInSightBesideANewPicture) {
    runProgram([&] {
        auto& assistant = TheApp().lasting<HelpAssistant>();
        assistant.show();
        ::Testing::openRoom();
        const Bounds help = assistant.window().bounds(WindowPart::Structure),
                     picture = app.frontDocumentView()->window().bounds(WindowPart::Structure);
        EXPECT_GE(picture.left, help.right);
    });
}

TEST_F(HelpPages, HaveNoLinkThatLeadsNowhere) {
    for (const auto& entry : fs::recursive_directory_iterator(resource("help"))) {
        if (entry.path().extension() != ".htm" && entry.path().extension() != ".html") continue;
        std::string text;
        ASSERT_EQ(readFile(entry.path(), text), NoError);
        for (const std::string attribute : {"href=\"", "src=\""})
            for (std::size_t at = 0; (at = text.find(attribute, at)) != text.npos;) {
                // For href="tools.html#fill" the target is tools.html. For href="#top" it is
                // empty, and the page's own folder is looked up, which exists.
                at += attribute.size();
                std::string target = text.substr(at, text.find_first_of("\"#", at) - at);
                // File names on the disk have spaces where the link has %20.
                for (std::size_t space; (space = target.find("%20")) != target.npos;)
                    target.replace(space, 3, 1, ' ');
                if (target.starts_with("http")) continue;
                EXPECT_TRUE(fs::exists(entry.path().parent_path() / target))
                    << entry.path() << ": " << target;
            }
    }
}

TEST_F(HelpPages, LinksOpenInPlaceByAClick) {
    runProgram([&] {
        TheApp().lasting<HelpAssistant>().show();
        ChooseTool(ToolMode::Pan);
        ASSERT_EQ(shown(), "applicator_2005.htm");
        // Its last words are a link.
        const Rect bounds = page().bounds();
        // Clicks in a grid from the bottom upwards, 8 apart in height and 30 across, since the
        // link's exact place depends on how the text wraps. Both loops stop at the first change,
        // so that nothing on the new page is clicked.
        for (double y = bounds.height - 5; y > 0 && shown() == "applicator_2005.htm"; y -= 8)
            for (double x = 20; x < bounds.width - 20 && shown() == "applicator_2005.htm"; x += 30)
                click(View::convert({x, y}, page(), {}));
        EXPECT_EQ(shown(), "applicator_2006.htm");
    });
}

}  // namespace
