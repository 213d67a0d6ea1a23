#pragma once

#include <QKeyEvent>
#include <QLayout>

#include "platform/internal/dispatch.h"
#include "platform/internal/settingswindow.h"
#include "platform/internal/view.h"

namespace Platform::Internal {

// One of Qt's dialogs for a font or colour as the contents of a sheet, whose buttons take the place of its
// own. Return and Escape in its lists and fields answer the sheet.
template <class Dialog>
class SheetPanel final : public Dialog {
public:
    template <class Value>
    SheetPanel(const Value& initial, const SettingsWindow& around)
        : Dialog(initial, find<ViewBody>(around.room())->widget()), sheet(around) {
        this->setWindowFlags(Qt::Widget);
        this->setOptions(Dialog::DontUseNativeDialog | Dialog::NoButtons);
        this->setSizeGripEnabled(false);
        if (this->layout()) this->layout()->setContentsMargins(0, 0, 0, 0);
    }

    // When all that it shows is there.
    void fillSheet() {
        const Size size{double(this->sizeHint().width()), double(this->sizeHint().height())};
        (new ViewBody(this, {}, true))->setFrame({0, 0, size.width, size.height});
        sheet.resizeRoom(size);
        this->show();
    }

private:
    void keyPressEvent(QKeyEvent* event) override {
        if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
            done(QDialog::Accepted);
        else
            Dialog::keyPressEvent(event);
    }
    // Qt's would hide itself, and say that the font has the size of the sample.
    void done(int result) override {
        const auto answer = [sheet = sheet, result] {
            guardedCommand("a dialog", [&] { sheet.answer(result == QDialog::Accepted); });
        };
        QMetaObject::invokeMethod(this, answer, Qt::QueuedConnection);  // it goes then
    }

    const SettingsWindow sheet;
};

}  // namespace Platform::Internal
