#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>
#include <optional>
#include <span>
#include <string>
#include <type_traits>
#include <variant>

#include "tvlmain/styles/settingsstore.h"
#include "zuvcore/angle.h"
#include "zuvcore/geometry.h"
#include "zuvcore/rounding.h"

// Of a list's items or an enum's values, of which there are so many: one that isn't there counts as the
// first.
constexpr int OneOrFirst(int number, int count) { return number >= 0 && number < count ? number : 0; }

// The settings of a tool as a table beside their record: loading, saving and the limits that hold for what a
// file says come from the rows.
//
//     constexpr Setting<BrushSettings> brushTable[] = {
//         {L"Twist", &BrushSettings::twist, 0, 180},
//         {L"Vertical", &BrushSettings::vertical, IsOnSurface},  // in a style only for those that lie there
//     };
//     LoadSettings(GlobalSettingsStore(), L"Brush", brushTable, settings);
//
// Rows are read in their order, and a condition sees what was read before: load first what the conditions ask
// for, such as the type. Stored codes and the rules for older versions are written by hand.
template <class Record>
class Setting {
public:
    // Whether a style with these settings holds the value. The preferences hold all.
    using Condition = bool (*)(const Record&);
    using Member =
        std::variant<bool Record::*, int Record::*, std::uint8_t Record::*, double Record::*, float Record::*,
                     Zuv::Angle Record::*, Zuv::Vector<3> Record::*, std::wstring Record::*>;

    constexpr Setting(const wchar_t* itsKey, Member itsMember, Condition itsCondition = nullptr)
        : key(itsKey), member(itsMember), condition(itsCondition) {}
    constexpr Setting(const wchar_t* itsKey, Member itsMember, double least, double most,
                      Condition itsCondition = nullptr)
        : key(itsKey), member(itsMember), condition(itsCondition), minimum(least), maximum(most) {}

    // A value outside the limits leaves the setting as it is, in place of the nearest limit.
    constexpr Setting orIgnored() const {
        Setting row = *this;
        row.ignoresOthers = true;
        return row;
    }
    // The number of a list's item or an enum's value, of which there are so many. Another one leaves the
    // setting as it is.
    constexpr Setting oneOf(int count) const {
        Setting row = orIgnored();
        row.minimum = 0;
        row.maximum = count - 1;
        return row;
    }
    // What a store without the key means. Without this the setting stays as it is.
    constexpr Setting ifMissing(double value) const {
        Setting row = *this;
        row.missing = value;
        return row;
    }

    void load(const SettingsStore& store, const std::wstring& section, Record& record) const {
        if (store.hasStyle() && condition && !condition(record)) return;
        std::visit([&](auto itsMember) { read(store, section, record.*itsMember); }, member);
    }
    void save(const SettingsStore& store, const std::wstring& section, const Record& record) const {
        if (store.hasStyle() && condition && !condition(record)) return;
        std::visit([&](auto itsMember) { write(store, section, record.*itsMember); }, member);
    }

    // Brings the value into its limits. What is no number becomes that of a fresh record.
    void limit(Record& record, const Record& fresh) const {
        std::visit(
            [&](auto itsMember) {
                auto& value = record.*itsMember;
                using Value = std::remove_reference_t<decltype(value)>;
                if constexpr (std::is_floating_point_v<Value>)
                    if (!std::isfinite(value)) value = fresh.*itsMember;
                if constexpr (std::is_arithmetic_v<Value>) value = static_cast<Value>(within<Value>(value));
            },
            member);
    }

    constexpr bool isOf(Member itsMember) const { return member == itsMember; }
    double nearest(double value) const { return within<double>(value); }
    // For the controls that show it.
    constexpr bool hasLimits() const { return most() - least() < std::numeric_limits<double>::infinity(); }
    constexpr double least() const { return minimum; }
    constexpr double most() const { return maximum; }

    const wchar_t* key;

private:
    template <class Value>
    double within(double value) const {
        constexpr bool isByte = std::is_same_v<Value, std::uint8_t>;
        return std::clamp(value, isByte ? std::max(minimum, 0.0) : minimum,
                          isByte ? std::min(maximum, 255.0) : maximum);
    }
    template <class Value>
    void read(const SettingsStore& store, const std::wstring& section, Value& value) const {
        if constexpr (std::is_same_v<Value, Zuv::Vector<3>>) {
            value = store.getVector(section, key, value);
        } else if constexpr (std::is_same_v<Value, std::wstring>) {
            value = store.getString(section, key, value);
        } else if constexpr (std::is_same_v<Value, Zuv::Angle>) {
            int degrees = Zuv::RoundToPixel(value.degrees());
            const int before = degrees;
            read(store, section, degrees);
            if (degrees != before) value = Zuv::Angle::fromDegrees(degrees);
        } else if constexpr (std::is_floating_point_v<Value>) {
            const double stored = store.getDouble(section, key, missing.value_or(value));
            if (std::isfinite(stored)) take(stored, value);
        } else {
            take(store.getInt(section, key, missing ? int(*missing) : int(value)), value);
        }
    }
    template <class Value>
    void take(double stored, Value& value) const {
        if constexpr (std::is_same_v<Value, bool>) {
            value = stored != 0;
        } else {
            const double nearest = within<Value>(stored);
            if (nearest == stored || !ignoresOthers) value = static_cast<Value>(nearest);
        }
    }
    template <class Value>
    void write(const SettingsStore& store, const std::wstring& section, const Value& value) const {
        if constexpr (std::is_same_v<Value, Zuv::Vector<3>>)
            store.putVector(section, key, value);
        else if constexpr (std::is_same_v<Value, std::wstring>)
            store.putString(section, key, value);
        else if constexpr (std::is_same_v<Value, Zuv::Angle>)
            store.putInt(section, key, Zuv::RoundToPixel(value.degrees()));
        else if constexpr (std::is_floating_point_v<Value>)
            store.putDouble(section, key, value);
        else
            store.putInt(section, key, value);
    }

    Member member;
    Condition condition = nullptr;
    double minimum = -std::numeric_limits<double>::infinity();
    double maximum = std::numeric_limits<double>::infinity();
    bool ignoresOthers = false;
    std::optional<double> missing;
};

// The row of a setting. Where there is none the build ends.
template <auto Member, class Record, std::size_t Count>
consteval const Setting<Record>& RowOf(const Setting<Record> (&table)[Count]) {
    for (const Setting<Record>& row : table)
        if (row.isOf(Member)) return row;
    throw "not in the table";
}

// The record may be one that derives from the table's.

template <class Table, class Record>
void LoadSettings(const SettingsStore& store, const std::wstring& section, const Table& table,
                  Record& record) {
    for (const auto& setting : table) setting.load(store, section, record);
}

template <class Table, class Record>
void SaveSettings(const SettingsStore& store, const std::wstring& section, const Table& table,
                  const Record& record) {
    for (const auto& setting : table) setting.save(store, section, record);
}

template <class Table, class Record>
void LimitSettings(const Table& table, Record& record) {
    static const Record fresh{};
    for (const auto& setting : table) setting.limit(record, fresh);
}
