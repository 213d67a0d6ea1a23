/*
 * Plays three sessions with the program through its menus, keys and mouse: painting, saving and
 * exporting a flat room, painting across the faces of a cube map, and importing files as layers.
 * Each session lives inside useProgram, so whatever is compared after it ends is first copied with
 * keep into a TestDocument declared outside. Positions are mostly picture pixels, which at turns
 * into screen points for the mouse. The steps build on each other: the save has to clear the
 * modified state before Command-W can close the window without a question.
 */
#include "tessavel/journeys/tests/journey.h"

#include <cmath>

#include "platform/program.h"
#include "platform/safefile.h"

namespace {

bool isPaint(RgbaPixel pixel) {  // the middle of a soft red line
    return pixel.alpha > 230 && pixel.red > 230 && pixel.green + pixel.blue < 60;
}
// Asks what the whole stack of layers shows at this pixel, not which layer holds the paint.
bool isPainted(const VumoView& view, int x, int y) {
    return isPaint(view.document().compositeColourAt(x, y));
}
// Looks into one layer alone, to tell which layer a stroke went to. A layer without colour counts
// as unpainted.
bool isPainted(const DocumentLayer& layer, int x, int y) {
    TileHandle tile;
    return layer.colour && isPaint(*static_cast<const RgbaPixel*>(layer.colour->pixelForRead(x, y, tile)));
}
std::wstring materialAt(const VumoView& view, int x, int y) {
    return view.document().materialNameCopy(view.document().baseMaterialAt(x, y));
}

// Reads big-endian numbers: the bytes 00 00 02 80 give 640. A position beyond the end makes at()
// throw, so a file that is too short fails the test.
int wordIn(const std::string& bytes, std::size_t at, int size) {
    int word = 0;
    for (int i = 0; i < size; ++i) word = word << 8 | std::uint8_t(bytes.at(at + i));
    return word;
}

TEST_F(Journey, Room) {
    const fs::path file = home / "My room.vmx", png = home / "My room.png", psd = home / "My room.psd";
    TestDocument saved;
    useProgram([&](CTessavelApp& app) {
        see("start");
        VumoView* view = openFromMenu(app, home / "room.vmx");
        ASSERT_TRUE(view);
        see("room");

        // The zoom right after opening is the measure for the steps below: wheel and Command-+
        // must exceed it, and Command-0 must lead back to it.
        const ZoomRatio fitting = view->zoom();
        wheel(at(*view, 600, 200), 1);
        key('+', CommandKey);
        EXPECT_TRUE(IsLarger(view->zoom(), fitting));
        see("zoomed");
        const Point before = at(*view, 600, 200);
        key(KeyChar::End);
        EXPECT_LT(at(*view, 600, 200).x, before.x);
        see("scrolled");
        key('0', CommandKey);
        EXPECT_FALSE(IsLarger(view->zoom(), fitting));

        // The stroke below starts on one material and ends on the other, so it has to cross the
        // border between them.
        ASSERT_EQ(materialAt(*view, 640, 120), L"Blue wall");
        ASSERT_EQ(materialAt(*view, 800, 120), L"Wall");
        // Counts the painted pixels from 640 to 800, both included, which makes 161. Any number in
        // between means that the line has gaps.
        const auto strokeShows = [&] {
            int painted = 0;
            for (int x = 640; x <= 800; ++x) painted += isPainted(*view, x, 120);
            EXPECT_TRUE(painted == 0 || painted == 161) << "a row of dots: " << painted;
            return painted > 0;
        };
        EXPECT_FALSE(strokeShows());
        drag(at(*view, 640, 120), at(*view, 800, 120));
        EXPECT_TRUE(strokeShows());
        see("stroke");
        key('z', CommandKey);
        EXPECT_FALSE(strokeShows());
        see("undone");
        key('z', CommandKey | ShiftKey);
        EXPECT_TRUE(strokeShows());

        VumoDocument& document = view->document();
        // Taken before the layer is added, so that afterwards layers - 1 is still the index of the
        // layer that was last until then.
        const std::size_t layers = document.layers.size();
        addLayer(app);
        ASSERT_EQ(document.layers.size(), layers + 1);
        drag(at(*view, 300, 500), at(*view, 420, 520));
        // The pixel (360, 510) is the middle of the drag from (300, 500) to (420, 520). It must
        // show in the composite, lie in the new layer and be missing from the one before it.
        EXPECT_TRUE(isPainted(*view, 360, 510));
        EXPECT_TRUE(isPainted(document.layers.back(), 360, 510));
        EXPECT_FALSE(isPainted(document.layers[layers - 1], 360, 510));
        see("layer");

        // The question hangs on the window: neither the keys nor the mouse get past it.
        key('w', CommandKey);
        key('w', CommandKey);
        drag(at(*view, 640, 300), at(*view, 800, 300));
        EXPECT_FALSE(isPainted(*view, 720, 300));
        see("unsaved");
        EXPECT_TRUE(answer(Cancel));
        ASSERT_EQ(app.documents().size(), 1u);

        saveUnderNewName(file);
        EXPECT_FALSE(view->macDocument().isModified());
        EXPECT_TRUE(view->macDocument().isSameFile(file));
        see("saved");
        exportAs(fileKind(L".png"), png);
        exportAs(fileKind(L".psd"), psd);
        see("exported");

        // Must come before the window closes, because the document is not to be used after that.
        keep(view->document(), saved);
        key('w', CommandKey);
        EXPECT_TRUE(app.documents().empty());
        see("closed");
        key('q', CommandKey);
    });

    ImageFile picture;
    ASSERT_EQ(readImageFile(png, picture), NoError);
    const std::vector<std::uint8_t> pixels = picture.image.pixels(PixelForm::Rgba);
    ASSERT_EQ(pixels.size(), std::size_t(4 * saved.width() * saved.height()));
    // One point on the stroke of the first layer and two away from it.
    for (const PixelPoint p : {PixelPoint{720, 120}, {100, 500}, {450, 400}}) {
        const std::uint8_t* pixel = &pixels[4 * (p.y * saved.width() + p.x)];
        // The alpha of the exported pixel is replaced by 255, so the composite has to be opaque at
        // these points to be equal.
        EXPECT_EQ((RgbaPixel{pixel[0], pixel[1], pixel[2], 255}), saved.compositeColourAt(p.x, p.y));
    }
    std::string layered;
    ASSERT_EQ(readFile(psd, layered), NoError);
    ASSERT_TRUE(layered.starts_with("8BPS"));
    EXPECT_EQ(wordIn(layered, 14, 4), saved.height());
    EXPECT_EQ(wordIn(layered, 18, 4), saved.width());
    std::size_t at = 26;                                              // after the header come
    // Each of the two sections starts with its length in four bytes, which doesn't count itself.
    // With lengths of 0 and 100, at goes from 26 to 30 and then to 134.
    for (int i = 0; i < 2; ++i) at += 4 + wordIn(layered, at, 4);     // colours and resources
    // The eight bytes skipped are the length of the whole layer section and that of the layer
    // information in it.
    EXPECT_GE(wordIn(layered, at + 8, 2), int(saved.layers.size()));  // and the layers with their count

    startAgainAndCompare(file, saved);
}

TEST_F(Journey, Panorama) {
    const fs::path file = home / "My room.vmp";
    TestDocument saved;
    useProgram([&](CTessavelApp& app) {
        VumoView* view = openFromMenu(app, home / "room.vmp");
        ASSERT_TRUE(view);
        ASSERT_TRUE(view->document().isCubeMap());
        see("room");

        // Turned until an edge of the cube is in the middle.
        const int face = view->document().height();
        // The faces lie side by side in the picture, each as wide as the picture is high. With a
        // height of 512, the column 1100 belongs to face 2.
        const auto faceAt = [&](double x) {
            const Rect room = view->contentView().bounds();
            return view->pixelAt({x * room.width, room.height / 2}).x / face;
        };
        const Point middle = middleOf(view->contentView());
        // Twenty turns are the limit, so a view that doesn't turn ends in the assertion below and
        // not in an endless loop.
        for (int i = 0; i < 20 && faceAt(0.4) == faceAt(0.6); ++i)
            drag(middle, {middle.x - 60, middle.y}, 0, 3);
        ASSERT_NE(faceAt(0.4), faceAt(0.6));
        see("turned");

        // The stroke runs from 0.35 to 0.65 of the width. The samples from 0.36 to 0.64 stay clear
        // of its soft ends.
        const double reach = view->contentView().bounds().width * 0.15;
        drag({middle.x - reach, middle.y}, {middle.x + reach, middle.y});
        see("stroke");
        int gaps = 0;
        for (double x = 0.36; x < 0.64; x += 0.01) {
            const Rect room = view->contentView().bounds();
            // A straight line on the screen is not one in the picture once it crosses an edge, so
            // each sample goes through the view.
            const PixelPoint pixel = view->pixelAt({x * room.width, room.height / 2});
            gaps += !isPainted(*view, pixel.x, pixel.y);
        }
        EXPECT_EQ(gaps, 0);

        wheel(middle, 2);
        see("zoomed");
        addLayer(app);
        drag({middle.x - 100, middle.y + 80}, {middle.x + 100, middle.y + 120});
        see("layer");

        saveUnderNewName(file);
        EXPECT_TRUE(view->macDocument().isSameFile(file));
        keep(view->document(), saved);
        key('w', CommandKey);
        EXPECT_TRUE(app.documents().empty());
        key('q', CommandKey);
    });
    startAgainAndCompare(file, saved);
}

TEST_F(Journey, ImportedFiles) {
    // The name promises an image but the content is plain text, so only reading it can show the
    // error.
    replaceFile(home / "broken.png", "no picture");
    const fs::path layered = fs::path(TEST_DATA) / "../../../tvlmain/import/tests/gimp.psd";
    useProgram([&](CTessavelApp& app) {
        savePicture(home / "picture.png");
        // The last number is how many layers the import must add: four for the layered file, one
        // for a picture or another document.
        const struct {
            const char* document;
            fs::path file;
            std::size_t layers;
        } cases[] = {{"room.vmx", home / "picture.png", 1},
                     {"room.vmx", layered, 4},
                     {"room.vmx", home / "room.vmx", 1},
                     {"room.vmp", home / "picture.png", 1},
                     {"room.vmp", layered, 4},
                     {"room.vmp", home / "room.vmp", 1}};
        for (const auto& c : cases) {
            SCOPED_TRACE(c.file.filename().string() + " into " + c.document);
            VumoView* view = openFromMenu(app, home / c.document);
            ASSERT_TRUE(view);
            const std::size_t layers = view->document().layers.size();
            ASSERT_TRUE(chooseFromMenuBar("iMpo"_code));
            ASSERT_TRUE(answer({c.file}));
            EXPECT_EQ(view->document().layers.size(), layers + c.layers);
            EXPECT_TRUE(view->macDocument().isModified());
            see(c.file.stem().string() + "-in-" + c.document);
            // A single undo must take back all imported layers at once, four in the case of the
            // layered file, and leave the document unmodified.
            key('z', CommandKey);
            EXPECT_EQ(view->document().layers.size(), layers);
            EXPECT_FALSE(view->macDocument().isModified());
            view->macDocument().closeWindows();
        }

        VumoView* view = openFromMenu(app, home / "room.vmx");
        ASSERT_TRUE(view);
        const std::size_t layers = view->document().layers.size();
        ASSERT_TRUE(chooseFromMenuBar("iMpo"_code));
        bool told = false;
        // Set up before the file is chosen, since the message comes up while that answer is being
        // handled. If none comes, told stays false.
        whenAsked([&] {
            see("broken");
            told = answer(Agree);
        });
        ASSERT_TRUE(answer({home / "broken.png"}));
        EXPECT_TRUE(told);
        EXPECT_EQ(view->document().layers.size(), layers);
        view->macDocument().closeWindows();
    });
}

}  // namespace
