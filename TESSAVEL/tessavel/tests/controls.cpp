/*
 * Tests a menu of style libraries and categories and a button that shows a texture, each attached
 * to a real control in a document window. The fixture keeps two libraries open through a browser
 * of its own, and a test puts controls into the window by number before it attaches the object to
 * be tested. The tests then compare menu texts, chosen items or pixels of the workspace with what
 * the open libraries and the texture call for.
 */
#include <gtest/gtest.h>

#include "platform/testing/driver.h"
#include "platform/workspace.h"
#include "tessavel/controls/libcatlist.h"
#include "tessavel/controls/toolswatches.h"
#include "tessavel/testing/session.h"
#include "tvlmain/program.h"
#include "tvlmain/styles/stylehosts.h"
#include "zuvvumo/thumb.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

struct OpenLibraries : StyleBrowser {
    OpenLibraries() { install(); }
    std::vector<StyleLib*> openLibraries() override {
        std::vector<StyleLib*> all;
        // Hands out plain pointers while the handles in the member stay the owners, so a pointer
        // is good only as long as its library remains in that list.
        for (const auto& library : libraries) all.push_back(library.get());
        return all;
    }
    std::vector<Zuv::Handle<StyleLib>> libraries;
};

class ProgramControls : public testing::Test, protected ::Testing::Session {
protected:
    ProgramControls() {
        // The order matters: stone() relies on Stone being at index 0, and the second test on
        // Plants being at index 1.
        for (const wchar_t* const name : {L"Stone", L"Plants"}) open(name);
        StyleCat* const walls = stone().addCategory(nullptr, L"Walls");
        stone().addCategory(walls, L"Brick");
        stone().addCategory(nullptr, L"Paving");
        window.show();
    }
    ~ProgramControls() override { window.dispose(); }

    void open(const std::wstring& name) {
        const auto file = std::filesystem::path(std::getenv("HOME")) / name;
        browser.libraries.push_back(Zuv::MakeHandle<StyleLib>(file, StyleLib::Create | StyleLib::Quiet));
        browser.libraries.back()->setName(name);
    }
    StyleLib& stone() { return *browser.libraries[0]; }
    void add(Code kind, int id) {
        const Control control = Control::create(kind, {10, 10, 160, 40});
        control.setControlId({program().signature, id});
        window.contentView().addSubview(control);
    }
    static std::vector<std::wstring> items(const LibCatList& list) {
        std::vector<std::wstring> all;
        const Menu menu = list.control().menu();
        // Menu items count from 1, so the last one is itemCount() itself.
        for (int i = 1; i <= menu.itemCount(); i++) all.push_back(menu.item(i).text());
        return all;
    }
    using Texts = std::vector<std::wstring>;

    OpenLibraries browser;
    const Window window = Window::create(WindowClass::Document, {}, {100, 100, 400, 300});
};

TEST_F(ProgramControls, ListWhatIsOpenWheneverTheMenuOpens) {
    add(ControlKind::PopUpButton, 1);
    LibCatList list(LibCatList::LibrariesAndCategories);
    ASSERT_EQ(list.attach(window, 1), NoError);
    // Opened as Stone, Plants and filled as Walls, Paving, yet listed by name within each level.
    // Each level below a library adds four spaces.
    EXPECT_EQ(items(list), (Texts{L"Plants", L"Stone", L"    Paving", L"    Walls", L"        Brick"}));
    list.select(stone().findCategory(L"Walls"));
    EXPECT_EQ(list.getValue(), 4);

    // What is chosen stays so when others come before it.
    open(L"Metal");
    // Metal sorts before Plants, so Walls moves from place 4 to 5. Nothing here rebuilds the menu
    // by hand; opening it has to do that.
    whenAsked([] { EXPECT_TRUE(chooseFromOpenMenu(L"    Walls")); });
    click(list.control());
    EXPECT_EQ(list.getValue(), 5);
    ASSERT_TRUE(list.selectedItem());
    EXPECT_EQ(list.selectedItem()->name(), L"Walls");

    // Drops the handles of the libraries, after which stone() must not be called any more.
    browser.libraries.clear();
    EXPECT_EQ(list.selectedItem(), nullptr) << "its library is closed";
    list.rebuildMenu();
    EXPECT_EQ(items(list), Texts{L""});
}

TEST_F(ProgramControls, ListLibrariesOrTheCategoriesOfOne) {
    add(ControlKind::PopUpButton, 1);
    add(ControlKind::PopUpButton, 2);
    // Index 1 is Plants. Being locked, it is missing from the list made with true below, which
    // also begins with an empty entry.
    browser.libraries[1]->setFlags(StyleItem::Locked);
    LibCatList libraries(LibCatList::Libraries, true), categories(LibCatList::Categories);
    ASSERT_EQ(libraries.attach(window, 1), NoError);
    ASSERT_EQ(categories.attach(window, 2), NoError);
    EXPECT_EQ(items(libraries), (Texts{L"", L"Stone"}));
    EXPECT_EQ(items(categories), Texts{L""});
    categories.setLibrary(&stone());
    EXPECT_EQ(items(categories), (Texts{L"Paving", L"Walls", L"    Brick"}));
    EXPECT_EQ(categories.selectedItem(), stone().findCategory(L"Paving"));
}

struct Checks : TextureTool {
    void processRow(StageRow&, int, int) override {}
    int textureFlags() const override { return HasAlpha; }
    void drawSwatch(int width, int height, RgbPixel* pixels, RgbPixel a, RgbPixel b) override {
        drawn++;
        // Squares of 8 pixels: column 8 in row 0 gives 1 + 0, which is odd, so a; column 8 in row
        // 8 gives 1 + 1, so b.
        for (int i = 0; i < width * height; i++) pixels[i] = (i % width / 8 + i / width / 8) % 2 ? a : b;
    }
    Zuv::Handle<Thumb> thumbnail(ThumbInfo&) override { return {}; }
    int drawn = 0;
};

TEST_F(ProgramControls, ButtonsShowTheTextureOnceItIsOn) {
    add(ControlKind::BevelButton, 1);
    TextureButton button;
    ASSERT_EQ(button.attach(window, 1), NoError);
    const auto checks = Zuv::MakeHandle<Checks>();
    button.setTexture(checks);
    // Setting the same texture again must not draw its swatch a second time.
    button.setTexture(checks);
    EXPECT_EQ(checks->drawn, 1);
    const auto shownAt = [&](double x, double y) {
        settle();
        const Colour shown = Workspace::colourAt(
            button.control().convert(Point{x, y}, Coordinates::View, Coordinates::Workspace));
        return shown.red();
    };
    // The two points lie 8 pixels apart, the side of one square, so they differ once the checks
    // show and are both light before.
    EXPECT_GT(shownAt(100, 5), 0.9);
    EXPECT_GT(shownAt(92, 5), 0.9);
    button.setShown(true);
    EXPECT_NE(shownAt(100, 5), shownAt(92, 5));
    if (const char* const folder = std::getenv("GALLERY"))
        savePicture(std::filesystem::path(folder) / "texturebutton.png");
}

}  // namespace
