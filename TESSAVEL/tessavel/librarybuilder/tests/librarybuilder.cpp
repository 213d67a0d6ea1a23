/*
 * Drives the library builder as a user would, with clicks, keys and answers to dialogs, and checks
 * the libraries that come out. The fixture lays out a small tree of pictures in a temporary
 * folder, and build() goes through the dialog's pages. Since dialogs hold up the code that opens
 * them, the replies are registered with whenAsked or a timer before the click or call that needs
 * them.
 */
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <unistd.h>

#include <csignal>

#include "platform/context.h"
#include "platform/files.h"
#include "platform/imagefile.h"
#include "platform/program.h"
#include "platform/runloop.h"
#include "platform/safefile.h"
#include "platform/testing/driver.h"
#include "tessavel/librarybuilder/libbuilder.h"
#include "tessavel/librarybuilder/stylemakers.h"
#include "tessavel/stylebrowser/stylebrowser.h"
#include "tessavel/testing/session.h"
#include "tessavel/tools/brush/setbrush.h"
#include "tessavel/tools/cutout/setcutout.h"
#include "tessavel/tools/texture/settexture.h"
#include "tessavel/tools/toolbox.h"
#include "tvlmain/styles/stylelib.h"
#include "zuvcore/widestring.h"

using namespace Platform;
using namespace Platform::Testing;
namespace fs = std::filesystem;

namespace {

// Each test gets a fresh tree: two pictures at the top, one in Walls, one in Walls/Old, and a
// folder without any. The text file and the link are there to be passed over.
class LibraryBuilder : public testing::Test, protected ::Testing::Session {
protected:
    LibraryBuilder() {
        fs::create_directories(pictures / "Walls/Old");
        fs::create_directories(pictures / "Empty");
        for (const char* file : {"stone.png", "Walls/brick.png", "Walls/Old/moss.png"})
            makePicture(pictures / file);
        // Gives two files whose names differ only in case, which needs a file system that tells
        // them apart. Both must end up as styles.
        fs::copy_file(pictures / "stone.png", pictures / "Stone.PNG");
        EXPECT_EQ(replaceFile(pictures / "notes.txt", "no picture"), NoError);
        // Leads back to the top, so a scan that followed links would never come to an end.
        fs::create_directory_symlink(pictures, pictures / "Walls/round");
    }
    ~LibraryBuilder() override { fs::remove_all(folder); }

    static void makePicture(const fs::path& file) {
        BitmapContext drawn(40, 20, PixelForm::Rgbx);
        drawn.setFillColour(Colour(1, 1, 1));
        drawn.fillRect({0, 0, 20, 20});
        EXPECT_EQ(ImageExporter("PNGf"_code, file).write(drawn.image()), NoError);
    }

    // Looks among the front window's views and one level inside them, where the pages have their
    // controls. Hidden ones are passed over, since pages that aren't shown may have a button with
    // the same command. The view is empty when nothing matches.
    static View button(Code command) {
        for (const View view : Window::first().contentView().subviews()) {
            if (view.isVisible() && Control(view).command() == command) return view;
            for (const View inner : view.subviews())
                if (inner.isVisible() && Control(inner).command() == command) return inner;
        }
        return {};
    }
    // For a file that exists already, a second reply is registered before the first is given,
    // because giving the first brings up the question about replacing it.
    static void choose(Code command, const fs::path& file) {
        whenAsked([file] {
            if (fs::is_regular_file(file)) whenAsked([] { EXPECT_TRUE(answer(1)); });  // may be replaced
            EXPECT_TRUE(answer({file}));
        });
        click(button(command));
    }

    // The values are those of the dialog's list, which starts at 1. build() also relies on the
    // order: the kinds up to Cutouts have a page of options.
    enum Kind { Textures = 1, Cutouts, Grains, Brushes };

    // As the user does it. The function runs before the last click.
    bool build(int kind, const std::function<void()>& prepare = {}) {
        // Has to be registered before RunLibraryBuilder, which doesn't return until the dialog is
        // done.
        whenAsked([&, kind] {
            const Window dialog = Window::first();
            const Control list(dialog.findControl({program().signature, 102}));
            list.setValue(kind);
            choose("BrIm"_code, pictures);
            click(button("ok  "_code));
            if (kind <= Cutouts) click(button("ok  "_code));  // these have options
            choose("BrLb"_code, library);
            if (prepare) prepare();
            click(button("ok  "_code));
            // A build that was refused leaves the dialog open; without Escape RunLibraryBuilder
            // would go on waiting.
            if (dialog.isVisible()) key(KeyChar::Escape);
        });
        return RunLibraryBuilder();
    }
    // Control 2 alone wouldn't do, as the builder's dialog has one too. Only that dialog has 102,
    // so its absence points to the progress window, whose control 2 holds the style's name.
    static bool showsStyle() {  // in the progress window
        const Window front = Window::first();
        const auto find = [&](int id) { return front.findControl({program().signature, id}); };
        return front.isVisible() && !find(102) && find(2) && !Control(find(2)).text().empty();
    }

    bool wasTold = false;  // by an alert, once this runs
    // answer comes first in the condition, so that it is tried at every tick even when wasTold is
    // true already. The other way round, a second alert would stay open.
    Timer agree{[this] { wasTold = answer(1) || wasTold; }};

    // The process number keeps runs that go on at the same time out of each other's folders.
    const fs::path folder = fs::temp_directory_path() / ("builder" + std::to_string(getpid()));
    const fs::path pictures = folder / "Pictures", library = folder / "made.xml";
};

TEST_F(LibraryBuilder, MakesEachKindOfNestedFoldersAndTellsWhatIsDamaged) {
    // Starts like a PNG file but has no picture in it. As the only file in Empty, it makes the
    // builder add that category and take it away again, which is checked below.
    EXPECT_EQ(replaceFile(pictures / "Empty/damaged.png", "\x89PNG\r\n\x1a\n no more"), NoError);
    const struct {
        int kind;
        const wchar_t* name;
        std::uint32_t fields;
    } cases[] = {{Textures, L"My Textures", TextureField},
                 {Cutouts, L"My Cutouts", ToolField},
                 {Grains, L"My Grains", GrainField},
                 {Brushes, L"My Brushes", ToolField}};
    runProgram([&] {
        ChooseTool(ToolMode::Fill);
        // Making styles changes the tools, so a tool and an unusual brush size are set here and
        // looked for again after each build.
        const auto size = BrushPanel()->settings.brush.size = 123;
        for (const auto& c : cases) {
            SCOPED_TRACE(Zuv::WideToUtf8(c.name));
            wasTold = false;
            ASSERT_TRUE(build(c.kind, [&] { agree.fireEvery(0.01); }));
            agree.stop();  // it would answer the next file dialog, too
            EXPECT_TRUE(wasTold);
            StyleLib* const made = FindOpenStyleLibrary(library);
            ASSERT_TRUE(made);
            EXPECT_EQ(made->name(), c.name);
            ASSERT_TRUE(made->findCategory(L"Pictures") && made->findCategory(L"Walls\\\\Old"));
            EXPECT_EQ(made->findCategory(L"Pictures")->styles().size(), 2u) << "of one name in two cases";
            EXPECT_EQ(made->findCategory(L"Walls")->styles().size(), 1u);
            EXPECT_FALSE(made->findCategory(L"Empty"));
            TsvStyle& moss = *made->findCategory(L"Walls\\\\Old")->styles().at(0);
            EXPECT_EQ(moss.name(), L"moss");
            EXPECT_EQ(moss.activeFields, c.fields);
            EXPECT_EQ(Toolbox().toolMode, ToolMode::Fill);
            EXPECT_EQ(BrushPanel()->settings.brush.size, size);
            // Closed and deleted so that the next kind can be built at the same path.
            ASSERT_TRUE(CloseStyleLibrary(made));
            fs::remove(library);
        }
    });
}

TEST_F(LibraryBuilder, ModelsThatTellTheirSizeKeepIt) {
    runProgram([&] {
        const auto styles = Zuv::MakeHandle<StyleLib>(library, StyleLib::Create | StyleLib::Quiet);
        TsvStyle* const style = styles->addCategory(nullptr, L"Furniture")->addStyle(L"room");
        // The default options would give a model measure 3 and size 1; the file's own size has to
        // win over them.
        ASSERT_TRUE(
            MakeCutoutStyle(*style, fs::canonical(TEST_DATA / "../../../../samples/room.3ds").wstring(), {}));
        // The maker leaves the tools holding the style, so the panel shows what was stored.
        EXPECT_EQ(CutoutPanel()->settings.current().measure, CutoutSettings::OwnSize);
    });
}

// With 40 more copies there are 42 pictures at the top, enough for Escape to come while some are
// still to be made.
TEST_F(LibraryBuilder, EscapeKeepsWhatIsMadeByThen) {
    constexpr std::size_t many = 40;
    for (std::size_t i = 0; i < many; ++i)
        fs::copy_file(pictures / "stone.png", pictures / ("stone" + std::to_string(i) + ".png"));
    runProgram([&] {
        // Sets itself again until the progress window names a style, then presses Escape once.
        // Pressed earlier, it could come before any style was begun.
        Timer giveUp([&] { showsStyle() ? key(KeyChar::Escape) : giveUp.fireIn(0.001); });
        EXPECT_TRUE(build(Grains, [&] { giveUp.fireIn(0); }));
        StyleLib* const made = FindOpenStyleLibrary(library);
        ASSERT_TRUE(made && made->findCategory(L"Pictures"));
        const std::size_t count = made->findCategory(L"Pictures")->styles().size();
        EXPECT_GT(count, 0u);
        EXPECT_LT(count, many);
    });
}

// Makes writing fail by a limit of 0 bytes on the size of files. The signal that comes with it
// would end the process, so it is ignored and the write returns an error instead.
TEST_F(LibraryBuilder, AFileThatCantBeWrittenStaysAsItWas) {
    ASSERT_EQ(replaceFile(library, "old"), NoError);
    rlimit before{};
    getrlimit(RLIMIT_FSIZE, &before);
    const auto ignored = std::signal(SIGXFSZ, SIG_IGN);
    runProgram([&] {
        const bool built = build(Grains, [&] {
            agree.fireEvery(0.01);
            // Only the soft limit drops; the hard one stays, since a process without privileges
            // couldn't raise it again.
            const rlimit full{0, before.rlim_max};
            setrlimit(RLIMIT_FSIZE, &full);
        });
        // Put back before the checks, as their messages may go to a file as well.
        setrlimit(RLIMIT_FSIZE, &before);
        EXPECT_FALSE(built);
        EXPECT_TRUE(wasTold);
        EXPECT_FALSE(FindOpenStyleLibrary(library));
    });
    std::signal(SIGXFSZ, ignored);
    std::string contents;
    EXPECT_EQ(readFile(library, contents), NoError);
    EXPECT_EQ(contents, "old");
}

// The builder keeps its values between runs, but not the library's file. One click reaches the
// last page, as Grains has no options; there control 3 must be disabled and Return must do
// nothing, so Escape ends the run with false.
TEST_F(LibraryBuilder, TheNextLibraryGetsAFileOfItsOwn) {
    runProgram([&] {
        ASSERT_TRUE(build(Grains));
        ASSERT_TRUE(CloseStyleLibrary(FindOpenStyleLibrary(library)));
        whenAsked([&] {
            click(button("ok  "_code));
            EXPECT_FALSE(Control(Window::first().findControl({program().signature, 3})).isEnabled());
            key(KeyChar::Return);
            key(KeyChar::Escape);
        });
        EXPECT_FALSE(RunLibraryBuilder());
    });
}

TEST_F(LibraryBuilder, AnOpenLibraryIsNotReplaced) {
    runProgram([&] {
        ASSERT_TRUE(build(Grains));
        StyleLib* const open = FindOpenStyleLibrary(library);
        // The timer starts after the file dialog and its question about replacing, so wasTold
        // stands for an alert that came after the last click.
        EXPECT_FALSE(build(Brushes, [&] { agree.fireEvery(0.01); }));
        EXPECT_TRUE(wasTold);
        // The same object under its old name shows that the second build, which would have called
        // it My Brushes, didn't touch it.
        EXPECT_EQ(FindOpenStyleLibrary(library), open);
        EXPECT_EQ(open->name(), L"My Grains");
    });
}

}  // namespace
