/*
 * Checks which cursor is on screen after loads by number, with small SVG pictures in a folder of
 * the test's own. The fixture points the program's resources at that folder and puts the old
 * identity back at the end. Pictures and the current cursor outlast a single load, so the tests
 * depend on the order of their calls.
 */
#include "toolkit/cursors.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "platform/cursor.h"
#include "platform/program.h"
#include "platform/testing/cursor.h"

using Platform::Testing::shownCursor;

namespace {

class Cursors : public testing::Test {
protected:
    Cursors() : before(Platform::program()) {
        std::filesystem::create_directories(folder / "cursors");
        for (const char* name : {"fillcursor", "fallbackcursor"}) write(name);
        Platform::ProgramIdentity identity = before;
        identity.resources = folder;
        Platform::setProgram(identity);
    }
    // Loaded pictures are kept between loads, so they are dropped here; otherwise the next test
    // could pass with pictures of this one.
    ~Cursors() override {
        UnregisterCursors();
        LoadCursorTable(0);
        Platform::setProgram(before);
    }
    void write(const std::string& name) {
        std::ofstream(folder / "cursors" / (name + ".svg"))
            << "<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 32 32'><path d='M0 0h9v9z'/></svg>";
    }

    const std::filesystem::path folder = std::filesystem::path(std::getenv("HOME")) / "program";
    const Platform::ProgramIdentity before;
};

TEST_F(Cursors, ShowPicturesOfTheProgramWithTheirHotSpots) {
    LoadCursorTable(511);
    EXPECT_EQ(shownCursor(), "32x32 at 7,22");
    LoadCursorTable(CursorId());
    EXPECT_EQ(shownCursor(), "none") << "the arrow leaves it to each widget";
    std::filesystem::remove_all(folder / "cursors");
    LoadCursorTable(511);
    EXPECT_EQ(shownCursor(), "32x32 at 7,22") << "loaded once";
    LoadCursorTable(523);
    EXPECT_EQ(shownCursor(), "cross") << "its file is missing";
    write("fallbackcursor");
    LoadCursorTable(530);  // the same file
    EXPECT_EQ(shownCursor(), "cross") << "not tried again";
}

TEST_F(Cursors, UnknownNumbersShowTheCrossHair) {
    for (const std::uint32_t number : {5, 129, 524, 100000}) {
        // Goes back to the arrow first, or the cross of the previous number would satisfy the
        // check.
        LoadCursorTable(0);
        LoadCursorTable(number);
        EXPECT_EQ(shownCursor(), "cross") << number;
    }
}

TEST_F(Cursors, WaitCursorCoversTheOtherUntilTheFirstOneEnds) {
    LoadCursorTable(511);
    {
        const WaitCursor outer;
        EXPECT_EQ(shownCursor(), "wait");
        // A load during the wait isn't shown but is remembered: 5 is unknown, so the cross appears
        // afterwards and not the picture of 511.
        LoadCursorTable(5);
        EXPECT_EQ(shownCursor(), "wait");
        { const WaitCursor inner; }
        // The inner one has ended the wait although the outer one still lives; the outer one's end
        // then changes nothing.
        EXPECT_EQ(shownCursor(), "cross");
    }
    EXPECT_EQ(shownCursor(), "cross");
}

}  // namespace
