/*
 * Prints a small picture through the same sheets that a user sees, works these by clicks and keys,
 * and reads the PDF files that come out as plain text. ask() sends a command and returns the
 * window that opened, and printTo() fills in the file's name and confirms. One test does without
 * the sheets and asks PlaceOnPaper() directly where a picture goes for a given print session.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>

#include "platform/files.h"
#include "platform/printing.h"
#include "platform/testing/driver.h"
#include "tessavel/documentwindow/printedpicture.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "zuvcore/pathtext.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

// Read at each call and not once at the start, so a HOME that is set later counts. The variable
// must exist, since a path can't be made from a null pointer.
const auto home = [] { return std::filesystem::path(std::getenv("HOME")); };

// Yellow, green, red and black, divided at x = 200 and y = 150. That makes equal quarters of a
// picture of 400 × 300; in a larger one the black part takes all the rest.
RgbaPixel quarters(int x, int y) {
    return {std::uint8_t(x < 200 ? 255 : 0), std::uint8_t(y < 150 ? 255 : 0), 0, 255};
}

class Printing : public testing::Test, protected ::Testing::Session {
protected:
    ~Printing() override {
        document = nullptr;
        endSession();
    }
    Window ask(Code command) {
        send(Event(Events::CommandProcess).set(Params::Command, {.id = command}),
             document->views()[0]->window());
        settle();
        return Window::first();
    }
    // Leaves the user's other choices as they are.
    void printTo(const std::filesystem::path& file) {
        const Bounds sheet = ask("prnt"_code).bounds(WindowPart::Content);
        // Found by its distance from the sheet's corner, so this must follow any change of the
        // sheet's layout. The triple click selects the old name, which the typing then replaces.
        click(Point{sheet.left + 300.0, sheet.top + 129.0}, 3);  // the field with the file's name
        type(Zuv::TextFromPath(file));
        key(KeyChar::Return);
    }

    Zuv::Handle<MacVumoDocument> document = ::Testing::openPicture(400, 300, quarters);
};

TEST_F(Printing, TakesTheFormatOfTheLastPageSetup) {
    const auto upright = home() / "upright.pdf", wide = home() / "wide.pdf";
    printTo(upright);
    const Window sheet = ask("page"_code);
    ASSERT_TRUE(sheet.sheetParent());
    for (const View view : sheet.contentView().subviews().front().subviews())
        if (Control(view).kind() == ControlKind::PopUpButton)
            Control(view).setValue(2);  // the last one: landscape
    key(KeyChar::Return);
    printTo(wide);

    const auto paper = [](const std::filesystem::path& file) {
        std::string pdf;
        EXPECT_EQ(readFile(file, pdf), NoError);
        EXPECT_NE(pdf.find("/Count 1"), std::string::npos);
        EXPECT_NE(pdf.find("/Width 400\n/Height 300"), std::string::npos) << "the picture goes in as it is";
        const std::size_t box = pdf.find("/MediaBox [");
        double left = 0, bottom = 0, width = 0, height = 0;
        EXPECT_EQ(
            std::sscanf(pdf.c_str() + box, "/MediaBox [%lf %lf %lf %lf", &left, &bottom, &width, &height), 4);
        return Size{width, height};
    };
    EXPECT_LT(paper(upright).width, paper(upright).height);
    EXPECT_GT(paper(wide).width, paper(wide).height);
}

// Drawings at 1:100 stay so.
TEST_F(Printing, ASheetAsLargeAsThePaperGoesIntoAFileAsItIs) {
    const auto session = Zuv::MakeHandle<PrintSession>();
    const Rect paper = session->format.paperRect(), page = session->format.pageRect();
    // Twice the paper's size in points, so at 144 dots per inch, two to a point, it is as large as
    // the paper. With paper 595 wide that makes 1188 pixels or 594 points, just one less.
    const int width = int(2 * paper.width) - 2, height = int(2 * paper.height);
    const auto sheet = ::Testing::openPicture(width, height, quarters);
    const auto setResolution = [&](double dotsPerInch) {
        // The document counts dots per metre: 144 per inch become about 5669.
        sheet->xResolution = sheet->yResolution = float(dotsPerInch / 0.0254);
    };
    setResolution(144);
    EXPECT_EQ(PlaceOnPaper(*sheet, *session), page) << "printers have margins";
    // From here on the session goes to a file, which has no margins. The same picture now keeps
    // its own size in the middle of the paper instead of being fitted into the page.
    session->printToFile(home() / "sheet.pdf");
    const Rect place = PlaceOnPaper(*sheet, *session);
    EXPECT_NEAR(place.width, width / 2.0, 1e-3);
    EXPECT_NEAR(place.height, height / 2.0, 1e-3);
    EXPECT_NEAR(place.x + place.width / 2, paper.x + paper.width / 2, 1e-3);
    // At 150 dots per inch the 1188 pixels are only about 570 points. The picture is no longer as
    // large as the paper, so it is fitted into the page even for a file.
    setResolution(150);
    EXPECT_EQ(PlaceOnPaper(*sheet, *session), page);
    sheet->closeWindows();
}

TEST_F(Printing, CancelledItDoesNothingAndAFailureIsReported) {
    const Window sheet = ask("prnt"_code);
    key(KeyChar::Escape);
    EXPECT_FALSE(sheet.exists());
    EXPECT_FALSE(answer(1)) << "no alert";
    bool reported = false;
    // Set before printing, because the alert comes up while that is going on. The folder doesn't
    // exist, so the file can't be written.
    whenAsked([&] { reported = answer(1); });
    printTo(home() / "no folder" / "page.pdf");
    EXPECT_TRUE(reported);
}

TEST_F(Printing, ProposesAFile) {
    ask("prnt"_code);
    // Confirms without typing a name, so the PDF that turns up must have got one from the sheet.
    key(KeyChar::Return);
    const auto isPdf = [](const auto& entry) { return entry.path().extension() == ".pdf"; };
    EXPECT_TRUE(std::ranges::any_of(std::filesystem::directory_iterator(home()), isPdf));
}

}  // namespace
