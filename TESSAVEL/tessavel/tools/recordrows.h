#pragma once

#include <algorithm>
#include <limits>
#include <tuple>
#include <type_traits>

#include "toolkit/controltable.h"
#include "tvlmain/styles/settingstable.h"
#include "zuvcore/angle.h"
#include "zuvcore/rounding.h"

// What most rows of a panel's table show and change: a member of the record that the engine computes from.
// The panel hands it out as record(). After each change it is told by apply() or, if it has one, by
// recordChanged().
//
//     using Rows = RecordRows<SetGrain>;
//     Rows::check<&GrainSettings::invert>(3),
//     Row::text(4, valueOf<&GrainSettings::library>, change<&GrainSettings::library>),
//
// Of a record within the record, both members are named: Rows::check<&MatteSettings::red, &Channel::enabled>.
//
// How far a number goes stands in the table beside its record. Its control takes that from there, and says at
// most how far the slider goes:
//
//     Rows::whole<&EdgeSettings::colourStep>(201, EdgeTable),
//     Rows::decimal<&GrainSettings::fractality>(101, {GrainTable, 0, 2}),

template <auto Member, auto... Inner>
auto& MemberOf(auto& record) {
    if constexpr (sizeof...(Inner) == 0)
        return record.*Member;
    else
        return MemberOf<Inner...>(record.*Member);
}

template <auto... Member>
constexpr auto valueOf = [](auto& panel) { return MemberOf<Member...>(panel.record()); };

template <auto... Member>
constexpr auto change = [](auto& panel, const auto& value) {
    auto& member = MemberOf<Member...>(panel.record());
    member = static_cast<std::remove_reference_t<decltype(member)>>(value);
    if constexpr (requires { panel.recordChanged(); })
        panel.recordChanged();
    else
        panel.apply();
};

// Where the table has no limits for the setting, the build ends.
template <auto Member, class Record, std::size_t Count>
consteval FieldRange LimitsOf(const Setting<Record> (&table)[Count],
                              double sliderMinimum = -std::numeric_limits<double>::infinity(),
                              double sliderMaximum = std::numeric_limits<double>::infinity(),
                              SliderScale scale = SliderScale::Linear, int sliderDecimals = 2,
                              int decimals = 3) {
    const Setting<Record>& row = RowOf<Member>(table);
    if (!row.hasLimits()) throw "has no limits";
    return {row.least(),
            row.most(),
            std::max(row.least(), sliderMinimum),
            std::min(row.most(), sliderMaximum),
            scale,
            sliderDecimals,
            decimals};
}
// The same for a row that names the member already.
template <auto... Member>
struct LimitsInTable : FieldRange {
    template <class Record, std::size_t Count, class... Slider>
    consteval LimitsInTable(const Setting<Record> (&table)[Count], Slider... slider)
        : FieldRange(LimitsOf<std::get<sizeof...(Member) - 1>(std::tuple(Member...))>(table, slider...)) {}
};

// Of a part of 1 that shows as a percentage.
constexpr FieldRange InPercent(const FieldRange& part) {
    return {part.minimum * 100, part.maximum * 100, part.sliderMinimum * 100, part.sliderMaximum * 100};
}

// Angles turn: those beyond the slider may be typed, too.
constexpr FieldRange Turning(double from = -180, double to = 180) { return {-1e8, 1e8, from, to}; }

template <class Panel>
struct RecordRows {
    using Row = ControlRow<Panel>;

    template <auto... Member>
    static Row check(int id) {
        return Row::check(id, valueOf<Member...>, change<Member...>);
    }
    // Its items stand for the numbers from 0.
    template <auto... Member>
    static Row list(int id) {
        return Row::list(
            id, [](Panel& panel) { return valueOf<Member...>(panel) + 1; },
            [](Panel& panel, int item) { change<Member...>(panel, item - 1); });
    }
    template <auto... Member>
    static Row whole(int id, FieldRange range) {
        return Row::integer(
            id, range, [](Panel& panel) { return Zuv::RoundToPixel(valueOf<Member...>(panel)); },
            change<Member...>);
    }
    template <auto... Member>
    static Row whole(int id, std::type_identity_t<LimitsInTable<Member...>> range) {
        return whole<Member...>(id, FieldRange(range));
    }
    template <auto... Member>
    static Row decimal(int id, FieldRange range) {
        return Row::decimal(id, range, valueOf<Member...>, change<Member...>);
    }
    template <auto... Member>
    static Row decimal(int id, std::type_identity_t<LimitsInTable<Member...>> range) {
        return decimal<Member...>(id, FieldRange(range));
    }
    // Of an angle.
    template <auto... Member>
    static Row degrees(int id, FieldRange range) {
        return Row::integer(
            id, range, [](Panel& panel) { return Zuv::RoundToPixel(valueOf<Member...>(panel).degrees()); },
            [](Panel& panel, int angle) { change<Member...>(panel, Zuv::Angle::fromDegrees(angle)); });
    }
    // Of a part of 1.
    template <auto... Member>
    static Row percentSlider(int id) {
        return Row::template make<IntSliderControl, int>(
            id, [] { return std::make_unique<IntSliderControl>(0, 100); }, &IntSliderControl::setValue,
            &IntSliderControl::getValue,
            [](Panel& panel) { return Zuv::RoundToPixel(valueOf<Member...>(panel) * 100); },
            [](Panel& panel, int percent) { change<Member...>(panel, percent / 100.0); });
    }
};
