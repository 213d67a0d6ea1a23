/*
 * Tests style libraries as files and as trees of categories and styles: what reading accepts and
 * preserves, when writing is refused or asks first, and how names, paths, locks and tags behave. A
 * StyleLib is a view of the property tree in its file; changes gather in memory and reach the disk
 * on save, close or a change of the lock. Most tests let one library write and then look at the
 * file through a second one or as a bare property list. Questions to the user go to an object that
 * counts them and gives a preset answer.
 */
#include "tvlmain/styles/stylelib.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include "platform/files.h"
#include "platform/program.h"
#include "platform/safefile.h"
#include "tvlmain/program.h"
#include "tvlmain/styles/settingsstore.h"
#include "tvlmain/styles/stylehosts.h"
#include "tvlmain/styles/stylepath.h"
#include "tvlmain/styles/stylevalues.h"
#include "zuvcore/pathtext.h"
#include "zuvvumo/documentstatus.h"

using Platform::PropertyValue;
namespace fs = std::filesystem;

namespace {

// Answers in place of the user. With agrees false, as it starts, questions are declined; alerts
// tells whether there was one at all.
class Answers : public UserDialogue {
public:
    Answers() { install(); }
    bool alertText(const std::wstring&, const std::wstring&, AlertKind) override {
        ++alerts;
        return agrees;
    }
    int alerts = 0;
    bool agrees = false;
};

class StyleLibrary : public testing::Test {
protected:
    StyleLibrary() { fs::create_directories(folder); }
    ~StyleLibrary() override { fs::remove_all(folder); }

    void write(const std::string& inside) {
        ASSERT_EQ(Platform::replaceFile(file, "<?xml version=\"1.0\"?><plist>" + inside + "</plist>"), 0);
    }
    // Reads the file without StyleLib, so that things the library skips can be seen. A root that
    // is not a dictionary makes std::get throw, which fails the test.
    Platform::PropertyDictionaryRef stored() {
        std::string xml;
        PropertyValue root;
        EXPECT_EQ(Platform::readFile(file, xml), 0);
        EXPECT_EQ(Platform::readPropertyList(xml, root), 0);
        return std::get<Platform::PropertyDictionaryRef>(root);
    }
    // A library with one category, "Walls", that holds the styles.
    Zuv::Handle<StyleLib> withStyles(std::initializer_list<const wchar_t*> names) {
        // An older file goes first, so that Create starts with an empty library. Nothing is on the
        // disk until the caller saves.
        fs::remove(file);
        auto library = Zuv::MakeHandle<StyleLib>(file, StyleLib::Create);
        library->setName(L"Test");
        StyleCat* walls = library->addCategory(nullptr, L"Walls");
        for (const wchar_t* name : names) EXPECT_NE(walls->addStyle(name), nullptr);
        return library;
    }

    // The process number keeps runs at the same time out of each other's folder. It must be
    // declared before file, which is built from it.
    const fs::path folder = fs::temp_directory_path() / ("styles-" + std::to_string(getpid()));
    const fs::path file = folder / "library.xml";
    Answers user;
};

}  // namespace

TEST_F(StyleLibrary, KeepsWhatItDoesNotKnow) {
    write(
        "<dict><key>Name</key><string>Old</string><key>Odd</key><date>2001-01-01T00:00:00Z</date>"
        "<key>LibID</key><integer>7</integer><key>Categories</key><array><true/><dict>"
        "<key>Name</key><integer>3</integer><key>Styles</key><array><dict><key>Mine</key><real>0.5</real>"
        "<key>FldAvail</key><integer>49</integer><key>FldActive</key><integer>5</integer></dict></array>"
        "</dict></array></dict>");
    auto library = Zuv::MakeHandle<StyleLib>(file, 0);
    ASSERT_EQ(library->status(), 0);
    EXPECT_EQ(library->version(), 4);
    EXPECT_EQ(library->libraryId(), 7);
    EXPECT_FALSE(library->isModified());
    // The true in the array is no category and is passed over. The number in place of a name shows
    // as <?>, yet both stay in the file, as the end of the test checks.
    ASSERT_EQ(library->categories().size(), 1u);
    EXPECT_EQ(library->categories()[0]->name(), L"<?>");
    // What is active is limited to what is available: 49 has the bits 1, 16 and 32, 5 has 1 and 4,
    // and they share 1.
    EXPECT_EQ(library->categories()[0]->styles()[0]->activeFields, 1u);
    // Reading alone does not count as a change, so something has to be changed for close to write
    // the file.
    ASSERT_TRUE(library->setDesc(L"new"));
    ASSERT_EQ(library->close(), 0);

    const auto root = stored();
    EXPECT_TRUE(std::holds_alternative<Platform::PropertyDate>(*root->find(L"Odd")));
    // Still the second item, behind the true that the library passed over.
    const auto category = std::get<Platform::PropertyDictionaryRef>(root->array(L"Categories")->items[1]);
    EXPECT_EQ(*category->find(L"Name"), PropertyValue(3));
    EXPECT_EQ(*std::get<Platform::PropertyDictionaryRef>(category->array(L"Styles")->items[0])
                   ->get<double>(L"Mine"),
              0.5);
}

TEST_F(StyleLibrary, RefusesWhatIsNoneAndNeverOverwritesIt) {
    // Create does not help with a file that is there but wrong. The same nameless dictionary is
    // refused with 0 and accepted with Quiet.
    const struct {
        const char* contents;
        unsigned opening;
        int status;
    } cases[] = {
        {"<?XML ?>", 0, -2},
        {"\xEF\xBB\xBF<?xml?><plist><dict/></plist>", StyleLib::Create, -2},
        {"", StyleLib::Create, -2},
        {"<?xml?><plist><array/></plist>", StyleLib::Create, -1},
        {"<?xml?><plist><dict>", StyleLib::Create, -1},
        {"<?xml?><plist><dict/></plist>", 0, -2},  // without a name
        {"<?xml?><plist><dict/></plist>", StyleLib::Quiet, 0},
    };
    for (const auto& c : cases) {
        ASSERT_EQ(Platform::replaceFile(file, c.contents), 0);
        const int alerts = user.alerts;
        auto library = Zuv::MakeHandle<StyleLib>(file, c.opening);
        EXPECT_EQ(library->status(), c.status) << c.contents;
        // A refusal tells the user once, and a success says nothing.
        EXPECT_EQ(user.alerts, alerts + (c.status != 0));
        EXPECT_EQ(library->addCategory(nullptr, L"x") != nullptr, c.status == 0);
        if (c.status == 0) continue;
        // Lets the library go first, so that a write at its end would show in the comparison.
        library = nullptr;
        std::string after;
        Platform::readFile(file, after);
        EXPECT_EQ(after, c.contents);
    }
    fs::remove(file);
    // A missing file is an error without Create. With it the library opens, but the file is not
    // made before there is something to save.
    EXPECT_EQ(Zuv::MakeHandle<StyleLib>(file, 0)->status(), -24) << "there is none";
    EXPECT_EQ(Zuv::MakeHandle<StyleLib>(file, StyleLib::Create)->status(), 0);
    EXPECT_FALSE(fs::exists(file)) << "nothing was changed";
    // A folder of the same name makes the path exist without being readable. Create may not
    // mistake that for a missing file.
    fs::create_directory(file);
    EXPECT_EQ(Zuv::MakeHandle<StyleLib>(file, StyleLib::Create)->status(), -16) << "there, but not readable";
}

TEST_F(StyleLibrary, AFailedWriteKeepsTheChanges) {
    auto library = withStyles({L"Brick"});
    // Locking writes the library and reads it again, so there is a sound small file before the
    // large text is added.
    ASSERT_EQ(library->setLocked(true), 0);
    ASSERT_EQ(library->setLocked(false), 0);
    const std::string large(50000, 'x');
    library->categories()[0]->setDesc({large.begin(), large.end()});

    rlimit before = {};
    getrlimit(RLIMIT_FSIZE, &before);
    // Without this the signal sent for crossing the limit would end the process, and write could
    // not return its error.
    const auto handler = signal(SIGXFSZ, SIG_IGN);
    // The hard limit stays as it was, since an ordinary process could not raise it again
    // afterwards.
    const rlimit tight = {10000, before.rlim_max};
    setrlimit(RLIMIT_FSIZE, &tight);
    const int status = library->setLocked(true);
    // Put back before the checks, as the limit holds for whatever this process writes, reports of
    // the tests included.
    setrlimit(RLIMIT_FSIZE, &before);
    signal(SIGXFSZ, handler);

    EXPECT_EQ(status, -14);  // the disk is full
    EXPECT_EQ(user.alerts, 1);
    // The lock was not taken because the text could not be saved first, and it is still in memory.
    // With the limit gone, close writes it.
    EXPECT_FALSE(library->flags() & StyleItem::Locked);
    EXPECT_TRUE(library->isModified());
    EXPECT_EQ(library->categories()[0]->description().size(), large.size());
    EXPECT_EQ(library->close(), 0);
    EXPECT_EQ(Zuv::MakeHandle<StyleLib>(file, 0)->categories()[0]->description().size(), large.size());
}

TEST_F(StyleLibrary, WhatSomebodyElseHasSavedIsOnlyReplacedWhenTheUserAgrees) {
    const auto mine = withStyles({L"Brick"});
    ASSERT_EQ(mine->save(), 0);
    // Opened after the first save, this one knows the newest state of the file and so saves
    // without a question.
    const auto theirs = Zuv::MakeHandle<StyleLib>(file, 0);
    theirs->categories()[0]->addStyle(L"Theirs");
    ASSERT_EQ(theirs->save(), 0);
    EXPECT_EQ(user.alerts, 0);

    // Opens the file anew on each call, to see what is on the disk and not what either library has
    // in memory.
    const auto hasTheirs = [&] {
        return Zuv::MakeHandle<StyleLib>(file, StyleLib::Lock)->categories()[0]->hasChildNamed(L"Theirs");
    };
    mine->categories()[0]->addStyle(L"Mine");
    // The question is declined: close gives up with Cancelled and leaves both the file and the
    // unsaved style alone.
    EXPECT_EQ(mine->close(), Cancelled);
    EXPECT_EQ(user.alerts, 1);
    EXPECT_TRUE(mine->isModified()) << "still open";
    EXPECT_TRUE(hasTheirs());
    user.agrees = true;
    EXPECT_EQ(mine->save(), 0);
    EXPECT_FALSE(hasTheirs());
    mine->categories()[0]->addStyle(L"Another");
    EXPECT_EQ(mine->save(), 0);
    EXPECT_EQ(user.alerts, 2) << "its own writing is nobody else's";
}

TEST_F(StyleLibrary, AKilledWriteLeavesAWholeLibrary) {
    const auto library = withStyles({L"0"});
    ASSERT_EQ(library->save(), 0);
    user.agrees = true;  // that each one replaces what the one before has written
    std::size_t most = 1;
    // Waits 5, 10, 20 milliseconds and so on up to 160, to hit the writing at different points,
    // and goes on longer while no child has got a style of its own into the file.
    for (int milliseconds = 5; most == 1 || milliseconds < 200; milliseconds *= 2) {
        const pid_t writing = fork();
        // The child works on its own copy of the library and never leaves the loop, so it does not
        // run on into the other tests. The parent's copy keeps its single style, and the next
        // child starts from that.
        if (writing == 0)
            for (int i = 1;; ++i) {
                library->categories()[0]->addStyle(std::to_wstring(i));
                WriteStyleLibrary(*library);
            }
        usleep(unsigned(milliseconds) * 1000);
        kill(writing, SIGKILL);
        // Waits until the child is really gone, so that nobody writes while the file is read.
        waitpid(writing, nullptr, 0);

        const auto read = Zuv::MakeHandle<StyleLib>(file, StyleLib::Lock);
        ASSERT_EQ(read->status(), 0);
        ASSERT_EQ(read->categories().size(), 1u);
        const auto& styles = read->categories()[0]->styles();
        ASSERT_FALSE(styles.empty());
        // Styles are named by their place, 0, 1, 2: of three the last must be 2. A file from the
        // middle of a write would not open or would break this.
        EXPECT_EQ(styles.back()->name(), std::to_wstring(styles.size() - 1));
        most = std::max(most, styles.size());
    }
}

TEST_F(StyleLibrary, ADuplicateNameDoesNotShiftWhatFollows) {
    write(
        "<dict><key>Name</key><string>L</string><key>Categories</key><array><dict><key>Name</key><string>C</"
        "string>"
        "<key>Styles</key><array><dict><key>Name</key><string>Wall</string></dict>"
        "<dict><key>Name</key><string>wall</string></dict><dict><key>Name</key><string>Roof</string></dict>"
        "</array></dict></array></dict>");
    auto library = Zuv::MakeHandle<StyleLib>(file, 0);
    StyleCat& category = *library->categories()[0];
    // Names are compared without regard to case, so wall is the second of its name and gets no
    // style, though the file has three nodes.
    ASSERT_EQ(category.styles().size(), 2u);
    // Roof is the second style but the third node. A change that went by position would land in
    // wall, and removing Wall has to take out its own node as well.
    EXPECT_TRUE(category.findChild(L"roof")->setDesc(L"tiles"));
    EXPECT_TRUE(category.removeStyle(*category.findChild(L"Wall")));
    ASSERT_EQ(library->close(), 0);
    const auto styles =
        std::get<Platform::PropertyDictionaryRef>(stored()->array(L"Categories")->items[0])->array(L"Styles");
    ASSERT_EQ(styles->items.size(), 2u);
    EXPECT_EQ(*std::get<Platform::PropertyDictionaryRef>(styles->items[0])->find(L"Name"),
              PropertyValue(L"wall"));
    EXPECT_EQ(*std::get<Platform::PropertyDictionaryRef>(styles->items[1])->find(L"Desc"),
              PropertyValue(L"tiles"));
}

TEST_F(StyleLibrary, FilesInItsFolderAreStoredRelativeToIt) {
    auto library = withStyles({L"Brick"});
    TsvStyle* style = library->categories()[0]->findChild(L"Brick");
    const std::wstring base = Zuv::TextFromPath(folder) + L"/";
    // The first lies in the library's folder and loses that part in the text. The others must come
    // back exactly as they were, backslashes included.
    for (const std::wstring& path :
         {base + L"maps/brick.jpg", std::wstring(L"/elsewhere/a.jpg"), std::wstring(L"maps\\a.jpg"),
          std::wstring(L"<D>/a.jpg"), std::wstring(L"http://x/a.jpg")}) {
        for (const auto* key : {L"Texture\\Filename", L"ThumbFile"}) style->setString(key, path);
        const std::string xml = library->xmlData(base);
        EXPECT_EQ(xml.find(folder.string()), xml.npos);
        // Works without a file: a name is enough, and readFromData gets the text together with the
        // folder that relative paths start from.
        auto again = Zuv::MakeHandle<StyleLib>(L"again");
        ASSERT_TRUE(again->readFromData(xml, base));
        const TsvStyle& brick = *again->findCategory(L"walls")->findChild(L"brick");
        std::wstring read;
        ReadStyleString(brick.dictionary().get(), L"Texture\\Filename", read);
        EXPECT_EQ(read, path);
        EXPECT_EQ(brick.thumbFile, path);
    }
    // Without the folder these would lead elsewhere.
    for (const std::wstring& path : {base + L"old\\new.jpg", base + L"<old>/new.jpg"}) {
        style->setString(L"Texture\\Filename", path);
        auto again = Zuv::MakeHandle<StyleLib>(L"again");
        ASSERT_TRUE(again->readFromData(library->xmlData(base), base));
        EXPECT_EQ(SettingsStore(again->findCategory(L"walls")->findChild(L"brick"))
                      .getPath(L"Texture", L"Filename", L""),
                  path);
    }
}

TEST_F(StyleLibrary, NamesAndIdsAreUnique) {
    auto library = withStyles({L"Wall", L"Wall copy", L"Wall copy 1"});
    StyleCat* walls = library->findCategory(L"WALLS");
    // Taken, as case does not count. Under Exterior the same name is free, since it need be unique
    // among siblings alone.
    EXPECT_EQ(library->addCategory(nullptr, L"walls"), nullptr);
    StyleCat* exterior = library->addCategory(nullptr, L"Exterior");
    StyleCat* inner = library->addCategory(exterior, L"Walls");
    ASSERT_NE(inner, nullptr);
    EXPECT_EQ(library->findCategory(L"exterior\\\\walls"), inner);
    EXPECT_EQ(inner->level(), 2);

    const Platform::PropertyDictionaryRef wall = walls->findChild(L"wall")->dictionary();
    // Set directly in the dictionary, past the checks of setName, so that the pasted node differs
    // in case from the names already there.
    wall->set(L"Name", L"wall");
    // wall, wall copy and wall copy 1 are taken whatever their case, so 2 is the first free
    // number. The copy keeps the spelling of what is pasted.
    EXPECT_EQ(walls->pasteStyle(*wall)->name(), L"wall copy 2");
    EXPECT_EQ(inner->pasteStyle(*wall)->name(), L"wall");
    walls->removeStyle(*walls->findChild(L"Wall copy"));
    // Wall copy was the second style; its id is free again and goes to the next one made.
    EXPECT_EQ(walls->addStyle(L"New")->id(), 2);

    StyleCat* copy = library->pasteCategory(nullptr, *exterior->dictionary());
    EXPECT_EQ(copy->name(), L"Exterior copy");
    EXPECT_EQ(copy->categories()[0]->styles().size(), 1u);
    std::wstring moved;
    // The start of the path is compared without case and replaced, and the rest keeps its own
    // spelling.
    EXPECT_TRUE(inner->findChild(L"wall")->rebasePath(L"EXTERIOR", L"Outside", moved));
    EXPECT_EQ(moved, L"Outside\\\\Walls\\\\wall");
}

// The reader would skip the second of two, and a path would lead elsewhere.
TEST_F(StyleLibrary, RenamingRefusesNamesThatWouldLoseTheItem) {
    auto library = withStyles({L"Brick", L"Stone"});
    StyleCat* walls = library->findCategory(L"Walls");
    StyleCat* roofs = library->addCategory(nullptr, L"Roofs");
    StyleCat* inner = library->addCategory(roofs, L"Old");
    TsvStyle* brick = walls->findChild(L"Brick");
    // The cases run in order on the same items. An item may change the case of its own name but
    // not take a sibling's. A double backslash separates the parts of a path, so a category may
    // not contain it, while a style, which is the last part, may.
    const struct {
        StyleItem* item;
        const wchar_t* name;
        bool takes;
    } cases[] = {
        {brick, L"STONE", false}, {brick, L"BRICK", true}, {brick, L"Brick\\\\2", true},
        {roofs, L"walls", false}, {roofs, L"ROOFS", true}, {roofs, L"Roofs\\\\2", false},
        {inner, L"Walls", true},
    };
    for (const auto& c : cases) {
        // A copy, as setName may change the name before it is compared.
        const std::wstring before = c.item->name();
        EXPECT_EQ(c.item->setName(c.name), c.takes);
        EXPECT_EQ(c.item->name(), c.takes ? c.name : before);
    }
    EXPECT_EQ(library->addCategory(nullptr, L"a\\\\b"), nullptr);

    // Files of others may have such names.
    auto read = Zuv::MakeHandle<StyleLib>(L"read");
    ASSERT_TRUE(read->readFromData(
        "<?xml version=\"1.0\"?><plist><dict><key>Categories</key><array><dict><key>Name</key>"
        "<string>Ro\\\\ofs</string><key>Categories</key><array><dict><key>Name</key>"
        "<string>Walls</string></dict></array></dict></array></dict></plist>",
        {}));
    // The lookup must therefore compare with the names there are, and cannot just split the path
    // at its double backslashes.
    EXPECT_NE(read->findCategory(L"ro\\\\ofs\\\\walls"), nullptr);
}

TEST_F(StyleLibrary, IsGotByItsFileFromTheBrowserThatHasItOpen) {
    struct Browser : StyleBrowser {
        Browser() { install(); }
        std::vector<StyleLib*> openLibraries() override { return {library.get()}; }
        Zuv::Handle<StyleLib> library;
    } browser;
    browser.library = withStyles({L"Brick"});
    // The file has to exist, or the link would lead nowhere and could not be recognised as the
    // same file.
    ASSERT_EQ(WriteStyleLibrary(*browser.library), 0);
    fs::create_symlink(file, folder / "link.xml");
    EXPECT_EQ(StyleLibraryAt(folder / "link.xml", 0), browser.library);
    EXPECT_NE(StyleLibraryAt(folder / "other.xml", StyleLib::Create), browser.library);
}

TEST_F(StyleLibrary, LockedAndReadOnlyItemsStayAsTheyAre) {
    auto library = withStyles({L"Brick"});
    // Locking below replaces the items of the library. The handle keeps this category alive past
    // that, where a plain pointer would not.
    Zuv::Handle<StyleCat> walls = library->categories()[0];
    // The flag covers what is inside too: the style cannot be renamed, nothing can be added, and
    // the category itself cannot be removed.
    walls->setFlags(StyleItem::ReadOnly);
    EXPECT_FALSE(walls->findChild(L"Brick")->setName(L"Stone"));
    EXPECT_EQ(walls->addStyle(L"x"), nullptr);
    EXPECT_EQ(library->addCategory(walls.get(), L"x"), nullptr);
    EXPECT_FALSE(library->removeCategory(*walls));
    walls->setFlags(0);
    // Clearing the flags leaves no empty entry in the dictionary.
    EXPECT_FALSE(walls->hasKey(L"Prop"));
    EXPECT_TRUE(library->removeCategory(*library->addCategory(nullptr, L"Roofs")));

    ASSERT_EQ(library->setLocked(true), 0);
    EXPECT_EQ(library->categories().size(), 1u) << "read again";
    EXPECT_EQ(library->categories()[0]->addStyle(L"x"), nullptr);
    // Held beyond the closing, an item is harmless.
    EXPECT_EQ(walls->library(), nullptr);
    EXPECT_EQ(walls->styles()[0]->location(), L"");
    EXPECT_TRUE(walls->setDesc(L"gone"));

    const Platform::ProgramIdentity before = Platform::program();
    Platform::ProgramIdentity identity = before;
    // The library lies in the folder that holds the samples, which is enough to count as the
    // program's own. This is looked at when the library is opened again, so the identity is set
    // before unlocking.
    identity.samples = folder / "samples";
    Platform::setProgram(identity);
    ASSERT_EQ(library->setLocked(false), 0);
    EXPECT_EQ(library->categories()[0]->addStyle(L"x"), nullptr) << "it came with the program";
    // The identity belongs to the whole process, and later tests need the real one.
    Platform::setProgram(before);
}

TEST_F(StyleLibrary, ReloadingAsksBeforeItDropsChanges) {
    auto library = withStyles({L"Brick"});
    ASSERT_EQ(WriteStyleLibrary(*library), 0);
    EXPECT_EQ(library->reload(), 0);
    EXPECT_EQ(user.alerts, 0);
    library->setDesc(L"changed");
    // The user declines, which is no error: reload answers 0 and the change stays. Once agreed,
    // the description is empty again, as in the file.
    EXPECT_EQ(library->reload(), 0);
    EXPECT_EQ(library->description(), L"changed");
    user.agrees = true;
    EXPECT_EQ(library->reload(), 0);
    EXPECT_EQ(library->description(), L"");
    EXPECT_EQ(user.alerts, 2);
}

// As a network drive for a while.
TEST_F(StyleLibrary, StaysAsItIsWhileItsFileIsOutOfReach) {
    const auto library = withStyles({L"Brick"});
    ASSERT_EQ(library->save(), 0);
    library->setDesc(L"changed");
    // So that a failure below comes from the missing folder and not from the user's answer.
    user.agrees = true;
    const fs::path away = folder.string() + "-away";
    fs::rename(folder, away);
    EXPECT_NE(library->reload(), 0);
    EXPECT_NE(library->setLocked(true), 0);
    // A failed attempt must not leave the library half closed: it can still be written, has its
    // contents and changes, and knows where its file is.
    EXPECT_FALSE(library->flags() & StyleItem::NoWrites);
    EXPECT_TRUE(library->isModified() && library->findCategory(L"Walls"));
    EXPECT_EQ(library->location(), Zuv::TextFromPath(file));
    fs::rename(away, folder);
    const int alerts = user.alerts;
    // With the folder back this also saves the description, so it is still there after the
    // unlocking that fails below.
    EXPECT_EQ(library->setLocked(true), 0);
    fs::rename(folder, away);
    EXPECT_NE(library->setLocked(false), 0);
    EXPECT_EQ(user.alerts, alerts + 1) << "the user knows why";
    EXPECT_TRUE(library->flags() & StyleItem::Locked);
    EXPECT_EQ(library->description(), L"changed");
    // Moved back so that the fixture finds and removes it.
    fs::rename(away, folder);
}

TEST_F(StyleLibrary, StrokesComeBackWithoutTheUndoneOnes) {
    auto library = withStyles({L"Brick"});
    TsvStyle* style = library->categories()[0]->findChild(L"Brick");
    style->strokes = {{{{1, -2, 0.5f, 256}, {3, 4}}, 640, 480}, {{{5, 6}}, 10, 10}};
    // Strokes count from 0: this is the second one, and 2 lies past the end and changes nothing.
    style->setStrokeUndone(1, true);
    style->setStrokeUndone(2, true);
    ASSERT_TRUE(style->setStrokes(L"Stroke", style->strokes));
    // Replaces the strokes in memory by those in the dictionary, where setStrokes left out the
    // undone one.
    style->readStyleKeys();
    ASSERT_EQ(style->strokes.size(), 1);
    EXPECT_EQ(style->strokes[0].width, 640);
    EXPECT_EQ(style->strokes[0].points, (std::vector<StrokePoint>{{1, -2, 0.5f, 256}, {3, 4}}));
}

TEST(StylePaths, AreTakenApartAndJoined) {
    EXPECT_EQ(JoinStylePath(L"", L"A"), L"A");
    EXPECT_EQ(StylePathLeaf(L"A\\\\B\\\\C"), L"C");
    EXPECT_EQ(StylePathParent(L"A\\\\B\\\\C"), L"A\\\\B");
    // A separator at the very start has no parent before it, so it belongs to the name.
    EXPECT_EQ(StylePathLeaf(L"\\\\A"), L"\\\\A");
    EXPECT_EQ(StylePathParent(L"\\\\A"), L"");
    EXPECT_EQ(StylePathLines(L"Not found:", L"A\\\\B"), L"Not found:\r\nA\r\nB");
    EXPECT_EQ(CopyBaseName(L"Wall copy 3"), L"Wall");
    EXPECT_EQ(CopyBaseName(L"Wall copy"), L"Wall");
    // The ending is cut off just where a name is left before it.
    EXPECT_EQ(CopyBaseName(L" copy"), L" copy");
    EXPECT_EQ(CopyBaseName(L"copy"), L"copy");
}

TEST(StyleTags, AreWords) {
    auto library = Zuv::MakeHandle<StyleLib>(L"Tags");
    library->parseTags(L"red_brick,  old-wall. Stone");
    // Spaces, commas and full stops part the words; underscores and hyphens belong to them. They
    // are sorted by character code, which puts the capital S before small letters.
    EXPECT_EQ(library->tagsText(), L"Stone, old-wall, red_brick");
    // With false one common tag is enough, with true all must be there. An empty list asks for
    // nothing and so matches.
    EXPECT_TRUE(library->matchesTags({L"Stone", L"wood"}, false));
    EXPECT_FALSE(library->matchesTags({L"Stone", L"wood"}, true));
    EXPECT_TRUE(library->matchesTags({}, true));
}
