/*
 * Answers dialogs and sheets as a user would, with clicks and keys, and checks what the program is
 * told. ImageExporter's questions hold up the caller until they are answered, so the answer is
 * arranged beforehand with whenAsked. Sheets return at once and call back later, so the tests let
 * them settle, act, and then look at the collected answers.
 */
#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>

#include "platform/control.h"
#include "platform/imagefile.h"
#include "platform/printing.h"
#include "platform/testing/driver.h"
#include "zuvcore/pathtext.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

constexpr char32_t Escape = 27, Return = 13;

// Searches depth first: a view is looked at before what it contains, and that before its next
// sibling. The result is an empty Control if there is none of this kind.
Control firstOfKind(View in, Code kind) {
    for (const View view : in.subviews()) {
        if (Control(view).kind() == kind) return Control(view);
        if (const Control inner = firstOfKind(view, kind)) return inner;
    }
    return {};
}

TEST(ImageExporter, AsksForTheQualityOfPhotographs) {
    const auto file = std::filesystem::path(std::getenv("HOME")) / "photo.jpg";
    // 100 by 100 pixels of three bytes each make the 30000 bytes.
    const Image grid = Image::owning(std::vector<std::uint8_t>(30000, 77),
                                     {.width = 100, .height = 100, .form = PixelForm::Rgb});
    ImageExporter exporter("JPEG"_code, file);
    ASSERT_TRUE(exporter.hasSettings());
    whenAsked([] { key(Escape); });
    EXPECT_EQ(exporter.askSettings(), UserCancelled);
    // Cancelling leaves the exporter usable with the settings it had. The size of this file is
    // what the lower quality is compared with.
    ASSERT_EQ(exporter.write(grid), NoError);
    const auto before = std::filesystem::file_size(file);

    whenAsked([] {
        const Control slider = firstOfKind(Window::first().contentView(), ControlKind::Slider);
        const Rect frame = slider.convert(slider.bounds(), Coordinates::View, Coordinates::Workspace);
        // Four points from its left end, the slider takes a low value, so the second file must be
        // smaller. The click needs workspace coordinates, hence the conversion before.
        click(Point{frame.x + 4, frame.y + frame.height / 2});
        key(Return);
    });
    EXPECT_EQ(exporter.askSettings(), NoError);
    ASSERT_EQ(exporter.write(grid), NoError);
    EXPECT_LT(std::filesystem::file_size(file), before);
}

// Gives each test a window in front, a print session and a text that collects the answers in
// order, so that missing, doubled and swapped answers show in one comparison.
class Sheets : public testing::Test {
protected:
    Sheets() {
        window.show();
        window.select();
    }
    // The members still exist while this runs, so a sheet that answers because its window goes can
    // still add to answers. The window may have been disposed of by the test already.
    ~Sheets() override { window.dispose(); }
    // The callback keeps a pointer to the fixture, so it must not be called after the test has
    // ended.
    PrintSession::Done done() {
        return [this](PrintSession&, bool accepted) { answers += accepted ? "yes " : "no "; };
    }

    const Window window = Window::create(WindowClass::Document, {}, {50, 50, 850, 700});
    const Zuv::Handle<PrintSession> session = Zuv::MakeHandle<PrintSession>();
    std::string answers;
};

TEST_F(Sheets, PageSetupTurnsThePaper) {
    const Rect before = session->format.paperRect();
    ASSERT_EQ(session->showPageSetup(window, done()), NoError);
    settle();
    const Window sheet = Window::first();
    ASSERT_EQ(sheet.sheetParent(), window);
    Control orientation;
    // Keeps the last pop-up button it meets, so the orientation has to come after any others in
    // the sheet.
    for (const View view : sheet.contentView().subviews().front().subviews())
        if (Control(view).kind() == ControlKind::PopUpButton) orientation = Control(view);
    // Changing the control is no answer yet. Once Return accepts the sheet, width and height have
    // changed places: paper of 612 by 792 is now 792 wide.
    orientation.setValue(2);
    EXPECT_EQ(answers, "");
    key(Return);
    EXPECT_EQ(answers, "yes ");
    EXPECT_EQ(session->format.paperRect().width, before.height);
    EXPECT_FALSE(sheet.exists());

    ASSERT_EQ(session->showPageSetup(window, done()), NoError);
    settle();
    key(Escape);
    EXPECT_EQ(answers, "yes no ");
}

TEST_F(Sheets, CanBeAnsweredOnASmallWindowAtTheEdgeUnderAPalette) {
    const Window palette = Window::create(WindowClass::Floating, {}, {100, 50, 900, 700});
    palette.show();
    window.setBounds(WindowPart::Content, {0, 50, 60, 90});
    ASSERT_EQ(session->showPageSetup(window, done()), NoError);
    settle();
    // The click goes to a place on the screen, so it works only if the button is within reach and
    // the palette doesn't cover it.
    click(Window::firstOfClass(WindowClass::Sheet).defaultButton());
    EXPECT_EQ(answers, "yes ");
    palette.dispose();
}

TEST_F(Sheets, AnswerNoWhenTheirWindowGoes) {
    ASSERT_EQ(session->showPageSetup(window, done()), NoError);
    // Two sheets wait on the same window, and each must give its own answer when the window goes.
    ASSERT_EQ(session->showPrint(window, done()), NoError);
    settle();
    window.dispose();
    settle();
    EXPECT_EQ(answers, "no no ");
    // When a sheet can't be shown, the status is the whole report. The callback isn't called, so
    // the answers stay as they were.
    EXPECT_EQ(session->showPrint(window, done()), InvalidWindow);
    EXPECT_EQ(answers, "no no ");
}

TEST_F(Sheets, PrintGoesToTheChosenFile) {
    const auto file = std::filesystem::path(std::getenv("HOME")) / "printed.pdf";
    ASSERT_EQ(session->showPrint(window, done()), NoError);
    settle();
    const Bounds sheet = Window::first().bounds(WindowPart::Content);
    // The place is counted from the sheet's corner, so it must be changed when the sheet is
    // arranged differently. Three clicks select the old name, and typing replaces it.
    click(Point{sheet.left + 300.0, sheet.top + 129.0}, 3);  // the field with the file's name
    type(Zuv::TextFromPath(file));
    // The file must exist before Return is pressed, or there would be no question about replacing
    // it. Escape answers only that question, and the sheet stays open for the second try.
    std::ofstream(file) << "older";
    whenAsked([] { key(Escape); });
    key(Return);
    EXPECT_EQ(answers, "") << "nothing is written over unasked";
    whenAsked([] { key(Return); });
    key(Return);
    EXPECT_EQ(answers, "yes ");
    EXPECT_EQ(session->settings.lastPage, 1);
    // Accepting the sheet only fills in the settings. The pages are still up to the caller.
    ASSERT_EQ(session->beginDocument(), NoError);
    ASSERT_EQ(session->beginPage(), NoError);
    ASSERT_EQ(session->endPage(), NoError);
    ASSERT_EQ(session->endDocument(), NoError);
    EXPECT_TRUE(std::filesystem::exists(file));
}

}  // namespace
