/*
 * Reads a list of versions from the web and offers to open the page of a newer one. LookForUpdates
 * downloads the list afresh, has ReportUpdates read it and then deletes it. An offer within the
 * running major version goes before one of a later major version, and without either the user gets
 * a note.
 */
#include "tessavel/web/lookforupdates.h"

#include <cwchar>

#include "platform/files.h"
#include "tessavel/tessavelapp.h"
#include "tessavel/web/downloadurl.h"
#include "toolkit/alerts.h"
#include "toolkit/webpages.h"
#include "zuvcore/errors.h"
#include "zuvcore/messages.h"
#include "zuvcore/pathtext.h"
#include "zuvcore/textfile.h"

using namespace Platform;
namespace fs = std::filesystem;

namespace {

struct Version {
    int major = 0, minor = 0, fix = 0;

    // Compares in the order of declaration, so 6.2.0 is above 6.1.9.
    auto operator<=>(const Version&) const = default;
};

// What a line of the update file offers.
struct Offer {
    Version version;
    std::wstring text, link;
};

// A line that doesn't fit gives version 0.0.0, which isn't above the running one.
Offer parse(const std::wstring& line) {
    Offer offer;
    int after = 0;  // where the sign between the version and the link stands
    auto& [major, minor, fix] = offer.version;
    // %n isn't counted in the result, hence 3 here and 2 below.
    if (std::swscanf(line.c_str(), L"Tessavel %5d.%5d.%5d %n", &major, &minor, &fix, &after) != 3) {
        fix = 0;
        if (std::swscanf(line.c_str(), L"Tessavel %5d.%5d %n", &major, &minor, &after) != 2) return {};
    }
    // In "Tessavel 6.1 – https" the sign stands at 13, so the text is the first 12 characters and
    // the link begins at 15.
    const auto sign = static_cast<std::size_t>(after);
    if (line.size() <= sign + 2) return {};  // no link
    offer.text = line.substr(0, line.find_last_not_of(L' ', sign - 1) + 1);
    offer.link = line.substr(sign + 2);
    return offer;
}

}  // namespace

void LookForUpdates(CTessavelApp& app) {
    fs::path file;
    if (!DownloadURL(Zuv::FormatWideString(WebAddress(33239), app.version), file, false, false)) return;
    ReportUpdates(file);
    deleteFile(file);
}

void ReportUpdates(const fs::path& file) {
    Version own;
    std::swscanf(TheApp().version.c_str(), L"%d.%d.%d", &own.major, &own.minor, &own.fix);
    Offer update, upgrade;  // of this major version, and of a later one
    try {
        Zuv::TextReader reader = Zuv::TextReader::open(Zuv::TextFromPath(file));
        for (std::wstring line; reader.readLine(line);) {
            const Offer offer = parse(line);
            // For 6.1, 6.2 is an update and 7.0 an upgrade; the last such line in the file counts.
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
    if (!update.link.empty())
        propose(33240, update);
    else if (!upgrade.link.empty())
        propose(33243, upgrade);
    else
        AlertText(Zuv::FormatWideString(Zuv::MessageText(33241), TheApp().productName), {}, AlertKind::Note);
}
