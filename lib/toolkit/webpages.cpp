#include "toolkit/webpages.h"

#include <filesystem>

#include "platform/desktop.h"
#include "platform/program.h"
#include "toolkit/alerts.h"
#include "zuvcore/messages.h"

using namespace Platform;
namespace fs = std::filesystem;

static fs::path pageOf(const std::string& book, const std::string& page = "index.html") {
    return resource("help") / book / page;
}

bool HasHelpBook(const std::string& name) {
    std::error_code error;
    return fs::is_regular_file(pageOf(name), error);
}

static auto tellsOfMissingBrowser(const std::wstring& page) {
    return [page] { AlertText(Zuv::MessageText(90070), page, AlertKind::Caution); };
}

void ShowHelpBook(const std::string& name, const std::string& page) {
    const fs::path file = pageOf(name, page);
    const Status status = openFile(file, tellsOfMissingBrowser(file.wstring()));
    if (status)
        AlertText(Zuv::FormatWideString(Zuv::MessageText(11130), status), file.wstring(), AlertKind::Caution);
}

std::wstring WebAddress(std::uint32_t message) {
    std::wstring address;
    return Zuv::GetResourceString(message, address) ? address : std::wstring();
}

Status OpenWebPage(const std::wstring& address) {
    const Status status = openWebAddress(address, tellsOfMissingBrowser(address));
    if (status && status != BadParameter)
        AlertText(Zuv::FormatWideString(Zuv::MessageText(11130), status), address, AlertKind::Caution);
    return status;
}
