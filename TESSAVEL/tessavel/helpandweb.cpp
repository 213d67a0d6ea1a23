/*
 * Opens help books and web pages, telling the user when that fails, and looks for newer versions
 * of the program. LookForUpdates goes on to ReportUpdates only once DownloadURL reports a file.
 * ReportUpdates has parse turn each line of it into an Offer, compares that with the program's own
 * version and proposes at most one offer, whose link OpenWebPage then opens.
 */
#include "tessavel/helpandweb.h"

#include <cwchar>

#include "platform/desktop.h"
#include "platform/files.h"
#include "platform/program.h"
#include "tessavel/tessavelapp.h"
#include "toolkit/alerts.h"
#include "zuvcore/errors.h"
#include "zuvcore/messages.h"
#include "zuvcore/textfile.h"

using namespace Platform;
namespace fs = std::filesystem;

namespace {

fs::path pageOf(const std::string& book) { return resource("help") / book / "index.html"; }

struct Version {
    int major = 0, minor = 0, fix = 0;

    // Compares major, then minor, then fix, in the order of their declaration: 6.1.0 is later than
    // 6.0.9.
    auto operator<=>(const Version&) const = default;
};

// What a line of the update file offers.
struct Offer {
    Version version;
    std::wstring text, link;
};

// A line that fits neither pattern or has no link gives an empty offer, whose version 0.0.0 isn't
// later than any real one.
Offer parse(const std::wstring& line) {
    Offer offer;
    int after = 0;  // where the sign between the version and the link stands
    auto& [major, minor, fix] = offer.version;
    // Three numbers are tried first. "Tessavel 6.1 – LINK" has only two, so the second pattern
    // reads 6 and 1 and puts 13, the place of the sign, in after. The text is then the first 12
    // characters, and the link starts at 15.
    if (std::swscanf(line.c_str(), L"Tessavel %5d.%5d.%5d %n", &major, &minor, &fix, &after) != 3) {
        fix = 0;
        if (std::swscanf(line.c_str(), L"Tessavel %5d.%5d %n", &major, &minor, &after) != 2) return {};
    }
    const auto sign = static_cast<std::size_t>(after);
    if (line.size() <= sign + 2) return {};  // no link
    offer.text = line.substr(0, line.find_last_not_of(L' ', sign - 1) + 1);
    offer.link = line.substr(sign + 2);
    return offer;
}

}  // namespace

bool HasHelpBook(const std::string& name) {
    std::error_code error;
    return fs::is_regular_file(pageOf(name), error);
}

void ShowHelpBook(const std::string& name) {
    const Status status = openFile(pageOf(name));
    if (status)
        AlertText(Zuv::FormatWideString(Zuv::MessageText(11130), status), pageOf(name).wstring(),
                  AlertKind::Caution);
}

std::wstring WebAddress(std::uint32_t message) {
    std::wstring address;
    return Zuv::GetResourceString(message, address) ? address : std::wstring();
}

Status OpenWebPage(const std::wstring& address) {
    const Status status = openWebAddress(address);
    if (status && status != BadParameter)
        AlertText(Zuv::FormatWideString(Zuv::MessageText(11130), status), address, AlertKind::Caution);
    return status;
}

void LookForUpdates(CTessavelApp& app) {
    fs::path file;
    if (!DownloadURL(Zuv::FormatWideString(WebAddress(33239), app.version), file, false, false)) {
        AlertMessage(33242, AlertKind::Caution);
        return;
    }
    ReportUpdates(file);
    deleteFile(file);
}

void ReportUpdates(const fs::path& file) {
    Version own;
    std::swscanf(TheApp().version.c_str(), L"%d.%d.%d", &own.major, &own.minor, &own.fix);
    Offer update, upgrade;  // of this major version, and of a later one
    try {
        Zuv::TextReader reader = Zuv::TextReader::open(textFromPath(file));
        for (std::wstring line; reader.readLine(line);) {
            const Offer offer = parse(line);
            // A greater major number makes it an upgrade; otherwise the major number is the
            // program's own. Within each kind the last such line wins.
            if (offer.version > own) (offer.version.major > own.major ? upgrade : update) = offer;
        }
    } catch (const Zuv::ZuvError&) {
        // What was read until then counts.
    }
    const auto propose = [](std::uint32_t message, const Offer& offer) {
        if (AlertText(Zuv::FormatWideString(Zuv::MessageText(message), offer.text), {},
                      AlertKind::NoteWithCancel))
            OpenWebPage(offer.link);
    };
    // Own 6.0.2 with lines for 6.1 and 7.0 proposes 6.1 alone; 7.0 comes up only when there is no
    // update.
    if (!update.link.empty())
        propose(33240, update);
    else if (!upgrade.link.empty())
        propose(33243, upgrade);
    else
        AlertText(Zuv::FormatWideString(Zuv::MessageText(33241), TheApp().productName), {}, AlertKind::Note);
}

// The program can't fetch anything yet.
bool DownloadURL(const std::wstring&, fs::path&, bool, bool) { return false; }
