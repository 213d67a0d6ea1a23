/*
 * Gives the preferences their typed getters and setters. The table is included twice, first to
 * define an entry object per line and then the functions that call it. Lists, shortcuts and the
 * selector's libraries don't fit the table and have entries with readers and writers of their own.
 * Readers change the caller's value only when the whole of what is stored can be used.
 */
#include "tvlmain/preferences/preferences.h"

#include <cwchar>

#include "tvlmain/stages/blendtype.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"
#include "zuvcore/units.h"

using std::wstring_view;

bool ReadPrefColour(wstring_view section, wstring_view key, RgbPixel& value) {
    std::wstring text;
    int red = 0, green = 0, blue = 0;
    // Three whole numbers from 0 to 255 are needed: 12/34/255 is read, 12/34/256 is refused rather
    // than cut to a byte.
    if (!ReadPrefString(section, key, text) ||
        std::swscanf(text.c_str(), L"%d/%d/%d", &red, &green, &blue) != 3 ||
        !std::in_range<std::uint8_t>(red) || !std::in_range<std::uint8_t>(green) ||
        !std::in_range<std::uint8_t>(blue))
        return false;
    value = {std::uint8_t(red), std::uint8_t(green), std::uint8_t(blue)};
    return true;
}

void WritePrefColour(wstring_view section, wstring_view key, const RgbPixel& value) {
    WritePrefString(section, key, Zuv::FormatWideString(L"%u/%u/%u", value.red, value.green, value.blue));
}

// ---- The table's entries, getters and setters

namespace {

// Has to stand before the table is included, as the table's lines name it as their check.
template <int Least, int Most>
bool InRange(const std::int32_t& value) {
    return value >= Least && value <= Most;
}

// The default and the check travel in the variable part, because a default such as {223, 223, 223}
// has commas that would split it into several macro arguments.
#define READ_PREFERENCE(Type, Section, Key, ...) Type Key##Entry(L## #Section, L## #Key, __VA_ARGS__);
// Lines with and without a setter need the same entry object.
#define PREFERENCE READ_PREFERENCE
#include "tvlmain/preferences/preferencetable.h"
#undef PREFERENCE
#undef READ_PREFERENCE

}  // namespace

#define READ_PREFERENCE(Type, Section, Key, ...) \
    bool GetPref##Key(Type::Value& value) { return Key##Entry.get(value); }
// Builds on the getter's macro, so that both kinds of line share one getter.
#define PREFERENCE(Type, Section, Key, ...)          \
    READ_PREFERENCE(Type, Section, Key, __VA_ARGS__) \
    void SetPref##Key(const Type::Value& value) { Key##Entry.set(value); }
#include "tvlmain/preferences/preferencetable.h"
#undef PREFERENCE
#undef READ_PREFERENCE

// ---- Keys of their own kind

namespace {

constexpr std::uint32_t UsualSelectorLibraries = 2051;

bool ReadWindowsAlias(wstring_view, wstring_view key, std::vector<std::wstring>& aliases) {
    const auto* stored = Platform::preferences().get<Platform::PropertyArrayRef>(key);
    if (!stored) return false;
    std::vector<std::wstring> read;
    for (const auto& item : (*stored)->items) {
        const auto* text = std::get_if<std::wstring>(&item);
        // One item that isn't text makes the whole list count as missing.
        if (!text) return false;
        read.push_back(*text);
    }
    aliases = std::move(read);
    return true;
}
// The entry type takes a writer, but aliases have no setter, so there is nothing to do.
void WriteWindowsAlias(wstring_view, wstring_view, const std::vector<std::wstring>&) {}

bool ReadShortcuts(wstring_view, wstring_view key, std::vector<Shortcut>& shortcuts) {
    const auto* stored = Platform::preferences().get<Platform::PropertyDictionaryRef>(key);
    if (!stored) return false;
    std::vector<Shortcut> read;
    for (const auto& [name, value] : (*stored)->items) {
        const auto* code = std::get_if<std::int64_t>(&value);
        if (!code) return false;
        // Unlike a value of another type, which refuses the whole list, a number too large for 32
        // bits costs just its own shortcut.
        if (std::in_range<std::int32_t>(*code)) read.push_back({name, static_cast<std::int32_t>(*code)});
    }
    shortcuts = std::move(read);
    return true;
}
void WriteShortcuts(wstring_view section, wstring_view key, const std::vector<Shortcut>& shortcuts) {
    auto dictionary = std::make_shared<Platform::PropertyDictionary>();
    // Codes go in as 32 bits, whereas the reader expects 64-bit numbers in the stored dictionary.
    for (const Shortcut& shortcut : shortcuts) dictionary->set(shortcut.name, shortcut.code);
    WritePrefDictionary(section, key, dictionary);
}

PrefString selectorLibraries(L"Settings", L"StyleSelectorLibraries", {});
// The section is empty here and for the shortcuts, since their readers look the key up directly in
// the preferences.
PrefEntry<std::vector<std::wstring>, ReadWindowsAlias, WriteWindowsAlias> windowsAlias(L"", L"WindowsAlias",
                                                                                       {});
PrefEntry<std::vector<Shortcut>, ReadShortcuts, WriteShortcuts> shortcutList(L"", L"Shortcuts", {});

}  // namespace

bool GetPrefStyleSelectorLibraries(std::wstring& value) {
    // The entry's own default is empty, so the usual libraries come from the program's resources.
    if (!selectorLibraries.get(value)) Zuv::GetResourceString(UsualSelectorLibraries, value);
    return true;
}

void SetPrefStyleSelectorLibraries(const std::wstring& value) { selectorLibraries.set(value); }

bool GetPrefWindowsAlias(std::vector<std::wstring>& aliases) { return windowsAlias.get(aliases); }

bool GetPrefShortcuts(std::vector<Shortcut>& shortcuts) { return shortcutList.get(shortcuts); }

void SetPrefShortcuts(const std::vector<Shortcut>& shortcuts) { shortcutList.set(shortcuts); }
