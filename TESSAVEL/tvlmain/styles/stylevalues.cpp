/*
 * Reads and writes the values of a style in its property dictionaries, and rewrites the file names
 * in a whole tree of them. The readers take the forms that a value may be stored in, such as a
 * number or a text, and return false without touching the caller's variable when there is no
 * usable one. File names can be made absolute, and relative again. The map of found files links
 * the two steps, so that a file that had moved can be written back under the name it was stored
 * with.
 */
#include "tvlmain/styles/stylevalues.h"

#include <cmath>
#include <cwchar>
#include <filesystem>
#include <functional>
#include <unordered_set>
#include <utility>

#include "platform/files.h"
#include "tvlmain/program.h"
#include "tvlmain/styles/strokerecord.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"
#include "zuvcore/movedfile.h"
#include "zuvcore/pathtext.h"
#include "zuvcore/reachable.h"
#include "zuvcore/widestring.h"

using Platform::PropertyArray;
using Platform::PropertyArrayRef;
using Platform::PropertyDictionary;
using Platform::PropertyDictionaryRef;
using Platform::PropertyValue;
using std::wstring_view;

namespace {

bool AsDouble(const PropertyValue& stored, double& value) {
    if (const auto* real = std::get_if<double>(&stored))
        value = *real;
    else if (const auto* integer = std::get_if<std::int64_t>(&stored))
        value = static_cast<double>(*integer);
    else
        return false;
    return true;
}

}  // namespace

bool ReadStyleInt(const PropertyDictionary* from, wstring_view key, std::int32_t& value) {
    const PropertyValue* stored = from ? from->find(key) : nullptr;
    if (!stored) return false;
    long long number = 0;
    if (const auto* integer = std::get_if<std::int64_t>(stored)) {
        number = *integer;
    } else if (const auto* text = std::get_if<std::wstring>(stored)) {
        wchar_t* end = nullptr;
        // The text just has to start with a number: "12px" reads as 12, "px" fails. A number too
        // large for long long comes back as that type's limit, which the range check below
        // refuses.
        number = std::wcstoll(text->c_str(), &end, 10);
        if (end == text->c_str()) return false;
    } else {
        return false;
    }
    if (!std::in_range<std::int32_t>(number)) return false;
    value = static_cast<std::int32_t>(number);
    return true;
}

bool ReadStyleDouble(const PropertyDictionary* from, wstring_view key, double& value) {
    const PropertyValue* stored = from ? from->find(key) : nullptr;
    if (!stored) return false;
    double number = 0;
    if (const auto* text = std::get_if<std::wstring>(stored)) {
        if (std::swscanf(text->c_str(), L"%lf", &number) != 1) return false;
    } else if (!AsDouble(*stored, number)) {
        return false;
    }
    // %lf also reads the texts "inf" and "nan", so they are refused here.
    if (!std::isfinite(number)) return false;
    value = number;
    return true;
}

bool ReadStyleString(const PropertyDictionary* from, wstring_view key, std::wstring& value) {
    const auto* text = from ? from->get<std::wstring>(key) : nullptr;
    if (text) value = *text;
    return text;
}

bool ReadStyleVector(const PropertyDictionary* from, wstring_view key, Zuv::Vector<3>& value) {
    const PropertyValue* stored = from ? from->find(key) : nullptr;
    if (!stored) return false;
    // Filled apart from value, so a text like "1/2" that breaks off doesn't leave it half changed.
    Zuv::Vector<3> v;
    if (const auto* text = std::get_if<std::wstring>(stored)) {
        if (std::swscanf(text->c_str(), L"%lf/%lf/%lf", &v.x, &v.y, &v.z) != 3) return false;
    } else if (const auto* array = std::get_if<PropertyArrayRef>(stored)) {
        const auto& items = (*array)->items;
        if (items.size() != 3 || !AsDouble(items[0], v.x) || !AsDouble(items[1], v.y) ||
            !AsDouble(items[2], v.z))
            return false;
    } else {
        return false;
    }
    if (!std::isfinite(v.x) || !std::isfinite(v.y) || !std::isfinite(v.z)) return false;
    value = v;
    return true;
}

bool ReadStyleStrokes(const PropertyDictionary* from, wstring_view key, std::vector<StrokeRecord>& strokes) {
    const PropertyArrayRef stored = from ? from->array(key) : nullptr;
    if (!stored || stored->items.empty()) return false;
    for (const PropertyValue& item : stored->items) {
        const auto* lines = std::get_if<PropertyArrayRef>(&item);
        if (!lines || (*lines)->items.size() < 2) continue;
        StrokeRecord stroke;
        bool sizeKnown = false;
        for (const PropertyValue& line : (*lines)->items) {
            const auto* text = std::get_if<std::wstring>(&line);
            if (!text) continue;
            if (!sizeKnown) {
                // The first text holds the width and height, the later ones a point each. With a
                // bad size the stroke ends without points and is dropped below, while a bad point
                // costs just that point.
                if (std::swscanf(text->c_str(), L"%d %d", &stroke.width, &stroke.height) != 2 ||
                    stroke.width < 1 || stroke.height < 1)
                    break;
                sizeKnown = true;
                continue;
            }
            StrokePoint p;
            if (std::swscanf(text->c_str(), L"%d %d %f %u", &p.x, &p.y, &p.pressure, &p.flags) == 4 &&
                std::isfinite(p.pressure))
                stroke.points.push_back(p);
        }
        if (!stroke.points.empty()) strokes.push_back(std::move(stroke));
    }
    // True says that there was a list, not that a stroke came out of it. Strokes are added to what
    // the caller's vector already held.
    return true;
}

PropertyValue StyleVector(const Zuv::Vector<3>& value) {
    auto array = std::make_shared<PropertyArray>();
    array->items = {value.x, value.y, value.z};
    return array;
}

PropertyValue StyleStrokes(const std::vector<StrokeRecord>& strokes) {
    auto array = std::make_shared<PropertyArray>();
    for (const StrokeRecord& stroke : strokes) {
        if (stroke.undone) continue;
        auto lines = std::make_shared<PropertyArray>();
        // Of a stroke without points this is the one item, and ReadStyleStrokes passes over it.
        // Pressure is rounded to three decimals below, so 0.12345 comes back as 0.123.
        lines->items.push_back(Zuv::FormatWideString(L"%u %u", stroke.width, stroke.height));
        for (const StrokePoint& p : stroke.points)
            lines->items.push_back(Zuv::FormatWideString(L"%d %d %.3f %u", p.x, p.y, p.pressure, p.flags));
        array->items.push_back(lines);
    }
    return array;
}

void AppendStyleNode(PropertyDictionary& parent, wstring_view key, const PropertyDictionaryRef& node) {
    PropertyArrayRef siblings = parent.array(key);
    if (!siblings) {
        siblings = std::make_shared<PropertyArray>();
        parent.set(key, siblings);
    }
    siblings->items.push_back(node);
}

// Goes by identity: references are equal when they point to the same node, so another node with
// the same content stays.
void RemoveStyleNode(PropertyDictionary& parent, std::wstring_view key, const PropertyDictionaryRef& node) {
    if (const PropertyArrayRef siblings = parent.array(key))
        std::erase(siblings->items, Platform::PropertyValue(node));
}

std::vector<PropertyDictionaryRef> StyleNodes(const PropertyDictionary& parent, std::wstring_view key) {
    std::vector<PropertyDictionaryRef> nodes;
    std::unordered_set<std::wstring> names;
    if (const PropertyArrayRef siblings = parent.array(key))
        for (const auto& item : siblings->items)
            if (const auto* node = std::get_if<PropertyDictionaryRef>(&item)) {
                std::wstring name;
                ReadStyleString(node->get(), L"Name", name);
                // Names count without regard to case, and the first one wins: of "Wall" and "wall"
                // the second is left out. Nameless nodes share the empty name, so one of them
                // remains.
                if (names.insert(Zuv::ToLower(name)).second) nodes.push_back(*node);
            }
    return nodes;
}

// Goes down through dictionaries and the dictionaries in arrays; texts that stand directly in an
// array are passed by. edit may change the text it gets, but must not add or remove items in the
// tree, as the loops are still walking them.
void ForEachFilename(PropertyDictionary& tree, const std::function<void(std::wstring&)>& edit) {
    for (auto& [key, value] : tree.items) {
        if (auto* text = std::get_if<std::wstring>(&value)) {
            if (key.find(L"Filename") != key.npos || key == L"ThumbFile") edit(*text);
        } else if (auto* dictionary = std::get_if<PropertyDictionaryRef>(&value)) {
            ForEachFilename(**dictionary, edit);
        } else if (auto* array = std::get_if<PropertyArrayRef>(&value)) {
            for (PropertyValue& item : (*array)->items)
                if (auto* element = std::get_if<PropertyDictionaryRef>(&item))
                    ForEachFilename(**element, edit);
        }
    }
}

namespace {

std::wstring findAgain(const std::wstring& path, const std::wstring& base) {
    return Zuv::TextFromPath(
        Zuv::FindMovedFile(Zuv::PathFromText(path), Zuv::PathFromText(base).parent_path()));
}

// Of Windows, on the web, or in a place that is found when a tool reads it. An absolute path may look like
// it.
bool isElsewhere(const std::wstring& path) {
    return path.starts_with(L'<') || path.find(L'\\') != path.npos || path.find(L"://") != path.npos;
}

}  // namespace

void MakeFilenamesAbsolute(PropertyDictionary& tree, const std::wstring& base, FoundFiles& found) {
    FoundFiles lookedFor;  // many styles have the same file
    ForEachFilename(tree, [&](std::wstring& path) {
        const bool isAbsolute = path.starts_with(L'/');
        if (path.empty() || (!isAbsolute && isElsewhere(path))) return;
        // base has to end in a slash, as the two are simply put together: "/lib/" and "img/a.png"
        // give "/lib/img/a.png".
        if (!isAbsolute) path.insert(0, base);
        // The entry stays empty both for a file that is in its place and for one that wasn't
        // found, and then the path is just left absolute.
        const auto [known, isNew] = lookedFor.try_emplace(path);
        if (isNew && !Zuv::IsThere(Zuv::PathFromText(path))) known->second = findAgain(path, base);
        if (known->second.empty()) return;
        // Keyed by the new place, since that is what MakeFilenamesRelative has in hand: for
        // "/lib/img/a.png" found at "/lib/new/a.png", the second leads to the first.
        found.emplace(known->second, path);
        path = known->second;
    });
}

// A moved file gets its stored name back if something is there again, or if a search from this
// base would end at the same file.
void MakeFilenamesRelative(PropertyDictionary& tree, const std::wstring& base, const FoundFiles& found) {
    ForEachFilename(tree, [&](std::wstring& path) {
        // Unless it doesn't lead there from another folder, in which this is stored now.
        if (const auto moved = found.find(path);
            moved != found.end() &&
            (Zuv::IsThere(Zuv::PathFromText(moved->second)) || findAgain(moved->second, base) == path))
            path = moved->second;
        // A rest such as "a\b.png" would count as elsewhere and not be made absolute again, so
        // such a path stays whole.
        if (path.starts_with(base) && !isElsewhere(path.substr(base.size()))) path.erase(0, base.size());
    });
}

// Names the files by where they are now, which is the map's key, in one status line. An empty map
// shows nothing.
void TellFoundFiles(const FoundFiles& found) {
    constexpr std::uint32_t foundElsewhere = 90150;
    std::wstring names;
    for (const auto& [file, stored] : found)
        names += (names.empty() ? L"" : L", ") + Platform::displayName(Zuv::PathFromText(file));
    if (!found.empty())
        UserDialogue::current().showStatusText(
            Zuv::FormatWideString(Zuv::MessageText(foundElsewhere), names));
}
