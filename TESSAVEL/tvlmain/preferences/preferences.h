#pragma once

#include <string>
#include <vector>

#include "toolkit/prefstore.h"
#include "zuvvumo/pixel.h"

class VumoDocument;

// What the user has chosen. For each line of preferencetable.h there are
//
//     bool GetPrefAntiAlias(bool& value);       // true when it is stored, false when value is the default
//     void SetPrefAntiAlias(const bool& value); // unless the table says that the key is only read
//
// Values are written at once. They reach the disk with KeepPreferences, and with SynchronisePreferences.

bool ReadPrefColour(std::wstring_view section, std::wstring_view key, RgbPixel& value);
void WritePrefColour(std::wstring_view section, std::wstring_view key, const RgbPixel& value);
using PrefColour = PrefEntry<RgbPixel, ReadPrefColour, WritePrefColour>;

// What the status bar shows of the position, and what of a cutout hangs on the mouse.
enum PositionShown : int { PixelAndDepth = 1, PointInScene, PositionShownEnd };
enum CutoutCursor : int { FrameCursor, OutlineCursor, PictureCursor, CutoutCursorCount };

#define READ_PREFERENCE(Type, Section, Key, ...) bool GetPref##Key(Type::Value& value);
#define PREFERENCE(Type, Section, Key, ...)          \
    READ_PREFERENCE(Type, Section, Key, __VA_ARGS__) \
    void SetPref##Key(const Type::Value& value);
#include "tvlmain/preferences/preferencetable.h"
#undef PREFERENCE
#undef READ_PREFERENCE

// The libraries of the style selector; a built-in choice, and true, when none is stored.
bool GetPrefStyleSelectorLibraries(std::wstring& value);
void SetPrefStyleSelectorLibraries(const std::wstring& value);

// ---- Lists

bool GetPrefWindowsAlias(std::vector<std::wstring>& aliases);  // "name=folder", for <name> in stored paths

struct Shortcut {
    std::wstring name;
    std::int32_t code = 0;

    friend bool operator==(const Shortcut&, const Shortcut&) = default;
};
bool GetPrefShortcuts(std::vector<Shortcut>& shortcuts);
void SetPrefShortcuts(const std::vector<Shortcut>& shortcuts);

// The files of the style browser. Getting them also makes paths absolute and, once per user, adds the
// libraries of the program's previous version. False when there is none.
struct StyleLibraryEntry {
    std::wstring path;
    bool share = false;
    bool isAway = false;  // its folder wasn't there at the last start, and the user knows

    friend bool operator==(const StyleLibraryEntry&, const StyleLibraryEntry&) = default;
};
bool GetStyleLibraryList(std::vector<StyleLibraryEntry>& libraries);
void SetPrefStyleLibraries(const std::vector<StyleLibraryEntry>& libraries);

// ---- The tools' settings, for the settings store (tvlmain/styles/settingsstore.h)

// The dictionary that they start with. Changes reach the preferences with SynchronisePreferences.
Platform::PropertyDictionaryRef GetDefaultStyleDictionary();
bool DefaultStyleSetInt(const std::wstring& key, std::int32_t value);
bool DefaultStyleSetDouble(const std::wstring& key, double value);
bool DefaultStyleSetString(const std::wstring& key, const std::wstring& value);
bool DefaultStyleSetVector(const std::wstring& key, const Zuv::Vector<3>& value);

// Writes all to the disk, when the program ends.
Platform::Status SynchronisePreferences();
// The same without the tools' settings, after the user has made a choice that should outlast the program even
// when it is killed. What can't be written is tried again, and told, at the end.
Platform::Status KeepPreferences();
