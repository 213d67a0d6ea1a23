#include "platform/colourdialog.h"

#include <QColorDialog>
#include <QLayout>

#include "platform/errors.h"
#include "platform/internal/settingswindow.h"
#include "platform/internal/view.h"

namespace Platform {

Status showColourDialog(Window parent, ChosenColour initial, std::function<void(ChosenColour)> chosen) {
    if (!parent.exists()) return InvalidWindow;
    const Internal::SettingsWindow sheet(L"Pick a colour", {}, parent, L"OK");
    auto* host = Internal::find<Internal::ViewBody>(sheet.room())->widget();
    auto* dialog = new QColorDialog(QColor(initial.red, initial.green, initial.blue), host);
    dialog->setWindowFlags(Qt::Widget);
    dialog->setOptions(QColorDialog::DontUseNativeDialog | QColorDialog::NoButtons);
    dialog->setSizeGripEnabled(false);
    if (dialog->layout()) dialog->layout()->setContentsMargins(0, 0, 0, 0);
    auto* guest = new Internal::ViewBody(dialog, {}, true);
    const Size size{double(dialog->sizeHint().width()), double(dialog->sizeHint().height())};
    guest->setFrame({0, 0, size.width, size.height});
    sheet.resizeRoom(size);
    dialog->show();

    const auto colour = std::make_shared<QColor>(dialog->currentColor());  // the dialog may go first
    QObject::connect(dialog, &QColorDialog::currentColorChanged, dialog,
                     [colour](const QColor& now) { *colour = now; });
    // Escape in one of its fields is for the whole sheet.
    QObject::connect(
        dialog, &QDialog::rejected, dialog, [sheet] { sheet.answer(false); }, Qt::QueuedConnection);
    return sheet.ask([colour, chosen = std::move(chosen)](bool accepted) {
        if (accepted)
            chosen(
                {std::uint8_t(colour->red()), std::uint8_t(colour->green()), std::uint8_t(colour->blue())});
    });
}

}  // namespace Platform
