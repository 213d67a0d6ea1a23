#pragma once

#include "tessavel/controls/libcatlist.h"
#include "tessavel/stylebrowser/styleactioncontrols.h"
#include "tessavel/stylebrowser/styleitemdialog.h"

// New styles and categories: their dialogs stay as the user left them, for the next one.

class AddStyleDialogImp final : public StyleItemDialog {
public:
    static std::vector<int> controlIds();  // of its interface file

    AddStyleDialogImp();
    TsvStyle* runFor(StyleLib* library, StyleCat* category, TsvStyle* like);

private:
    bool accept() override;
    void setUpFields(const TsvStyle* like);
    void fill(TsvStyle& style);

    LibCatList libraries{LibCatList::Libraries}, categories{LibCatList::Categories};
    StyleActionControls action;
    Zuv::Handle<TsvStyle> made;
};

class AddCategoryDialogImp final : public StyleItemDialog {
public:
    static constexpr int controlIds[] = {1, 2, 3, 4};  // of its interface file

    AddCategoryDialogImp();
    void runFor(StyleLib* library, StyleCat* parent);

private:
    bool accept() override;

    LibCatList libraries{LibCatList::Libraries}, parents{LibCatList::Categories, true};
};
