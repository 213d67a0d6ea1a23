/*
 * Finds names for layers by reading numbers out of the names already there. New layers get the
 * resource's format with the next numbers, while a proposed name that is taken gets a number in
 * brackets. Numbers are always one above the highest found, so gaps are not filled. The public
 * methods hold the layer lock for reading while they go through the list; the helpers rely on
 * that.
 */
#include <algorithm>
#include <cwchar>
#include <cwctype>
#include <limits>
#include <optional>

#include "tvlmain/document/document.h"
#include "zuvcore/messages.h"

namespace {

constexpr std::uint32_t LayerNameMessage = 10619;                                    // takes a number
constexpr std::uint64_t HighestCounted = std::numeric_limits<std::uint32_t>::max();  // what else is no count

// The digits at the start of the text. A number too large for its type counts as the largest.
std::optional<std::uint64_t> leadingNumber(std::wstring_view text) {
    std::optional<std::uint64_t> number;
    for (const wchar_t c : text) {
        if (c < L'0' || c > L'9') break;
        constexpr std::uint64_t largest = std::numeric_limits<std::uint64_t>::max();
        const std::uint64_t before = number.value_or(0), digit = std::uint64_t(c - L'0');
        // The test is made before multiplying, so nothing wraps. Once the largest value is
        // reached, further digits leave it there.
        number = before > (largest - digit) / 10 ? largest : before * 10 + digit;
    }
    return number;
}

// The number in a name that the format has made: what follows the text before its placeholder.
std::optional<std::uint64_t> numberOfName(const std::wstring& name, const std::wstring& format) {
    const std::size_t placeholder = format.find(L'%');
    // A name shorter than the prefix compares unequal, so substr can't start past its end. Text
    // after the digits is not looked at: with a format like "Layer %d", "Layer 12b" gives 12.
    if (placeholder == std::wstring::npos || name.compare(0, placeholder, format, 0, placeholder) != 0)
        return std::nullopt;
    return leadingNumber(std::wstring_view(name).substr(placeholder));
}

// How high a number a new layer of this name needs: above those of "Name" (1) and "Name (7)". 0: none.
int takenNumber(const std::vector<DocumentLayer>& layers, const std::wstring& proposed) {
    int taken = 0;
    for (const DocumentLayer& layer : layers) {
        const std::wstring_view name = layer.name;
        if (name == proposed) {
            // The bare name counts as number 1, so its first follower is "Sky (2)".
            taken = std::max(taken, 1);
        } else if (name.size() >= proposed.size() + 4 && name.starts_with(proposed) &&
                   name.substr(proposed.size(), 2) == L" (") {
            // The size check above leaves room for at least a digit and a bracket, but the closing
            // bracket itself isn't checked: "Sky (7) old" counts as 7.
            const auto number = leadingNumber(name.substr(proposed.size() + 2));
            constexpr int highest = std::numeric_limits<int>::max();
            // The largest int is left out so that callers can add 1 without overflow.
            if (number && *number < std::uint64_t(highest)) taken = std::max(taken, int(*number));
        }
    }
    return taken;
}

std::wstring numberedName(const std::wstring& name, int number) {
    return Zuv::FormatWideString(L"%ls (%d)", name, number);
}

}  // namespace

std::wstring VumoDocument::nextLayerName() const { return nextLayerNames(1).front(); }

// Returns consecutive numbers: with layers numbered 2 and 5, a count of 2 gives 6 and 7. Numbers
// above HighestCounted are passed over, so one absurdly long number in a name doesn't set the
// count.
std::vector<std::wstring> VumoDocument::nextLayerNames(std::size_t count) const {
    std::wstring format;
    Zuv::GetResourceString(LayerNameMessage, format);
    std::uint64_t highest = 0;
    const Zuv::SharedInterlock reading(layerInterlock);
    for (const DocumentLayer& layer : layers)
        if (const auto number = numberOfName(layer.name, format); number && *number <= HighestCounted)
            highest = std::max(highest, *number);
    std::vector<std::wstring> names;
    while (names.size() < count) names.push_back(Zuv::FormatWideString(format, ++highest));
    return names;
}

// A name that is free comes back unchanged. If "Sky" and "Sky (7)" exist, "Sky" becomes "Sky (8)".
std::wstring VumoDocument::uniqueLayerName(const std::wstring& proposed) const {
    const Zuv::SharedInterlock reading(layerInterlock);
    const int taken = takenNumber(layers, proposed);
    return taken > 0 ? numberedName(proposed, taken + 1) : proposed;
}

void VumoDocument::uniqueLayerNames(std::vector<std::wstring>& proposed) const {
    const Zuv::SharedInterlock reading(layerInterlock);
    int taken = 0;
    // All names share the highest number, so a group stays recognisable: if only "A (3)" exists,
    // "A" and "B" become "A (4)" and "B (4)". If none is taken, all stay as they are.
    for (const std::wstring& name : proposed) taken = std::max(taken, takenNumber(layers, name));
    if (taken > 0)
        for (std::wstring& name : proposed) name = numberedName(name, taken + 1);
}
