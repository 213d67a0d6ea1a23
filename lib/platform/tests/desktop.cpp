/*
 * Checks how web addresses, files and folders are handed to the system's opener, and besides that
 * the local time and the system's name. The fixture puts a script named xdg-open first on PATH; it
 * writes its arguments to a note, which opened waits for, reads and removes. Opening a file
 * returns before the opener has finished, so a failure is told later through a callback that the
 * tests wait for.
 */
#include "platform/desktop.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>

#include "platform/clock.h"
#include "platform/files.h"
#include "platform/locale.h"
#include "platform/runloop.h"
#include "platform/safefile.h"
#include "platform/testing/soon.h"
#include "zuvcore/widestring.h"

using namespace Platform;
namespace fs = std::filesystem;

namespace {

// Puts an opener of our own on the path, which notes down what it is given.
class Desktop : public testing::Test {
protected:
    Desktop() {
        fs::create_directories(folder / "a & b");
        const std::string unfinished = note.string() + ".new";
        // A bar ends each argument, so one bar in the note means one argument. The text goes to
        // another name first and is then moved, so opened can't read a half-written note.
        replaceFile(folder / "xdg-open", "#!/bin/sh\nprintf '%s|' \"$@\" > " + unfinished + "\nmv " +
                                             unfinished + " " + note.string());
        fs::permissions(folder / "xdg-open", fs::perms::owner_all);
        setenv("PATH", (folder.string() + ":" + path).c_str(), 1);
    }
    ~Desktop() override {
        setenv("PATH", path.c_str(), 1);
        fs::remove_all(folder);
    }

    std::string opened() {
        std::string text;
        Testing::soon([&] { return readFile(note, text) == NoError; });
        fs::remove(note);
        return text;
    }

    const fs::path folder = fs::path(std::getenv("HOME")) / "desktop";
    const fs::path note = folder / "note";
    // Read before the constructor's body changes PATH, so the destructor can put it back.
    const std::string path = std::getenv("PATH");
};

}  // namespace

TEST_F(Desktop, OpensWebPagesAlone) {
    for (const wchar_t* refused :
         {L"", L"file:///etc/passwd", L"javascript:alert(1)", L"www.example.org", L"--help", L"http://"})
        EXPECT_EQ(openWebAddress(refused), BadParameter) << refused;
    EXPECT_EQ(openWebAddress(L"https://example.org/a b;$(touch x)?q=\u00FC"), NoError);
    EXPECT_EQ(opened(), "https://example.org/a%20b;$(touch%20x)?q=%C3%BC|");
}

TEST_F(Desktop, TellsWhenNothingOpensAPage) {
    ASSERT_EQ(replaceFile(folder / "help.html", ""), NoError);
    for (const auto& [code, isToldOf] : {std::pair("0", false), std::pair("3", true)}) {
        replaceFile(folder / "xdg-open", std::string("#!/bin/sh\nexit ") + code);
        bool told = false;
        EXPECT_EQ(openFile(folder / "help.html", [&] { told = true; }), NoError);
        // A call can be waited for, but for its absence the test has to let a fixed time go by.
        isToldOf ? void(Testing::soon([&] { return told; })) : Testing::pass(0.5);
        EXPECT_EQ(told, isToldOf);
    }
}

// An alert that opens then would wait for input that is held back.
TEST_F(Desktop, TellsItOnceLongWorkIsOver) {
    ASSERT_EQ(replaceFile(folder / "help.html", ""), NoError);
    replaceFile(folder / "xdg-open", "#!/bin/sh\nexit 3");
    bool told = false;
    EXPECT_EQ(openFile(folder / "help.html", [&] { told = true; }), NoError);
    // The opener has half a second to fail, 50 times 10 milliseconds, yet the callback must hold
    // off while the work only asks cancelIsWaiting.
    for (int i = 0; i < 50; i++) {
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
        cancelIsWaiting();
    }
    EXPECT_FALSE(told);
    EXPECT_TRUE(Testing::soon([&] { return told; }));
}

TEST_F(Desktop, ShowsTheFolderOfAFileWhenNoFileManagerAnswers) {
    ASSERT_EQ(replaceFile(folder / "a & b/x.tif", ""), NoError);
    EXPECT_EQ(revealFile(folder / "a & b/x.tif"), NoError);
    EXPECT_EQ(opened(), "file://" + folder.string() + "/a%20%26%20b|");
    EXPECT_EQ(revealFile(folder / "missing"), FileNotFound);
    EXPECT_EQ(openFolder(folder / "a & b/x.tif"), FolderNotFound);
}

TEST(Clock, GivesTheTimeOfTheUsersZone) {
    setenv("TZ", "EST5EDT,M3.2.0,M11.1.0", 1);
    tzset();
    // Seconds count from midnight UTC at the start of 2001. In winter the zone is five hours
    // behind, so 0.25 is still 31 December at 19 hours. 15552000 is 180 days, midnight of 30 June,
    // and the four hours of summer make that 29 June at 20.
    const GregorianDate winter = localDate(0.25), summer = localDate(15552000);
    unsetenv("TZ");
    tzset();
    EXPECT_EQ(winter.year * 10000 + winter.month * 100 + winter.day, 20001231);
    EXPECT_EQ(winter.hour, 19);
    EXPECT_EQ(winter.second, 0.25);
    EXPECT_EQ(summer.month * 100 + summer.day, 629);
    EXPECT_EQ(summer.hour, 20);
}

TEST(Locale, NamesTheSystemAsTheShellDoes) {
    FILE* const shell = popen(". /etc/os-release; printf '%s' \"$PRETTY_NAME\"", "r");
    ASSERT_TRUE(shell);
    char name[200];
    ASSERT_TRUE(std::fgets(name, sizeof name, shell));
    pclose(shell);
    EXPECT_EQ(Zuv::WideToUtf8(systemName()), name);
}
