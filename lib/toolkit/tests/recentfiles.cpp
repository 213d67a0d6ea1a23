/*
 * Tests the list of recent files with real files in a temporary folder. The fixture's add writes a
 * file and puts it on the list, and shown fills the menu and turns it into one line of text, so
 * that a single comparison checks order, labels and targets. The list itself is kept in the
 * preferences, outside the object, which is why a second RecentFileList can be asked what was
 * stored.
 */
#include "toolkit/recentfiles.h"

#include <gtest/gtest.h>

#include "platform/files.h"
#include "platform/folders.h"
#include "platform/safefile.h"
#include "platform/testing/silentdisk.h"
#include "zuvcore/clock.h"

using namespace Platform;
namespace fs = std::filesystem;

namespace {

class RecentFiles : public testing::Test {
protected:
    RecentFiles() {
        fs::create_directories(folder);
        menu.append(L"Clear", "cLme"_code);
        // What an earlier test has stored would otherwise show up in this one.
        SetPrefRecentFiles({});
    }
    ~RecentFiles() override {
        menu.dispose();
        fs::remove_all(folder);
    }

    fs::path add(const std::string& name) {
        EXPECT_EQ(replaceFile(folder / name, name), NoError);
        list.add(folder / name);
        return folder / name;
    }
    // The menu's items, each with the first letter of what it opens.
    std::wstring shown() {
        list.fillMenu(menu);
        std::wstring all;
        // Menu items count from 1, and resolve takes the same numbers. An item that opens no file,
        // such as the separator or Clear, gets no equals sign: "a=a - Clear ".
        for (int i = 1; i <= menu.itemCount(); ++i) {
            const auto file = list.resolve(i);
            all += menu.item(i).isSeparator() ? L"-" : menu.item(i).text();
            if (file) all += L"=" + file->filename().wstring().substr(0, 1);
            all += L" ";
        }
        return all;
    }

    const fs::path folder = fs::temp_directory_path() / "recent";
    const Menu menu = Menu::create(1);
    RecentFileList list;
};

TEST_F(RecentFiles, ShowWhatIsThereTheLatestFirst) {
    EXPECT_EQ(shown(), L"Clear ");
    const fs::path a = add("a"), b = add("b"), c = add("c");
    // Adding a file again moves it to the front and doesn't list it twice.
    add("a");
    EXPECT_EQ(shown(), L"a=a c=c b=b - Clear ");

    fs::remove(c);
    EXPECT_EQ(shown(), L"a=a b=b - Clear ");
    const fs::path trash = folder / "trash";
    setFolderPath(Folder::Trash, trash);
    fs::create_directories(trash / "files");
    fs::rename(a, trash / "files/a");
    // The file exists at this path, but a file in the trash isn't offered.
    list.add(trash / "files/a");
    EXPECT_EQ(shown(), L"b=b - Clear ");
    setFolderPath(Folder::Trash, {});

    EXPECT_EQ(RecentFileList().count(), 2);  // kept for the next run
    list.clearAll();
    EXPECT_EQ(shown(), L"Clear ");
    EXPECT_EQ(RecentFileList().count(), 0);
}

TEST_F(RecentFiles, OnADiskThatDoesntAnswerStayInTheListAndOutOfTheMenu) {
    const fs::path server = folder / "server";
    fs::create_directories(server);
    for (const char* name : {"a", "server/c", "server/d", "b"}) add(name);
    {
        const Testing::SilentDisk disk(server);
        const double start = Zuv::CurrentTimeSeconds();
        // The files c and d lie on the silent disk, so they are left out here, yet they count
        // among the five entries below.
        EXPECT_EQ(shown(), L"b=b a=a - Clear ");
        add("e");
        EXPECT_FALSE(sameFile(server / "c", folder / "a"));
        EXPECT_EQ(shown(), L"e=e b=b a=a - Clear ");
        EXPECT_EQ(list.count(), 5);
        EXPECT_LT(Zuv::CurrentTimeSeconds() - start, 1.5) << "it is waited for once";
        EXPECT_EQ(disk.waiting(), 2) << "one thread for each file that was looked for at first";
    }
    // With the disk answering again, c and d are back in their old places between b and a.
    EXPECT_EQ(shown(), L"e=e b=b d=d c=c a=a - Clear ");
}

TEST_F(RecentFiles, AreSixteenAtMost) {
    // From a to q there are 17 names, so the first one drops out. The menu then has 16 files, the
    // separator and Clear: 18 items.
    for (char name = 'a'; name <= 'q'; ++name) add({name});
    EXPECT_EQ(shown().substr(0, 8), L"q=q p=p ");
    EXPECT_EQ(menu.itemCount(), 18);
    EXPECT_EQ(list.count(), 16);
}

}  // namespace
