#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

#include "platform/preferences.h"
#include "zuvcore/extent.h"
#include "zuvcore/geometry.h"
#include "zuvcore/handle.h"

// Preferences with types. A program declares each of its keys once, as an entry:
//
//     PrefFraction shadowStrength(L"Settings", L"ShadowStrength", 0.4f);
//     float strength;
//     const bool chosen = shadowStrength.get(strength);  // false: nobody has chosen one, this is the default
//
// Main thread only.

// Bytes that the preferences keep for somebody else: an alias, a page format.
class PrefDataItem : public Zuv::Handlable {
public:
    explicit PrefDataItem(std::vector<std::uint8_t> contents) : bytes(std::move(contents)) {}
    const std::vector<std::uint8_t> bytes;
};

// ---- Stored forms. The key is "section:key", or the key alone without a section.
// A reader answers false, and leaves the value alone, when nothing is stored or nothing that it accepts.

bool ReadPrefString(std::wstring_view section, std::wstring_view key, std::wstring& value);
bool ReadPrefInt(std::wstring_view section, std::wstring_view key, std::int32_t& value);
bool ReadPrefBool(std::wstring_view section, std::wstring_view key, bool& value);
bool ReadPrefFloat(std::wstring_view section, std::wstring_view key, float& value);
bool ReadPrefFraction(std::wstring_view section, std::wstring_view key, float& value);  // 0 to 1
bool ReadPrefDouble(std::wstring_view section, std::wstring_view key, double& value);
bool ReadPrefVector(std::wstring_view section, std::wstring_view key, Zuv::Vector<3>& value);
bool ReadPrefPoint(std::wstring_view section, std::wstring_view key, Zuv::IntPoint& value);
bool ReadPrefSize(std::wstring_view section, std::wstring_view key, Zuv::IntPoint& value);
bool ReadPrefRect(std::wstring_view section, std::wstring_view key, Zuv::IntExtent& value);
bool ReadPrefData(std::wstring_view section, std::wstring_view key, Zuv::Handle<PrefDataItem>& value);
bool ReadPrefDictionary(std::wstring_view section, std::wstring_view key,
                        Platform::PropertyDictionaryRef& value);

void WritePrefString(std::wstring_view section, std::wstring_view key, const std::wstring& value);
void WritePrefInt(std::wstring_view section, std::wstring_view key, const std::int32_t& value);
void WritePrefBool(std::wstring_view section, std::wstring_view key, const bool& value);
void WritePrefFloat(std::wstring_view section, std::wstring_view key, const float& value);
void WritePrefDouble(std::wstring_view section, std::wstring_view key, const double& value);
void WritePrefVector(std::wstring_view section, std::wstring_view key, const Zuv::Vector<3>& value);
void WritePrefPoint(std::wstring_view section, std::wstring_view key, const Zuv::IntPoint& value);
void WritePrefRect(std::wstring_view section, std::wstring_view key, const Zuv::IntExtent& value);
// These two remove the key for null.
void WritePrefData(std::wstring_view section, std::wstring_view key, const Zuv::Handle<PrefDataItem>& value);
void WritePrefDictionary(std::wstring_view section, std::wstring_view key,
                         const Platform::PropertyDictionaryRef& value);

// ---- Entries

enum class PrefState { unread, missing, stored };

// One key. It is looked up the first time it is asked for, and never again: asking is cheap enough for
// drawing code.
template <class ValueType, auto Read, auto Write>
class PrefEntry {
public:
    using Value = ValueType;
    using Check = bool (*)(const Value&);

    // What the check refuses is neither taken from the preferences nor set.
    PrefEntry(std::wstring section, std::wstring key, Value standard, Check check = nullptr)
        : section_(std::move(section)), key_(std::move(key)), value_(std::move(standard)), check_(check) {}

    // The value, or the default. True when it was stored, by this run or an earlier one.
    bool get(Value& value) {
        if (state_ == PrefState::unread) {
            Value found = value_;
            const bool accepted = Read(section_, key_, found) && (!check_ || check_(found));
            state_ = accepted ? PrefState::stored : PrefState::missing;
            if (accepted) value_ = std::move(found);
        }
        value = value_;
        return state_ == PrefState::stored;
    }

    // Writes only what isn't stored already.
    void set(const Value& value) {
        if ((check_ && !check_(value)) || (state_ == PrefState::stored && value == value_)) return;
        value_ = value;
        state_ = PrefState::stored;
        Write(section_, key_, value_);
    }

private:
    std::wstring section_, key_;
    Value value_;
    Check check_;
    PrefState state_ = PrefState::unread;
};

using PrefString = PrefEntry<std::wstring, ReadPrefString, WritePrefString>;
using PrefInt = PrefEntry<std::int32_t, ReadPrefInt, WritePrefInt>;
using PrefBool = PrefEntry<bool, ReadPrefBool, WritePrefBool>;
using PrefFloat = PrefEntry<float, ReadPrefFloat, WritePrefFloat>;
using PrefFraction = PrefEntry<float, ReadPrefFraction, WritePrefFloat>;
using PrefDouble = PrefEntry<double, ReadPrefDouble, WritePrefDouble>;
using PrefVector = PrefEntry<Zuv::Vector<3>, ReadPrefVector, WritePrefVector>;
using PrefPoint = PrefEntry<Zuv::IntPoint, ReadPrefPoint, WritePrefPoint>;
using PrefSize = PrefEntry<Zuv::IntPoint, ReadPrefSize, WritePrefPoint>;
using PrefRect = PrefEntry<Zuv::IntExtent, ReadPrefRect, WritePrefRect>;
// Only the same item counts as equal.
using PrefData = PrefEntry<Zuv::Handle<PrefDataItem>, ReadPrefData, WritePrefData>;

// ---- The files that were opened last, as aliases, the oldest first. Both programs keep them.

using RecentAliases = std::vector<Zuv::Handle<PrefDataItem>>;
bool GetPrefRecentFiles(RecentAliases& files);
void SetPrefRecentFiles(const RecentAliases& files);
