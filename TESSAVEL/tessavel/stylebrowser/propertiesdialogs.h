#pragma once

#include "tessavel/stylebrowser/styleactioncontrols.h"
#include "tessavel/stylebrowser/styleitemdialog.h"
#include "toolkit/viewcontrols.h"
#include "tvlmain/styles/stylelib.h"

// What the user can change of a library, a category or a style. While it is locked he can only look.
class PropertiesDialog : public StyleItemDialog {
protected:
    PropertiesDialog(const std::string& windowName, StyleItem& item);

    bool isEditable() const { return !(edited->flags() & StyleItem::NoEdits); }
    // The three texts. A name that is refused stays as it was.
    void storeTexts();
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;

    const Zuv::Handle<StyleItem> edited;

private:
    TextControl address;
    AnyControl openAddress;
};

class LibPropertiesDialogImp final : public PropertiesDialog {
public:
    static constexpr int controlIds[] = {1, 2, 3, 4, 5, 6, 7, 8};  // of its interface file
    static void registerViews();

    explicit LibPropertiesDialogImp(StyleLib& itsLibrary);

private:
    bool accept() override;

    StyleLib& library;
    TextControl styles, categories;
    FilenameControl file;
    CheckControl locked;
};

class CatPropertiesDialogImp final : public PropertiesDialog {
public:
    static constexpr int controlIds[] = {1, 2, 3, 4, 5, 6};  // of its interface file

    explicit CatPropertiesDialogImp(StyleCat& category);

private:
    bool accept() override;

    TextControl styles, categories;
};

class StylePropertiesDialogImp final : public PropertiesDialog {
public:
    static std::vector<int> controlIds();  // of its interface file

    explicit StylePropertiesDialogImp(TsvStyle& itsStyle);

private:
    bool accept() override;

    TsvStyle& style;
    StyleActionControls action;
};
