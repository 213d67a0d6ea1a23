#include <fcntl.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <spawn.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <sys/wait.h>

#include <chrono>
#include <cstdlib>
#include <thread>

#include "platform/files.h"
#include "platform/folders.h"
#include "platform/preferences.h"
#include "platform/safefile.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tvlmain/document/documentoperation.h"
#include "tvlmain/preferences/papersizes.h"
#include "zuvcore/pathtext.h"

// The program itself, started as its user starts it.

using namespace Platform;
namespace fs = std::filesystem;

namespace {

// Waits for it, however busy the machine is.
template <class Condition>
bool soon(Condition condition) {
    for (int i = 0; i < 30000 && !condition(); ++i)
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    return condition();
}

class Program {
public:
    explicit Program(const std::vector<std::string>& arguments = {},
                     const fs::path& program = TESSAVEL_PROGRAM) {
        std::vector<const char*> list{program.c_str()};
        for (const std::string& argument : arguments) list.push_back(argument.c_str());
        list.push_back(nullptr);
        EXPECT_EQ(posix_spawn(&process, program.c_str(), nullptr, nullptr, const_cast<char**>(list.data()),
                              environ),
                  0);
    }
    ~Program() {
        if (process > 0) kill(process, SIGKILL), waitpid(process, nullptr, 0);
    }

    void endSession() { kill(process, SIGTERM); }
    bool hasEnded() {
        if (process > 0 && waitpid(process, &status, WNOHANG) == process) process = 0;
        return process <= 0;
    }
    // Its exit code, or -1 when it doesn't end by itself.
    int wait() {
        return soon([this] { return hasEnded(); }) && WIFEXITED(status) ? WEXITSTATUS(status) : -1;
    }

private:
    pid_t process = 0;
    int status = -1;
};

class Start : public testing::Test, protected ::Testing::Session {
protected:
    Start() {
        fs::remove_all(folderPath(Folder::Preferences));
        std::error_code none;
        fs::rename(folderPath(Folder::Support), keptFiles, none);
        fs::create_directories(meetingPlace);
        fs::permissions(meetingPlace, fs::perms::owner_all);
        setenv("XDG_RUNTIME_DIR", meetingPlace.c_str(), 1);
    }
    ~Start() override {
        setenv("XDG_RUNTIME_DIR", before.c_str(), 1);
        std::error_code none;
        fs::remove_all(folderPath(Folder::Support));
        fs::rename(keptFiles, folderPath(Folder::Support), none);
    }

    fs::path socketPath() const { return meetingPlace / (program().identifier + ".start"); }
    bool listens() const { return fs::exists(socketPath()); }
    // Asks it for nothing, as another start without files would, and waits for the answer: by then it has
    // heard what others have asked it for, and does that before it ends.
    bool answers() const {
        const int asking = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
        sockaddr_un address{.sun_family = AF_UNIX, .sun_path = {}};
        socketPath().native().copy(address.sun_path, sizeof address.sun_path - 1);
        const char nothing[12] = {};  // no files to open or to print, and no name of this start
        char answer = 0;
        const bool isAnswered = connect(asking, reinterpret_cast<sockaddr*>(&address), sizeof address) == 0 &&
                                write(asking, nothing, sizeof nothing) == sizeof nothing &&
                                read(asking, &answer, 1) == 1;
        close(asking);
        return isAnswered;
    }

    // Where starts of the program find each other. The test itself may listen in the usual one.
    const std::string before = std::getenv("XDG_RUNTIME_DIR");
    const fs::path meetingPlace = fs::path(before) / "start";
    // What other tests have made: their settings name it.
    const fs::path keptFiles = fs::path(before) / "kept";
    // The file that the program has opened last.
    fs::path latestFile() {
        const auto* recent = settings.get<PropertyArrayRef>(L"RecentFiles");
        const auto* alias = recent ? std::get_if<PropertyData>(&(*recent)->items.back()) : nullptr;
        return alias ? resolveAlias(*alias).value_or("") : fs::path();
    }

    // What the program has left.
    PreferenceDomain settings{program().identifier};
};

TEST_F(Start, ASecondOneHandsItsFilesToTheFirst) {
    const fs::path file = fs::temp_directory_path() / "room.vmx";
    const auto room = ::Testing::openRoom({.width = 64, .height = 48});
    ASSERT_EQ(DoDocumentOperation(room->paintingState, DocumentOperation::SaveAs, file), 0);

    Program first;
    ASSERT_TRUE(soon([this] { return listens(); }));
    EXPECT_EQ(Program({file}).wait(), 0);
    EXPECT_TRUE(answers());
    first.endSession();
    EXPECT_EQ(first.wait(), 0);

    EXPECT_EQ(latestFile(), file);
    EXPECT_TRUE(fs::exists(PaperSizesFile()));
    fs::remove(file);
}

TEST_F(Start, ASecondOneWhileTheFirstEndsOpensItsFilesItself) {
    const fs::path file = fs::temp_directory_path() / "late.vmx";
    const auto room = ::Testing::openRoom({.width = 64, .height = 48});
    ASSERT_EQ(DoDocumentOperation(room->paintingState, DocumentOperation::SaveAs, file), 0);
    // At any moment of the end.
    for (const int wait : {0, 5, 20, 60, 150}) {
        fs::remove_all(folderPath(Folder::Preferences));
        Program first;
        ASSERT_TRUE(soon([this] { return listens(); }));
        ASSERT_TRUE(answers());
        first.endSession();
        std::this_thread::sleep_for(std::chrono::milliseconds(wait));
        Program second({file});
        EXPECT_EQ(first.wait(), 0);
        // Unless the first was so slow to end that it has still taken the file.
        ASSERT_TRUE(soon([&] { return second.hasEnded() || listens(); }));
        if (!second.hasEnded()) second.endSession();
        EXPECT_EQ(second.wait(), 0);
        settings = PreferenceDomain(program().identifier);
        EXPECT_EQ(latestFile(), file) << wait;
    }
    fs::remove(file);
}

TEST_F(Start, InstalledItRunsFromWhereverItsFolderIsMoved) {
    const fs::path home = std::getenv("HOME"), folder = home / "installed", moved = home / "moved";
    const std::string install =
        "cmake --install \"" TESSAVEL_BUILD "\" --prefix \"" + folder.native() + "\" >/dev/null";
    ASSERT_EQ(std::system(install.c_str()), 0);
    std::string entry;
    readFile(folder / "share/applications/com.halvorsine.tessavel.desktop", entry);
    EXPECT_NE(entry.find("\nExec=\"" + (folder / "bin/tessavel").native() + "\" %F\n"), entry.npos);
    fs::rename(folder, moved);
    const fs::path room = fs::canonical(TEST_DATA / "../../../samples/room.vmx");

    Program program({room}, moved / "bin/tessavel");
    ASSERT_TRUE(soon([this] { return listens(); }));
    program.endSession();
    EXPECT_EQ(program.wait(), 0);
    EXPECT_EQ(latestFile(), room);
    EXPECT_TRUE(fs::exists(PaperSizesFile()));  // made from one of its resources
    // The styles to begin with are named by their way from the resources.
    const auto* libraries = settings.get<PropertyArrayRef>(L"StyleLibraries");
    ASSERT_TRUE(libraries);
    const std::wstring first = std::get<std::wstring>((*libraries)->items.front());
    const fs::path way = Zuv::PathFromText(first.substr(0, first.find(L',')));
    EXPECT_TRUE(fs::exists((moved / "share/tessavel" / way).lexically_normal())) << way;
    for (const char* file : {"halvorsine/samples/room.vmx", "applications/com.halvorsine.tessavel.desktop",
                             "mime/packages/com.halvorsine.tessavel.xml",
                             "icons/hicolor/48x48/apps/com.halvorsine.tessavel.png"})
        EXPECT_TRUE(fs::exists(moved / "share" / file)) << file;
    fs::remove_all(moved);
}

TEST_F(Start, DamagedSettingsAreKeptAndTheUsersFilesLeftAlone) {
    ASSERT_EQ(makeFolder(settings.file().parent_path()), NoError);
    ASSERT_EQ(replaceFile(settings.file(), "<plist><dict><key>half"), NoError);
    ASSERT_EQ(makeFolder(PaperSizesFile().parent_path()), NoError);
    ASSERT_EQ(replaceFile(PaperSizesFile(), "mine"), NoError);

    Program program;
    ASSERT_TRUE(soon([this] { return listens(); }));
    std::this_thread::sleep_for(std::chrono::seconds(1));  // it tells the user now
    program.endSession();
    EXPECT_EQ(program.wait(), 0);

    EXPECT_EQ(settings.readStatus(), NoError);
    int damaged = 0;
    std::string contents;
    for (const auto& entry : fs::directory_iterator(settings.file().parent_path()))
        if (!readFile(entry.path(), contents) && contents == "<plist><dict><key>half") ++damaged;
    EXPECT_EQ(damaged, 1);
    EXPECT_EQ(readFile(PaperSizesFile(), contents), NoError);
    EXPECT_EQ(contents, "mine");
}

}  // namespace
