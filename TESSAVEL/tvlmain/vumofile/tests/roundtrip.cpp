/*
 * Writes documents with the format, reads them back and compares the two, first under normal
 * conditions and then after moved folders, a cancelled save, a write that runs out of room and a
 * killed process. MakePicture builds the document for most tests, the fixture's save puts it into
 * the test's own folder, and Read or readFile brings it into other documents for comparison. One
 * format object serves all steps of a test, so a changed longestClassic stays until it is set
 * again. A status of 0 means success; the failures provoked here have negative numbers of their
 * own.
 */
#include <sys/resource.h>
#include <sys/wait.h>
#include <tiffio.h>
#include <unistd.h>

#include <csignal>
#include <fstream>

#include "platform/input.h"
#include "platform/testing/driver.h"
#include "platform/window.h"
#include "testpicture.h"
#include "toolkit/progress.h"
#include "tvlmain/stages/blendtype.h"

namespace {

// Somebody else's extender of the TIFF library, there before ours.
int extendedByOthers = 0;
// Registering in a static initialiser puts this extender in place before any test runs. The
// library keeps just one extender and hands back the one it replaces, so the count grows only if
// whoever registers later passes the call on.
[[maybe_unused]] const auto noExtender = TIFFSetTagExtender([](TIFF*) { ++extendedByOthers; });

// Glass and Borrowed lie above 255, so a material number cut down to one byte would be noticed.
// Borrowed is added with true as its last argument and must not come back from the file.
constexpr std::uint16_t Brick = 7, Glass = 300, Borrowed = 301;

// Gives each plane its own seed, so that two planes exchanged on the way through the file would
// not compare equal. The three layers are the cases a file has to tell apart: one with all its
// planes, one with none, and one with colour alone. An ASSERT in here leaves this function only;
// the calling test goes on.
void MakePicture(TestDocument& document, int width, int height, int kind) {
    ASSERT_EQ(document.createNew(BlankParams(width, height, kind)), 0);
    document.baseColour = TestPlane<RgbaBitmap>(document, 1);
    document.baseDepth = TestPlane<ZBitmap>(document, 2);
    document.baseMaterial = TestPlane<MatBitmap>(document, 3);

    document.layers.resize(3);
    DocumentLayer& full = document.layers[0];
    full.colour = TestPlane<RgbaBitmap>(document, 4);
    full.depth = TestPlane<ZBitmap>(document, 5);
    full.depthMask = TestPlane<ByteAlphaBitmap>(document, 6);
    full.material = TestPlane<MatBitmap>(document, 7);
    full.materialMask = TestPlane<ByteAlphaBitmap>(document, 8);
    // Holds two-byte and three-byte UTF-8 characters and one beyond U+FFFF, which takes four.
    full.name = L"Wände – 壁 \U0001F3E0";
    full.secondText = L"two\nlines";
    full.opacity = 0.3f;
    full.blendType = BlendTypeCount - 1;
    full.visible = false;
    document.layers[1] = DocumentLayer();
    document.layers[1].name = L"empty";
    document.layers[2] = DocumentLayer();
    document.layers[2].name = L"colour";
    document.layers[2].colour = TestPlane<RgbaBitmap>(document, 9);
    document.cutoutLayerPosition = 2;
    document.showsCutouts = false;

    document.addMaterial(Brick, L"Ziegel ✓", {1, 2, 3}, false);
    document.setMaterialTexts(Brick, {L"house.html", L"A house", true});
    document.addMaterial(Glass, L"glass", {4, 5, 6}, false);
    document.addMaterial(Borrowed, L"with a cutout", {7, 8, 9}, true);

    document.camera.reserved = 1;
    // 1e300 is far beyond the range of a float, so the camera has to be stored in doubles.
    document.camera.eye = {1.5, -2, 1e300};
    document.camera.lengthScale = 25.4;
    document.camera.lengthUnit = 7;
    // The date has the 19 characters of a TIFF date, with a blank in place of the leading zero of
    // the seconds. It must come back as it is, not tidied up.
    document.texts = {L"Größe", L"me", L"© 2010", L"Paint", L"host", L"2010:03:02 09:05: 3"};
    document.xResolution = 3779.5276f;
    document.yResolution = 1000;
}

}  // namespace

TEST_F(VumoFileTest, DocumentsComeBackWhole) {
    // The sizes leave partly filled tiles at the edges. 301 × 130 and 4200 × 70 are no multiples
    // of the tiles, 64 × 3 is lower than one tile, and the cube map is six faces of 100 × 100.
    // Compression 5 is LZW, 1 is none.
    const struct {
        int kind, width, height, compression;
        bool isBig = false;
    } cases[] = {
        {NewDocumentParams::Plan, 301, 130, 5},   {NewDocumentParams::Plan, 301, 130, 5, true},
        {NewDocumentParams::Elevation, 64, 3, 1}, {NewDocumentParams::CubeMap, 600, 100, 5},
        {NewDocumentParams::Plan, 4200, 70, 5},  // tiles of 256 × 64, in several runs
    };
    for (const auto& c : cases) {
        TestDocument document, read, header;
        MakePicture(document, c.width, c.height, c.kind);
        document.compression = c.compression;
        // Set back for each case, or the count from an earlier file would satisfy the check below.
        extendedByOthers = 0;
        // With 0 no length counts as short enough for a classic TIFF file, so even this small
        // picture takes the big form. It is set in both cases because the format outlives the
        // loop.
        format.longestClassic = c.isBig ? 0 : 0xFFFFFFFF;
        ASSERT_EQ(save(document), 0);
        EXPECT_GT(extendedByOthers, 0);
        ASSERT_EQ(format.Read(read, file, false), 0);

        EXPECT_TRUE(SamePixels(document.baseColour.get(), read.baseColour.get()));
        EXPECT_TRUE(SamePixels(document.baseDepth.get(), read.baseDepth.get()));
        EXPECT_TRUE(SamePixels(document.baseMaterial.get(), read.baseMaterial.get()));
        ASSERT_EQ(read.layers.size(), 3u);
        for (int i = 0; i < 3; ++i) ExpectSameLayer(document.layers[i], read.layers[i]);
        EXPECT_EQ(read.cutoutLayerPosition, 2);
        EXPECT_FALSE(read.showsCutouts);
        // Read only fills the document; readFile goes through the document's own opening, which
        // also chooses the current layer. With three layers that is index 2.
        TestDocument opened;
        ASSERT_EQ(opened.readFile(file, format), 0);
        EXPECT_EQ(opened.currentLayer, 2) << "the topmost is painted in";

        EXPECT_EQ(read.materialCount(), 2);
        EXPECT_EQ(read.materialNameCopy(Brick), L"Ziegel ✓");
        EXPECT_EQ(read.materialColour(Glass), (RgbPixel{4, 5, 6}));
        EXPECT_EQ(read.materialLink(Brick), document.materialLink(Brick));

        ExpectSameCamera(read.camera, document.camera);
        EXPECT_EQ(read.texts.description, L"Größe");
        EXPECT_EQ(read.texts.artist, L"me  ");  // no text is shorter than four bytes
        EXPECT_EQ(read.texts.dateTime, document.texts.dateTime);
        EXPECT_EQ(read.xResolution, document.xResolution);
        EXPECT_EQ(read.yResolution, document.yResolution);
        EXPECT_EQ(read.compression, c.compression);

        // With true as the last argument Read takes the descriptions and leaves the planes null:
        // layers, names and materials are there, pixels are not.
        ASSERT_EQ(format.Read(header, file, true), 0);
        EXPECT_FALSE(header.baseColour || header.layers[0].colour);
        EXPECT_EQ(header.materialCount(), 2);
        EXPECT_EQ(header.layers[0].name, document.layers[0].name);
    }
}

// The cutouts are set straight into storedCutouts as a tree of categories and styles, as if they
// came from a file and were never imported. Both the layered and the flat form must carry them.
TEST_F(VumoFileTest, CutoutsThatNobodyImportedAreStoredAgain) {
    TestDocument document, read, elsewhere;
    MakePicture(document, 20, 20, NewDocumentParams::Plan);
    const auto style = std::make_shared<Platform::PropertyDictionary>();
    style->set(L"Name", L"a tree <&>");
    // Lies below the folder that save passes to Write, which is what lets the path follow the
    // document later. No such picture is ever created, so the path must follow without the file
    // being there.
    style->set(L"ImageFilename", folder.wstring() + L"/trees/oak.png");
    style->set(L"Order", 3.0);
    const auto category = std::make_shared<Platform::PropertyDictionary>();
    const auto styles = std::make_shared<Platform::PropertyArray>();
    styles->items = {style};
    category->set(L"Styles", styles);
    const auto categories = std::make_shared<Platform::PropertyArray>();
    categories->items = {category};
    document.storedCutouts = std::make_shared<Platform::PropertyDictionary>();
    document.storedCutouts->set(L"Categories", categories);

    for (const bool flatten : {false, true}) {
        ASSERT_EQ(save(document, flatten), 0);
        ASSERT_EQ(format.Read(read, file, true), 0);
        ASSERT_TRUE(read.storedCutouts);
        EXPECT_TRUE(sameContents(read.storedCutouts, document.storedCutouts));
    }

    // Their files move with the document.
    const auto moved = folder / "moved";
    std::filesystem::create_directory(moved);
    // A copy, with the first file left in place: the new path has to come from where the document
    // is read, not from the old one having vanished.
    std::filesystem::copy(file, moved / "picture.vmx");
    ASSERT_EQ(format.Read(elsewhere, moved / "picture.vmx", true), 0);
    const auto found = elsewhere.storedCutouts->array(L"Categories")->items[0];
    const auto tree = std::get<Platform::PropertyDictionaryRef>(found)->array(L"Styles")->items[0];
    EXPECT_EQ(*std::get<Platform::PropertyDictionaryRef>(tree)->get<std::wstring>(L"ImageFilename"),
              moved.wstring() + L"/trees/oak.png");
}

// The drawing lies in plans/, its pictures beside that folder, so the file has their whole paths.
TEST_F(VumoFileTest, PicturesOfAProjectThatWasMovedAreFoundAgain) {
    namespace fs = std::filesystem;
    // Everything hangs on which of these two folders exists at the time of a Read, so the order of
    // the renames below matters.
    const fs::path old = folder / "Project", moved = folder / "Park";
    const auto put = [](const fs::path& picture) {
        fs::create_directories(picture.parent_path());
        ASSERT_EQ(Platform::replaceFile(picture, "a picture"), Platform::NoError);
    };
    for (const char* picture : {"pictures/tree.png", "pictures/trees/oak.png", "sent/lamp.png"})
        put(old / picture);
    fs::create_directories(old / "plans");
    TestDocument document;
    MakePicture(document, 20, 20, NewDocumentParams::Plan);
    document.storedCutouts = std::make_shared<Platform::PropertyDictionary>();
    const auto storedPaths = [](const VumoDocument& of) {
        std::vector<fs::path> paths;
        for (const wchar_t* key : {L"1Filename", L"2Filename", L"3Filename", L"4Filename", L"5Filename"})
            paths.emplace_back(*of.storedCutouts->get<std::wstring>(key));
        return paths;
    };
    // The fourth picture is never created and stands for one that can't be found. The fifth
    // repeats the first, and both must be answered alike.
    const std::vector<fs::path> whole{old / "pictures/tree.png", old / "pictures/trees/oak.png",
                                      old / "sent/lamp.png", old / "pictures/gone.png",
                                      old / "pictures/tree.png"};
    for (std::size_t i = 0; i < whole.size(); ++i)
        document.storedCutouts->set(std::to_wstring(i + 1) + L"Filename", whole[i].wstring());
    // Goes through the document's own save because the fixture's save always writes to the same
    // file, and the place of the drawing is what counts here.
    const auto saveTo = [&](VumoDocument& what, const fs::path& where) {
        ASSERT_EQ(what.save(where, &format), 0);
    };
    saveTo(document, old / "plans/summer.vmx");

    fs::rename(old, moved);
    // Now the lamp has left its subfolder too and lies beside the drawing, where its old path
    // below the project no longer leads.
    fs::rename(moved / "sent/lamp.png", moved / "plans/lamp.png");
    TestDocument read, again, elsewhere;
    ASSERT_EQ(format.Read(read, moved / "plans/summer.vmx", false), 0);
    // The first two keep their way below the project, the lamp is found next to the drawing, and
    // the missing one keeps its old path unchanged.
    const std::vector<fs::path> found{moved / "pictures/tree.png", moved / "pictures/trees/oak.png",
                                      moved / "plans/lamp.png", whole[3], moved / "pictures/tree.png"};
    EXPECT_EQ(storedPaths(read), found);

    // The old places may come back: the file still has them. In a folder from which they don't lead there, it
    // has the new ones.
    saveTo(read, moved / "plans/summer.vmx");
    saveTo(read, folder / "copy.vmx");
    // Takes the new places away, and the next line creates the first picture at its old place
    // again. Its old path must therefore win.
    fs::rename(moved, folder / "away");
    put(whole[0]);
    ASSERT_EQ(format.Read(again, folder / "away/plans/summer.vmx", false), 0);
    EXPECT_EQ(storedPaths(again)[0], whole[0]);
    fs::rename(folder / "away", moved);
    ASSERT_EQ(format.Read(elsewhere, folder / "copy.vmx", false), 0);
    // Looks at the oak, not the tree: the tree is back at its old place by now, while the oak
    // exists only under the new folder.
    EXPECT_EQ(storedPaths(elsewhere)[1], found[1]);
}

// A flat file is read as a composite and one layer. Where the layer equals the composite both show
// the same tiles; a difference in one plane must survive for just the tiles it touches.
TEST_F(VumoFileTest, FlatFilesHoldTheCompositeAndWhatDiffersFromIt) {
    TestDocument document, same, differs;
    ASSERT_EQ(document.createNew(BlankParams(200, 100)), 0);
    const RgbaPixel half{0, 0, 0, 128};
    document.layers[0].colour->fill(half);
    document.layers[0].material->fill(5);
    document.bakeComposite();
    ASSERT_EQ(save(document, true), 0);
    ASSERT_EQ(format.Read(same, file, false), 0);
    ASSERT_EQ(same.layers.size(), 1u);
    EXPECT_EQ(same.cutoutLayerPosition, 1);
    EXPECT_EQ(same.baseMaterialAt(199, 99), 5);
    EXPECT_EQ(same.baseColour->tileAt(3), same.layers[0].colour->tileAt(3));
    // Black with alpha 128 over white leaves 255 - 128 = 127, and the composite is opaque.
    EXPECT_EQ(same.baseColourAt(1, 1), (RgbaPixel{127, 127, 127, 255}));
    TileHandle tile;
    EXPECT_EQ(*same.layers[0].depthMask->pixelForRead(199, 99, tile), 255);

    *document.baseDepth->pixelForWrite(150, 80, tile) = 12;
    for (const std::uint64_t longestClassic : {0xFFFFFFFFu, 0u}) {
        format.longestClassic = longestClassic;
        ASSERT_EQ(save(document, true), 0);
        ASSERT_EQ(format.Read(differs, file, false), 0);
        EXPECT_TRUE(SamePixels(differs.baseDepth.get(), document.baseDepth.get()));
        // 200 × 100 pixels make 4 columns and 2 rows of 64 × 64 tiles. The changed pixel (150, 80)
        // is in column 150 / 64 = 2 and row 80 / 64 = 1, so in tile 1 * 4 + 2 = 6. All others must
        // still equal the layer's.
        for (int i = 0; i < differs.baseDepth->slotCount(); ++i)
            EXPECT_EQ(differs.baseDepth->tileAt(i) == differs.layers[0].depth->tileAt(i), i != 6);
    }
}

// ---- What goes wrong while writing

TEST_F(VumoFileTest, AFailedSaveSaysSoAndLeavesTheOldFile) {
    TestDocument document;
    MakePicture(document, 301, 130, NewDocumentParams::Plan);
    std::ofstream(file) << "old";
    const auto contents = [&] {
        std::string text;
        std::ifstream(file) >> text;
        return text;
    };

    {
        const auto window = Platform::Window::create(Platform::WindowClass::Document, {}, {0, 0, 100, 100});
        window.show();
        const ProgressLevel progress(1);
        // Waiting 0.3 seconds exceeds the 0.2 between two looks, so the next look is due as soon
        // as the save begins.
        Platform::Testing::pass(0.3);  // the key is looked for five times a second
        Platform::Testing::keyAhead(Platform::KeyChar::Escape);
        EXPECT_EQ(save(document), -11);
    }
    // Forgets the Escape, so that the saves below fail for want of room with -6 and not again with
    // -11.
    ClearUserCancel();
    EXPECT_EQ(contents(), "old");

    // As on a full disk.
    rlimit before;
    getrlimit(RLIMIT_FSIZE, &before);
    // By default this signal ends the process when a write passes the limit. Ignored, it lets the
    // write fail with an error that the save can report.
    const auto signalBefore = std::signal(SIGXFSZ, SIG_IGN);
    // Room for nothing makes the first write fail; the larger limits let it fail after part of the
    // file is written.
    for (const rlim_t room : {rlim_t{0}, rlim_t{70'000}, rlim_t{130'000}}) {
        // Only the soft limit is lowered. The hard one stays, or the old limit could not be set
        // again.
        const rlimit small = {room, before.rlim_max};
        setrlimit(RLIMIT_FSIZE, &small);
        EXPECT_EQ(save(document), -6);
        // The limit holds for every file the process writes, so it is lifted before anything else
        // is done.
        setrlimit(RLIMIT_FSIZE, &before);
        EXPECT_EQ(contents(), "old");
    }
    std::signal(SIGXFSZ, signalBefore);

    // Without depth the file would have no camera, and nothing could open it.
    document.baseDepth = nullptr;
    // The first layer still has its depth, which is enough. Once that is gone too, the save must
    // refuse with -1.
    EXPECT_EQ(save(document), 0);
    document.layers[0].depth = nullptr;
    EXPECT_EQ(save(document), -1);
    TestDocument read;
    // Reads what the last good save left, since the refused one must not have touched it.
    EXPECT_EQ(format.Read(read, file, false), 0);
}

// Two documents of different size replace each other in a child process that is killed at various
// moments. Whatever is found must be wholly one or the other.
TEST_F(VumoFileTest, AKilledProcessLeavesAWholeFile) {
    TestDocument small, large;
    MakePicture(small, 64, 64, NewDocumentParams::Plan);
    MakePicture(large, 700, 500, NewDocumentParams::Plan);
    for (TestDocument* document : {&small, &large}) {
        document->storedCutouts = std::make_shared<Platform::PropertyDictionary>();
        // The text is as long as the document is wide, 64 or 700 characters, so cutouts of one
        // save beside pixels of the other would show.
        document->storedCutouts->set(L"Shadows", std::wstring(document->width(), L'x'));
    }
    // There must be a whole file before the first kill, which may come before the child has
    // finished any save.
    ASSERT_EQ(save(small), 0);
    for (const int microseconds : {2'000, 31'000, 60'000, 87'000, 140'000}) {
        // The child never leaves its loop, so it can't run on into the rest of the tests; only the
        // kill ends it. Its copies of the documents are its own.
        const pid_t saving = fork();
        if (saving == 0)
            for (;;) save(large), save(small);
        usleep(microseconds);
        kill(saving, SIGKILL);
        // Waits until the child is really gone, so nothing writes while the file is read, and no
        // dead process is left behind.
        waitpid(saving, nullptr, 0);

        TestDocument read;
        ASSERT_EQ(format.Read(read, file, false), 0);
        const TestDocument& saved = read.width() == 64 ? small : large;
        EXPECT_TRUE(SamePixels(read.baseDepth.get(), saved.baseDepth.get()));
        EXPECT_TRUE(SamePixels(read.layers[2].colour.get(), saved.layers[2].colour.get()));
        ASSERT_TRUE(read.storedCutouts);
        EXPECT_TRUE(sameContents(read.storedCutouts, saved.storedCutouts));
    }
}
