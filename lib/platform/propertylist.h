#pragma once

#include <chrono>
#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

#include "platform/errors.h"

// Property lists: trees of dictionaries and arrays over plain values, as preferences and style libraries keep
// them.
//
//     auto root = std::make_shared<PropertyDictionary>();
//     root->set(L"Name", L"Walls");
//     root->set(L"Version", 4);
//     if (const auto* name = root->get<std::wstring>(L"Name")) …
//     std::string xml;
//     if (writePropertyList(root, xml) == NoError) …
namespace Platform {

class PropertyArray;
class PropertyDictionary;

// Arrays and dictionaries are shared nodes: whoever holds one sees every later change in it.
using PropertyArrayRef = std::shared_ptr<PropertyArray>;
using PropertyDictionaryRef = std::shared_ptr<PropertyDictionary>;
using PropertyData = std::vector<std::uint8_t>;
using PropertyDate = std::chrono::sys_seconds;

// Each kind stays what it is, also in a file: 1, 1.0 and true are three different values.
// References are never null.
using PropertyValue = std::variant<std::int64_t, double, bool, std::wstring, PropertyData, PropertyDate,
                                   PropertyArrayRef, PropertyDictionaryRef>;

class PropertyArray {
public:
    std::vector<PropertyValue> items;
};

class PropertyDictionary {
public:
    // What stands under the key. Null when there is nothing, or (get) something of another kind.
    const PropertyValue* find(std::wstring_view key) const;
    template <class Kind>
    const Kind* get(std::wstring_view key) const {
        return std::get_if<Kind>(find(key));
    }
    PropertyArrayRef array(std::wstring_view key) const;
    PropertyDictionaryRef dictionary(std::wstring_view key) const;

    void set(std::wstring_view key, PropertyValue value);
    bool remove(std::wstring_view key);  // false when there was nothing

    // Ordered by key.
    std::map<std::wstring, PropertyValue, std::less<>> items;
};

// Copies every node below, so that the two trees share nothing.
PropertyValue deepCopy(const PropertyValue& value);
PropertyDictionaryRef deepCopy(const PropertyDictionary& dictionary);

// Equal in kind and contents, all the way down. (== on values compares arrays and dictionaries by identity.)
bool sameContents(const PropertyValue& a, const PropertyValue& b);

// What can be read and written: nodes within nodes, and bytes of XML.
inline constexpr int MaxPropertyListDepth = 256;
inline constexpr std::size_t MaxPropertyListBytes = std::size_t{64} << 20;

// To and from XML, which starts with "<?xml". Reals come back bit by bit. On an error (DamagedContents, or
// BadParameter for a tree beyond the limits) the output is left alone. Only entities of XML itself are taken.
Status writePropertyList(const PropertyValue& root, std::string& xml);
Status readPropertyList(std::string_view xml, PropertyValue& root);

}  // namespace Platform
