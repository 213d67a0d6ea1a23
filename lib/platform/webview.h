#pragma once

#include <filesystem>
#include <functional>
#include <string>

#include "platform/control.h"

namespace Platform {

namespace ControlKind {
inline constexpr Code WebView = "webv"_code;
}

// A view of pages that come with the program, a QTextBrowser in interface files. It understands simple HTML:
// headings, lists, tables, pictures, and style sheets (linked with type="text/css") whose rules name elements
// or classes.

// Another file shows from its top, the same one where it is. An empty page when there is no such file.
Status showPage(Control view, const std::filesystem::path& file);
std::filesystem::path shownPage(Control view);

// What a link leads to: a file beside the page, or an address elsewhere. Links into the page itself just
// work.
struct PageLink {
    std::filesystem::path file;
    std::wstring address;
};
Status setLinkAction(Control view, std::function<void(const PageLink& link)> follow);

}  // namespace Platform
