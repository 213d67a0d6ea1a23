#include <gtest/gtest.h>

#include "platform/input.h"
#include "platform/menu.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"

using namespace Platform;

namespace {

class Application : public testing::Test, protected Testing::Session {};

TEST_F(Application, KnowsKeysByTheirModifiersOnEitherSide) {
    EXPECT_TRUE(app.matchesShortcut('Z', CommandKey | RightShiftKey, app.RedoKey));
    EXPECT_FALSE(app.matchesShortcut('z', CommandKey | ShiftKey, app.UndoKey));
    EXPECT_TRUE(app.matchesShortcut('z', CommandKey | CapsLock, app.UndoKey));
}

TEST_F(Application, ClosedDocumentsGiveTheirNumbersBack) {
    EXPECT_EQ(app.nextUntitledNumber(), 1);
    std::vector<Zuv::Handle<MacVumoDocument>> opened;
    for (int number = 1; number <= 3; ++number) {
        opened.push_back(::Testing::openRoom({.width = 64, .height = 48}));
        EXPECT_EQ(opened.back()->untitledNumber(), number);
    }
    opened[1]->close();
    EXPECT_EQ(app.nextUntitledNumber(), 2);
}

struct Part {
    explicit Part(std::string& itsLog, char itsName) : log(itsLog), name(itsName) {}
    ~Part() { log += name; }
    std::string& log;
    char name;
};
std::string ended;
struct First : Part {
    First() : Part(ended, '1') {}
};
struct Second : Part {
    Second() : Part(ended, '2') { TheApp().lasting<First>(); }
};

TEST_F(Application, EndsItsPartsBeforeThoseThatTheyUse) {
    {
        EXPECT_EQ(app.ifMade<First>(), nullptr);
        Second& second = app.lasting<Second>();
        EXPECT_EQ(&second, &app.lasting<Second>());
    }
    endSession();
    EXPECT_EQ(ended, "21");
}

}  // namespace
