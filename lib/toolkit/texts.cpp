/*
 * Loads the texts that the program shows, and encodes text for use in addresses. LoadTexts fills
 * one table from two files and registers a function that looks numbers up in it.
 */
#include "toolkit/texts.h"

#include "platform/program.h"
#include "platform/texts.h"
#include "zuvcore/messages.h"
#include "zuvcore/widestring.h"

Platform::Status LoadTexts() {
    // Never destroyed: what ends last may still have something to say.
    static auto& table = *new Platform::TextTable;
    const Platform::Status common = table.load(Platform::sharedFolder("zuvtoolkit") / "texts/en.strings");
    // Loaded second, so that the program's own text replaces a shared one with the same number.
    const Platform::Status own = table.load(Platform::resource("texts/en.strings"));
    Zuv::SetTextLookup([](std::uint32_t number, std::wstring& text) {
        const std::wstring* found = table.find(number);
        if (found) text = *found;
        return found != nullptr;
    });
    // A failure with the program's own file is reported ahead of one with the shared file.
    return own ? own : common;
}

std::string PercentEncodeUrl(std::wstring_view text, bool keepReserved, bool utf8) {
    static constexpr std::string_view Plain =
        "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789$-_.+!*'(),/";
    static constexpr std::string_view Reserved = ":&+;=?@%#";
    static constexpr char Digits[] = "0123456789abcdef";
    std::string result;
    for (const char c : utf8 ? Zuv::WideToUtf8(text) : Zuv::WideToMultibyte(text)) {
        // A char may be negative, and its upper half would then be no index into the digits. The
        // byte C3 becomes %c3.
        const auto byte = static_cast<unsigned char>(c);
        if (Plain.find(c) != Plain.npos || (keepReserved && Reserved.find(c) != Reserved.npos))
            result += c;
        else if (c == '\\')
            result += '/';
        else
            result.append({'%', Digits[byte >> 4], Digits[byte & 15]});
    }
    return result;
}
