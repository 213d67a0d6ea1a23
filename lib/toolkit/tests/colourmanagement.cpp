/*
 * Runs colour management against a profile folder of its own with one screen and two printers. The
 * fixture writes the profiles and points the program at them; a test then makes a
 * ColourManagement, which picks up profiles and preferences as it is constructed, and looks at
 * indices or at pixels drawn on a small canvas. Index 0 stands for no profile, so the lists count
 * from 1. The dialog test works on the shared instance instead.
 */
#include "toolkit/colourmanagement.h"

#include <gtest/gtest.h>

#include <cstdlib>

#include "platform/context.h"
#include "platform/control.h"
#include "platform/folders.h"
#include "platform/preferences.h"
#include "platform/program.h"
#include "platform/safefile.h"
#include "platform/testing/driver.h"
#include "platform/testing/profiles.h"

using namespace Platform;

namespace {

using Bytes = std::vector<std::uint8_t>;

class ColourManagementTest : public testing::Test {
protected:
    ColourManagementTest() {
        makeFolder(folder);
        write("1.icc", Testing::swappedRgbProfile(L"Screen"));
        write("2.icc", Testing::greyPrinterProfile(L"Printer"));
        write("3.icc", Testing::cmykProfile(L"Inks"));
        setProfileFolders({folder});
        set(L"", 0, 0, L"");
    }
    ~ColourManagementTest() override {
        // Folders and preferences are shared by the whole program, so the next test would inherit
        // what is left here.
        setProfileFolders({});
        set(L"", 0, 0, L"");
    }
    void write(const char* name, const Bytes& profile) {
        replaceFile(folder / name, {reinterpret_cast<const char*>(profile.data()), profile.size()});
    }
    static void set(const std::wstring& working, int intent, int softProof, const std::wstring& target) {
        preferences().set(L"Settings:ICMWorking", working);
        preferences().set(L"Settings:ICMIntent", intent);
        preferences().set(L"Settings:ICMSoftProof", softProof);
        preferences().set(L"Settings:ICMTarget", target);
    }
    // Drawing converts the image from its own colour space to that of the canvas, which comparing
    // the raw pixels would miss. The result is read without premultiplied alpha, so a half
    // transparent red still has its full red.
    static Bytes shown(const Image& image) {
        BitmapContext screen(1, 1, PixelForm::RgbaPremultiplied);
        screen.drawImage({0, 0, 1, 1}, image);
        return screen.image().pixels(PixelForm::Rgba);
    }

    const std::filesystem::path folder = std::filesystem::path(std::getenv("HOME")) / "icc";
};

TEST_F(ColourManagementTest, LoadsWhatWasSaved) {
    ColourManagement chosen;
    EXPECT_EQ(chosen.displayProfiles(), (std::vector<std::wstring>{L"Screen"}));
    EXPECT_EQ(chosen.outputProfiles(), (std::vector<std::wstring>{L"Printer", L"Inks"}));
    EXPECT_TRUE(chosen.createWorkingColourSpace().isDeviceRgb());
    chosen.chooseWorking(1);
    chosen.chooseTarget(2);
    chosen.setSoftProof(true);
    chosen.setIntent(RenderingIntent::Saturation);
    chosen.save();

    const ColourManagement loaded;
    EXPECT_EQ(loaded.workingIndex(), 1);
    EXPECT_EQ(loaded.targetIndex(), 2);
    EXPECT_TRUE(loaded.softProof());
    EXPECT_EQ(loaded.renderingIntent(), RenderingIntent::Saturation);
    EXPECT_FALSE(loaded.workingProfile().empty());
}

TEST_F(ColourManagementTest, WhatIsGoneCountsAsNone) {
    set(L"Sold", 9, 1, L"Sold too");
    // No profile has either name and 9 is no intent, so each falls back by itself, and the soft
    // proof goes off with its printer.
    ColourManagement management;
    EXPECT_EQ(management.workingIndex(), 0);
    EXPECT_EQ(management.renderingIntent(), RenderingIntent::Default);
    EXPECT_FALSE(management.softProof()) << "there is nothing to proof for";
    std::filesystem::remove(folder / "1.icc");
    // The file went after the list was made, so index 1 still exists but can't be read. Index 3
    // below lies past the two printers.
    management.chooseWorking(1);
    EXPECT_EQ(management.workingIndex(), 0);
    management.chooseTarget(3);
    EXPECT_EQ(management.targetIndex(), 0);
}

TEST_F(ColourManagementTest, SoftProofShowsThePrintersColoursAndKeepsAlpha) {
    ColourManagement management;
    const Image red = Image::owning({255, 0, 0, 128}, {.width = 1, .height = 1});
    management.setSoftProof(true);
    EXPECT_EQ(management.convertImage(red), red) << "no printer is chosen";
    for (const int printer : {1, 2}) {
        management.chooseTarget(printer);
        const Bytes pixel = shown(management.convertImage(red));
        EXPECT_EQ(pixel[3], 128);
        // Target 1 is the grey printer, where red and green come out nearly equal; for the inks
        // red must stay at least 20 ahead.
        EXPECT_EQ(pixel[0] - pixel[1] < 20, printer == 1) << "only the first has no colour";
    }
    management.setSoftProof(false);
    EXPECT_EQ(management.convertImage(red), red);
}

TEST_F(ColourManagementTest, PatchesHaveTheColourOfDocuments) {
    ColourManagement management;
    EXPECT_EQ(shown(management.patchImage(255, 0, 0, 3, 2)), (Bytes{255, 0, 0, 255}));
    management.chooseWorking(1);  // in which red and green have changed places
    const Bytes pixel = shown(management.patchImage(255, 0, 0, 3, 2));
    EXPECT_GT(pixel[1], 250);
    EXPECT_LT(pixel[0], 5);
}

// What a user does in the dialog.
class Dialog {
public:
    // Takes the frontmost window, so it may be made only while the dialog is open.
    Dialog() : window(Window::first()) {}
    Control control(int number) const { return Control(window.findControl({program().signature, number})); }
    void choose(int number, const std::wstring& item) const {
        // The click doesn't return until the menu closes, so the choice has to be waiting before
        // it.
        Testing::whenAsked([item] { Testing::chooseFromOpenMenu(item); });
        Testing::click(control(number));
    }
    const Window window;
};

TEST_F(ColourManagementTest, DialogAppliesChoicesAtOnceAndTakesThemBack) {
    const ProgramIdentity before = program();
    ProgramIdentity identity = before;
    identity.resources = std::filesystem::path(TEST_DATA) / "../../../TESSAVEL/resources";
    setProgram(identity);
    ColourManagement& colours = ColourManagement::instance();

    Testing::whenAsked([&] {
        const Dialog dialog;
        EXPECT_FALSE(dialog.control(4).isEnabled()) << "no soft proof, no printer";
        dialog.choose(1, L"Screen");
        EXPECT_EQ(colours.workingIndex(), 1);
        dialog.choose(2, L"Saturation");
        EXPECT_EQ(colours.renderingIntent(), RenderingIntent::Saturation);
        Testing::click(dialog.control(3));
        // Switching the proof on takes the target from 0 to 1, since the list already shows the
        // first printer.
        EXPECT_EQ(colours.targetIndex(), 1) << "the printer that shows";
        dialog.choose(4, L"Inks");
        EXPECT_EQ(colours.targetIndex(), 2);
        Testing::click(dialog.control(6));
    });
    RunColourManagementDialog();
    // Control 6 cancelled: the choices had already reached the shared object and are put back, not
    // just left unsaved.
    EXPECT_EQ(colours.workingIndex(), 0);
    EXPECT_EQ(colours.renderingIntent(), RenderingIntent::Default);
    EXPECT_FALSE(colours.softProof());

    Testing::whenAsked([&] {
        Dialog().choose(1, L"Screen");
        Testing::key(13);
    });
    RunColourManagementDialog();
    EXPECT_EQ(*preferences().get<std::wstring>(L"Settings:ICMWorking"), L"Screen");
    setProgram(before);
}

}  // namespace
