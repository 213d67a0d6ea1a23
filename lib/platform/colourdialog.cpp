/*
 * Shows Qt's colour dialog as a sheet of the parent window. Each change of colour is copied into a
 * shared value, and the sheet's answer reads that value instead of asking the dialog.
 */
#include "platform/colourdialog.h"

#include <QColorDialog>

#include "platform/errors.h"
#include "platform/internal/sheetpanel.h"

namespace Platform {

Status showColourDialog(Window parent, ChosenColour initial, std::function<void(ChosenColour)> chosen) {
    if (!parent.exists()) return InvalidWindow;
    const Internal::SettingsWindow sheet(L"Pick a colour", {}, parent, L"OK");
    auto* dialog =
        new Internal::SheetPanel<QColorDialog>(QColor(initial.red, initial.green, initial.blue), sheet);
    dialog->fillSheet();

    // Starts with the dialog's colour, because a user who agrees without changing it causes no
    // signal.
    const auto colour = std::make_shared<QColor>(dialog->currentColor());  // the dialog may go first
    QObject::connect(dialog, &QColorDialog::currentColorChanged, dialog,
                     [colour](const QColor& now) { *colour = now; });
    return sheet.ask([colour, chosen = std::move(chosen)](bool accepted) {
        if (accepted)
            chosen(
                {std::uint8_t(colour->red()), std::uint8_t(colour->green()), std::uint8_t(colour->blue())});
    });
}

}  // namespace Platform
