#pragma once

#include <cstdint>
#include <string>

#include "tvlmain/styles/tsvstyle.h"
#include "zuvcore/geometry.h"

// Where tools load their settings from and save them to: the preferences, or a style. A setting has a section
// (the tool's name) and a key.
//
//     SettingsStore store(&style);
//     store.loadTools();      // the tools take on the style's settings
class SettingsStore {
public:
    SettingsStore() = default;  // the preferences, all fields
    explicit SettingsStore(StyleItem* style);

    void setStyle(StyleItem* style);  // the live style stands for the preferences
    void resetToPreferences();
    bool isPreferenceMode() const { return preferenceMode_; }
    bool hasStyle() const { return style_ != nullptr; }
    StyleItem* style() const { return style_; }
    std::uint32_t fieldMask() const { return fields_; }  // StyleFields: what loading touches
    int settingsVersion() const;                         // by which tools read older settings
    void addStyleFields(std::uint32_t fields);           // to those that the style holds

    // ---- Single values. The default comes back when there is none of that kind.

    std::wstring getString(const std::wstring& section, const std::wstring& key,
                           const std::wstring& standard) const;
    std::wstring getPath(const std::wstring& section, const std::wstring& key,
                         const std::wstring& standard) const;
    std::int32_t getInt(const std::wstring& section, const std::wstring& key, std::int32_t standard) const;
    double getDouble(const std::wstring& section, const std::wstring& key, double standard) const;
    Zuv::Vector<3> getVector(const std::wstring& section, const std::wstring& key,
                             const Zuv::Vector<3>& standard) const;

    bool putString(const std::wstring& section, const std::wstring& key, const std::wstring& value) const;
    bool putPath(const std::wstring& section, const std::wstring& key, const std::wstring& value) const;
    bool putInt(const std::wstring& section, const std::wstring& key, std::int32_t value) const;
    bool putDouble(const std::wstring& section, const std::wstring& key, double value) const;
    bool putVector(const std::wstring& section, const std::wstring& key, const Zuv::Vector<3>& value) const;

    // ---- All tools at once

    void loadTools();
    void loadToolboxAndApply();  // without the panels' own settings
    void saveTools();            // and, into a style, the pictures that show it
    void loadCutoutPanel();
    void saveCutoutPanel();

    // Whether the other style holds all that this one does, name, description and pictures aside.
    bool sameSettings(const StyleItem* other) const;
    bool copySettings(const StyleItem& source, bool onlyMissing, bool skipThumbnails);

private:
    Platform::PropertyDictionaryRef dictionary() const;  // may be null

    bool preferenceMode_ = true;
    bool makesThumbnails_ = false;
    StyleItem* style_ = nullptr;
    std::uint32_t fields_ = AllStyleFields;
};

// The one that tools read and write through, unless they are given another.
SettingsStore& GlobalSettingsStore();
