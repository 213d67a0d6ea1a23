/*
 * Gathers what a model lacks while its file is read, and words it for the user in one line for
 * each kind.
 */
#include "zuvtarve/leftout.h"

#include <algorithm>
#include <cwctype>

#include "zuvcore/messages.h"
#include "zuvcore/widestring.h"

namespace Zuv {

void LeftOut::addPicture(std::wstring_view path) {
    constexpr std::size_t longest = 100;  // a damaged file may have whole pages
    std::wstring name(path.substr(path.find_last_of(L"/\\") + 1).substr(0, longest));
    // Control characters such as line breaks would tear the user's text apart.
    std::ranges::replace_if(
        name, [](wchar_t sign) { return std::iswcntrl(std::wint_t(sign)); }, L' ');
    // A path that ends in a slash leaves no name. The set keeps a repeated name once.
    if (!name.empty()) pictures.insert(std::move(name));
}

std::wstring LeftOut::text() const {
    std::wstring result;
    const auto addLine = [&](const std::wstring& line) { result += (result.empty() ? L"" : L"\n") + line; };
    const auto add = [&](std::uint32_t message, int count) {
        if (count > 0) addLine(FormatWideString(MessageText(message), count));
    };
    add(16003, solids);
    add(16005, ofOtherPrograms);
    add(16004, damaged);

    constexpr std::size_t mostNamed = 5;
    std::wstring names;
    std::size_t count = 0;
    // The count goes on past the names shown: 7 pictures give five names and the number 2 for the
    // rest.
    for (const std::wstring& picture : pictures)
        if (count++ < mostNamed) names += (names.empty() ? L"" : L", ") + picture;
    if (count > mostNamed) names = FormatWideString(MessageText(16007), names, int(count - mostNamed));
    if (count > 0) addLine(FormatWideString(MessageText(16006), names));
    return result;
}

}  // namespace Zuv
