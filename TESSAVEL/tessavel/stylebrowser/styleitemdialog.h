#pragma once

#include "toolkit/alerts.h"
#include "toolkit/modaldialog.h"
#include "toolkit/textcontrol.h"
#include "tvlmain/styles/styleitem.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"

// The base of the dialogs about a library, a category or a style: all have a name and a description. Return
// breaks the description's lines; Enter agrees everywhere.
class StyleItemDialog : public ModalDialog {
protected:
    explicit StyleItemDialog(const std::string& windowName);

    void showTexts(const StyleItem& item);
    std::wstring typedName() const;
    std::wstring typedDescription() const;
    // Says why the dialog stays open: false.
    template <class... Values>
    static bool refuse(std::uint32_t message, const Values&... values) {
        AlertText(Zuv::FormatWideString(Zuv::MessageText(message), values...), {}, AlertKind::Caution);
        return false;
    }

    TextControl name, description;

private:
    Platform::View firstField() override { return name.control(); }
};

// Messages: why one of them stays open.
enum StyleItemRefusal : std::uint32_t {
    NoStyleAdded = 10261,
    NoCategoryAdded = 10263,
    NameMissing = 10370,
    BadCategoryName = 10371,
    StyleNameTaken = 10372,
    StyleDoesNothing = 10396,
};
