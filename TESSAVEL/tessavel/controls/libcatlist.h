#pragma once

#include <vector>

#include "toolkit/droplistcontrol.h"
#include "tvlmain/styles/stylelib.h"

// A pop-up button with the open style libraries, their categories, or both. It lists what is open whenever
// its menu opens.
class LibCatList : public DropListControl {
public:
    enum Content { LibrariesAndCategories = 0, Categories = 1, Libraries = 2 };
    // A blank first item stands for no choice. Libraries that can't be written are listed only if wanted.
    explicit LibCatList(Content itsContent, bool withBlankItem = false, bool withLockedOnes = false);

    Platform::Status attach(Platform::Window window, int controlId) override;

    void setLibrary(const StyleLib* library);  // whose categories it lists
    void select(const StyleItem* item);  // null: the blank one. Stays as it is when the item isn't listed
    StyleItem* selectedItem() const;     // null for none, also when its library was closed since

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    void buildMenu(Platform::Menu menu);
    void addItem(Platform::Menu menu, StyleItem* item, int indent);
    void addCategories(Platform::Menu menu, const std::vector<Zuv::Handle<StyleCat>>& categories, int indent);
    void show(const StyleItem* item);

    // Of each item of the menu. A list of libraries doesn't keep them open.
    struct Entry {
        StyleLib* library = nullptr;
        Zuv::Handle<StyleCat> category;
    };

    const Content content;
    const bool blankItem, lockedOnes;
    const StyleLib* current = nullptr;
    std::vector<Entry> entries;
};
