/*
 * Binds the name and description fields that the item dialogs share, fills them from an item and
 * gives back the typed texts trimmed, so a name of nothing but blanks counts as empty.
 */
#include "tessavel/stylebrowser/styleitemdialog.h"

#include "zuvcore/widestring.h"

StyleItemDialog::StyleItemDialog(const std::string& windowName) : ModalDialog("stylebrowser", windowName) {
    name.attach(window, 1);
    description.attach(window, 2);
    description.setMultiLine();
}

void StyleItemDialog::showTexts(const StyleItem& item) {
    name.setText(item.name());
    description.setText(item.description());
}

std::wstring StyleItemDialog::typedName() const { return Zuv::TrimWhiteSpace(name.getText()); }
std::wstring StyleItemDialog::typedDescription() const { return Zuv::TrimWhiteSpace(description.getText()); }
