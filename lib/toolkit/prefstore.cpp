/*
 * Stores typed values under one flat name each and reads them back. Whole numbers and flags are
 * kept as numbers; floats, vectors, points and rectangles as text; the rest as data, dictionaries
 * or arrays. Reading goes through Find and writing through Write, and both build the name in the
 * same way. Text is parsed into locals first, so that the caller's value changes only after all
 * checks have passed. The recent files are an ordinary PrefEntry with a reader and a writer of
 * their own.
 */
#include "toolkit/prefstore.h"

#include <array>
#include <cmath>
#include <cwchar>
#include <limits>
#include <optional>

#include "platform/files.h"
#include "platform/program.h"
#include "zuvcore/format.h"
#include "zuvcore/pathtext.h"

using Platform::PropertyValue;
using std::wstring_view;

namespace {

// "Settings" and "ShadowStrength" give "Settings:ShadowStrength". Without a section there is no
// colon either. Changing this form would lose what earlier runs have stored.
std::wstring Name(wstring_view section, wstring_view key) {
    std::wstring name(section);
    if (!section.empty()) name += L':';
    return name += key;
}

// Null when there is nothing to read, which each reader tests before it uses the pointer.
template <class Kind>
const Kind* Find(wstring_view section, wstring_view key) {
    return Platform::preferences().get<Kind>(Name(section, key));
}

void Write(wstring_view section, wstring_view key, PropertyValue value) {
    Platform::preferences().set(Name(section, key), std::move(value));
}

// Whole numbers with a separator between them.
template <std::size_t Count>
std::optional<std::array<std::int32_t, Count>> WholeNumbers(const std::wstring& text, wchar_t separator) {
    std::array<std::int32_t, Count> numbers{};
    const wchar_t* rest = text.c_str();
    for (std::size_t i = 0; i < Count; i++) {
        // The separator must stand directly behind the number. A text that is too short fails
        // here, because its terminator isn't the separator.
        if (i > 0 && *rest++ != separator) return {};
        wchar_t* end = nullptr;
        // Skips spaces before the number, which lets "12, 34" from WritePrefPoint pass. What
        // follows the last number isn't looked at.
        const long long number = std::wcstoll(rest, &end, 10);
        // A number too large even for long long comes back as the limit of that type, which this
        // range test refuses too.
        if (end == rest || !std::in_range<std::int32_t>(number)) return {};
        numbers[i] = static_cast<std::int32_t>(number);
        rest = end;
    }
    return numbers;
}

}  // namespace

bool ReadPrefString(wstring_view section, wstring_view key, std::wstring& value) {
    const auto* text = Find<std::wstring>(section, key);
    if (text) value = *text;
    return text;
}

bool ReadPrefInt(wstring_view section, wstring_view key, std::int32_t& value) {
    const auto* number = Find<std::int64_t>(section, key);
    // The stored number has 64 bits. One that doesn't fit into 32 counts as not stored, instead of
    // being cut to some other number.
    if (!number || !std::in_range<std::int32_t>(*number)) return false;
    value = static_cast<std::int32_t>(*number);
    return true;
}

bool ReadPrefBool(wstring_view section, wstring_view key, bool& value) {
    std::int32_t number = 0;
    if (!ReadPrefInt(section, key, number)) return false;
    // Any number but 0 is true, though WritePrefBool stores just 1 and 0.
    value = number != 0;
    return true;
}

bool ReadPrefFloat(wstring_view section, wstring_view key, float& value) {
    std::wstring text;
    float number = 0;
    if (!ReadPrefString(section, key, text) || std::swscanf(text.c_str(), L"%f", &number) != 1) return false;
    // The scan takes "inf" and "nan" as numbers as well, so these have to be refused separately.
    if (!std::isfinite(number)) return false;
    value = number;
    return true;
}

bool ReadPrefFraction(wstring_view section, wstring_view key, float& value) {
    float number = 0;
    // Both limits belong to the range. Outside it the stored number is ignored, not moved to the
    // nearest limit: 1.2 leaves the value as it was.
    if (!ReadPrefFloat(section, key, number) || !(number >= 0 && number <= 1)) return false;
    value = number;
    return true;
}

bool ReadPrefDouble(wstring_view section, wstring_view key, double& value) {
    std::wstring text;
    double number = 0;
    // %lf makes the scan write a double; %f would write a float into it.
    if (!ReadPrefString(section, key, text) || std::swscanf(text.c_str(), L"%lf", &number) != 1) return false;
    if (!std::isfinite(number)) return false;
    value = number;
    return true;
}

bool ReadPrefVector(wstring_view section, wstring_view key, Zuv::Vector<3>& value) {
    std::wstring text;
    float x = 0, y = 0, z = 0;
    // All three must be read. "1/2" fills x and y, but gives 2 and is refused.
    if (!ReadPrefString(section, key, text) || std::swscanf(text.c_str(), L"%f/%f/%f", &x, &y, &z) != 3)
        return false;
    const Zuv::Vector<3> vector{x, y, z};
    // One infinite component makes the length infinite, and one NaN makes it NaN, so a single test
    // covers all three.
    if (!std::isfinite(vector.length())) return false;
    value = vector;
    return true;
}

bool ReadPrefPoint(wstring_view section, wstring_view key, Zuv::IntPoint& value) {
    std::wstring text;
    if (!ReadPrefString(section, key, text)) return false;
    const auto numbers = WholeNumbers<2>(text, L',');
    if (numbers) value = {(*numbers)[0], (*numbers)[1]};
    return numbers.has_value();
}

bool ReadPrefSize(wstring_view section, wstring_view key, Zuv::IntPoint& value) {
    // A size is stored like a point, and PrefSize also writes it with WritePrefPoint. Negative
    // numbers pass.
    return ReadPrefPoint(section, key, value);
}

bool ReadPrefRect(wstring_view section, wstring_view key, Zuv::IntExtent& value) {
    std::wstring text;
    if (!ReadPrefString(section, key, text)) return false;
    // WritePrefRect stores this word for any empty rectangle, so its coordinates don't come back:
    // it is read as the default one.
    if (text == L"empty") {
        value = {};
        return true;
    }
    const auto numbers = WholeNumbers<4>(text, L',');
    if (!numbers) return false;
    const auto [left, top, right, bottom] = *numbers;
    // Edges in the wrong order are refused, but equal ones pass.
    if (left > right || top > bottom) return false;
    value = {{left, top}, {right, bottom}};
    return true;
}

bool ReadPrefData(wstring_view section, wstring_view key, Zuv::Handle<PrefDataItem>& value) {
    const auto* data = Find<Platform::PropertyData>(section, key);
    // Makes a new item at each reading. As items are equal only to themselves, two readings of the
    // same bytes count as different.
    if (data) value = Zuv::MakeHandle<PrefDataItem>(*data);
    return data;
}

bool ReadPrefDictionary(wstring_view section, wstring_view key, Platform::PropertyDictionaryRef& value) {
    const auto* dictionary = Find<Platform::PropertyDictionaryRef>(section, key);
    if (dictionary) value = *dictionary;
    return dictionary;
}

void WritePrefString(wstring_view section, wstring_view key, const std::wstring& value) {
    Write(section, key, value);
}

void WritePrefInt(wstring_view section, wstring_view key, const std::int32_t& value) {
    Write(section, key, value);
}

void WritePrefBool(wstring_view section, wstring_view key, const bool& value) {
    // Stored as a number, not as bool, because ReadPrefBool reads through ReadPrefInt.
    Write(section, key, value ? 1 : 0);
}

void WritePrefFloat(wstring_view section, wstring_view key, const float& value) {
    // Six decimals are kept: 0.0000001 is stored as 0.000000 and comes back as 0.
    Write(section, key, Zuv::FormatWideString(L"%f", value));
}

void WritePrefDouble(wstring_view section, wstring_view key, const double& value) {
    Write(section, key, Zuv::FormatWideString(L"%.16f", value));
}

void WritePrefVector(wstring_view section, wstring_view key, const Zuv::Vector<3>& value) {
    Write(section, key, Zuv::FormatWideString(L"%f/%f/%f", value.x, value.y, value.z));
}

void WritePrefPoint(wstring_view section, wstring_view key, const Zuv::IntPoint& value) {
    Write(section, key, Zuv::FormatWideString(L"%d, %d", value.x, value.y));
}

void WritePrefRect(wstring_view section, wstring_view key, const Zuv::IntExtent& value) {
    Write(section, key,
          value.isEmpty()
              ? L"empty"
              : Zuv::FormatWideString(L"%d,%d,%d,%d", value.min.x, value.min.y, value.max.x, value.max.y));
}

void WritePrefData(wstring_view section, wstring_view key, const Zuv::Handle<PrefDataItem>& value) {
    if (value)
        Write(section, key, value->bytes);
    else
        Platform::preferences().remove(Name(section, key));
}

void WritePrefDictionary(wstring_view section, wstring_view key,
                         const Platform::PropertyDictionaryRef& value) {
    if (value)
        Write(section, key, value);
    else
        Platform::preferences().remove(Name(section, key));
}

// ---- Recent files

namespace {

// True as soon as there is an array, even if no file comes out of it. Items that are neither data
// nor text are skipped.
bool ReadRecentFiles(wstring_view section, wstring_view key, RecentAliases& files) {
    const auto* array = Find<Platform::PropertyArrayRef>(section, key);
    if (!array) return false;
    files.clear();
    for (const PropertyValue& item : (*array)->items) {
        if (const auto* alias = std::get_if<Platform::PropertyData>(&item)) {
            files.push_back(Zuv::MakeHandle<PrefDataItem>(*alias));
        } else if (const auto* path = std::get_if<std::wstring>(&item)) {
            // The preferences that come with the program name files by their way from its resources.
            const auto file = Platform::resource(Zuv::PathFromText(*path)).lexically_normal();
            // With an error code, exists() answers false where it would otherwise throw, and the
            // file is left out like a missing one.
            std::error_code error;
            if (std::filesystem::exists(file, error))
                files.push_back(Zuv::MakeHandle<PrefDataItem>(Platform::makeAlias(file)));
        }
    }
    return true;
}

void WriteRecentFiles(wstring_view section, wstring_view key, const RecentAliases& files) {
    auto array = std::make_shared<Platform::PropertyArray>();
    // Each handle must hold an item. Only aliases are written, so paths that came with the program
    // are replaced by them at the first change.
    for (const auto& file : files) array->items.push_back(file->bytes);
    Write(section, key, array);
}

// Constructing it reads nothing; the preferences are first asked in get(). Setting a list with the
// same items in the same order writes nothing once it is stored.
PrefEntry<RecentAliases, ReadRecentFiles, WriteRecentFiles> recentFiles(L"", L"RecentFiles", {});

}  // namespace

bool GetPrefRecentFiles(RecentAliases& files) { return recentFiles.get(files); }

void SetPrefRecentFiles(const RecentAliases& files) { recentFiles.set(files); }
