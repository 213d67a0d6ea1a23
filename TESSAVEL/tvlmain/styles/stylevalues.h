#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "platform/propertylist.h"
#include "zuvcore/geometry.h"

struct StrokeRecord;

// How settings stand in a dictionary, which may be null. Readers answer false, and leave the value alone,
// when it has none, or nothing of the kind. Numbers may also be written as texts.

bool ReadStyleInt(const Platform::PropertyDictionary* from, std::wstring_view key, std::int32_t& value);
bool ReadStyleDouble(const Platform::PropertyDictionary* from, std::wstring_view key, double& value);
bool ReadStyleString(const Platform::PropertyDictionary* from, std::wstring_view key, std::wstring& value);
bool ReadStyleVector(const Platform::PropertyDictionary* from, std::wstring_view key, Zuv::Vector<3>& value);
// Appends what is sound.
bool ReadStyleStrokes(const Platform::PropertyDictionary* from, std::wstring_view key,
                      std::vector<StrokeRecord>& strokes);

Platform::PropertyValue StyleVector(const Zuv::Vector<3>& value);
Platform::PropertyValue StyleStrokes(const std::vector<StrokeRecord>& strokes);  // without the undone ones

// Files that were found again after their project was renamed or handed on: for the path of each the one that
// a library or document has for it, and goes on storing, since the drive may only be unplugged.
using FoundFiles = std::map<std::wstring, std::wstring>;

// Libraries keep the paths of files that lie in the library's own folder relative to it: the values of all
// keys that contain "Filename", and "ThumbFile". The base is that folder, with a slash at its end.
void ForEachFilename(Platform::PropertyDictionary& tree, const std::function<void(std::wstring&)>& edit);
void MakeFilenamesAbsolute(Platform::PropertyDictionary& tree, const std::wstring& base, FoundFiles& found);
void MakeFilenamesRelative(Platform::PropertyDictionary& tree, const std::wstring& base,
                           const FoundFiles& found);
void TellFoundFiles(const FoundFiles& found);  // in the status bar, if there are some

// Categories and styles are dictionaries in an array of what holds them, under "Categories" or "Styles".
void AppendStyleNode(Platform::PropertyDictionary& parent, std::wstring_view key,
                     const Platform::PropertyDictionaryRef& node);
void RemoveStyleNode(Platform::PropertyDictionary& parent, std::wstring_view key,
                     const Platform::PropertyDictionaryRef& node);
// In their order. Of several with the same name only the first counts; the others stay in the file.
std::vector<Platform::PropertyDictionaryRef> StyleNodes(const Platform::PropertyDictionary& parent,
                                                        std::wstring_view key);
