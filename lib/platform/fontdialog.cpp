#include "platform/fontdialog.h"

#include <QFontDatabase>
#include <QFontDialog>
#include <QFontMetrics>
#include <QGroupBox>
#include <QLayout>
#include <QLineEdit>
#include <QListView>
#include <algorithm>
#include <tuple>

#include "platform/errors.h"
#include "platform/internal/fontnames.h"
#include "platform/internal/sheetpanel.h"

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

// Which of the family's styles comes nearest to that of a font.
int nearestStyle(const QString& family, const QStringList& styles, const QFont& like) {
    const auto distance = [&](const QString& style) {
        const QFont font = QFontDatabase::font(family, style, 12);
        return std::tuple(style != like.styleName(), font.italic() != like.italic(),
                          std::abs(font.weight() - like.weight()), style.size());  // Book before Condensed
    };
    return int(std::ranges::min_element(styles, {}, distance) - styles.begin());
}

}  // namespace

Status showFontDialog(Window parent, const FontChoice& initial,
                      std::function<void(const FontChoice&)> chosen) {
    if (!parent.exists()) return InvalidWindow;
    const Internal::SettingsWindow sheet(L"Choose a font", {}, parent, L"OK");
    QFont font = Internal::fontNamed(initial);
    font.setPointSize(font.pixelSize());
    // Or the dialog takes the first style that there is.
    const QStringList initialStyles = QFontDatabase::styles(font.family());
    if (!initialStyles.isEmpty())
        font.setStyleName(initialStyles[nearestStyle(font.family(), initialStyles, font)]);
    auto* dialog = new Internal::SheetPanel<QFontDialog>(font, sheet);
    const QList<QGroupBox*> groups = dialog->findChildren<QGroupBox*>();
    if (groups.size() == 2) {  // effects, which are lines under or through the text, and the sample
        constexpr int sampleHeight = 110;
        groups[0]->hide();
        groups[1]->setMinimumHeight(sampleHeight);
    }
    for (auto* field : dialog->findChildren<QLineEdit*>())
        if (field->validator()) field->setFocusPolicy(Qt::StrongFocus);  // the size, to be typed after Tab
    dialog->fillSheet();

    const auto choice = std::make_shared<FontChoice>(initial);  // the dialog may go first
    auto* sample = groups.size() == 2 ? groups[1]->findChild<QLineEdit*>() : nullptr;
    if (sample) {
        for (const QWidget* outer : {static_cast<QWidget*>(dialog), sample->parentWidget()})
            if (outer->layout()) outer->layout()->activate();  // it would get its size later
        fitSample(*sample, dialog->currentFont());
    }
    const QList<QListView*> lists = dialog->findChildren<QListView*>();  // of families, styles and sizes
    auto* const styles = lists.size() == 3 ? lists[1] : nullptr;
    QObject::connect(
        dialog, &QFontDialog::currentFontChanged, dialog,
        [choice, sample, styles, family = font.family(), wanted = font](const QFont& now) mutable {
            if (styles && now.family() != std::exchange(family, now.family())) {
                // Where no style has the last one's name, Qt takes the first, which may be bold.
                const QStringList names = QFontDatabase::styles(family);
                const int style = nearestStyle(family, names, wanted);
                if (!names.isEmpty() && style != styles->currentIndex().row()) {
                    const QFont kept = wanted;
                    styles->setCurrentIndex(styles->model()->index(style, 0));  // comes here again
                    wanted = kept;
                    return;
                }
            } else {
                wanted = now;
            }
            *choice = Internal::choiceOf(now);
            if (sample) fitSample(*sample, now);
        });
    return sheet.ask([choice, chosen = std::move(chosen)](bool accepted) {
        if (accepted) chosen(*choice);
    });
}

}  // namespace Platform
