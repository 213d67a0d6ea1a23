#include "platform/fontdialog.h"

#include <QFontDialog>
#include <QFontInfo>
#include <QFontMetrics>
#include <QGroupBox>
#include <QLayout>
#include <QLineEdit>
#include <algorithm>

#include "platform/errors.h"
#include "platform/internal/fontnames.h"
#include "platform/internal/settingswindow.h"
#include "platform/internal/view.h"

namespace Platform {

namespace {

// Qt shows it as large as it was chosen, however little of it has room.
void fitSample(QLineEdit& sample, QFont font) {
    const QRect room = sample.rect().adjusted(6, 4, -6, -4);
    const QFontMetrics metrics(font);
    const double fit = std::min({1.0, double(room.width()) / metrics.horizontalAdvance(sample.text()),
                                 double(room.height()) / metrics.height()});
    if (!room.isEmpty() && fit < 1) font.setPointSizeF(std::max(1.0, font.pointSizeF() * fit));
    sample.setFont(font);
}

}  // namespace

Status showFontDialog(Window parent, const FontChoice& initial,
                      std::function<void(const FontChoice&)> chosen) {
    if (!parent.exists()) return InvalidWindow;
    const Internal::SettingsWindow sheet(L"Choose a font", {}, parent, L"OK");
    auto* host = Internal::find<Internal::ViewBody>(sheet.room())->widget();
    QFont font = Internal::fontNamed(initial);
    font.setPointSize(font.pixelSize());
    font.setStyleName(QFontInfo(font).styleName());  // or the dialog takes the first style that there is
    auto* dialog = new QFontDialog(font, host);
    dialog->setWindowFlags(Qt::Widget);
    dialog->setOptions(QFontDialog::DontUseNativeDialog | QFontDialog::NoButtons);
    dialog->setSizeGripEnabled(false);
    if (dialog->layout()) dialog->layout()->setContentsMargins(0, 0, 0, 0);
    const QList<QGroupBox*> groups = dialog->findChildren<QGroupBox*>();
    if (groups.size() == 2) {  // effects, which are lines under or through the text, and the sample
        constexpr int sampleHeight = 110;
        groups[0]->hide();
        groups[1]->setMinimumHeight(sampleHeight);
    }
    auto* guest = new Internal::ViewBody(dialog, {}, true);
    const Size size{double(dialog->sizeHint().width()), double(dialog->sizeHint().height())};
    guest->setFrame({0, 0, size.width, size.height});
    sheet.resizeRoom(size);
    dialog->show();

    const auto choice = std::make_shared<FontChoice>(initial);  // the dialog may go first
    auto* sample = groups.size() == 2 ? groups[1]->findChild<QLineEdit*>() : nullptr;
    if (sample) {
        for (const QWidget* outer : {static_cast<QWidget*>(dialog), sample->parentWidget()})
            if (outer->layout()) outer->layout()->activate();  // it would get its size later
        fitSample(*sample, dialog->currentFont());
    }
    QObject::connect(dialog, &QFontDialog::currentFontChanged, dialog, [choice, sample](const QFont& now) {
        *choice = Internal::choiceOf(now);
        if (sample) fitSample(*sample, now);
    });
    // Escape in one of its fields is for the whole sheet.
    QObject::connect(
        dialog, &QDialog::rejected, dialog, [sheet] { sheet.answer(false); }, Qt::QueuedConnection);
    return sheet.ask([choice, chosen = std::move(chosen)](bool accepted) {
        if (accepted) chosen(*choice);
    });
}

}  // namespace Platform
