/*
 * Runs ReadModelThf on small texts and checks the triangles, extent and materials that come out,
 * the errors, and the progress that is reported. Most texts go through Read, which puts them in a
 * temporary file by way of Written. The tests of progress keep a Written of their own and pass a
 * Patience, which can also stop the reading.
 */
#include "zuvtarve/thf/readthf.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "zuvtarve/errors.h"
#include "zuvtarve/smoothmodelimp.h"

using namespace Zuv;

namespace {

const Angle Smoothing = Angle::fromDegrees(30);

// All share one file name, so only one may be in use at a time. The error test looks for that name
// in the messages.
struct Written {
    std::filesystem::path path = std::filesystem::temp_directory_path() / "model.thf";

    explicit Written(const std::string& text) { std::ofstream(path, std::ios::binary) << text; }
    ~Written() { std::filesystem::remove(path); }
};

Handle<SmoothModel> Read(const std::string& text) {
    SilentReporter reporter;
    // The temporary file lives until the reading has ended, and is removed even if that throws.
    return ReadModelThf(Written(text).path, Smoothing, reporter);
}

std::size_t Triangles(const std::string& text) { return Read(text)->statistics().triangles; }

const std::string Square = "4  0 0 0  2 0 0  2 2 0  0 2 0\n0\n";

}  // namespace

TEST(ReadModelThf, ObjectsNumberTheirCornersThemselves) {
    // The first name loses the separators at its end, the second the one before it but not the one
    // inside. Corners 1 2 3 of the second object are its own, at z = 1.5, and the word "end" stops
    // the reading. The square gives two triangles, the other face one.
    const auto model =
        Read("Yes " + Square + "1\n1 oak floor @ \r\n4 1 2 3 4\n" +
             "y @3@ 0 0 1.5  +1 0 1.5  0 1e0 1.5\n1\n1 2 an edge\n1\n1 @b@c\n3 1 2 3\nend 1 2 3");
    EXPECT_EQ(model->statistics().triangles, 3u);
    EXPECT_EQ(model->extent(), Extent<3>({0, 0, 0}, {2, 2, 1.5}));
    ASSERT_EQ(model->materials().size(), 2u);
    EXPECT_TRUE(model->materials().contains(L"oak floor"));
    EXPECT_TRUE(model->materials().contains(L"b@c"));
}

TEST(ReadModelThf, CountsLoopsAndDropsWhatHasNoArea) {
    const struct {
        const char* faces;
        std::size_t triangles;
    } cases[] = {
        {"1\n1 a\n4 1 2 3 4", 2},
        {"1\n1 a\n6 1 1 2 3 4 1", 2},                 // a corner twice, and the first one again
        {"1\n1 a\n3 1 2 2", 0},                       // two corners are none
        {"3\n1 a\n3 1 2 3\n2 b\n3 1 3 4\n2 1 2", 2},  // ends after three loops
        {"1\n0 a\n1 b\n3 1 2 3", 1},                  // a face without loops lets one more follow
        {"0\n", 0},
        {"-3\n", 0},
        {"2\n1 a\n4 1 2 3 4\n1 a\n4 4 3 2 1\n", 4},  // both sides of a sheet
    };
    for (const auto& c : cases) EXPECT_EQ(Triangles("Y " + Square + c.faces), c.triangles) << c.faces;
    // A text whose first word doesn't begin with Y has no objects, which isn't an error.
    for (const char* empty : {"", " @ ", "no model", "\n\nx Y "}) EXPECT_EQ(Triangles(empty), 0u);
}

TEST(ReadModelThf, NamesWhatIsWrong) {
    const std::string square = "Y " + Square;
    // Where 2000000000 vertices are announced, the error comes from the second coordinate, which
    // is missing, and not from the count.
    const struct {
        std::string text;
        const wchar_t* error;
    } cases[] = {
        {square + "1\n1 a\n3 1 2 5", L"vertex number out of range"},
        {square + "1\n1 a\n3 1 2 0", L"vertex number out of range"},
        {square + "1\n1 a\n3 1 2 -1", L"vertex number out of range"},
        {"Y 1 0 0 0  1 1 2 edge", L"vertex number out of range"},
        {square + "1\n1 a\n0", L"degenerate loop"},
        {square + "1\n1", L"material expected"},
        {"Y 1 0 0 0  1 1 1 ", L"material expected"},
        {"Y 4  0 0 0  2 0", L"number expected"},
        {"Y 4  0 0 0  2 0 nan  2 2 0  0 2 0", L"number expected"},
        {"Y 1  0 0 1e999 0 0", L"number expected"},
        {"Y 2000000000 1", L"number expected"},
        {"Y -1 0 0", L"number expected"},
        {"Y 99999999999 0 0", L"number expected"},
        {square + "1\n-2000000000 a\n", L"number expected"},
        {"Y ", L"number expected"},
    };
    for (const auto& c : cases) {
        try {
            Read(c.text);
            ADD_FAILURE() << c.text;
        } catch (const BadFile& error) {
            EXPECT_EQ(std::wstring(error.wideWhat()).rfind(c.error, 0), 0u) << c.text << error.what();
            EXPECT_NE(std::wstring(error.wideWhat()).find(L"model.thf"), std::wstring::npos);
        }
    }
    SilentReporter reporter;
    for (const char* path : {"/nowhere/model.thf", "/"})
        EXPECT_THROW(ReadModelThf(path, Smoothing, reporter), OSError);
}

namespace {

// Wants to stop when so much is done.
struct Patience final : Reporter {
    // No fraction gets beyond 2, so by default it never stops the reading.
    double limit = 2, last = 0;
    int calls = 0;

    bool progress(int, int, double fraction) override {
        // Progress may stand still but not go back.
        EXPECT_GE(fraction, last);
        EXPECT_LE(fraction, 1);
        last = fraction;
        ++calls;
        return fraction > limit;
    }
};

}  // namespace

// Also while the solid is being built, long after the last line was read.
TEST(ReadModelThf, TellsHowFarItIsAndEndsWhenItShall) {
    constexpr int across = 100;
    std::string text = "Y " + std::to_string((across + 1) * (across + 1)) + "\n";
    for (int i = 0; i < (across + 1) * (across + 1); ++i)
        text += std::to_string(i % (across + 1)) + " " + std::to_string(i / (across + 1)) + " 0\n";
    text += "0\n" + std::to_string(across * across) + "\n";
    for (int y = 0; y < across; ++y)
        for (int x = 0; x < across; ++x) {
            // The lower left corner, counted from 1. A row has 101 vertices, so the first square
            // is 1 2 103 102, counter-clockwise.
            const int at = y * (across + 1) + x + 1;
            text += "1 grass\n4 " + std::to_string(at) + " " + std::to_string(at + 1) + " " +
                    std::to_string(at + across + 2) + " " + std::to_string(at + across + 1) + "\n";
        }
    const Written file(text);
    Patience patient;
    EXPECT_EQ(ReadModelThf(file.path, Smoothing, patient)->statistics().triangles, 2u * across * across);
    EXPECT_GT(patient.calls, 20);
    // Reading the text ends near 0.5, so the first two limits stop it there and the others while
    // the surface is built.
    for (const double limit : {0.1, 0.4, 0.6, 0.7}) {
        Patience impatient;
        impatient.limit = limit;
        EXPECT_THROW(ReadModelThf(file.path, Smoothing, impatient), Reporter::Abandoned) << limit;
    }
}

// A single face may take longer than all others.
TEST(ReadModelThf, AsksAlsoWhileItCutsAPerforatedSheet) {
    constexpr int across = 20, holes = across * across;
    std::string text = "Y " + std::to_string(4 + 4 * holes) + "\n-1 -1 0  21 -1 0  21 21 0  -1 21 0\n", loops;
    for (int i = 0; i < holes; ++i) {
        const double x = i % across, y = i / across;
        // Clockwise, as holes are, and half a unit wide.
        for (const auto& [dx, dy] : {std::pair{0.0, 0.0}, {0.0, 0.5}, {0.5, 0.5}, {0.5, 0.0}})
            text += std::to_string(x + dx) + " " + std::to_string(y + dy) + " 0\n";
        loops += "4";
        // The sheet has vertices 1 to 4, so the first hole has 5 to 8.
        for (int corner = 5; corner < 9; ++corner) (loops += ' ') += std::to_string(4 * i + corner);
        loops += "\n";
    }
    // One face has all 401 loops, so readFaces lowers its total to 1 and ends after it.
    const std::string count = std::to_string(holes + 1);
    const Written file(text + "0\n" + count + "\n" + count + " steel\n4 1 2 3 4\n" + loops);
    Patience patient;
    const auto model = ReadModelThf(file.path, Smoothing, patient);
    double area = 0;
    for (const Triangle& triangle : static_cast<const SmoothModelImp&>(*model).triangles()) {
        const auto& [a, b, c] = triangle.corners;
        // Half the length of the cross product is the area. The sheet has 484 and the 400 holes
        // take 0.25 each, which leaves 384; a filled hole would show.
        area += 0.5 * (b->position - a->position).cross(c->position - a->position).length();
    }
    EXPECT_NEAR(area, 22 * 22 - 0.25 * holes, 1e-6);
    EXPECT_GT(patient.calls, 50);
}
