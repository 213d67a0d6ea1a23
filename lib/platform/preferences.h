#pragma once

#include <filesystem>
#include <string>
#include <string_view>

#include "platform/propertylist.h"

namespace Platform {

// The settings of one program: a property list in the file IDENTIFIER.plist of the preferences folder.
// It is read at the first use. A change is visible at once and reaches the disk with synchronise().
// For the main thread only.
class PreferenceDomain {
public:
    explicit PreferenceDomain(std::string identifier);

    const PropertyValue* find(std::wstring_view key);
    template <class Kind>
    const Kind* get(std::wstring_view key) {
        return std::get_if<Kind>(find(key));
    }

    void set(std::wstring_view key, PropertyValue value);
    void remove(std::wstring_view key);

    // Writes the file if something was set or removed since it was read or written. A dictionary that was
    // changed in place must be set again to count.
    Status synchronise();

    // A file that can't be read counts as empty; the first synchronise() keeps it beside the new one under
    // another name. The status tells the program to say so.
    Status readStatus();

    std::filesystem::path file() const;

private:
    void read();

    std::string identifier_;
    PropertyDictionaryRef values_;  // null until read
    Status readStatus_ = NoError;
    bool changed_ = false;
};

// The running program's own domain.
PreferenceDomain& preferences();

}  // namespace Platform
