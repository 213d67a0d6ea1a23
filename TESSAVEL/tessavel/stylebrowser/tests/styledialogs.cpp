/*
 * Drives the style browser's dialogs with clicks and keys, and checks what they leave in the
 * library and its file. A dialog doesn't return until it is closed, so a test first hands
 * whenAsked the user's part and only then calls the Show function, during which that part runs. A
 * question on top of a dialog needs a second whenAsked, set inside the first before the key that
 * brings it up. The fixture supplies a new library file and its first category.
 */
#include "tessavel/stylebrowser/styledialogs.h"

#include <gtest/gtest.h>

#include "platform/control.h"
#include "platform/program.h"
#include "platform/runloop.h"
#include "platform/testing/driver.h"
#include "tessavel/stylebrowser/stylelibraries.h"
#include "tessavel/stylebrowser/stylepictures.h"
#include "tessavel/testing/session.h"
#include "tessavel/tools/texture/settexture.h"
#include "tessavel/tools/toolbox.h"

using namespace Platform;
using namespace Platform::Testing;
namespace fs = std::filesystem;

namespace {

class StyleDialogs : public testing::Test, protected ::Testing::Session {
protected:
    // The process id keeps tests that run side by side off each other's file. One left behind
    // under the same id is removed before the library is created.
    StyleDialogs() {
        SetUpTools();
        file = fs::temp_directory_path() / ("dialogs-" + std::to_string(getpid()) + ".xml");
        fs::remove(file);
        library = libraries.create(file);
        category = library->categories()[0].get();
    }
    ~StyleDialogs() override {
        libraries.close(*library);
        fs::remove(file);
    }

    // Searches the window with the user's focus, so a dialog's field is found only while that
    // dialog is in front.
    static Control field(int id) {
        return Control(Window::userFocus().findControl({program().signature, id}));
    }
    // Command-A selects the old text, so that the typing replaces it instead of adding to it.
    static void typeInto(int id, const std::wstring& text) {
        click(field(id));
        key('a', CommandKey);
        type(text);
    }
    static void end(bool agree) { key(agree ? KeyChar::Enter : KeyChar::Escape); }
    static void keepPicture(const char* name) {
        if (const char* folder = std::getenv("PICTURES")) savePicture(fs::path(folder) / name);
    }

    fs::path file;
    StyleLibraries& libraries = app.lasting<StyleLibraries>();
    StyleLib* library;
    StyleCat* category;
};

TEST_F(StyleDialogs, TheToolBecomesAStyleThatReplacesOneOfItsNameOnlyIfTheUserAgrees) {
    ChooseTool(ToolMode::Fill);
    whenAsked([&] {
        // The name has the focus when the dialog opens, so no click is needed. The spaces around
        // it are dropped.
        type(L" Wash ");
        click(field(2));
        type(L"wide");
        // Return starts a new line in the description, whereas the Enter of end() confirms the
        // dialog.
        key(KeyChar::Return);
        type(L"and thin");
        click(field(13));  // there is no picture of its own to take
        click(field(8));   // the colour stays out
        keepPicture("newstyle.png");
        end(true);
    });
    TsvStyle* const style = ShowAddStyleDialog(library, category);
    ASSERT_TRUE(style);
    EXPECT_EQ(style->name(), L"Wash");
    EXPECT_EQ(style->description(), L"wide\nand thin");
    EXPECT_EQ(style->toolMode(), ToolMode::Fill);
    EXPECT_EQ(style->activeFields, StyleFieldsForCurrentMode() & ~ColourField);
    // A second library read from the file shows that the dialog wrote the style before it
    // returned.
    EXPECT_TRUE(StyleLib(file, StyleLib::Quiet).categories()[0]->findChild(L"Wash")) << "also when killed";

    ChooseTool(ToolMode::Brush);
    // "WASH" counts as "Wash", so the question comes up in both rounds. Answer 2 refuses and
    // leaves the dialog open for Escape to close; answer 1 replaces. One style remains either way,
    // with Fill after the first round and Brush after the second.
    for (const bool replaces : {false, true}) {
        whenAsked([&] {
            typeInto(1, L"WASH");
            whenAsked([&] { answer(replaces ? 1 : 2); });
            end(true);
            if (!replaces) end(false);
        });
        EXPECT_EQ(ShowAddStyleDialog(library, category) != nullptr, replaces);
        ASSERT_EQ(category->styles().size(), 1);
        EXPECT_EQ(category->styles()[0]->toolMode(), replaces ? ToolMode::Brush : ToolMode::Fill);
    }

    // A tool that paints nothing has no settings to keep: only commands are left.
    ChooseTool(ToolMode::Pan);
    whenAsked([&] {
        typeInto(1, L"Blend");
        field(15).setValue(12);
        end(true);
    });
    TsvStyle* const command = ShowAddStyleDialog(library, category);
    ASSERT_TRUE(command);
    EXPECT_EQ(command->command, 12);
}

TEST_F(StyleDialogs, ANewStyleTakesWhatTheSelectedOneCouldNotHold) {
    ChooseTool(ToolMode::Brush);
    TsvStyle* const like = category->addStyle(L"Airbrush");
    like->setInt(L"FldAvail", ToolField | EffectField | GrainField);
    like->setInt(L"FldActive", ToolField | EffectField);
    like->readStyleKeys();
    whenAsked([&] {
        typeInto(1, L"Like it");
        end(true);
    });
    TsvStyle* const style = ShowAddStyleDialog(library, category, like);
    ASSERT_TRUE(style);
    // Grain was available in the selected style but not active, so it starts switched off. Fields
    // that style didn't offer stay on.
    EXPECT_EQ(style->activeFields, StyleFieldsForCurrentMode() & ~GrainField);
}

// A texture that was cut out of a picture has none yet. When the user doesn't want one, nothing is done.
TEST_F(StyleDialogs, AStyleIsLeftAloneWhenItsTextureGetsNoFile) {
    ChooseTool(ToolMode::Brush);
    TsvStyle* const old = category->addStyle(L"Wash");
    SaveToolsInStyle(*old);
    // A deep copy, since a shared dictionary would change along with the style and the comparison
    // would prove nothing.
    const auto before = deepCopy(*old->dictionary());

    EnableTexture();
    CSetTexture& texture = TexturePanel()->settings;
    texture.texture.type = TextureSettings::Image;
    texture.texture.filename = texture.cloned().add(Zuv::MakeHandle<RasterTexture>(
        Zuv::MakeHandle<MipMap>(std::vector<RgbPixel>(4), std::vector<std::uint8_t>(4, 255), false, 2, 2,
                                false),
        72, 72));
    SetFade(50);
    std::vector<int> answers{1, 2, 2};  // the old one may be replaced, but there is to be no file
    // One key press can bring up several questions, so a timer answers them in turn. An answer
    // leaves the list only when answer() reports that it was given; a tick without a question uses
    // none up.
    Timer user([&] {
        if (!answers.empty() && answer(answers.front())) answers.erase(answers.begin());
    });
    user.fireEvery(0.01);
    bool isOpenStill = false;
    whenAsked([&] {
        typeInto(1, L"Wash");
        end(true);
        isOpenStill = field(1).text() == L"Wash";
        end(false);
    });
    EXPECT_FALSE(ShowAddStyleDialog(library, category));
    EXPECT_TRUE(isOpenStill);
    // The dialog took 1 (replace) and 2 (no file). The last 2 is for the direct SaveToolsInStyle
    // below, which asks again.
    EXPECT_EQ(answers.size(), 1u);
    SaveToolsInStyle(*old);
    EXPECT_TRUE(answers.empty());
    ASSERT_EQ(category->styles().size(), 1u);
    EXPECT_TRUE(sameContents(old->dictionary(), before));
    ResetAllTools();
}

TEST_F(StyleDialogs, CategoriesKeepTheirNamesApart) {
    whenAsked([&] {
        type(L"Trees");
        keepPicture("newcategory.png");
        end(true);
    });
    ShowAddCategoryDialog(library, category);
    StyleCat* const trees = library->findCategory(category->name() + L"\\\\Trees");
    ASSERT_TRUE(trees);
    library->addCategory(category, L"Stones");

    // In turn the name of its neighbour Stones in another case, a name with the path separator in
    // it, and no name. Once the message is answered the dialog still shows the refused text, and
    // Escape keeps the old name.
    for (const wchar_t* refused : {L"stones", L"a\\\\b", L""}) {
        whenAsked([&] {
            typeInto(1, refused);
            whenAsked([] { answer(1); });
            end(true);
            EXPECT_TRUE(field(1).text() == refused);
            end(false);
        });
        ShowCategoryPropertiesDialog(trees);
        EXPECT_EQ(trees->name(), L"Trees");
    }
    whenAsked([&] {
        typeInto(1, L"trees");  // its own name, written in another way
        keepPicture("category.png");
        end(true);
    });
    ShowCategoryPropertiesDialog(trees);
    EXPECT_EQ(trees->name(), L"trees");
}

TEST_F(StyleDialogs, ALockedLibraryIsWrittenFirstAndThenOnlyShows) {
    whenAsked([&] {
        typeInto(1, L"Mine");
        click(field(8));
        keepPicture("library.png");
        end(true);
    });
    ShowLibraryPropertiesDialog(library);
    EXPECT_TRUE(library->flags() & StyleItem::Locked);
    EXPECT_EQ(StyleLib(file, StyleLib::Quiet).name(), L"Mine");

    category = library->categories()[0].get();
    whenAsked([&] {
        // The library's lock reaches its categories: the name can't be edited, but Enter still
        // closes the dialog.
        EXPECT_FALSE(field(1).isEnabled());
        end(true);
    });
    ShowItemPropertiesDialog(category);
}

TEST_F(StyleDialogs, AStylesFieldsAndTextsChange) {
    TsvStyle* const style = category->addStyle(L"Wash");
    ASSERT_TRUE(style->setInt(L"FldAvail", ToolField | EffectField | ColourField));
    style->readStyleKeys();
    whenAsked([&] {
        typeInto(1, L"Glaze");
        typeInto(3, L"example.org");
        click(field(6));
        keepPicture("style.png");
        end(true);
    });
    ShowStylePropertiesDialog(style);
    EXPECT_EQ(style->name(), L"Glaze");
    EXPECT_EQ(style->url(), L"example.org");
    EXPECT_EQ(style->activeFields, +ColourField);

    whenAsked([&] {  // one that does nothing
        // Switches off the colour, the last active field. The message leaves the dialog open, and
        // Escape drops the change.
        click(field(8));
        whenAsked([] { answer(1); });
        end(true);
        end(false);
    });
    ShowStylePropertiesDialog(style);
    EXPECT_EQ(style->activeFields, +ColourField);
}

}  // namespace
