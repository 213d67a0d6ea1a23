/*
 * Downloads files by address into a folder below the cache folder, each under a free name, and
 * hands back their paths. download() first looks among the remembered files, then starts a
 * ZuvUrlDownloader and runs the progress window; the callbacks write the bytes, and the last of
 * them ends that run. DownloadURL tells a failure at once, whereas FetchedFiles gathers failures
 * between beginMany and endMany and tells them together. The remembered files, the progress window
 * and the user's consent are lasting objects of the app, so later calls find them again.
 */
#include "tessavel/web/downloadurl.h"

#include <cmath>
#include <map>
#include <optional>
#include <utility>

#include "platform/download.h"
#include "platform/folders.h"
#include "platform/safefile.h"
#include "tessavel/longlist.h"
#include "tessavel/tessavelapp.h"
#include "tessavel/web/downloadprogress.h"
#include "tessavel/web/webconsent.h"
#include "toolkit/alerts.h"
#include "zuvcore/messages.h"
#include "zuvcore/pathtext.h"
#include "zuvvumo/filestatus.h"

using namespace Platform;
namespace fs = std::filesystem;

namespace {

constexpr std::uint32_t FailedMessage = 10425, NoAddressMessage = 10428, TimedOutMessage = 90041,
                        TooLargeMessage = 90042, SeveralFailedMessage = 90146;
constexpr std::int64_t MostBytes = 500'000'000;  // an answer may have no end

// What was fetched in this run, in a folder that is the program's alone.
class DownloadedFiles {
public:
    // Clears at the start as well, since a run that broke off never reached its destructor.
    DownloadedFiles() { clear(); }
    ~DownloadedFiles() { clear(); }

    // A file that somebody has taken away since has to be fetched again.
    std::optional<fs::path> find(const std::wstring& address) const {
        const auto known = byAddress.find(address);
        // With an error code nothing is thrown; a file that can't be looked at counts as gone.
        std::error_code error;
        if (known == byAddress.end() || !fs::is_regular_file(known->second, error)) return {};
        return known->second;
    }
    void remember(const std::wstring& address, const fs::path& file) { byAddress[address] = file; }

    // Where a file of this name can go, beside others that have it already.
    fs::path freePath(const std::wstring& proposedName) const {
        fs::path name = Zuv::PathFromText(proposedName);
        if (name.extension() == ".txt") name.replace_extension();  // some servers add it to anything
        // An empty name would give the folder itself as the path.
        if (name.empty()) name = "download";
        makeFolder(folder);
        std::error_code error;
        fs::path path = folder / name;
        // With "wood.jpg" there already, the next ones are "wood 2.jpg" and "wood 3.jpg".
        for (int i = 2; fs::exists(path, error); ++i)
            path = folder / (name.stem().string() + " " + std::to_string(i) + name.extension().string());
        return path;
    }

private:
    void clear() const {
        // The destructor comes here, and an exception out of it would end the program.
        std::error_code error;
        fs::remove_all(folder, error);
    }

    const fs::path folder = folderPath(Folder::Cache) / "tessavel" / "downloads";
    std::map<std::wstring, fs::path> byAddress;
};

// One file on its way. Nothing stays of one that doesn't come whole.
class ZuvUrlDownloader {
public:
    explicit ZuvUrlDownloader(URLDownloadProgress& itsProgress) : progress(itsProgress) {}

    bool start(const std::wstring& address, bool reload) {
        return download.start(address, {.reload = reload});
    }
    void cancel() { download.cancel(); }

    // Set by end(). The path in file may be used only when complete is true, as respond() fills it
    // before a byte is written.
    bool hasEnded = false, complete = false, hasTimedOut = false;
    fs::path file;
    // Stays empty when the user cancels, which is how download() tells that from an error.
    std::wstring failure;

private:
    void respond(const Download::Response& response) {
        length = response.length;
        if (length > MostBytes) return refuse();
        file = TheApp().lasting<DownloadedFiles>().freePath(response.fileName);
        writer.emplace(file);
    }
    void receive(std::string_view bytes) {
        // Counts what really arrives, because the length may be unknown or wrong.
        received += std::int64_t(bytes.size());
        if (received > MostBytes) return refuse();
        // 20,000 of 50,000 bytes make 40 percent. Without a positive length there is nothing to
        // divide by.
        if (length > 0) progress.setPercent(int(std::lround(100.0 * double(received) / double(length))));
        if (!writer->write(bytes)) {
            // Kept for end(), which couldn't learn from a cancelled download why it was cancelled.
            writeStatus = writer->status();
            download.cancel();
        }
    }
    void refuse() {
        isTooLarge = true;
        download.cancel();
    }
    void end(Download::End how, const std::wstring& reason) {
        using enum Download::End;
        if (how == Finished) writeStatus = writer->commit();
        complete = how == Finished && !writeStatus;
        hasTimedOut = how == TimedOut;
        // An oversized file and a failed write come first: both stop the download by cancel(), so
        // how doesn't name them. A cancel by the user matches none of these and leaves failure
        // empty.
        if (isTooLarge)
            failure = Zuv::MessageText(TooLargeMessage);
        else if (writeStatus)
            failure = Zuv::ErrorText(MacErrorToStatus(writeStatus, -6));
        else if (how == Failed)
            failure = reason;
        else if (how == TimedOut)
            failure = Zuv::MessageText(TimedOutMessage);
        writer.reset();
        hasEnded = true;
        // Comes last, as download() reads the results once the window's run is over.
        progress.end();
    }

    URLDownloadProgress& progress;
    std::optional<SafeFile> writer;
    Status writeStatus = NoError;
    std::int64_t length = -1, received = 0;
    bool isTooLarge = false;
    // Declared last and so destroyed first, while the members its callbacks use still exist. They
    // hold this, so the object mustn't be moved.
    Download download{{
        .response = [this](const auto& response) { respond(response); },
        .data = [this](std::string_view bytes) { receive(bytes); },
        .end = [this](Download::End how, const std::wstring& reason) { end(how, reason); },
    }};
};

void report(const std::wstring& text, const std::wstring& address) {
    if (!TheApp().quiet) AlertText(text, address, AlertKind::Caution);
}

struct Fetched {
    // TimedOut is apart from Failed so that fetch() can remember the host as silent.
    enum How { Whole, EndedByUser, Failed, TimedOut } how;
    std::wstring failure = {};  // for the user
};

Fetched download(const std::wstring& address, fs::path& file, bool showDetails, bool useCache) {
    auto& files = TheApp().lasting<DownloadedFiles>();
    if (const auto known = useCache ? files.find(address) : std::nullopt) {
        file = *known;
        return {Fetched::Whole};
    }
    auto& progress = TheApp().lasting<URLDownloadProgress>();
    ZuvUrlDownloader downloader(progress);
    if (!downloader.start(address, !useCache)) return {Fetched::Failed, Zuv::MessageText(NoAddressMessage)};
    progress.show(address, showDetails);
    progress.run([&] { downloader.cancel(); });
    if (!downloader.hasEnded) downloader.cancel();  // the program quits
    if (!downloader.failure.empty())
        return {downloader.hasTimedOut ? Fetched::TimedOut : Fetched::Failed,
                Zuv::FormatWideString(Zuv::MessageText(FailedMessage), downloader.failure)};
    if (!downloader.complete) return {Fetched::EndedByUser};
    file = downloader.file;
    // A copy fetched without the cache isn't remembered, so an earlier one stays the known one.
    if (useCache) files.remember(address, file);
    return {Fetched::Whole};
}

}  // namespace

bool DownloadURL(const std::wstring& address, fs::path& file, bool showDetails, bool useCache) {
    const Fetched fetched = download(address, file, showDetails, useCache);
    if (!fetched.failure.empty()) report(fetched.failure, address);
    return fetched.how == Fetched::Whole;
}

void FetchedFiles::announce(const std::vector<std::wstring>& addresses) {
    TheApp().lasting<WebConsent>().announce(addresses);
}

bool FetchedFiles::fetch(const std::wstring& address, fs::path& file) {
    // A file that is here already needs no consent, for nothing is sent.
    const bool isHere = TheApp().lasting<DownloadedFiles>().find(address).has_value();
    if (!isHere && !TheApp().lasting<WebConsent>().allows(address)) return false;
    if (isHere || depth == 0) return DownloadURL(address, file, true, true);

    if (many.isEnded || many.failures.contains(address)) return false;
    const std::wstring host = webHost(address);
    // Ten pictures on one silent host cost one wait instead of ten.
    if (many.silentHosts.contains(host)) {
        many.failures[address] = Zuv::MessageText(TimedOutMessage);
        return false;
    }
    const Fetched fetched = download(address, file, true, true);
    if (!fetched.failure.empty()) many.failures[address] = fetched.failure;
    if (fetched.how == Fetched::TimedOut) many.silentHosts.insert(host);
    many.isEnded = fetched.how == Fetched::EndedByUser;
    return fetched.how == Fetched::Whole;
}

void FetchedFiles::beginMany() { ++depth; }

void FetchedFiles::endMany() {
    if (--depth > 0) return;
    // Emptied before the alert, so the next round starts without old failures, silent hosts or an
    // Escape.
    const auto failures = std::exchange(many, {}).failures;
    if (failures.empty()) return;
    if (failures.size() == 1) return report(failures.begin()->second, failures.begin()->first);
    std::vector<std::wstring> addresses;
    for (const auto& [address, failure] : failures) addresses.push_back(address);
    report(Zuv::FormatWideString(Zuv::MessageText(SeveralFailedMessage), int(failures.size())),
           LongListText(addresses, ListedIn::Lines));
}
