#pragma once

#include <cstdint>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "platform/propertylist.h"
#include "zuvcore/geometry.h"
#include "zuvcore/handle.h"

class StyleCat;
class StyleLib;
struct StrokeRecord;

// Style libraries are files of categories, which hold further categories and styles. Each of the three kinds
// is an item: it stands for one dictionary of the file's property list and edits it in place, so that what
// the program doesn't know of stays in the file.
//
// Whoever holds an item may keep it after its library was closed. It then belongs to nothing, and changes
// reach no file.
class StyleItem : public Zuv::Handlable {
public:
    enum Kind { Library, Category, Style };
    enum Flag : std::uint32_t {
        ReadOnly = 0x1,
        Updated = 0x2,  // these two are marks for the user; an item has at most one of them
        New = 0x4,
        Filtered = 0x10,
        Broken = 0x10000,  // its file couldn't be read, or can't be written. This and the next aren't stored.
        Locked = 0x20000,
        Live = 0x40000,  // stands for the tools' present settings

        NoEdits = ReadOnly | Broken | Locked,
        NoWrites = Broken | Locked,
    };
    using Tags = std::set<std::wstring>;

    const Kind kind;
    StyleItem* owner() const { return owner_; }  // a style's category, a category's library
    StyleLib* library() const;
    virtual StyleCat* parentCategory() const { return nullptr; }

    virtual bool isValid() const = 0;
    virtual std::wstring name() const { return name_; }
    const std::wstring& description() const { return description_; }
    virtual std::wstring url() const;       // its own, or that of what it belongs to
    virtual std::wstring location() const;  // the path of the library's file
    int version() const { return version_; }
    virtual std::uint32_t flags() const;  // those of all that it belongs to included
    std::uint32_t ownFlags() const { return flags_; }

    // Whether another item at its place has that name, in any case.
    virtual bool isNameTaken(const std::wstring& /*name*/) const { return false; }

    // These answer false, and change nothing, when the item can't be edited.
    bool setName(const std::wstring& name);  // nor may it be empty or taken, or a category's part its path
    bool setNameFromPath(const std::wstring& path);
    bool setDesc(const std::wstring& text);
    bool setURL(const std::wstring& text);

    virtual void setVersion(int version);
    virtual void setFlags(std::uint32_t flags);
    void setMark(bool on, bool isNew);  // Updated or New
    void setMark10(bool on);
    virtual void markModified();

    // ---- Tags: words that the user looks styles up by

    const Tags& tags() const { return tags_; }
    void parseTags(std::wstring_view text);
    std::wstring tagsText() const;
    bool matchesTags(const Tags& wanted, bool all) const;  // all of them, or any
    // Appends what matches: the item itself and, if recursive, what it holds.
    virtual void collectMatching(std::vector<Zuv::Handle<StyleItem>>& found, const Tags& wanted, bool all,
                                 bool recursive);

    // ---- Its place. Paths are those of stylepath.h and compare without regard to case.

    int level() const;                  // 1 at the top of the library
    std::wstring categoryPath() const;  // of the category that holds it
    std::wstring fullPath() const;      // its own
    bool isInCategory(const std::wstring& path) const;
    // After the category at oldPath went to newPath: where this is now. False when it wasn't in there.
    bool rebasePath(const std::wstring& oldPath, const std::wstring& newPath, std::wstring& result) const;

    // ---- Its dictionary. Null for the live style and closed items.

    const Platform::PropertyDictionaryRef& dictionary() const { return dictionary_; }
    bool hasKey(std::wstring_view key) const;
    int removeKey(std::wstring_view key);  // 0, -24 when there is none, -1 without a dictionary

    // Write, and mark the library as modified. False without a dictionary.
    bool setString(std::wstring_view key, const std::wstring& value);
    bool setStoredPath(std::wstring_view key, const std::wstring& text);  // textures become paths
    bool setInt(std::wstring_view key, std::int32_t value);
    bool setDouble(std::wstring_view key, double value);
    bool setVector(std::wstring_view key, const Zuv::Vector<3>& value);
    bool setStrokes(std::wstring_view key, const std::vector<StrokeRecord>& strokes);

    // Into the dictionary, as a file is to hold them: the keys that all items have.
    void writeOwnKeys();

protected:
    StyleItem(Kind kind, StyleItem* owner, Platform::PropertyDictionaryRef dictionary);

    void readOwnKeys();
    bool put(std::wstring_view key, Platform::PropertyValue value);
    virtual void detach() { owner_ = nullptr; }

    StyleItem* owner_;
    Platform::PropertyDictionaryRef dictionary_;
    int version_ = 0;
    std::wstring name_, description_, url_;
    std::uint32_t flags_ = 0;
    Tags tags_;

    friend class StyleLib;
    friend class StyleCat;
};
