#pragma once

#include <type_traits>

// What most rows of a panel's table show and change: a member of the record that the engine computes from.
// The panel hands it out as record(), and applies it after each change.
//
//     Row::check(3, valueOf<&GrainSettings::invert>, change<&GrainSettings::invert>)

template <auto Member>
constexpr auto valueOf = [](auto& panel) { return panel.record().*Member; };

template <auto Member>
constexpr auto change = [](auto& panel, const auto& value) {
    auto& member = panel.record().*Member;
    member = static_cast<std::remove_reference_t<decltype(member)>>(value);
    panel.apply();
};
