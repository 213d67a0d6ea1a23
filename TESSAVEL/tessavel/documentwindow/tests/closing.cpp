/*
 * Plays the user who closes, saves, reverts and quits with unsaved work, and checks what he is
 * asked and what is left open, modified and on disk. A test opens documents through the fixture,
 * starts an action and replies with answer(), whose result tells whether there was a question to
 * reply to. Questions that come up inside a call are handled by whenAsked, which has to be set
 * before that call. Folder and session are made anew for each test.
 */
#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>
#include <cstdlib>

#include "platform/files.h"
#include "platform/imagefile.h"
#include "platform/input.h"
#include "platform/interfacefile.h"
#include "platform/program.h"
#include "platform/runloop.h"
#include "platform/safefile.h"
#include "platform/testing/driver.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tvlmain/document/documentoperation.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

constexpr int Save = 1, Cancel = 2, DontSave = 3;  // the buttons of the question

// While it lives, no file can grow beyond a few bytes.
class FullDisk {
public:
    FullDisk() {
        // Past the limit a process gets SIGXFSZ, which ends it by default. With the signal
        // ignored, the write fails with an error instead, and the program has to deal with that.
        // The signal stays ignored after the destructor.
        std::signal(SIGXFSZ, SIG_IGN);
        getrlimit(RLIMIT_FSIZE, &before);
        // Just the soft limit falls, to 16 bytes. The hard one keeps its value, since an ordinary
        // process can't raise it again and the destructor could not restore what was before.
        const rlimit little{16, before.rlim_max};
        setrlimit(RLIMIT_FSIZE, &little);
    }
    ~FullDisk() { setrlimit(RLIMIT_FSIZE, &before); }

private:
    rlimit before{};
};

// What the user does must never cost him what he has painted.
class ClosingDocuments : public testing::Test, protected ::Testing::Session {
protected:
    ClosingDocuments() {
        // Clears what an earlier test has left, also one that stopped halfway.
        std::filesystem::remove_all(folder);
        std::filesystem::create_directories(folder);
    }
    ~ClosingDocuments() override { endSession(); }

    static Zuv::Handle<MacVumoDocument> openModified() {
        const auto document = ::Testing::openRoom({.width = 64, .height = 48});
        document->setModified(true);
        return document;
    }
    static Window windowOf(const MacVumoDocument& document) {
        // The first view stands for the document. One whose windows are gone gives an empty Window
        // instead of an index out of range.
        return document.views().empty() ? Window() : document.views()[0]->window();
    }
    // Compares addresses, so the caller must hold on to the document after it is closed: the
    // object then lives on outside the application's list.
    static bool isOpen(const MacVumoDocument& document) {
        for (const auto& open : TheApp().documents())
            if (open == &document) return true;
        return false;
    }
    static void pressCloseBox(const MacVumoDocument& document) {
        send(Event(Events::WindowClose).set(Params::Window, windowOf(document)), windowOf(document));
        settle();
    }
    // Runs the program while the user does something. True when that has ended it.
    static bool quits(const std::function<void()>& steps) {
        // The loop ends in one of two ways. If the steps made the program quit, the loop returns
        // before the timer has fired and this stays false. Otherwise the timer fires 0.05 seconds
        // after the steps and ends the loop itself.
        bool stillRuns = false;
        Timer after([&] {
            stillRuns = true;
            quitApplicationLoop();
        });
        // The steps run from a timer, inside the loop, so that a quit has a loop to end. Since the
        // second timer is started after them, they may take as long as they like.
        Timer now([&] {
            steps();
            after.fireIn(0.05);
        });
        now.fireIn(0);
        runApplicationLoop();
        return !stillRuns;
    }

    const std::filesystem::path folder = std::filesystem::path(std::getenv("HOME")) / "closing";
};

TEST_F(ClosingDocuments, AsksOnlyForTheLastWindowOfAModifiedOne) {
    const auto untouched = ::Testing::openRoom({.width = 64, .height = 48});
    pressCloseBox(*untouched);
    EXPECT_FALSE(isOpen(*untouched));

    const auto document = openModified();
    document->openView();
    // With two windows, the first close box takes its own window and asks nothing, as the other
    // one still shows the picture.
    pressCloseBox(*document);
    ASSERT_EQ(document->views().size(), 1u);
    pressCloseBox(*document);
    ASSERT_TRUE(answer(Cancel));
    EXPECT_TRUE(isOpen(*document));
    EXPECT_TRUE(document->isModified());
    pressCloseBox(*document);
    ASSERT_TRUE(answer(DontSave));
    EXPECT_FALSE(isOpen(*document));
}

TEST_F(ClosingDocuments, StaysOpenWhileTheQuestionIs) {
    const auto document = openModified();
    pressCloseBox(*document);
    // Pressed again under the open question, the box must neither close the window nor bring up a
    // second question.
    pressCloseBox(*document);
    EXPECT_TRUE(isOpen(*document));
    ASSERT_TRUE(answer(Cancel));
    EXPECT_FALSE(answer(Cancel));  // it was asked once
    EXPECT_TRUE(isOpen(*document));
}

TEST_F(ClosingDocuments, KeysAnswerTheQuestionOverTheDialogForTheFile) {
    const auto first = openModified(), second = openModified();
    // This dialog stays open while closeAll puts its question over it, so Escape has two possible
    // receivers. It must reach the question, which ends the closing and leaves the document open.
    ASSERT_EQ(first->saveAs(), NoError);
    settle();
    app.closeAll();
    settle();
    key(KeyChar::Escape);
    EXPECT_FALSE(app.isClosingAll());
    EXPECT_TRUE(isOpen(*first));
    app.closeAll();
    settle();
    ASSERT_TRUE(answer(DontSave));
    EXPECT_FALSE(isOpen(*first));
    ASSERT_TRUE(answer(DontSave));
    EXPECT_TRUE(app.documents().empty());
}

TEST_F(ClosingDocuments, SavingWhatHasNoFileAsksForOne) {
    const auto document = openModified();
    pressCloseBox(*document);
    ASSERT_TRUE(answer(Save));
    // Giving up the dialog gives up the closing with it: the document stays open and modified, and
    // the next press starts from the beginning.
    ASSERT_TRUE(answer(Cancel));  // the dialog for the file
    EXPECT_TRUE(isOpen(*document));
    EXPECT_TRUE(document->isModified());

    pressCloseBox(*document);  // asks again
    ASSERT_TRUE(answer(Save));
    // The name is given without an extension, and the file must get one.
    ASSERT_TRUE(answer({folder / "Room"}));
    EXPECT_FALSE(isOpen(*document));
    EXPECT_TRUE(std::filesystem::exists(folder / "Room.vmx"));
}

TEST_F(ClosingDocuments, ASampleIsSavedAmongTheUsersOwnPictures) {
    const auto sample = program().samples / "room.vmx";
    const auto written = std::filesystem::last_write_time(sample);
    VumoView* const view = app.openDocumentFile(sample);
    ASSERT_TRUE(view);
    const Zuv::Handle<MacVumoDocument> document(&view->macDocument());
    document->setModified(true);
    // NoError doesn't mean saved here: the dialog for the file is still to be answered, and the
    // document stays modified until then.
    EXPECT_EQ(document->save(nullptr), NoError);
    ASSERT_TRUE(answer({folder / "Mine.vmx"}));
    EXPECT_FALSE(document->isModified());
    document->setModified(true);
    // The document now belongs to Mine.vmx, so this writes at once. The unchanged time of the
    // sample's file shows at the end that neither save went there.
    EXPECT_EQ(document->save(nullptr), NoError) << "without a question";
    EXPECT_FALSE(document->isModified());
    EXPECT_EQ(windowOf(*document).title(), L"Mine.vmx");
    EXPECT_EQ(std::filesystem::last_write_time(sample), written);
}

TEST_F(ClosingDocuments, NobodySavesOverAFileThatAnotherWindowShows) {
    const auto first = openModified(), second = openModified();
    ASSERT_EQ(first->saveAs(), NoError);
    ASSERT_TRUE(answer({folder / "Room.vmx"}));
    ASSERT_EQ(second->saveAs(), NoError);
    int refusals = 0;
    // The refusal comes up while the answer to the dialog is being handled, so the reply must be
    // ready beforehand. answer() counts as 1 when there was something to answer.
    whenAsked([&] { refusals += answer(1); });
    ASSERT_TRUE(answer({folder / "Room.vmx"}));
    EXPECT_EQ(refusals, 1);
    EXPECT_TRUE(second->isModified());
    ASSERT_TRUE(answer({folder / "Other.vmx"}));  // the dialog is still there
    EXPECT_FALSE(second->isModified());

    ASSERT_EQ(first->saveAs(), NoError);  // its own file it may
    whenAsked([] { EXPECT_TRUE(answer(1)); });
    ASSERT_TRUE(answer({folder / "Room.vmx"}));
    EXPECT_FALSE(answer(Cancel));
}

// The viewer may have rendered into it: then their windows alone show what was painted.
TEST_F(ClosingDocuments, AskWhenSomebodyElseHasWrittenTheirFile) {
    const auto document = openModified();
    ASSERT_EQ(document->saveTo(folder / "Room.vmx"), 0);
    const auto other = ::Testing::openRoom({.width = 80, .height = 60});
    ASSERT_EQ(other->saveTo(folder / "Other.vmx"), 0);
    other->closeWindows();
    // The sizes tell the pictures apart: 64 wide in the window, 80 in the file. The rename puts
    // the other picture under the document's name behind its back, and isModified still says
    // false.
    std::filesystem::rename(folder / "Other.vmx", folder / "Room.vmx");
    ASSERT_FALSE(document->isModified()) << "nobody has painted";
    TileHandle holder;
    *document->layerColourPixel(1, 1, holder) = {1, 2, 3, 255};
    document->paintingState.undoBuffer()->record(1);

    // Sends the menu command and tells whether it asked. Without a question the callback doesn't
    // run and wasAsked stays false.
    const auto revert = [&](int button) {
        bool wasAsked = false;
        whenAsked([&] { wasAsked = answer(button); });
        send(Event(Events::CommandProcess).set(Params::Command, {.id = "rvrt"_code}), windowOf(*document));
        return wasAsked;
    };
    // Four ways to lose the painted picture follow: revert, close, quit and save all. Each has to
    // ask although the document doesn't count as modified, and Cancel must leave the 64 pixels of
    // width.
    EXPECT_TRUE(revert(Cancel));
    EXPECT_EQ(document->width(), 64);
    pressCloseBox(*document);
    ASSERT_TRUE(answer(Cancel));
    EXPECT_FALSE(quits([this] {
        app.quit();
        EXPECT_TRUE(answer(Cancel));
    }));
    bool asksBeforeSaving = false;
    whenAsked([&] { asksBeforeSaving = answer(Cancel); });
    app.saveAll();
    EXPECT_TRUE(asksBeforeSaving);
    // Button 1 goes through with it. The width is then that of the file, so window and file agree
    // again and the close box asks nothing.
    EXPECT_TRUE(revert(1));
    EXPECT_EQ(document->width(), 80);
    pressCloseBox(*document);
    EXPECT_FALSE(isOpen(*document));
}

// Such as the name of a material.
TEST_F(ClosingDocuments, AskForWhatIsInNoFileAnyMoreAlsoWhenUndoDoesNotKnowIt) {
    const auto document = ::Testing::openRoom({.width = 64, .height = 48});
    NoteLastingChange(*document);
    // Saves twice, because the note of the lasting change must outlast more than one save. It
    // counts again as soon as the file no longer holds what was written.
    for (int saves = 0; saves < 2; ++saves) ASSERT_EQ(document->saveTo(folder / "Room.vmx"), 0);
    EXPECT_FALSE(document->isModified());
    ASSERT_EQ(replaceFile(folder / "Room.vmx", "newer"), NoError);
    pressCloseBox(*document);
    ASSERT_TRUE(answer(DontSave));
}

TEST_F(ClosingDocuments, KeepsWhatCouldNotBeWritten) {
    const auto document = openModified();
    ASSERT_EQ(document->saveAs(), NoError);
    settle();
    ASSERT_TRUE(answer({folder / "Room.vmx"}));
    EXPECT_FALSE(document->isModified());
    EXPECT_EQ(windowOf(*document).title(), L"Room.vmx");

    // The file's folder is gone: the program says so and asks for another file.
    document->setModified(true);
    std::filesystem::remove_all(folder);
    pressCloseBox(*document);
    int alerts = 0;
    // Counts the alerts that really came up. It is handed to whenAsked anew before each step that
    // should fail.
    const auto agree = [&] { alerts += answer(1); };
    whenAsked(agree);
    ASSERT_TRUE(answer(Save));
    EXPECT_EQ(alerts, 1);
    std::filesystem::create_directories(folder);
    {
        // Lives to the end of this block, so the limit is gone before the checks and the last
        // close.
        const FullDisk full;
        whenAsked(agree);
        ASSERT_TRUE(answer({folder / "Other.vmx"}));
    }
    EXPECT_EQ(alerts, 2);
    // A failed write must leave nothing behind, neither half a file nor a temporary one. The
    // document also keeps its old title, since Other.vmx never became its file.
    EXPECT_TRUE(std::filesystem::is_empty(folder));
    EXPECT_TRUE(isOpen(*document));
    EXPECT_TRUE(document->isModified());
    EXPECT_EQ(windowOf(*document).title(), L"Room.vmx");

    pressCloseBox(*document);
    EXPECT_TRUE(isOpen(*document));
    ASSERT_TRUE(answer(DontSave));
}

TEST_F(ClosingDocuments, AsksBeforeReplacingWhatSomebodyElseHasWritten) {
    const auto file = folder / "Room.vmx";
    const auto document = openModified();
    ASSERT_EQ(document->saveTo(file), 0);
    // Modifies and saves, replies to a question with the button and returns how many there were. A
    // 0 means that the file was written, or the save given up, without asking.
    const auto save = [&](int button) {
        int questions = 0;
        whenAsked([&] { questions += answer(button); });
        document->setModified(true);
        document->save(nullptr);
        settle();
        return questions;
    };
    document->setModified(true);
    // The document's own earlier write must not pass for that of somebody else.
    EXPECT_EQ(document->save(nullptr), NoError) << "without a question";

    ASSERT_EQ(replaceFile(file, "newer"), NoError);
    // Cancel ends the save there and then, with no dialog for another name and the document still
    // modified.
    EXPECT_EQ(save(Cancel), 1);
    EXPECT_FALSE(answer(Cancel)) << "for another name";
    EXPECT_TRUE(document->isModified());
    // The third button of this question leads to the dialog for a file. Room.vmx must keep the
    // other writer's contents, which are read back below.
    constexpr int saveAs = 3;
    EXPECT_EQ(save(saveAs), 1);
    ASSERT_TRUE(answer({folder / "Mine.vmx"}));
    EXPECT_EQ(windowOf(*document).title(), L"Mine.vmx");
    std::string contents;
    ASSERT_EQ(readFile(file, contents), NoError);
    EXPECT_EQ(contents, "newer");

    ASSERT_EQ(replaceFile(folder / "Mine.vmx", "newer"), NoError);
    document->setModified(true);
    pressCloseBox(*document);
    // Set before the reply below, as the question about the changed file comes up while Save is
    // being carried out. Cancel there must stop the closing too.
    whenAsked([] { EXPECT_TRUE(answer(Cancel)); });
    ASSERT_TRUE(answer(Save));
    EXPECT_TRUE(isOpen(*document)) << "it isn't saved";
    // Button 1 replaces the file, so this time the foreign contents have to be gone.
    EXPECT_EQ(save(Save), 1);
    EXPECT_FALSE(document->isModified());
    ASSERT_EQ(readFile(folder / "Mine.vmx", contents), NoError);
    EXPECT_NE(contents, "newer");
}

TEST_F(ClosingDocuments, ACancelledSaveAsksNothing) {
    const auto document = openModified();
    ASSERT_EQ(document->saveAs(), NoError);
    settle();
    ASSERT_TRUE(answer({folder / "Room.vmx"}));
    document->setModified(true);
    // Five times a second is every 0.2 seconds, so after 0.3 the next look is due and the short
    // save can't slip through between two looks.
    pass(0.3);  // the key is looked for five times a second
    keyAhead(KeyChar::Escape);
    EXPECT_EQ(document->save(nullptr), Platform::UserCancelled);
    settle();
    EXPECT_FALSE(isAsking());
    EXPECT_TRUE(document->isModified());

    pressCloseBox(*document);
    pass(0.3);
    // Both events wait in the queue, in this order: the click starts the save, and Escape is found
    // while it runs. The other way round Escape would answer the question itself.
    clickAhead(middleOf(named(L"Save")));
    keyAhead(KeyChar::Escape);  // comes while the file is written
    settle();
    EXPECT_FALSE(answer(Cancel));
    EXPECT_TRUE(isOpen(*document) && document->isModified());
    pressCloseBox(*document);
    EXPECT_TRUE(answer(DontSave));
    EXPECT_FALSE(isOpen(*document));
}

TEST_F(ClosingDocuments, UndoDoesNotMakeANewPictureSaved) {
    ImageExporter exporter("PNGf"_code, folder / "photo.png");
    ASSERT_EQ(exporter.write(Image::owning(std::vector<std::uint8_t>(8 * 8 * 4, 200), {8, 8})), 0);
    NewDocumentParams params;
    params.source = NewDocumentParams::Picture;
    params.imagePath = (folder / "photo.png").wstring();
    const VumoView* view = app.newDocument(params);
    ASSERT_TRUE(view);
    MacVumoDocument& document = view->macDocument();
    DoDocumentOperation(document.paintingState, DocumentOperation::AutoLevels);
    DoDocumentOperation(document.paintingState, DocumentOperation::Undo);
    // Undo is back at its beginning, but this picture has never been in a file. An empty undo
    // buffer alone must not count as saved.
    EXPECT_FALSE(document.paintingState.canUndo());
    EXPECT_TRUE(document.isModified());
    pressCloseBox(document);
    EXPECT_TRUE(answer(DontSave));
}

TEST_F(ClosingDocuments, QuittingEndsWithTheFirstCancel) {
    const auto first = openModified(), second = openModified();
    constexpr int Review = 1;
    EXPECT_FALSE(quits([&] {
        // With two modified documents a summary comes first, and its button 1 goes through them
        // one by one.
        whenAsked([] { answer(Review); });
        app.quit();
        settle();
        ASSERT_TRUE(answer(DontSave));
        // The cancel covers the whole round: the first document stays open and modified although
        // its answer was not to save, and no further question follows.
        ASSERT_TRUE(answer(Cancel));
        EXPECT_FALSE(answer(Cancel));
    }));
    EXPECT_FALSE(app.isQuitting());
    EXPECT_TRUE(isOpen(*first) && first->isModified());
    EXPECT_TRUE(isOpen(*second) && second->isModified());

    // What wasn't saved is asked about again, also by its window.
    pressCloseBox(*first);
    ASSERT_TRUE(answer(Cancel));
    EXPECT_TRUE(quits([&] {
        whenAsked([] { answer(Review); });
        app.quit();
        settle();
        ASSERT_TRUE(answer(Save));
        ASSERT_TRUE(answer({folder / "First"}));
        // The first document was saved, yet it is changed again before the round is over. So a
        // third question must come for it, after that for the second one.
        first->setModified(true);  // painted on while the other one asks
        ASSERT_TRUE(answer(DontSave));
        ASSERT_TRUE(answer(DontSave));
    }));
    EXPECT_TRUE(std::filesystem::exists(folder / "First.vmx"));
}

TEST_F(ClosingDocuments, QuittingStopsWhenTheFileCannotBeWritten) {
    const auto document = openModified();
    EXPECT_FALSE(quits([&] {
        app.quit();
        settle();
        ASSERT_TRUE(answer(Save));
        // The limit lasts until the steps return, so the write of Room.vmx fails and its alert
        // gets button 1. The failure must end the quitting and not just this save.
        const FullDisk full;
        whenAsked([] { answer(1); });
        ASSERT_TRUE(answer({folder / "Room.vmx"}));
    }));
    EXPECT_FALSE(app.isQuitting());
    EXPECT_TRUE(isOpen(*document) && document->isModified());
    pressCloseBox(*document);
    EXPECT_TRUE(answer(Cancel));
}

TEST_F(ClosingDocuments, ClosingAllAndSavingAllTakeOneAfterTheOther) {
    const auto first = openModified(), second = openModified();
    const auto third = ::Testing::openRoom({.width = 64, .height = 48});

    app.saveAll();
    settle();
    // The third document isn't modified, so it gets no dialog. The cancel for the second one ends
    // the round but doesn't undo the save of the first.
    ASSERT_TRUE(answer({folder / "First"}));
    ASSERT_TRUE(answer(Cancel));
    EXPECT_FALSE(app.isSavingAll());
    EXPECT_FALSE(first->isModified());
    EXPECT_TRUE(second->isModified());

    first->setModified(true);
    app.closeAll();
    settle();
    ASSERT_TRUE(answer(Save));  // it has a file now
    EXPECT_FALSE(isOpen(*first));
    // The first is closed by now, while the third must still be open: a cancel leaves the
    // documents after it alone, also those that would need no question.
    ASSERT_TRUE(answer(Cancel));
    EXPECT_FALSE(app.isClosingAll());
    EXPECT_TRUE(isOpen(*second) && isOpen(*third));

    app.closeAll();
    settle();
    // One answer is enough, as the unmodified third closes without a question.
    ASSERT_TRUE(answer(DontSave));
    EXPECT_TRUE(app.documents().empty());
}

}  // namespace
