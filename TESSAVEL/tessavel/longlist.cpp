/*
 * Joins the first few names of a list into one text and adds a message with the number left out.
 */
#include "tessavel/longlist.h"

#include <algorithm>

#include "zuvcore/format.h"
#include "zuvcore/messages.h"

std::wstring LongListText(const std::vector<std::wstring>& names, ListedIn where) {
    constexpr std::uint32_t andMore = 90066;
    const bool inLines = where == ListedIn::Lines;
    // Twelve names give ten lines and a message with 2, or five in a sentence and a message with
    // 7.
    const std::size_t told = std::min(names.size(), std::size_t(inLines ? 10 : 5));
    std::wstring text;
    for (std::size_t i = 0; i < told; ++i) text += (i == 0 ? L"" : inLines ? L"\n" : L", ") + names[i];
    if (told < names.size())
        text += (inLines ? L'\n' : L' ') +
                Zuv::FormatWideString(Zuv::MessageText(andMore), int(names.size() - told));
    return text;
}
