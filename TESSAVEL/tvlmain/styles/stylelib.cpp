/*
 * Runs the life of a library object, from finding the one already open through reading, saving,
 * locking and closing, and edits its tree of categories. Opening and rereading go through
 * ReadStyleLibrary, saving through WriteStyleLibrary; close, setLocked and the destructor save
 * first. Adding or removing a category is done twice, in the property dictionaries that go to the
 * file and in the vectors of item objects, and both must stay in step. After a reread the browser
 * is told to forget the library, because its categories are new objects.
 */
#include "tvlmain/styles/stylelib.h"

#include <algorithm>

#include "platform/files.h"
#include "tvlmain/program.h"
#include "tvlmain/styles/stylehosts.h"
#include "tvlmain/styles/stylepath.h"
#include "tvlmain/styles/stylevalues.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"
#include "zuvcore/pathtext.h"
#include "zuvcore/reachable.h"
#include "zuvcore/widestring.h"
#include "zuvvumo/documentstatus.h"

using Platform::PropertyDictionary;
using Platform::PropertyDictionaryRef;

namespace {

std::wstring Filled(std::uint32_t message, const std::wstring& first, const std::wstring& second = {}) {
    std::wstring text;
    Zuv::GetResourceString(message, text);
    return Zuv::FormatWideString(text, first, second);
}

void ShowFailure(const std::filesystem::path& file, int status) {
    if (status == Cancelled || UserDialogue::current().isQuiet()) return;
    const std::wstring path = Zuv::TextFromPath(file);
    UserDialogue::current().alertText(Filled(10388, path, Zuv::ErrorText(status)), {}, AlertKind::Stop);
}

StyleCat* FindAmong(const std::vector<Zuv::Handle<StyleCat>>& categories, const std::wstring& name) {
    const std::wstring wanted = Zuv::ToLower(name);
    for (const auto& category : categories)
        if (Zuv::ToLower(category->name()) == wanted) return category.get();
    return nullptr;
}

// Files may hold names with a separator in them: so it goes down the categories and not along the path.
StyleCat* FindByPath(const std::vector<Zuv::Handle<StyleCat>>& categories, const std::wstring& path) {
    // The whole remaining text is tried as one name first, which finds names that contain a
    // separator.
    if (StyleCat* found = FindAmong(categories, path)) return found;
    for (const auto& category : categories) {
        const std::wstring above = JoinStylePath(category->name(), L"");
        // For Night inside Sky, the path begins with the prefix of Sky, and the search goes on for
        // Night among its children. A path no longer than the prefix leaves no name to look for.
        // When the search below fails, the next sibling is tried.
        if (path.size() <= above.size() || Zuv::ToLower(path.substr(0, above.size())) != Zuv::ToLower(above))
            continue;
        if (StyleCat* found = FindByPath(category->categories(), path.substr(above.size()))) return found;
    }
    return nullptr;
}

}  // namespace

StyleLib* FindOpenStyleLibrary(const std::filesystem::path& file) {
    for (StyleLib* const library : StyleBrowser::current().openLibraries())
        if (Platform::sameFile(Zuv::PathFromText(library->location()), file)) return library;
    return nullptr;
}

Zuv::Handle<StyleLib> StyleLibraryAt(const std::filesystem::path& file, unsigned opening) {
    const Zuv::Handle<StyleLib> open(FindOpenStyleLibrary(file));
    if (!open) return Zuv::MakeHandle<StyleLib>(file, opening);
    // A library with unsaved changes is left alone, so no question comes up here. The opening
    // flags have no effect on a library that is already open.
    if (!open->hasUnsavedChanges()) open->readAgainIfNewer();
    return open;
}

StyleLib::StyleLib(const std::wstring& name)
    : StyleItem(Library, nullptr, std::make_shared<PropertyDictionary>()) {
    name_ = name;
    version_ = 4;
}

StyleLib::StyleLib(const std::filesystem::path& file, unsigned opening)
    : StyleItem(Library, nullptr, nullptr) {
    // Set before the read, which replaces the stored flags and Broken but leaves this bit.
    if (opening & Lock) flags_ |= Locked;
    status_ = ReadStyleLibrary(*this, file, opening);
    if (status_ == 0) return;
    flags_ |= Broken;
    if (opening & Quiet) return;
    name_ = Zuv::TextFromPath(file);
    ShowFailure(file, status_);
}

StyleLib::~StyleLib() {
    // close stops early when saving fails, so clear runs again here: otherwise categories that
    // others still hold would keep a pointer to a destroyed library.
    close();
    clear();
}

void StyleLib::clear() {
    // Others may hold handles to the categories, which then outlive the vector, so their owner
    // pointers are cut first.
    for (const auto& category : categories_) category->detach();
    categories_.clear();
    dictionary_ = nullptr;
    modified_ = new_ = false;
}

std::wstring StyleLib::location() const { return Zuv::TextFromPath(file_); }

// /Maps/Sky gives /Maps/. Without a slash rfind returns npos, npos + 1 wraps to 0, and the result
// is empty.
std::wstring StyleLib::baseFolder() const { return location().substr(0, location().rfind(L'/') + 1); }

// ---- Closing and reading again

int StyleLib::save() {
    if (!isValid() || !hasUnsavedChanges()) return 0;
    const int failure = WriteStyleLibrary(*this);
    if (failure && !quiet_) ShowFailure(file_, failure);
    return failure;
}

int StyleLib::close() {
    if (const int failure = save()) return failure;
    if (dictionary_) StyleBrowser::current().forget(*this);
    clear();
    file_.clear();
    status_ = NotOpen;
    return 0;
}

int StyleLib::setLocked(bool locked) {
    if (locked == bool(flags_ & Locked)) return 0;
    // Saving comes first because Locked turns hasUnsavedChanges off. The flag flips only after
    // saving and rereading have both worked; a library without a file gets BadName.
    if (const int failure = save()) return failure;
    if (const int failure = reloadWithoutAsking()) return failure;
    flags_ ^= Locked;
    return 0;
}

int StyleLib::reload() {
    // Declining returns 0 too, the same as a reread that worked.
    if (hasUnsavedChanges() &&
        !UserDialogue::current().alertText(Filled(10404, name_), {}, AlertKind::CautionWithCancel))
        return 0;
    return reloadWithoutAsking();
}

int StyleLib::reloadWithoutAsking() {
    if (file_.empty()) return BadName;
    const int failure = ReadStyleLibrary(*this, file_, 0);
    if (failure)
        ShowFailure(file_, failure);
    else
        StyleBrowser::current().forget(*this);
    return failure;
}

bool StyleLib::isOutdated() const { return Zuv::IsOutdated(fileStamp_, file_, Zuv::WhileAMenuOpens); }

void StyleLib::readAgainIfNewer() {
    constexpr std::uint32_t dropChanges = 10404, fileHasChanged = 90145;
    if (!isOutdated()) return;
    if (hasUnsavedChanges() &&
        !UserDialogue::current().alertText(Filled(dropChanges, name_), Zuv::MessageText(fileHasChanged),
                                           AlertKind::CautionWithCancel))
        return;
    // Unlike in reload, a failure goes unreported. The old stamp is kept then, so the next call
    // can try again.
    if (ReadStyleLibrary(*this, file_, 0) == 0) StyleBrowser::current().forget(*this);
}

// ---- Its own keys

bool StyleLib::setShadows(const std::wstring& text) {
    if (flags() & NoEdits) return false;
    shadows_ = text;
    return setString(L"Shadows", text);
}

bool StyleLib::setFrontal(const std::wstring& text) {
    if (flags() & NoEdits) return false;
    frontal_ = text;
    return setString(L"Frontal", text);
}

// ---- Categories

StyleCat* StyleLib::findCategory(const std::wstring& path) const { return FindByPath(categories_, path); }

bool StyleCat::isNameTaken(const std::wstring& name) const {
    if (!library()) return false;
    const StyleCat* const found = FindAmong(parent_ ? parent_->categories_ : library()->categories(), name);
    return found && found != this;
}

StyleCat* StyleLib::append(StyleCat* parent, PropertyDictionaryRef node) {
    auto& siblings = parent ? parent->categories_ : categories_;
    // The same node goes into the parent's dictionary and into the new item, so edits of the item
    // reach what is saved.
    AppendStyleNode(parent ? *parent->dictionary_ : *dictionary_, L"Categories", node);
    siblings.emplace_back(new StyleCat(*this, parent, node));
    markModified();
    return siblings.back().get();
}

bool StyleLib::takesCategories(const StyleCat* parent) const {
    // The parent must belong to this library, or append would mark the wrong one as modified.
    return dictionary_ && !((parent ? parent->flags() : flags()) & NoEdits) &&
           (!parent || parent->owner_ == this);
}

StyleCat* StyleLib::addCategory(StyleCat* parent, const std::wstring& name) {
    if (!takesCategories(parent) || name.empty() || ContainsPathSeparator(name) ||
        FindAmong(parent ? parent->categories_ : categories_, name))
        return nullptr;
    auto node = std::make_shared<PropertyDictionary>();
    // Only the name is needed now; writeOwnKeys adds the version when the library is saved.
    node->set(L"Name", name);
    return append(parent, node);
}

StyleCat* StyleLib::pasteCategory(StyleCat* parent, const PropertyDictionary& category) {
    if (!takesCategories(parent)) return nullptr;
    // A deep copy, so that editing the pasted category doesn't change its source.
    const PropertyDictionaryRef copy = deepCopy(category);
    std::wstring name = L"<?>";
    ReadStyleString(copy.get(), L"Name", name);
    const auto& siblings = parent ? parent->categories_ : categories_;
    copy->set(L"Name",
              FreeCopyName(name, [&](const std::wstring& n) { return FindAmong(siblings, n) != nullptr; }));
    return append(parent, copy);
}

bool StyleLib::removeCategory(StyleCat& category) {
    StyleCat* parent = category.parent_;
    auto& siblings = parent ? parent->categories_ : categories_;
    const auto found = std::find(siblings.begin(), siblings.end(), &category);
    if (found == siblings.end() || (category.flags() & NoEdits)) return false;
    RemoveStyleNode(parent ? *parent->dictionary_ : *dictionary_, L"Categories", category.dictionary_);
    markModified();
    // Erasing comes last: the vector may hold the last handle, and category must not be used after
    // that. Detaching leaves a category that others still hold without an owner.
    category.detach();
    siblings.erase(found);
    return true;
}

void StyleLib::collectMatching(std::vector<Zuv::Handle<StyleItem>>& found, const Tags& wanted, bool all,
                               bool recursive) {
    StyleItem::collectMatching(found, wanted, all, recursive);
    if (!recursive) return;
    for (const auto& category : categories_) category->collectMatching(found, wanted, all, true);
}
