/*
 * Checks how the program quits while documents have unsaved changes: what it asks, and which
 * answers let it go on or make it stay. Each test body runs inside runProgram, opens documents,
 * starts a quit or a save and then gives the answers. A question that comes up during the call is
 * answered by a handler set with whenAsked beforehand; one still open afterwards is answered
 * directly, where false means that nobody was asking.
 */
#include <gtest/gtest.h>

#include "platform/eventkinds.h"
#include "platform/files.h"
#include "platform/folders.h"
#include "platform/testing/driver.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

// Values repeat because different questions share them: 1 is Save for a single document and Review
// when several are modified.
enum Answer { Save = 1, Cancel = 2, DontSave = 3, Review = 1, Discard = 3 };

class Quitting : public testing::Test, protected ::Testing::Session {
protected:
    Zuv::Handle<MacVumoDocument> openModified() {
        const auto document = ::Testing::openRoom();
        document->setModified(true);
        return document;
    }
};

TEST_F(Quitting, AsksAboutEachModifiedDocumentAndEndsWhenAllAreDealtWith) {
    runProgram([&] {
        const auto a = openModified(), b = openModified(), clean = ::Testing::openRoom();

        whenAsked([] { EXPECT_TRUE(answer(Cancel)); });
        app.quit();
        EXPECT_FALSE(app.isQuitting());

        whenAsked([] { EXPECT_TRUE(answer(Review)); });
        app.quit();
        EXPECT_TRUE(app.isQuitting());
        // The unmodified document gets no question. Cancelling at b also keeps a open, although
        // its changes were already given up, hence the three documents below.
        EXPECT_TRUE(answer(DontSave));  // a
        EXPECT_TRUE(answer(Cancel));    // b
        EXPECT_FALSE(app.isQuitting());
        EXPECT_EQ(app.documents().size(), 3u);
        EXPECT_FALSE(answer(Cancel));  // nobody asks any more
    });
}

TEST_F(Quitting, AsksAgainAboutADocumentThatWasPaintedOnMeanwhile) {
    bool ended = false;
    runProgram([&] {
        const auto a = openModified(), b = openModified();
        whenAsked([] { EXPECT_TRUE(answer(Review)); });
        app.quit();
        a->setModified(false);  // as after saving it
        a->cancelClose();
        app.documentClosed(*a);  // now b asks
        // The turn of a is over by now, so once b is answered the program has to come back to a
        // instead of ending.
        a->setModified(true);
        EXPECT_TRUE(answer(DontSave));  // b
        EXPECT_TRUE(app.isQuitting());
        EXPECT_TRUE(answer(DontSave));  // a
        ended = true;
    });
    EXPECT_TRUE(ended);
}

TEST_F(Quitting, AsksOnlyOnceWhereToSaveADocument) {
    runProgram([&] {
        const auto document = openModified();
        app.saveAll();
        // While the first question is open, neither this call nor the quit may add another: one
        // Cancel answers them all and also stops the quitting.
        app.saveAll();
        app.quit();
        EXPECT_TRUE(app.isQuitting());
        EXPECT_TRUE(answer(Cancel));
        EXPECT_FALSE(answer(Cancel));
        EXPECT_FALSE(app.isQuitting());
        EXPECT_EQ(app.documents().size(), 1u);

        app.saveAll();  // and it can ask again
        EXPECT_TRUE(answer(Cancel));
        document->setModified(false);
    });
}

TEST_F(Quitting, LetsTheUserStayWhenTheSettingsCantBeSaved) {
    runProgram([&] {
        // Nothing can be created below /dev/null, as it isn't a folder, so writing the settings
        // has to fail.
        setFolderPath(Folder::Preferences, "/dev/null/no folder");
        bool wasAsked = false;
        whenAsked([&] { wasAsked = answer(Cancel); });
        app.quit();
        setFolderPath(Folder::Preferences, {});
        EXPECT_TRUE(wasAsked);
        EXPECT_FALSE(app.isQuitting());
    });
}

TEST_F(Quitting, EndsWithADialogThatStillShows) {
    runProgram([&] {
        ::Testing::openRoom();
        EXPECT_TRUE(chooseFromMenuBar("eXpo"_code));
    });
}

}  // namespace
