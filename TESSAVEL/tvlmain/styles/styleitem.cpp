/*
 * Holds what libraries, categories and styles have in common: an item keeps its name, texts and
 * flags both in members and in a property dictionary, and the setters update the two together.
 * Most writes pass through put, which changes the dictionary and then calls markModified; that
 * climbs the owners to the library, where the change is remembered until it is saved. Flags are
 * gathered along the same chain. readOwnKeys fills the members from the dictionary, and
 * writeOwnKeys puts them back before saving.
 */
#include "tvlmain/styles/styleitem.h"

#include <algorithm>

#include "tvlmain/program.h"
#include "tvlmain/styles/stylelib.h"
#include "tvlmain/styles/stylepath.h"
#include "tvlmain/styles/stylevalues.h"
#include "zuvcore/characters.h"
#include "zuvcore/widestring.h"

using std::wstring_view;

namespace {

// Bits 0 to 15 go into the file under Prop; those from Broken (0x10000) up exist only in memory.
constexpr std::uint32_t StoredFlags = 0xFFFF;
constexpr wchar_t Nameless[] = L"<?>";

}  // namespace

StyleItem::StyleItem(Kind itsKind, StyleItem* owner, Platform::PropertyDictionaryRef dictionary)
    : kind(itsKind), owner_(owner), dictionary_(std::move(dictionary)) {}

// Climbs the owners until it meets a library. For a detached item the loop ends with null, which
// callers must test for.
StyleLib* StyleItem::library() const {
    const StyleItem* item = this;
    while (item && item->kind != Library) item = item->owner_;
    return const_cast<StyleLib*>(static_cast<const StyleLib*>(item));
}

std::wstring StyleItem::url() const { return !url_.empty() || !owner_ ? url_ : owner_->url(); }

std::wstring StyleItem::location() const { return library() ? library()->location() : std::wstring(); }

std::uint32_t StyleItem::flags() const { return flags_ | (owner_ ? owner_->flags() : 0); }

void StyleItem::markModified() {
    // A library that can't be written must not count as changed, though the dictionary may already
    // hold the new value.
    if (library() && !(flags() & NoWrites)) library()->markModified();
}

// ---- Edits

bool StyleItem::setName(const std::wstring& name) {
    if ((flags() & NoEdits) || name.empty() || isNameTaken(name)) return false;
    if (kind == Category && ContainsPathSeparator(name)) return false;
    name_ = name;
    setString(L"Name", name);
    return true;
}

bool StyleItem::setNameFromPath(const std::wstring& path) { return setName(StylePathLeaf(path)); }

bool StyleItem::setDesc(const std::wstring& text) {
    if (flags() & NoEdits) return false;
    description_ = text;
    setString(L"Desc", text);
    return true;
}

bool StyleItem::setURL(const std::wstring& text) {
    if (flags() & NoEdits) return false;
    url_ = text;
    setString(L"URL", text);
    return true;
}

void StyleItem::setVersion(int version) {
    version_ = version;
    // Writes only when the stored number is missing or differs, so that setting the same version
    // again doesn't make the library count as modified.
    std::int32_t stored = 0;
    if (!ReadStyleInt(dictionary_.get(), L"Version", stored) || stored != version)
        setInt(L"Version", version);
}

void StyleItem::setFlags(std::uint32_t newFlags) {
    // XOR leaves the bits that differ. From 0x1 to 0x20001 that is 0x20000, which isn't stored, so
    // only the member changes. From 0x1 to 0x3 it is 0x2, which is refused when the item can't be
    // written.
    const bool storedChange = (newFlags ^ flags_) & StoredFlags;
    if (storedChange && (flags() & NoWrites)) return;
    flags_ = newFlags;
    if (!storedChange) return;
    // Without stored flags there is no Prop key. removeKey doesn't mark the library as setInt
    // does, so that is done here.
    if (newFlags & StoredFlags)
        setInt(L"Prop", newFlags & StoredFlags);
    else if (removeKey(L"Prop") == 0)
        markModified();
}

void StyleItem::setMark(bool on, bool isNew) {
    // Clearing both bits first keeps them exclusive: 0x5 (ReadOnly and New) marked as updated
    // becomes 0x3.
    const std::uint32_t marked = (flags_ & ~(Updated | New)) | (!on ? 0u : isNew ? +New : +Updated);
    if (marked != flags_) setFlags(marked);
}

void StyleItem::setMark10(bool on) {
    const std::uint32_t marked = on ? flags_ | Filtered : flags_ & ~Filtered;
    if (marked != flags_) setFlags(marked);
}

// ---- Tags

void StyleItem::parseTags(wstring_view text) {
    tags_.clear();
    std::wstring word;
    for (const wchar_t c : text) {
        // Underscore and hyphen belong to words: "soft-edge, sky_2" gives two tags. Case is kept.
        if (c == L'_' || c == L'-' || !(Zuv::IsSpace(c) || Zuv::IsPunctuation(c))) {
            word += c;
        } else if (!word.empty()) {
            tags_.insert(std::move(word));
            word.clear();
        }
    }
    if (!word.empty()) tags_.insert(std::move(word));
}

std::wstring StyleItem::tagsText() const {
    std::wstring text;
    for (const std::wstring& tag : tags_) text += (text.empty() ? L"" : L", ") + tag;
    return text;
}

bool StyleItem::matchesTags(const Tags& wanted, bool all) const {
    const auto has = [this](const std::wstring& tag) { return tags_.contains(tag); };
    // With nothing wanted, all matches every item and any matches none.
    return all ? std::all_of(wanted.begin(), wanted.end(), has)
               : std::any_of(wanted.begin(), wanted.end(), has);
}

void StyleItem::collectMatching(std::vector<Zuv::Handle<StyleItem>>& found, const Tags& wanted, bool all,
                                bool) {
    if (matchesTags(wanted, all)) found.emplace_back(this);
}

// ---- Place

int StyleItem::level() const {
    int level = 1;
    for (const StyleCat* above = parentCategory(); above; above = above->parentCategory()) ++level;
    return level;
}

std::wstring StyleItem::categoryPath() const { return parentCategory() ? parentCategory()->fullPath() : L""; }

std::wstring StyleItem::fullPath() const { return JoinStylePath(categoryPath(), name()); }

bool StyleItem::isInCategory(const std::wstring& path) const {
    return !path.empty() && Zuv::ToLower(fullPath()).starts_with(Zuv::ToLower(JoinStylePath(path, L"")));
}

bool StyleItem::rebasePath(const std::wstring& oldPath, const std::wstring& newPath,
                           std::wstring& result) const {
    if (!isInCategory(oldPath)) return false;
    // Only the length of the old prefix is cut off, so the rest keeps its own spelling even where
    // oldPath differs in case.
    result = JoinStylePath(newPath, fullPath().substr(JoinStylePath(oldPath, L"").size()));
    return true;
}

// ---- Dictionary

bool StyleItem::hasKey(wstring_view key) const { return dictionary_ && dictionary_->find(key); }

int StyleItem::removeKey(wstring_view key) {
    if (!dictionary_) return -1;
    return dictionary_->remove(key) ? 0 : -24;
}

bool StyleItem::put(wstring_view key, Platform::PropertyValue value) {
    if (!dictionary_) return false;
    dictionary_->set(key, std::move(value));
    markModified();
    return true;
}

bool StyleItem::setString(wstring_view key, const std::wstring& value) { return put(key, value); }
bool StyleItem::setInt(wstring_view key, std::int32_t value) { return put(key, value); }
bool StyleItem::setDouble(wstring_view key, double value) { return put(key, value); }
bool StyleItem::setVector(wstring_view key, const Zuv::Vector<3>& value) {
    return put(key, StyleVector(value));
}

bool StyleItem::setStrokes(wstring_view key, const std::vector<StrokeRecord>& strokes) {
    return put(key, StyleStrokes(strokes));
}

bool StyleItem::setStoredPath(wstring_view key, const std::wstring& text) {
    return setString(key, ToolboxHost::current().texturePath(text));
}

void StyleItem::readOwnKeys() {
    const auto* from = dictionary_.get();
    std::int32_t stored = 0;
    name_ = Nameless;
    ReadStyleString(from, L"Name", name_);
    // Takes just the low 16 bits from the file, so Locked and Broken survive reading again:
    // 0x20000 with a stored 0x1 gives 0x20001.
    if (ReadStyleInt(from, L"Prop", stored)) flags_ = (flags_ & ~StoredFlags) | (stored & StoredFlags);
    description_.clear();
    ReadStyleString(from, L"Desc", description_);
    url_.clear();
    ReadStyleString(from, L"URL", url_);
    version_ = 4;
    ReadStyleInt(from, L"Version", version_);
    std::wstring tagWords;
    ReadStyleString(from, L"Tags", tagWords);
    parseTags(tagWords);
}

void StyleItem::writeOwnKeys() {
    // Goes to the dictionary directly and not through put, since saving must not mark the library
    // as modified.
    dictionary_->set(L"Version", version_);
    // The placeholder for a missing name must not get into the file as a real one.
    if (name_ != Nameless) dictionary_->set(L"Name", name_);
    if (!description_.empty()) dictionary_->set(L"Desc", description_);
    if (!url_.empty()) dictionary_->set(L"URL", url_);
    if (flags_ & StoredFlags) dictionary_->set(L"Prop", static_cast<std::int64_t>(flags_ & StoredFlags));
}
