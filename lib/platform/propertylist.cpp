/*
 * Looks up, changes, copies and compares trees of property values. The typed getters go through
 * find, so a missing key and a value of another kind both come out as null. Copying and comparing
 * descend recursively through arrays and dictionaries, and plain values are the leaves where they
 * end.
 */
#include "platform/propertylist.h"

#include <cmath>

namespace Platform {

const PropertyValue* PropertyDictionary::find(std::wstring_view key) const {
    const auto found = items.find(key);
    return found == items.end() ? nullptr : &found->second;
}

PropertyArrayRef PropertyDictionary::array(std::wstring_view key) const {
    const auto* found = get<PropertyArrayRef>(key);
    return found ? *found : nullptr;
}

PropertyDictionaryRef PropertyDictionary::dictionary(std::wstring_view key) const {
    const auto* found = get<PropertyDictionaryRef>(key);
    return found ? *found : nullptr;
}

// A key that is there already keeps its entry and only the value is replaced; the key's string is
// built just for a new one.
void PropertyDictionary::set(std::wstring_view key, PropertyValue value) {
    const auto found = items.find(key);
    if (found == items.end())
        items.emplace(key, std::move(value));
    else
        found->second = std::move(value);
}

bool PropertyDictionary::remove(std::wstring_view key) {
    const auto found = items.find(key);
    if (found == items.end()) return false;
    items.erase(found);
    return true;
}

PropertyDictionaryRef deepCopy(const PropertyDictionary& dictionary) {
    auto copy = std::make_shared<PropertyDictionary>();
    // The source is in key order already, so the end is the right hint and no insertion has to
    // search.
    for (const auto& [key, value] : dictionary.items)
        copy->items.emplace_hint(copy->items.end(), key, deepCopy(value));
    return copy;
}

PropertyValue deepCopy(const PropertyValue& value) {
    if (const auto* dictionary = std::get_if<PropertyDictionaryRef>(&value)) return deepCopy(**dictionary);
    if (const auto* array = std::get_if<PropertyArrayRef>(&value)) {
        auto copy = std::make_shared<PropertyArray>();
        copy->items.reserve((*array)->items.size());
        for (const PropertyValue& item : (*array)->items) copy->items.push_back(deepCopy(item));
        return copy;
    }
    return value;
}

bool sameContents(const PropertyValue& a, const PropertyValue& b) {
    // 1 and 1.0 part here, being different alternatives. The std::get calls below rely on it: they
    // would throw on another kind.
    if (a.index() != b.index()) return false;
    if (const auto* array = std::get_if<PropertyArrayRef>(&a)) {
        const auto& first = (*array)->items;
        const auto& second = std::get<PropertyArrayRef>(b)->items;
        // With both ends given, a difference in length counts too: [1] and [1, 2] aren't the same.
        return std::equal(first.begin(), first.end(), second.begin(), second.end(), sameContents);
    }
    if (const auto* dictionary = std::get_if<PropertyDictionaryRef>(&a)) {
        const auto& first = (*dictionary)->items;
        const auto& second = std::get<PropertyDictionaryRef>(b)->items;
        return std::equal(first.begin(), first.end(), second.begin(), second.end(),
                          [](const auto& one, const auto& other) {
                              return one.first == other.first && sameContents(one.second, other.second);
                          });
    }
    // == says that NaN differs from itself, which would make a tree differ from its own copy.
    if (const double* real = std::get_if<double>(&a); real && std::isnan(*real))
        return std::isnan(std::get<double>(b));
    return a == b;
}

}  // namespace Platform
