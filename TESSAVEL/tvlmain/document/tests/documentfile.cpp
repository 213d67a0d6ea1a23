/*
 * Saves and reads documents through a tiny format that stores only the width, so that everything
 * around the format can be tested: the temporary file, the path and texts of the document, the
 * completion of what was read, and the message to the user. The format returns whatever status a
 * test has set after doing its work, which imitates failures halfway. The fixture catches alerts
 * and keeps its files in a folder of its own, whose number of entries gives away anything left
 * behind.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "platform/safefile.h"
#include "tvlmain/preferences/preferences.h"
#include "tvlmain/program.h"
#include "tvlmain/testing/testdocument.h"
#include "tvlmain/vumofile/streamimage.h"
#include "zuvcore/messages.h"
#include "zuvvumo/filestatus.h"

namespace fs = std::filesystem;

namespace {

// Keeps a document's width alone.
class WidthFormat : public StreamImage {
public:
    // Without a number it gives up before touching the document. Otherwise the size is set first,
    // as the bitmap is made from the document, and readStatus is returned last, so that a failure
    // can leave a half-read document. Depth and layers are missing on purpose; readFile has to add
    // them.
    int Read(VumoDocument& document, const fs::path& file, bool) override {
        int width = 0;
        if (!(std::ifstream(file) >> width)) return -2;
        document.resizeTileFlags(width, 4);
        document.baseColour = Zuv::MakeHandle<RgbaBitmap>(document);
        document.camera = DefaultProjectionParams(kind, width, 4, 100, 1);
        return readStatus;
    }
    // Writes before it returns writeStatus, so a failing save has already put something in the new
    // file.
    int Write(VumoDocument& document, Platform::SafeFile& file, const std::wstring& writtenFor,
              bool) override {
        folder = writtenFor;
        file.write(std::to_string(document.width()));
        return writeStatus;
    }
    int kind = NewDocumentParams::Plan, readStatus = 0, writeStatus = 0;
    std::wstring folder;
};

// Installs itself as the user dialogue, so alerts end up in alert and alertKind instead of on the
// screen.
class DocumentFile : public testing::Test, UserDialogue {
protected:
    void SetUp() override {
        UseTestTexts();
        UserDialogue::install();
        fs::create_directories(folder);
        document.createNew(BlankParams(77, 4));
    }
    void TearDown() override { fs::remove_all(folder); }
    bool alertText(const std::wstring& message, const std::wstring&, AlertKind kind) override {
        alert = message;
        alertKind = kind;
        return true;
    }
    // Reads up to the first white space, which is enough for the single words and numbers stored
    // here.
    static std::string contentsOf(const fs::path& path) {
        std::string text;
        std::ifstream(path) >> text;
        return text;
    }
    int filesInFolder() { return int(std::distance(fs::directory_iterator(folder), {})); }

    const fs::path folder = fs::temp_directory_path() / "documentfile test";
    const fs::path file = folder / "a picture.vmx";
    TestDocument document;
    WidthFormat format;
    std::wstring alert;
    AlertKind alertKind{};
};

}  // namespace

TEST_F(DocumentFile, ComesBackAsItWasSaved) {
    SetPrefDefaultArtist(L"Ada");
    SetPrefDefaultCopyright(L"© Grace");
    ASSERT_EQ(document.saveAs(file, &format), 0);
    // The preferences outlive this test and are emptied again; the texts checked below must thus
    // have been stored in the document when it was saved.
    SetPrefDefaultArtist({});
    SetPrefDefaultCopyright({});
    EXPECT_EQ(document.texts.artist, L"Ada");
    EXPECT_EQ(document.texts.copyright, L"© Grace");
    EXPECT_EQ(document.filePath, file.wstring());
    EXPECT_EQ(format.folder, folder.wstring() + L"/");
    EXPECT_EQ(document.fileCompression, 5);
    EXPECT_EQ(document.texts.software, L"Paint 1");
    EXPECT_EQ(document.texts.dateTime.size(), 19u);  // 2010:03:02 09:05: 3

    TestDocument read;
    ASSERT_EQ(read.readFile(file, format), 0);
    EXPECT_EQ(read.width(), 77);
    EXPECT_EQ(read.filePath, file.wstring());
    // The format has stored neither layer nor depth, so the layer and the tolerance come from
    // readFile's completion.
    EXPECT_EQ(read.layers.size(), 1u);
    EXPECT_GT(read.depthTolerance, 0u);
    EXPECT_TRUE(alert.empty());
    // The safe file's temporary one must be gone once the save is done.
    EXPECT_EQ(filesInFolder(), 1);
}

TEST_F(DocumentFile, AFailedSaveLeavesTheOldFile) {
    // The stream is a temporary and closes at the end of the statement, so the text is on disk
    // before the save begins.
    std::ofstream(file) << "old";
    format.writeStatus = -14;
    EXPECT_EQ(document.save(file, &format), -14);
    EXPECT_EQ(contentsOf(file), "old");
    EXPECT_EQ(filesInFolder(), 1);
    EXPECT_EQ(document.fileCompression, 0);

    format.writeStatus = 0;
    EXPECT_EQ(document.saveAs(folder / "missing" / "a.vmx", &format), -24);
    // The path is taken over only by a save that succeeds; otherwise the document would claim a
    // file that doesn't exist.
    EXPECT_TRUE(document.filePath.empty());
    EXPECT_EQ(document.save(file, nullptr), -10);
}

TEST_F(DocumentFile, WhatCantBeReadIsReportedAndCanStillBeShown) {
    std::ofstream(file) << "no width";
    TestDocument read;
    EXPECT_EQ(read.readFile(file, format), -2);
    // Searching backwards from position 0 finds the path only at the very start, so this checks
    // that the message begins with it.
    EXPECT_EQ(alert.rfind(file.wstring(), 0), 0u);
    EXPECT_TRUE(read.projection());
    EXPECT_TRUE(read.filePath.empty());

    // Half a file still belongs to the document.
    std::ofstream(file) << "77";
    format.readStatus = -20;
    // The same failure to the caller as before, but now there was a width to read, so the document
    // keeps what it got and its path.
    EXPECT_EQ(read.readFile(file, format), -20);
    EXPECT_EQ(read.filePath, file.wstring());

    // Who has cancelled needn't be told.
    alert.clear();
    format.readStatus = -11;
    EXPECT_EQ(read.readFile(file, format), -11);
    EXPECT_TRUE(alert.empty());

    // A panorama that isn't six squares wide.
    format.readStatus = 0;
    format.kind = NewDocumentParams::CubeMap;
    TestDocument panorama;
    // The format itself reports success. It is readFile that finds 77 columns wrong for a height
    // of 4, where a cube map needs 6 · 4 = 24.
    EXPECT_EQ(panorama.readFile(file, format), -2);

    // One that isn't there isn't called damaged.
    fs::remove(file);
    // The format can't tell a missing file from a broken one and gives -2 for both; only the
    // message makes the difference.
    EXPECT_EQ(read.readFile(file, format), -2);
    EXPECT_EQ(alert, file.wstring() + L": " + Zuv::ErrorText(-24));
}

TEST_F(DocumentFile, PicturesWithoutDepthArentCalledDamaged) {
    const struct {
        const char *name, *contents;
        AlertKind told;
    } cases[] = {{"a.psd", "layers", AlertKind::Note},
                 {"a.tif", "II*", AlertKind::Note},
                 {"a.VMX", "II*", AlertKind::Caution}};
    // None of these contents begins with a number, so each read fails alike. The last two have the
    // same contents, hence it is the name that decides between note and caution, and the capitals
    // in it don't matter.
    for (const auto& c : cases) {
        std::ofstream(folder / c.name) << c.contents << '\0';
        EXPECT_EQ(document.readFile(folder / c.name, format), -2);
        EXPECT_EQ(alertKind, c.told) << c.name;
    }
}

TEST(FileStatus, UnknownErrorsGiveTheFallback) {
    const struct { int error, status; } cases[] = {{0, 0}, {-54, -16}, {-34, -14}, {-36, -7}, {-5006, -19}};
    // -7 is the fallback passed in, and of these errors only -36 gets it. No error stays 0 and
    // doesn't turn into the fallback.
    for (const auto& c : cases) EXPECT_EQ(MacErrorToStatus(c.error, -7), c.status);
}

TEST_F(DocumentFile, DepthsReadInTheUsersUnit) {
    document.camera.lengthUnit = 7;  // inches
    document.camera.nearDepth = 100;
    // Depth 0 is the near end of the range, so it reads as nearDepth itself.
    EXPECT_EQ(document.depthText({}, 0), L"100.000 in");
    EXPECT_EQ(document.depthText({}, NoDepth), L"no depth");

    // In a panorama from the eye: depths that run along its faces read differently on both sides of a seam.
    TestDocument panorama;
    panorama.createNew(BlankParams(6 * 3, 3, NewDocumentParams::CubeMap));
    ProjectionParams camera = panorama.camera;
    camera.lengthUnit = 7;
    camera.nearDepth = 100;
    panorama.setProjectionParams(camera);
    EXPECT_EQ(panorama.depthText({1, 1}, 0), L"100.000 in");
    // On faces of 3 × 3 pixels the corner pixel lies in the direction (1, 1, 1) where the middle
    // has (0, 0, 1). Seen from the eye it is √3 times as far: 100 · 1.73205 = 173.205.
    EXPECT_EQ(panorama.depthText({0, 0}, 0), L"173.205 in");
    EXPECT_EQ(panorama.depthText({0, 0}, NoDepth), L"no depth");
}
