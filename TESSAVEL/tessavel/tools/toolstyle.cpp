/*
 * Reads and writes single values in one section of the global settings store, the section being
 * the tool's name. Without a name the getters answer with the caller's default and the put methods
 * with false, and neither reaches the store. With one, the store's own answer is passed on
 * unchanged. isStored looks through the keys of a style's dictionary instead of asking for a
 * value.
 */
#include "tessavel/tools/toolstyle.h"

#include <algorithm>

std::wstring CToolStyle::getPath(const wchar_t* key, const std::wstring& standard) const {
    return name.empty() ? standard : GlobalSettingsStore().getPath(name, key, standard);
}

std::wstring CToolStyle::getString(const wchar_t* key, const std::wstring& standard) const {
    return name.empty() ? standard : GlobalSettingsStore().getString(name, key, standard);
}

double CToolStyle::getDouble(const wchar_t* key, double standard) const {
    return name.empty() ? standard : GlobalSettingsStore().getDouble(name, key, standard);
}

Zuv::Vector<3> CToolStyle::getVector(const wchar_t* key, const Zuv::Vector<3>& standard) const {
    return name.empty() ? standard : GlobalSettingsStore().getVector(name, key, standard);
}

int CToolStyle::getInt(const wchar_t* key, int standard) const {
    return name.empty() ? standard : GlobalSettingsStore().getInt(name, key, standard);
}

bool CToolStyle::putPath(const wchar_t* key, const std::wstring& path) const {
    return !name.empty() && GlobalSettingsStore().putPath(name, key, path);
}

bool CToolStyle::putString(const wchar_t* key, const std::wstring& text) const {
    return !name.empty() && GlobalSettingsStore().putString(name, key, text);
}

bool CToolStyle::putDouble(const wchar_t* key, double number) const {
    return !name.empty() && GlobalSettingsStore().putDouble(name, key, number);
}

bool CToolStyle::putVector(const wchar_t* key, const Zuv::Vector<3>& vector) const {
    return !name.empty() && GlobalSettingsStore().putVector(name, key, vector);
}

bool CToolStyle::putInt(const wchar_t* key, int number) const {
    return !name.empty() && GlobalSettingsStore().putInt(name, key, number);
}

// In preference mode the answer is yes whatever the keys are. In a style one key of the section is
// enough, and no dictionary means no. The backslash belongs to the prefix so that names which
// begin alike stay apart: for Water, "Water\Smear" counts and "Watercolour\Size" doesn't.
bool CToolStyle::isStored() const {
    const SettingsStore& store = GlobalSettingsStore();
    if (store.isPreferenceMode()) return true;
    const auto& settings = store.style()->dictionary();
    return settings && std::ranges::any_of(settings->items, [section = name + L'\\'](const auto& item) {
               return item.first.starts_with(section);
           });
}
