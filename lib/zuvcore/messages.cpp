/*
 * Finds texts by number through two replaceable lookups, one for general messages and one for the
 * drawing model, and makes up a text when a lookup has none. Both error functions end in a general
 * message as their fallback, so a missing drawing model text is reported through the first lookup.
 */
#include "zuvcore/messages.h"

#include <utility>

#include "zuvcore/numberedtexts.h"

namespace Zuv {

namespace {

enum Message : std::uint32_t {
    UndefinedMessage = 1,  // says that a number has no text; takes the number
    FirstStatus = 11100,
    OtherStatus = 11130,  // takes the status code
};
constexpr std::int32_t LastStatus = -29;

// Never destroyed: what ends last may still have something to say.
TextLookup& Lookup() {
    static TextLookup& lookup = *new TextLookup;
    return lookup;
}

// An empty function counts as false, so before a lookup is set each number is simply not found.
bool Find(std::uint32_t number, std::wstring& text) { return Lookup() && Lookup()(number, text); }

}  // namespace

void SetTextLookup(TextLookup lookup) { Lookup() = std::move(lookup); }

bool GetResourceString(std::uint32_t number, std::wstring& text) {
    if (Find(number, text)) return true;
    text = FormatWideString(L"<<Resource string %u>>", number);
    return false;
}

std::wstring MessageText(std::uint32_t number) {
    std::wstring text;
    if (Find(number, text)) return text;
    // Ends the recursion below when message 1 itself has no text.
    if (number == UndefinedMessage) return L"Undefined message %u";
    return FormatWideString(MessageText(UndefinedMessage), number);
}

std::wstring ErrorText(std::int32_t status) {
    std::wstring text;
    // The range is tested before the sign is turned: -5 looks up 11105, while 3 or -30 goes on to
    // the general text.
    if (status <= 0 && status >= LastStatus && Find(FirstStatus + static_cast<std::uint32_t>(-status), text))
        return text;
    return FormatWideString(Find(OtherStatus, text) ? text : L"<<Error %d>>", status);
}

static TextLookup& NumberedLookup() {
    static TextLookup& lookup = *new TextLookup;
    return lookup;
}
void SetNumberedTextLookup(TextLookup lookup) { NumberedLookup() = std::move(lookup); }

std::wstring NumberedErrorText(std::uint32_t number) {
    if (number == 0) return {};
    std::wstring text;
    if (NumberedLookup() && NumberedLookup()(number, text)) return text;
    return FormatWideString(MessageText(UndefinedMessage), number);
}

}  // namespace Zuv
