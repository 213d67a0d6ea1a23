#include "tvlmain/styles/settingsstore.h"

#include <map>

#include "tvlmain/preferences/preferences.h"
#include "tvlmain/program.h"
#include "tvlmain/styles/stylethumb.h"
#include "tvlmain/styles/stylevalues.h"
#include "zuvcore/widestring.h"

namespace {

constexpr int CurrentVersion = 4;

std::wstring Key(const std::wstring& section, const std::wstring& key) { return section + L'\\' + key; }

TsvStyle* AsStyle(StyleItem* item) {
    return item && item->kind == StyleItem::Style ? static_cast<TsvStyle*>(item) : nullptr;
}

// What <name> stands for at the start of a path, by its lower-case name. Each ends with a slash.
const std::map<std::wstring, std::wstring>& FolderAliases() {
    static const auto folders = [] {
        std::map<std::wstring, std::wstring> result;
        std::vector<std::wstring> aliases;
        GetPrefWindowsAlias(aliases);
        for (const std::wstring& alias : aliases) {
            const auto equals = alias.find(L'=');
            if (equals == alias.npos || equals == 0 || equals + 1 == alias.size()) continue;
            std::wstring folder = alias.substr(equals + 1);
            if (folder.back() != L'/') folder += L'/';
            result[Zuv::ToLower(alias.substr(0, equals))] = folder;
        }
        return result;
    }();
    return folders;
}

// The path of a file that a style of the library at that location names.
std::wstring ResolvedPath(std::wstring path, const std::wstring& library) {
    if (path.empty() || path.find(L"://") != path.npos) return path;
    // Relative paths may come from Windows. Drives and network places stay as they are, and so do absolute
    // paths: there it is part of a name.
    if (path.size() > 2 && path[0] != L'/' && path[0] != L'\\' && path[1] != L':')
        for (wchar_t& c : path)
            if (c == L'\\') c = L'/';
    const auto close = path.find(L'>');
    if (path[0] == L'<' && close != path.npos && close >= 2 && close + 1 < path.size()) {
        const std::wstring name = path.substr(1, close - 1);
        const std::wstring rest = path.substr(close + (path[close + 1] == L'/' ? 2 : 1));
        const auto folder = FolderAliases().find(Zuv::ToLower(name));
        path = (folder == FolderAliases().end() ? name + L'/' : folder->second) + rest;
    }
    return path[0] == L'/' ? path : library.substr(0, library.rfind(L'/') + 1) + path;
}

}  // namespace

SettingsStore& GlobalSettingsStore() {
    static SettingsStore store;
    return store;
}

SettingsStore::SettingsStore(StyleItem* style) : makesThumbnails_(true) { setStyle(style); }

void SettingsStore::setStyle(StyleItem* style) {
    style_ = style;
    preferenceMode_ = !style || (style->ownFlags() & StyleItem::Live);
    const TsvStyle* settings = AsStyle(style);
    fields_ = !settings ? AllStyleFields : settings->isCommand() ? 0 : settings->activeFields;
}

void SettingsStore::resetToPreferences() { setStyle(nullptr); }

int SettingsStore::settingsVersion() const { return preferenceMode_ ? CurrentVersion : style_->version(); }

void SettingsStore::addStyleFields(std::uint32_t fields) {
    TsvStyle* style = AsStyle(style_);
    if (!style) return;
    style->availableFields |= fields;
    style->activeFields |= fields;
    style->setInt(L"FldAvail", style->availableFields);
    style->setInt(L"FldActive", style->activeFields);
}

// ---- Single values

Platform::PropertyDictionaryRef SettingsStore::dictionary() const {
    return preferenceMode_ ? GetDefaultStyleDictionary() : style_->dictionary();
}

std::wstring SettingsStore::getString(const std::wstring& section, const std::wstring& key,
                                      const std::wstring& standard) const {
    std::wstring value = standard;
    ReadStyleString(dictionary().get(), Key(section, key), value);
    return value;
}

std::wstring SettingsStore::getPath(const std::wstring& section, const std::wstring& key,
                                    const std::wstring& standard) const {
    std::wstring value;
    if (!ReadStyleString(dictionary().get(), Key(section, key), value)) return standard;
    return preferenceMode_ ? value : ResolvedPath(value, style_->location());
}

std::int32_t SettingsStore::getInt(const std::wstring& section, const std::wstring& key,
                                   std::int32_t standard) const {
    ReadStyleInt(dictionary().get(), Key(section, key), standard);
    return standard;
}

double SettingsStore::getDouble(const std::wstring& section, const std::wstring& key, double standard) const {
    ReadStyleDouble(dictionary().get(), Key(section, key), standard);
    return standard;
}

Zuv::Vector<3> SettingsStore::getVector(const std::wstring& section, const std::wstring& key,
                                        const Zuv::Vector<3>& standard) const {
    Zuv::Vector<3> value = standard;
    ReadStyleVector(dictionary().get(), Key(section, key), value);
    return value;
}

bool SettingsStore::putString(const std::wstring& section, const std::wstring& key,
                              const std::wstring& value) const {
    const std::wstring name = Key(section, key);
    return preferenceMode_ ? DefaultStyleSetString(name, value) : style_->setString(name, value);
}

bool SettingsStore::putPath(const std::wstring& section, const std::wstring& key,
                            const std::wstring& value) const {
    const std::wstring name = Key(section, key);
    return preferenceMode_ ? DefaultStyleSetString(name, value) : style_->setStoredPath(name, value);
}

bool SettingsStore::putInt(const std::wstring& section, const std::wstring& key, std::int32_t value) const {
    const std::wstring name = Key(section, key);
    return preferenceMode_ ? DefaultStyleSetInt(name, value) : style_->setInt(name, value);
}

bool SettingsStore::putDouble(const std::wstring& section, const std::wstring& key, double value) const {
    const std::wstring name = Key(section, key);
    return preferenceMode_ ? DefaultStyleSetDouble(name, value) : style_->setDouble(name, value);
}

bool SettingsStore::putVector(const std::wstring& section, const std::wstring& key,
                              const Zuv::Vector<3>& value) const {
    const std::wstring name = Key(section, key);
    return preferenceMode_ ? DefaultStyleSetVector(name, value) : style_->setVector(name, value);
}

// ---- All tools

void SettingsStore::loadTools() {
    ToolboxHost::current().loadToolboxState(*this);
    ToolboxHost::current().loadToolPanels(*this);
}

void SettingsStore::loadToolboxAndApply() {
    ToolboxHost::current().loadToolboxState(*this);
    ToolboxHost::current().applyToolPanels();
}

void SettingsStore::loadCutoutPanel() { ToolboxHost::current().loadCutoutPanel(*this); }
void SettingsStore::saveCutoutPanel() { ToolboxHost::current().saveCutoutPanel(*this); }

void SettingsStore::saveTools() {
    ToolboxHost::current().saveToolboxState(*this);
    ToolboxHost::current().saveToolPanels(*this);
    TsvStyle* style = AsStyle(style_);
    if (!style || preferenceMode_) return;
    style->setVersion(CurrentVersion);
    style->forgetToolState();
    if (makesThumbnails_) MakeThumbnails(*style);
}

// ---- Whole styles

bool SettingsStore::sameSettings(const StyleItem* other) const {
    if (preferenceMode_ || !other || !other->dictionary() || !style_->dictionary() ||
        style_->version() != other->version())
        return false;
    for (const auto& [key, value] : style_->dictionary()->items) {
        if (key == L"Name" || key == L"Desc" || key.starts_with(L"thumb")) continue;
        const auto* theirs = other->dictionary()->find(key);
        if (!theirs || !sameContents(value, *theirs)) return false;
    }
    return true;
}

bool SettingsStore::copySettings(const StyleItem& source, bool onlyMissing, bool skipThumbnails) {
    if (preferenceMode_ || !style_->dictionary() || !source.dictionary()) return false;
    bool copied = false;
    for (const auto& [key, value] : source.dictionary()->items) {
        if ((onlyMissing && style_->hasKey(key)) || (skipThumbnails && key.starts_with(L"thumb_"))) continue;
        style_->dictionary()->set(key, deepCopy(value));
        copied = true;
    }
    if (copied) style_->markModified();
    return true;
}
