#include <algorithm>
#include <vector>

#include "tvlmain/styles/stylelib.h"
#include "tvlmain/styles/stylepath.h"
#include "tvlmain/styles/stylevalues.h"
#include "zuvcore/widestring.h"

using Platform::PropertyDictionary;
using Platform::PropertyDictionaryRef;

StyleCat::StyleCat(StyleLib& library, StyleCat* parent, PropertyDictionaryRef dictionary)
    : StyleItem(Category, &library, std::move(dictionary)), parent_(parent) {
    readOwnKeys();
    for (const auto& node : StyleNodes(*dictionary_, L"Categories"))
        categories_.emplace_back(new StyleCat(library, this, node));
    int styleId = 0;
    for (const auto& node : StyleNodes(*dictionary_, L"Styles"))
        styles_.emplace_back(new TsvStyle(*this, ++styleId, node));
}

void StyleCat::detach() {
    for (const auto& category : categories_) category->detach();
    for (const auto& style : styles_) style->detach();
    owner_ = nullptr;
    parent_ = nullptr;
}

StyleCat::~StyleCat() { detach(); }

std::wstring StyleCat::url() const {
    if (!url_.empty()) return url_;
    return parent_ ? parent_->url() : StyleItem::url();
}

std::uint32_t StyleCat::flags() const { return parent_ ? flags_ | parent_->flags() : StyleItem::flags(); }

int StyleCat::countStyles(int& categories) const {
    int styles = static_cast<int>(styles_.size());
    categories = static_cast<int>(categories_.size());
    for (const auto& category : categories_) {
        int below = 0;
        styles += category->countStyles(below);
        categories += below;
    }
    return styles;
}

TsvStyle* StyleCat::findChild(const std::wstring& name) const {
    const std::wstring wanted = Zuv::ToLower(name);
    for (const auto& style : styles_)
        if (Zuv::ToLower(style->name()) == wanted) return style.get();
    return nullptr;
}

TsvStyle* StyleCat::append(PropertyDictionaryRef node) {
    constexpr int LastId = 65534;
    std::vector<bool> taken(styles_.size() + 2);
    for (const auto& style : styles_)
        if (style->id() < static_cast<int>(taken.size())) taken[style->id()] = true;
    const int id = static_cast<int>(std::find(taken.begin() + 1, taken.end(), false) - taken.begin());
    if (id > LastId) return nullptr;
    AppendStyleNode(*dictionary_, L"Styles", node);
    styles_.emplace_back(new TsvStyle(*this, id, node));
    markModified();
    return styles_.back().get();
}

TsvStyle* StyleCat::addStyle(const std::wstring& name) {
    if (!dictionary_ || (flags() & NoEdits) || name.empty() || hasChildNamed(name)) return nullptr;
    auto node = std::make_shared<PropertyDictionary>();
    node->set(L"Name", name);
    return append(node);
}

std::wstring StyleCat::uniqueCopyName(const std::wstring& name) const {
    return FreeCopyName(name, [this](const std::wstring& candidate) { return hasChildNamed(candidate); });
}

TsvStyle* StyleCat::pasteStyle(const PropertyDictionary& style) {
    if (!dictionary_ || (flags() & NoEdits)) return nullptr;
    const PropertyDictionaryRef copy = deepCopy(style);
    std::wstring name = L"<?>";
    ReadStyleString(copy.get(), L"Name", name);
    copy->set(L"Name", uniqueCopyName(name));
    TsvStyle* pasted = append(copy);
    // The oldest styles have no version.
    if (pasted && pasted->name() != L"<?>" && !pasted->hasKey(L"Version")) pasted->version_ = 1;
    return pasted;
}

bool StyleCat::removeStyle(TsvStyle& style) {
    const auto found = std::find(styles_.begin(), styles_.end(), &style);
    if (found == styles_.end() || ((flags() | style.flags()) & NoEdits)) return false;
    RemoveStyleNode(*dictionary_, L"Styles", style.dictionary_);
    markModified();
    style.detach();
    styles_.erase(found);
    return true;
}

void StyleCat::collectMatching(std::vector<Zuv::Handle<StyleItem>>& found, const Tags& wanted, bool all,
                               bool recursive) {
    StyleItem::collectMatching(found, wanted, all, recursive);
    if (!recursive) return;
    for (const auto& style : styles_) style->collectMatching(found, wanted, all, true);
}
