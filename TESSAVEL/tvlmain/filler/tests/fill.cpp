/*
 * The first half tests the search alone, with a matte that reads its answers from letters and a
 * collector that turns each '#' it is given into 'o', so that a picture of letters can be compared
 * afterwards. The second half runs the real tool through whole strokes on a blank document of 300
 * by 200 and checks the paint, the refreshes of the view and what stays in memory.
 */
#include <algorithm>
#include <set>
#include <string>

#include "tvlmain/filler/filler.h"
#include "tvlmain/matte/matte.h"
#include "tvlmain/testing/strokes.h"
#include "zuvvumo/cubemap.h"

namespace {

// Admits what a picture of letters marks with '#'.
class PictureMatte final : public MattingTool {
public:
    explicit PictureMatte(std::vector<std::string> rows, int ofFace = 0)
        : picture(std::move(rows)), face(ofFace > 0 ? ofFace : int(picture[0].size())) {}

    void processRow(StageRow&, int, int) override { ADD_FAILURE() << "the fill asks for spans"; }
    bool nextSpan(int& first, int& last, int y, unsigned kind, VumoDocument& document) override {
        // A known span starts on an admitted pixel, so only the other kinds look for one. They
        // stop at the end of the span, which is why a refused seed finds nothing even with '#'
        // beside it.
        if (kind != KnownSpan)
            while (first < last && !admits(first, y)) ++first;
        if (first >= last) return false;
        // Cut down to one pixel and grown again both ways, the run may reach beyond the span that
        // was asked for, on either side.
        last = first + 1;
        return growSpan(first, last, y, document);
    }
    bool growSpan(int& first, int& last, int y, VumoDocument&) override {
        // Runs end at the border of a face, even if the letters go on: with faces of 9, a run from
        // column 20 cannot go below 18.
        const int low = first / face * face;
        while (first > low && admits(first - 1, y)) --first;
        while (last < low + face && admits(last, y)) ++last;
        return first < last;
    }
    bool admits(int x, int y) const { return picture[y][x] == '#'; }

    std::vector<std::string> picture;
    const int face;
};

class Collector final : public LocalFill::FillProcessor {
public:
    explicit Collector(const PictureMatte& of) : filled(of.picture) {}
    bool process(int first, int end, int y, VumoDocument&) override {
        for (int x = first; x < end; ++x) {
            // A pixel handed over before is an 'o' by now and a refused one is a '.', so this one
            // check catches both.
            EXPECT_EQ(filled[y][x], '#') << "twice or refused: " << x << ", " << y;
            filled[y][x] = 'o';
        }
        // Counts down to the run that stops the fill: with 2, the second call returns false. From
        // -1 it moves away from 0 and so never stops these small fills.
        return --runsLeft != 0;
    }
    std::vector<std::string> filled;
    int runsLeft = -1;
};

using Picture = std::vector<std::string>;

}  // namespace

TEST(LocalFill, FindsAllThatHangsTogether) {
    UseTestTexts();
    const struct {
        const char* name;
        PixelPoint seed;
        Picture picture, filled;
    } cases[] = {
        {"spiral",
         {0, 0},
         {"########", ".......#", "######.#", "#....#.#", "#.##.#.#", "#..#.#.#", "####...#", ".#######"},
         {"oooooooo", ".......o", "oooooo.o", "o....o.o", "o.oo.o.o", "o..o.o.o", "oooo...o", ".ooooooo"}},
        {"arms that meet below, and above",
         {1, 2},
         {"..####..", ".##..##.", ".#.##.#.", ".#....#.", ".######.", "........", "........", "#......."},
         {"..oooo..", ".oo..oo.", ".o.##.o.", ".o....o.", ".oooooo.", "........", "........", "#......."}},
        {"refused", {0, 0}, Picture(8, ".#######"), Picture(8, ".#######")},
        {"left of the picture", {-1, 0}, Picture(8, "########"), Picture(8, "########")},
        {"right of it", {8, 0}, Picture(8, "########"), Picture(8, "########")},
        {"below it", {0, 8}, Picture(8, "########"), Picture(8, "########")},
    };
    for (const auto& c : cases) {
        TestDocument document;
        ASSERT_EQ(document.createNew(BlankParams(8, 8)), 0);
        PictureMatte matte(c.picture);
        Collector collector(matte);
        // True even when nothing was filled, as for a refused seed or one outside; false is kept
        // for a stop by the processor.
        EXPECT_TRUE(LocalFill::fill(c.seed, document, matte, collector)) << c.name;
        EXPECT_EQ(collector.filled, c.filled) << c.name;
    }
}

TEST(LocalFill, StopsWhenToldTo) {
    TestDocument document;
    ASSERT_EQ(document.createNew(BlankParams(8, 8)), 0);
    PictureMatte matte(Picture(8, "########"));
    Collector collector(matte);
    collector.runsLeft = 2;
    EXPECT_FALSE(LocalFill::fill({3, 3}, document, matte, collector));
    // Each row is a single run, and the one at which the processor says stop has been collected
    // already, so two full rows are expected.
    EXPECT_EQ(std::count(collector.filled.begin(), collector.filled.end(), "oooooooo"), 2);
}

TEST(LocalFill, GoesOnOverTheEdgesOfACube) {
    constexpr int S = 9;
    TestDocument document;
    ASSERT_EQ(document.createNew(BlankParams(6 * S, S, NewDocumentParams::CubeMap)), 0);
    // A ring around the eye, two pixels wide, that crosses four faces; and one more spot.
    Picture picture(S, std::string(6 * S, '.'));
    for (int x = 0; x < 6 * S; ++x)
        for (int y = 0; y < S; ++y)
            if (std::abs(CubePixelToDirection(S, PixelPoint{x, y}).x) < 0.2) picture[y][x] = '#';
    PictureMatte matte(picture, S);
    Collector collector(matte);
    EXPECT_TRUE(LocalFill::fill({S / 2, 0}, document, matte, collector));
    for (const int face : {0, 2, 4, 5}) EXPECT_EQ(collector.filled[S / 2][face * S + S / 2], 'o') << face;
    // No '#' may be left on any face, so the copies along the edges must have been handed over
    // too, not only the middles checked above.
    for (const std::string& row : collector.filled) EXPECT_EQ(row.find('#'), std::string::npos);
}

// ---- The tool ----

class FillerTest : public Strokes {
protected:
    void SetUp() override {
        Strokes::SetUp();
        ASSERT_EQ(document.createNew(BlankParams(300, 200)), 0);
    }
};

TEST_F(FillerTest, FillsTheWholePictureRowOfTilesByRowOfTiles) {
    const int tileRows = document.tiles.tilesDown;
    ASSERT_GT(tileRows, 1);
    for (const bool flood : {false, true}) {  // nothing confines the flood
        wipe();
        view.intermediate = view.final = 0;
        const Zuv::Handle<Filler> filler = new Filler(flood);
        SetCurrentApplicator(filler);
        press({5, 5});
        // The press alone must not paint; the fill comes with the release in finish().
        EXPECT_EQ(totalDarkness(), 0);
        finish();
        EXPECT_EQ(totalDarkness(), 300 * 200);
        const bool rest = document.height() % document.tiles.tileHeight != 0;
        // Each complete row of tiles gives an intermediate refresh, and a lower last row gives the
        // final one. If tiles were 64 high, 200 rows would make three complete rows and a rest of
        // 8, so 3 and 1; without a rest there would be no final refresh.
        EXPECT_EQ(view.intermediate, tileRows - rest);
        EXPECT_EQ(view.final, int(rest));
        EXPECT_EQ(filler->undoMessage(), 1247);
    }
}

TEST_F(FillerTest, FloodsWhatTheMatteAdmits) {
    // A black frame, painted by hand.
    TileHandle tile;
    for (int x = 50; x <= 150; ++x)
        for (int y = 50; y <= 150; ++y)
            if (x == 50 || x == 150 || y == 50 || y == 150)
                *document.layerColourPixel(x, y, tile) = {0, 0, 0, 255};
    SetCurrentMattingTool(new Matte(MatteSettings(), MatteLocks{.colour = true}));
    SetCurrentRecolourTool(Zuv::MakeHandle<LinearRecolour>(RgbPixel{200, 0, 0}, 1.0f));
    const Zuv::Handle<Filler> filler = new Filler(true);
    Strokes::paint(filler, {{100, 100}, {10, 10}});  // a drag changes nothing
    EXPECT_EQ(document.compositeColourAt(51, 149), (RgbaPixel{200, 0, 0, 255}));
    EXPECT_EQ(document.compositeColourAt(50, 100), (RgbaPixel{0, 0, 0, 255}));
    EXPECT_EQ(document.compositeColourAt(49, 100), (RgbaPixel{255, 255, 255, 255}));
    ASSERT_EQ(view.refreshed.size(), 1u);
    // The frame covers 50 to 150, so its inside is 51 to 149. The runs' rectangles have been
    // united and shown in one refresh, without the frame.
    EXPECT_EQ(view.refreshed[0][0], Zuv::IntExtent({51, 51}, {149, 149}));
}

TEST_F(FillerTest, LeavesAllAsItWasWhenStoppedBeforeTheMouseIsLetGo) {
    SetCurrentMattingTool(new Matte(MatteSettings(), MatteLocks{.colour = true}));
    for (const bool flood : {false, true}) {
        SetCurrentApplicator(new Filler(flood));
        press({100, 100});
        // Stopped between press and release, when the seed is known but nothing is painted yet.
        GetActiveApplicator()->stop();
        finish();
        EXPECT_EQ(totalDarkness(), 0) << flood;
    }
}

// With large pictures, what the run needed for itself is hundreds of megabytes.
TEST_F(FillerTest, LeavesNothingInMemoryButThePicture) {
    document.flattenAll();
    // This handle keeps the tile as it was before the fill. Once painting has put another in its
    // place, a count of 1 means that only this handle still refers to it.
    const TileHandle before = document.compositeColour->tileAt(0);
    paint(Zuv::MakeHandle<Filler>(false), {{5, 5}});
    ASSERT_EQ(totalDarkness(), 300 * 200);
    EXPECT_EQ(before->refCount(), 1) << "somebody else holds the picture as it was";
    EXPECT_EQ(document.paintingState.coverageBitmap()->nonEmptyCount(), 0);
}
