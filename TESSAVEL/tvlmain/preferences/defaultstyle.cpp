/*
 * Keeps one working dictionary of the tools' settings, shared by whoever asks for it. It is read
 * from the preferences at the first request, changed in memory by the setters, and written back by
 * SynchronisePreferences alone.
 */
#include "tvlmain/preferences/preferences.h"

using Platform::PropertyDictionaryRef;

namespace {

PropertyDictionaryRef working;  // null until somebody needs it

}  // namespace

// The preferences hold a copy: they may be written at any time, and what tools store meanwhile isn't
// complete.
PropertyDictionaryRef GetDefaultStyleDictionary() {
    if (working) return working;
    PropertyDictionaryRef stored;
    working = ReadPrefDictionary(L"Settings", L"DefaultStyle", stored)
                  ? deepCopy(*stored)
                  : std::make_shared<Platform::PropertyDictionary>();
    return working;
}

bool DefaultStyleSetInt(const std::wstring& key, std::int32_t value) {
    GetDefaultStyleDictionary()->set(key, value);
    return true;
}

bool DefaultStyleSetDouble(const std::wstring& key, double value) {
    GetDefaultStyleDictionary()->set(key, value);
    return true;
}

bool DefaultStyleSetString(const std::wstring& key, const std::wstring& value) {
    GetDefaultStyleDictionary()->set(key, value);
    return true;
}

bool DefaultStyleSetVector(const std::wstring& key, const Zuv::Vector<3>& value) {
    auto array = std::make_shared<Platform::PropertyArray>();
    // A vector is stored as an array of three numbers, in the order x, y, z.
    array->items = {value.x, value.y, value.z};
    GetDefaultStyleDictionary()->set(key, array);
    return true;
}

Platform::Status SynchronisePreferences() {
    // If nobody asked for the settings there is nothing to write. The copy keeps later changes out
    // of the preferences until the next call.
    if (working) WritePrefDictionary(L"Settings", L"DefaultStyle", deepCopy(*working));
    return KeepPreferences();
}

Platform::Status KeepPreferences() { return Platform::preferences().synchronise(); }
