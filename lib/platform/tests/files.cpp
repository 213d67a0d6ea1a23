/*
 * Checks saving, reading, renaming, aliases and preferences on real files. The Files fixture gives
 * each test a folder and clears it away afterwards. The tests bring about the trouble themselves:
 * a size limit in place of a full disk, missing permissions, a process killed halfway, a disk that
 * doesn't answer. What they ask of a save is that it either succeeds or leaves the old contents in
 * place, with a status that says why. SafeFile collects what is written and touches the target in
 * commit; replaceFile does the same job in one call.
 */
#include "platform/files.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/file.h>
#include <sys/ptrace.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <cstring>
#include <fstream>

#include "platform/folders.h"
#include "platform/locale.h"
#include "platform/preferences.h"
#include "platform/safefile.h"
#include "platform/testing/permissions.h"
#include "platform/testing/silentdisk.h"
#include "zuvcore/filestamp.h"
#include "zuvcore/pathtext.h"
#include "zuvcore/rawfile.h"
#include "zuvcore/reachable.h"

using namespace Platform;
namespace fs = std::filesystem;

namespace {

class Files : public testing::Test {
protected:
    Files() { fs::create_directories(folder); }
    ~Files() override {
        // A test may have locked the folder, and nothing can be deleted from a folder without
        // write permission.
        fs::permissions(folder, fs::perms::owner_all);
        fs::remove_all(folder);
    }

    std::string contents(const fs::path& path) {
        // Stays as it is when reading fails, so a failure shows up as a wrong text in the
        // comparison.
        std::string text = "unreadable";
        readFile(path, text);
        return text;
    }

    // The process number keeps tests that run at the same time in different processes apart.
    const fs::path folder = fs::temp_directory_path() / ("files-" + std::to_string(getpid()));
    const fs::path file = folder / "picture.tif";
    const Testing::PermissionsCount permissions;
};

// While it lives, the system cuts off writes behind that many bytes, as it does when the disk is full.
class TinyDisk {
public:
    explicit TinyDisk(rlim_t bytes) {
        getrlimit(RLIMIT_FSIZE, &before_);
        // Only the soft limit is lowered. The hard one stays, since an ordinary process couldn't
        // raise it again afterwards. The limit holds for the whole process, for each file it
        // writes.
        const rlimit tight = {bytes, before_.rlim_max};
        setrlimit(RLIMIT_FSIZE, &tight);
    }
    ~TinyDisk() { setrlimit(RLIMIT_FSIZE, &before_); }

private:
    rlimit before_ = {};
};

}  // namespace

TEST_F(Files, ReplacingIsAllOrNothing) {
    ASSERT_EQ(replaceFile(file, "old"), NoError);
    {
        // Destroyed without a commit, which throws the new contents away.
        SafeFile cancelled(file);
        EXPECT_TRUE(cancelled.write("new"));
    }
    EXPECT_EQ(contents(file), "old");
    {
        SafeFile failed(file);
        failed.write("new");
        // A failure reported by the writer sticks: commit then refuses and returns that same
        // status.
        failed.fail(UserCancelled);
        EXPECT_EQ(failed.commit(), UserCancelled);
    }
    EXPECT_EQ(contents(file), "old");
    {
        SafeFile full(file);
        const TinyDisk disk(100000);
        // Tries to write 300,000 bytes against a limit of 100,000. The results of write are left
        // alone, because commit must still report the failure.
        for (int i = 0; i < 10; i++) full.write(std::string(30000, 'x'));
        EXPECT_EQ(full.commit(), DiskFull);
    }
    EXPECT_EQ(contents(file), "old");
    EXPECT_EQ(replaceFile(file, "new"), NoError);
    EXPECT_EQ(contents(file), "new");
    EXPECT_EQ(std::distance(fs::directory_iterator(folder), {}), 1) << "nothing is left behind";
}

TEST_F(Files, AReplacedFileIsOpenToTheSamePeopleAsBefore) {
    // The owner and one other may read and write; the group may do nothing, though its bits are set.
    const struct {
        std::uint32_t version = 2;
        struct {
            std::uint16_t tag, permissions;
            std::uint32_t id;
        } entries[5] = {{1, 6, ~0u}, {2, 6, 1234}, {4, 0, ~0u}, {0x10, 6, ~0u}, {0x20, 0, ~0u}};
    } list;
    constexpr char access[] = "system.posix_acl_access";
    ASSERT_EQ(replaceFile(file, "old"), NoError);
    // Not every file system has access lists, so a refusal skips the test and doesn't fail it.
    if (setxattr(file.c_str(), access, &list, sizeof list, 0) != 0) GTEST_SKIP() << "no access lists here";
    ASSERT_EQ(setxattr(file.c_str(), "user.note", "mine", 4, 0), 0);
    ASSERT_EQ(replaceFile(file, "new"), NoError);
    char now[100] = {};
    EXPECT_EQ(getxattr(file.c_str(), access, now, sizeof now), ssize_t(sizeof list));
    EXPECT_EQ(std::memcmp(now, &list, sizeof list), 0);
    EXPECT_EQ(getxattr(file.c_str(), "user.note", now, sizeof now), 4);
}

// Signals may end a wait early, as when another process ends that an earlier test has started.
int statusOf(pid_t process) {
    int status = 0;
    // Only an interrupted wait is repeated. After any other error status is still 0, which reads
    // as a normal exit.
    while (waitpid(process, &status, 0) == -1 && errno == EINTR) {
    }
    return status;
}

// Stops the process before and after each of its calls to the system: between them nothing can happen to a
// file.
TEST_F(Files, AProcessKilledAtAnyPointLeavesTheOldFileOrTheNewOne) {
    const std::string old(50'000, 'o'), next(300'000, 'n');
    int leftOld = 0, leftNew = 0, leftBehind = 0;
    // Each round starts from the old file and kills the save one stop later than the round before,
    // until a save runs to its end.
    for (bool finished = false; !finished;) {
        ASSERT_EQ(replaceFile(file, old), NoError);
        const pid_t saving = fork();
        if (saving == 0) {
            ptrace(PTRACE_TRACEME, 0, nullptr, nullptr);
            // Halts the child before it saves, so that the parent can take over from a known
            // point.
            raise(SIGSTOP);
            // Leaves without running destructors: the fixture's would delete the folder under the
            // parent's feet.
            _exit(replaceFile(file, next));
        }
        int status = statusOf(saving);
        ASSERT_TRUE(WIFSTOPPED(status));
        // The two counts add up to the rounds done so far. In the first round they are 0 and the
        // child goes one stop further; after 12 rounds it goes 13.
        for (int stop = 0; stop <= leftOld + leftNew && !finished; ++stop) {
            ASSERT_EQ(ptrace(PTRACE_SYSCALL, saving, nullptr, nullptr), 0);
            status = statusOf(saving);
            finished = !WIFSTOPPED(status);
        }
        if (!finished) {
            kill(saving, SIGKILL);
            // Collects the killed process, so it is certain to be gone before the file is looked
            // at.
            statusOf(saving);
        }
        const std::string now = contents(file);
        ASSERT_TRUE(now == next || now == old) << "after " << leftOld + leftNew;
        ++(now == old ? leftOld : leftNew);
        // The next one would look at each, and take more calls.
        for (const auto& entry : std::vector(fs::directory_iterator(folder), {}))
            if (entry.path() != file) leftBehind += fs::remove(entry);
    }
    // Makes sure that the kills really fell on both sides of the moment when the new file takes
    // over.
    EXPECT_GT(leftOld, 10);
    EXPECT_GT(leftNew, 3);

    EXPECT_LT(leftBehind, 5) << "one can be left only between getting a name and taking the target's";
}

TEST_F(Files, WhatAKilledSaveHasLeftGoesWithTheNextOne) {
    // The first two names have the form of a save's own temporary files, eight hexadecimal digits
    // after the prefix. The third only begins alike and must be left to its owner.
    const fs::path left = folder / ".new-0123abcd", inUse = folder / ".new-ffffffff",
                   users = folder / ".new-mine";
    for (const fs::path& path : {left, inUse, users}) {
        std::ofstream(path) << "x";
        // All three are made equally old, so age can't be the reason why one is spared.
        fs::last_write_time(path, fs::file_time_type::clock::now() - std::chrono::hours(1));
    }
    const int saving = open(inUse.c_str(), O_RDWR);
    // The lock marks the file as belonging to a save still under way. It has to be held until
    // replaceFile has returned, and close gives it up.
    ASSERT_EQ(flock(saving, LOCK_EX), 0);
    ASSERT_EQ(replaceFile(file, "new"), NoError);
    close(saving);
    EXPECT_FALSE(fs::exists(left));
    EXPECT_TRUE(fs::exists(inUse));
    EXPECT_TRUE(fs::exists(users));
}

TEST_F(Files, PermissionsAreRespected) {
    ASSERT_EQ(replaceFile(file, "old"), NoError);
    fs::permissions(file, fs::perms::owner_read);
    // The folder would allow a new file to take the name, so the refusal has to come from looking
    // at the file's own permissions.
    EXPECT_EQ(replaceFile(file, "new"), NoPermission);
    EXPECT_EQ(contents(file), "old");
    fs::permissions(file, fs::perms(0640));
    EXPECT_EQ(replaceFile(file, "new"), NoError);
    EXPECT_EQ(fs::status(file).permissions(), fs::perms(0640));
}

TEST_F(Files, AWritableFileInALockedFolderIsReplacedSafelyToo) {
    ASSERT_EQ(replaceFile(file, "old"), NoError);
    // Without write permission on the folder no new file can be made beside the old one and
    // renamed over it, so the file itself must be overwritten.
    fs::permissions(folder, fs::perms::owner_read | fs::perms::owner_exec);
    EXPECT_EQ(replaceFile(folder / "another.tif", "new"), NoPermission);
    EXPECT_EQ(replaceFile(file, "a longer one"), NoError);
    EXPECT_EQ(contents(file), "a longer one");
    // Shorter than what it overwrites, so the rest of the longer text has to be cut off.
    EXPECT_EQ(replaceFile(file, "short"), NoError);
    EXPECT_EQ(contents(file), "short");

    SafeFile full(file);
    full.write(std::string(5000, 'x'));
    EXPECT_TRUE(full.seek(0));
    // Comes after the 5000 bytes have been written, so it is commit that meets the limit. As the
    // file itself is overwritten here, the old contents must be put back.
    const TinyDisk disk(1000);
    EXPECT_EQ(full.commit(), DiskFull);
    EXPECT_EQ(contents(file), "short");
}

TEST_F(Files, OnlyFilesAreRead) {
    std::string read = "before";
    // This device never comes to an end, so reading it whole would never finish.
    EXPECT_EQ(readFile("/dev/zero", read), NoPermission);
    EXPECT_EQ(readFile(folder, read), NoPermission);
    EXPECT_EQ(read, "before");
}

TEST_F(Files, PlacesThatTakeNoFileSayWhy) {
    EXPECT_EQ(replaceFile(folder / "missing/a", "x"), FileNotFound);
    EXPECT_EQ(replaceFile(folder, "x"), NoPermission);
    // Longer than the 255 bytes that common file systems allow for a name.
    EXPECT_EQ(replaceFile(folder / std::string(300, 'a'), "x"), BadFileName);
    EXPECT_EQ(statusFromErrno(ENOSPC), DiskFull);
    EXPECT_EQ(statusFromErrno(EROFS), VolumeLocked);
}

TEST_F(Files, WritersMayGoBackAndReadWhatTheyWrote) {
    SafeFile tiff(file);
    tiff.write("head????");
    const std::string body(200000, 'b');
    tiff.write(body);
    tiff.seek(4);
    tiff.write("1234");
    // Two bytes longer than what is read, so a zero is left to end the text for the comparison.
    char read[10] = {};
    tiff.seek(2);
    EXPECT_EQ(tiff.read(read, 8), 8u);
    // After seek(4) the file begins with "head1234bbb", and 8 bytes from position 2 on are
    // "ad1234bb", which leaves the position at 10.
    EXPECT_STREQ(read, "ad1234bb");
    EXPECT_EQ(tiff.position(), 10u);
    // Goes two bytes past the end, and the gap turns up as two zero bytes in the file.
    tiff.seek(tiff.size() + 2);
    tiff.write("end");
    ASSERT_EQ(tiff.commit(), NoError);
    EXPECT_EQ(contents(file), "head1234" + body + std::string(2, '\0') + "end");
    EXPECT_FALSE(tiff.write("more"));
}

TEST_F(Files, LinksStayLinks) {
    ASSERT_EQ(replaceFile(file, "old"), NoError);
    fs::create_symlink("picture.tif", folder / "link");
    // Renaming a new file over the link would turn it into a plain file, so the save has to go to
    // what the link points to.
    EXPECT_EQ(replaceFile(folder / "link", "new"), NoError);
    EXPECT_TRUE(fs::is_symlink(folder / "link"));
    EXPECT_EQ(contents(file), "new");
    EXPECT_TRUE(sameFile(folder / "link", file));
}

TEST_F(Files, AnyFileNameSurvivesAsText) {
    // Some of these aren't valid UTF-8, such as the one with a lone \xFC. A file name on Linux is
    // just bytes, so the way through text must give back the very same ones.
    for (const char* name :
         {"Gr\xC3\xBC\xC3\x9F\x65", "latin \xFC.tif", "\xE2\x82", "\xED\xB2\x80", "\xF0\x9F\x8E\xA8"})
        EXPECT_EQ(Zuv::PathFromText(Zuv::TextFromPath(name)), fs::path(name)) << name;
    EXPECT_EQ(displayName("/a/Gr\xC3\xBC\xC3\x9F\x65.tif"), L"Gr\u00FC\u00DFe.tif");
}

TEST_F(Files, AliasesFindARenamedFileButNeverAnother) {
    ASSERT_EQ(replaceFile(file, "x"), NoError);
    const auto alias = makeAlias(file);
    ASSERT_EQ(replaceFile(file, "saved anew"), NoError);
    // The save has put another file in the place of the first, yet the alias still leads to the
    // path.
    EXPECT_EQ(resolveAlias(alias), file);

    // Made afresh, since after the rename only the file itself, not its path, can lead to it.
    const auto latest = makeAlias(file);
    ASSERT_EQ(renameFile(file, folder / "renamed.tif"), NoError);
    EXPECT_EQ(resolveAlias(latest), folder / "renamed.tif");
    ASSERT_EQ(deleteFile(folder / "renamed.tif"), NoError);
    ASSERT_EQ(replaceFile(folder / "other.tif", "y"), NoError);  // often gets the number that has come free
    EXPECT_EQ(resolveAlias(latest), std::nullopt);

    EXPECT_EQ(resolveAlias({}), std::nullopt);
    EXPECT_EQ(resolveAlias(std::vector<std::uint8_t>(100, 'a')), std::nullopt);
    // Neither an empty alias, nor rubbish, nor the first 20 bytes of a real one may be taken for a
    // file.
    EXPECT_EQ(resolveAlias({latest.begin(), latest.begin() + 20}), std::nullopt);
}

TEST_F(Files, WhatNobodyCanSeeCountsAsUnchanged) {
    ASSERT_EQ(replaceFile(file, "x"), NoError);
    const Zuv::FileStamp stamp(file);
    EXPECT_FALSE(Zuv::IsOutdated(stamp, file, Zuv::WhileADiskStarts));
    ASSERT_EQ(replaceFile(file, "written by somebody else"), NoError);
    EXPECT_TRUE(Zuv::IsOutdated(stamp, file, Zuv::WhileADiskStarts));
    {
        const Testing::SilentDisk disk(folder);
        // The file has changed, as the check before shows, but while the disk is silent nobody can
        // tell, and the stamp counts as current.
        EXPECT_FALSE(Zuv::IsOutdated(stamp, file, Zuv::WhileADiskStarts));
    }
    EXPECT_FALSE(Zuv::IsOutdated(stamp, {}, Zuv::WhileADiskStarts));
}

TEST_F(Files, NoDoorToASilentDiskWaitsForIt) {
    ASSERT_EQ(replaceFile(file, "x"), NoError);
    std::string contents;
    {
        const Testing::SilentDisk disk(folder);
        EXPECT_EQ(readFile(file, contents), NoSuchVolume);
        EXPECT_EQ(replaceFile(file, "y"), NoSuchVolume);
        EXPECT_FALSE(Zuv::IsThere(file));
        EXPECT_EQ(Zuv::OpenPlainFile(file), nullptr);
        // Reads what the failed open has left in errno, so nothing that might change it belongs in
        // between.
        EXPECT_EQ(statusFromErrno(errno), NoSuchVolume);
        EXPECT_EQ(modificationDateText(file), L"");
    }
    EXPECT_EQ(readFile(file, contents), NoError);
    // The "y" refused during the silence hasn't been written later either.
    EXPECT_EQ(contents, "x");
}

TEST_F(Files, RenamingNeverReplacesAFile) {
    ASSERT_EQ(replaceFile(file, "a"), NoError);
    ASSERT_EQ(replaceFile(folder / "b", "b"), NoError);
    // The system's plain rename would silently replace b, so its existence has to be reported as
    // an error.
    EXPECT_EQ(renameFile(file, folder / "b"), FileExists);
    EXPECT_EQ(contents(folder / "b"), "b");
    EXPECT_EQ(deleteFile(folder / "c"), FileNotFound);
}

TEST_F(Files, PreferencesSurviveAndADamagedFileIsKept) {
    // Keeps the test away from the user's real preferences.
    setFolderPath(Folder::Preferences, folder / "config");
    const std::string name = "org.example.paint";
    PreferenceDomain domain(name);
    EXPECT_EQ(domain.get<bool>(L"a"), nullptr);
    domain.set(L"Settings:Count", 3);
    domain.set(L"gone", true);
    domain.remove(L"gone");
    EXPECT_EQ(*domain.get<std::int64_t>(L"Settings:Count"), 3);
    ASSERT_EQ(domain.synchronise(), NoError);

    // A second domain of the same name can know the values only from the file that synchronise has
    // written.
    PreferenceDomain later(name);
    EXPECT_EQ(*later.get<std::int64_t>(L"Settings:Count"), 3);
    EXPECT_EQ(later.find(L"gone"), nullptr);

    ASSERT_EQ(replaceFile(domain.file(), "<?xml damaged"), NoError);
    PreferenceDomain damaged(name);
    EXPECT_EQ(damaged.readStatus(), DamagedContents);
    ASSERT_EQ(damaged.synchronise(), NoError);
    EXPECT_EQ(contents(domain.file()), "<?xml damaged") << "nothing was set";
    // The first change makes the next synchronise write, and that is when the damaged file is
    // moved aside under a name of its own.
    damaged.set(L"x", 1);
    ASSERT_EQ(damaged.synchronise(), NoError);
    EXPECT_EQ(contents(folder / "config/org.example.paint.damaged-1.plist"), "<?xml damaged");
    EXPECT_EQ(*PreferenceDomain(name).get<std::int64_t>(L"x"), 1);
    // The setting would outlast this test, while the folder it names is deleted with the fixture.
    setFolderPath(Folder::Preferences, {});
}
