/*
 * Opens the interface file "gallery" and checks what is built from it: windows with their
 * controls, a laid-out dialog, the menu bar and a context menu. A GalleryProgram stands at the
 * start of each test, before the file is opened. Windows and menus come back through output
 * parameters, while the status tells what went wrong. Controls are then found in the window by
 * signature and id, and menu items by their command.
 */
#include "platform/interfacefile.h"

#include <gtest/gtest.h>

#include "platform/control.h"
#include "platform/eventkinds.h"
#include "platform/helptag.h"
#include "platform/testing/driver.h"
#include "platform/tests/gallery.h"

namespace Platform {
namespace {

using namespace Testing;

TEST(InterfaceFile, TellsWhatIsMissing) {
    const GalleryProgram program;
    InterfaceFile file;
    // A failed open leaves an object that can still be asked. It has no objects to offer, so the
    // next call gets InterfaceObjectNotFound and not some other error.
    EXPECT_EQ(InterfaceFile::open("nothing", file), InterfaceNotFound);
    Window window;
    Menu menu;
    EXPECT_EQ(file.createWindow("Gallery", window), InterfaceObjectNotFound);
    ASSERT_EQ(InterfaceFile::open("gallery", file), NoError);
    EXPECT_EQ(file.createWindow("Missing", window), InterfaceObjectNotFound);
    EXPECT_EQ(file.createMenu("Tools", menu), InterfaceObjectNotFound) << "a window isn't a menu";
    // Here the name is found in the file but the window's class isn't known, which must be told
    // apart from a missing name. After these failures both handles are still empty, so callers can
    // test them.
    EXPECT_EQ(file.createWindow("Unregistered", window), ClassNotFound);
    EXPECT_FALSE(window);
    EXPECT_FALSE(menu);
}

TEST(InterfaceFile, GivesEveryControlItsKindPlaceAndProperties) {
    const GalleryProgram program;
    InterfaceFile file;
    ASSERT_EQ(InterfaceFile::open("gallery", file), NoError);
    Window window;
    ASSERT_EQ(file.createWindow("Gallery", window), NoError);
    // Holds the window by reference, so it may be used only while that window exists.
    const auto control = [&](int id) { return Control(window.findControl({GalleryProgram::Signature, id})); };

    // The values are those right after creation, before the window was shown or anything was
    // clicked. A slider that loses its setting while being built, for example, would give
    // something other than 70.
    const struct {
        int id;
        Code kind;
        int value;
    } controls[] = {{1, ControlKind::UnicodeEditText, 0},
                    {2, ControlKind::PopUpButton, 1},
                    {3, ControlKind::ComboBox, 1},
                    {5, ControlKind::PopUpArrow, 0},
                    {6, ControlKind::Slider, 70},
                    {7, ControlKind::StaticText, 0},
                    {8, ControlKind::CheckBox, 1},
                    {9, ControlKind::CheckBox, 0},
                    {10, ControlKind::Tabs, 1},
                    {11, ControlKind::ImageWell, 0},
                    {12, ControlKind::BevelButton, 0},
                    {14, ControlKind::IconView, 0},
                    {17, ControlKind::UnicodeEditText, 0},
                    {18, ControlKind::ScrollBar, 30},
                    {19, ControlKind::RadioGroup, 1},
                    {21, ControlKind::ProgressBar, 62},
                    {22, ControlKind::Placard, 0},
                    {25, ControlKind::PushButton, 0}};
    for (const auto& wanted : controls) {
        // The id goes into the message because a failure inside the loop would not say which row
        // it belongs to.
        EXPECT_EQ(control(wanted.id).kind(), wanted.kind) << wanted.id;
        EXPECT_EQ(control(wanted.id).value(), wanted.value) << wanted.id;
    }
    // Valid before the window shows, and for code that moves things by arithmetic.
    EXPECT_EQ(control(1).frame(), (Rect{90, 28, 224, 24}));
    EXPECT_EQ(control(25).command(), "appl"_code);
    // Items count from 1, so this is the third entry of the menu that belongs to the pop-up
    // button.
    EXPECT_EQ(control(2).menu().item(3).command(), "shBr"_code);
    EXPECT_EQ(control(3).listCount(), 4);
    EXPECT_EQ(control(10).tabTitle(2), L"Notes");
    EXPECT_EQ(control(12).content().type, ControlContent::Type::Text);
    EXPECT_EQ(control(14).content().resource, 103);
    HelpContent help;
    EXPECT_EQ(getHelp(control(1), help), NoError);
    EXPECT_EQ(help.text, L"The name of this brush");
    EXPECT_FALSE(help.extended.empty());

    // Each tab shows its own page.
    window.show();
    // Control 10 is the tab control and starts at value 1. Control 11 lies on its first page and
    // 17 on its second, so setting the value to 2 must swap them at once, without an event being
    // handled in between.
    EXPECT_TRUE(control(11).isVisible());
    EXPECT_FALSE(control(17).isVisible());
    control(10).setValue(2);
    EXPECT_FALSE(control(11).isVisible());
    EXPECT_TRUE(control(17).isVisible());
    window.dispose();
}

TEST(InterfaceFile, LetsLayoutsPlaceTheControlsOfPlainDialogs) {
    const GalleryProgram program;
    InterfaceFile file;
    ASSERT_EQ(InterfaceFile::open("gallery", file), NoError);
    Window window;
    ASSERT_EQ(file.createWindow("Export", window), NoError);
    window.show();
    // Frames are read only after pending events were handled, so that the layout has had its turn.
    settle();
    // A picture is saved only when the variable names a folder. An ordinary run leaves no file
    // behind.
    if (const char* folder = std::getenv("GALLERY")) savePicture(std::string(folder) + "/layout.png");
    const auto frame = [&](int id) { return window.findControl({GalleryProgram::Signature, id}).frame(); };
    // The checks compare controls with one another and not with fixed places, since sizes may
    // change with the font. Only the margin is exact: in a content view 400 wide, control 5 must
    // end at 384.
    EXPECT_EQ(frame(1).x, frame(2).x);
    EXPECT_GE(frame(2).y, frame(1).bottom());
    EXPECT_GT(frame(5).x, frame(4).right());
    EXPECT_EQ(frame(5).right(), window.contentView().bounds().width - 16);
    window.dispose();
}

TEST(InterfaceFile, MakesMenusWithKeysMarksAndSubmenus) {
    const GalleryProgram program;
    InterfaceFile file;
    ASSERT_EQ(InterfaceFile::open("gallery", file), NoError);
    ASSERT_EQ(file.createMenuBar("MenuBar"), NoError);
    const MenuItem redo = Menu::bar().findCommand("redo"_code), grid = Menu::bar().findCommand("grid"_code);
    EXPECT_EQ(redo.text(), L"Redo");
    // Character and modifiers are kept apart: the character stays a small z although Shift belongs
    // to the key.
    EXPECT_EQ(redo.keyCharacter(), char32_t('z'));
    EXPECT_EQ(redo.keyModifiers(), MenuKey::Shift);
    EXPECT_EQ(grid.keyModifiers(), MenuKey::NoCommand);
    EXPECT_TRUE(grid.isChecked());
    EXPECT_TRUE(Menu::bar().findCommand("sTbx"_code).hasVirtualKey());
    // The submenu is fetched by its id and not through the item that opens it. Separators count as
    // items, so the command after the one at 2 has number 3.
    const Menu recent = Menu::withId(1);
    EXPECT_EQ(recent.itemCount(), 3);
    EXPECT_TRUE(recent.item(2).isSeparator());
    EXPECT_EQ(recent.item(3).command(), "cLme"_code);

    Menu context;
    ASSERT_EQ(file.createMenu("Context", context), NoError);
    EXPECT_FALSE(context.findCommand("cMAT"_code).isEnabled());
    context.dispose();
    // The menu bar is shared by the whole program, so it is cleared away before other tests look
    // at it.
    Menu::bar().dispose();
}

}  // namespace
}  // namespace Platform
