/*
 * Runs downloads against a test web server whose answers are set path by path, and checks what the
 * callbacks report. A Listener owns its download and keeps what the callbacks pass on, so a test
 * sets an answer, starts the download, waits for the end and compares the fields. The calls must
 * come in order: one response, then data, then a single end. The last test cancels or destroys the
 * download instead, also from within its data callback.
 */
#include "platform/download.h"

#include <gtest/gtest.h>

#include <optional>

#include "platform/clock.h"
#include "platform/testing/soon.h"
#include "platform/testing/webserver.h"
#include "zuvcore/widestring.h"

namespace Platform {
namespace {

using Testing::WebServer;

// Writes down what a download calls.
struct Listener {
    int responses = 0, ends = 0;
    Download::Response response;
    std::string bytes;
    Download::End end{};
    std::wstring reason;
    std::function<void()> whenData;

    // Declared last so that it is destroyed first, while the fields its callbacks write to still
    // exist. The callbacks hold this, so a Listener must stay where it was built.
    Download download{{
        .response =
            [this](const Download::Response& told) {
                ++responses;
                response = told;
            },
        .data =
            [this](std::string_view more) {
                EXPECT_EQ(responses, 1);
                EXPECT_EQ(ends, 0);
                bytes += more;
                // Has to stay the last statement: whenData may destroy this Listener, and no
                // member can be touched afterwards.
                if (whenData) whenData();
            },
        .end =
            [this](Download::End how, const std::wstring& why) {
                ++ends;
                end = how;
                reason = why;
            },
    }};

    void wait() {
        Testing::soon([this] { return ends > 0; });
        Testing::pass(0.02);  // for a second end
        // Catches a missing end, 0, as well as a second one.
        EXPECT_EQ(ends, 1);
    }
};

// The different last letters make a lost or misplaced tail show up in the comparison.
const std::string contents = std::string(200000, 'x') + "end";

TEST(Download, TellsHowEachKindOfAnswerEnds) {
    using End = Download::End;
    WebServer server;
    const struct {
        const char* what;
        WebServer::Answer answer;
        End end;
        // -1 stands for a length that isn't known. The error page expects it too, although it has
        // a body.
        std::int64_t length;
        std::wstring reason = {};
    } cases[] = {
        {"whole", {.body = contents}, End::Finished, std::int64_t(contents.size())},
        {"without a length", {.body = contents, .tellsLength = false}, End::Finished, -1},
        {"slow", {.body = contents, .pause = 0.2}, End::Finished, std::int64_t(contents.size())},
        {"empty", {}, End::Finished, 0},
        {"error page", {.status = "403 Forbidden", .body = "<p>No"}, End::Failed, -1, L"403 Forbidden"},
        {"half", {.body = contents, .breaksOffAfter = 1000}, End::Failed, std::int64_t(contents.size())},
        {"stops", {.body = contents, .pause = 9}, End::TimedOut, std::int64_t(contents.size())},
        {"silent", {.isSilent = true}, End::TimedOut, -1},
        {"sent on to a file",
         {.status = "302 Found", .headers = "Location: file:///etc/passwd\r\n"},
         End::Failed,
         -1},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        server.answers["/file"] = c.answer;
        Listener listener;
        // The patience of 2 lies between the pauses: 0.2 is waited out, 9 ends in TimedOut.
        ASSERT_TRUE(listener.download.start(server.address("/file"), {.patience = 2}));
        listener.wait();
        EXPECT_EQ(listener.end, c.end);
        EXPECT_EQ(listener.response.length, c.length);
        // Bytes are compared after Finished alone, since a download that broke off may hold a part
        // of them.
        EXPECT_TRUE(c.end != End::Finished || listener.bytes == c.answer.body);
        EXPECT_EQ(listener.reason.empty(), c.end != End::Failed);
        EXPECT_TRUE(c.reason.empty() || listener.reason == c.reason) << Zuv::WideToUtf8(listener.reason);
    }
}

TEST(Download, TakesWebAddressesAlone) {
    for (const wchar_t* address :
         {L"", L"file:///etc/passwd", L"ftp://example.org/a", L"/etc/passwd", L"http://"})
        EXPECT_FALSE(Listener().download.start(address, {})) << address;
}

TEST(Download, FollowsTheServerAndTakesOnlyAPlainNameFromIt) {
    WebServer server;
    const struct {
        const char* header;
        // Without a header the name comes from the address the server sends on to, decoded and
        // without the query. Folders are cut off at either kind of slash, and where both forms are
        // given, filename* wins.
        const wchar_t* name;
    } cases[] = {
        {"", L"b c.png"},
        {"attachment; filename=\"../../.bashrc\"", L".bashrc"},
        {"attachment; filename=..", L""},
        {"attachment; filename=C:\\Temp\\wood.jpg; size=3", L"wood.jpg"},
        {"attachment; filename=\"x.png\"; filename*=UTF-8''..%2F%C3%BCber.png", L"über.png"},
    };
    server.answers["/a"] = {.status = "302 Found", .headers = "Location: /there/b%20c.png?x=1\r\n"};
    for (const auto& c : cases) {
        const std::string header = *c.header ? "Content-Disposition: " + std::string(c.header) + "\r\n" : "";
        server.answers["/there/b%20c.png?x=1"] = {.headers = header, .body = "picture"};
        Listener listener;
        ASSERT_TRUE(listener.download.start(server.address("/a"), {}));
        listener.wait();
        EXPECT_EQ(listener.bytes, "picture");
        EXPECT_EQ(listener.response.fileName, c.name);
    }
}

TEST(Download, EndsAtOnceWhenCancelledAlsoWhileItCalls) {
    WebServer server;
    server.answers["/silent"] = {.isSilent = true};
    server.answers["/file"] = {.body = contents};
    {
        Listener listener;
        ASSERT_TRUE(listener.download.start(server.address("/silent"), {}));
        Testing::pass(0.05);
        listener.download.cancel();
        // Checked before any waiting: cancel must have called end by the time it returns.
        EXPECT_EQ(listener.ends, 1);
        listener.wait();
        EXPECT_EQ(listener.end, Download::End::Cancelled);
    }
    {
        Listener listener;
        listener.whenData = [&] { listener.download.cancel(); };
        ASSERT_TRUE(listener.download.start(server.address("/file"), {}));
        listener.wait();
        EXPECT_EQ(listener.end, Download::End::Cancelled);
    }
    std::optional<Listener> gone;
    gone.emplace();
    bool called = false;
    gone->whenData = [&] {
        // Set first, because the reset destroys the Listener and this very function with it.
        called = true;
        gone.reset();
    };
    ASSERT_TRUE(gone->download.start(server.address("/file"), {}));
    // No Listener is left to wait on, so a flag outside it tells that the callback ran.
    EXPECT_TRUE(Testing::soon([&] { return called; }));
}

}  // namespace
}  // namespace Platform
