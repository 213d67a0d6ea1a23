/*
 * Shows the sheets for page set-up and printing and brings the user's choice into the session.
 * Page set-up is built from the layer's own controls, while the print sheet holds Qt's dialog as a
 * view, with the sheet's button standing in for the dialog's. Both methods return while the sheet
 * is open. The function given to ask later stores an accepted choice, then calls done, and holds a
 * handle on the session until then.
 */
#include <QDialogButtonBox>
#include <QFileInfo>
#include <QKeyEvent>
#include <QLayout>
#include <QLineEdit>
#include <QPointer>
#include <QPrintDialog>
#include <QPushButton>
#include <algorithm>

#include "platform/control.h"
#include "platform/internal/alertwindow.h"
#include "platform/internal/printjob.h"
#include "platform/internal/settingswindow.h"
#include "platform/internal/view.h"
#include "zuvcore/pathtext.h"

namespace Platform {

using Internal::SettingsWindow;

namespace {

constexpr QPageSize::PageSizeId CommonSizes[] = {QPageSize::A5,     QPageSize::A4,    QPageSize::A3,
                                                 QPageSize::A2,     QPageSize::A1,    QPageSize::A0,
                                                 QPageSize::Letter, QPageSize::Legal, QPageSize::Tabloid};

// The common sizes, and the present one when it is another.
std::vector<QPageSize> sizesWith(const QPageSize& present) {
    std::vector<QPageSize> sizes(std::begin(CommonSizes), std::end(CommonSizes));
    // Compares the measures rather than the names, so a printer's own name for A4 doesn't add a
    // second entry.
    if (std::ranges::none_of(sizes, [&](const QPageSize& size) { return size.isEquivalentTo(present); }))
        sizes.insert(sizes.begin(), present);
    return sizes;
}

// Qt's dialog as a part of the sheet, which has the buttons and follows when the dialog unfolds its options.
class PrintPanel : public QPrintDialog {
public:
    PrintPanel(QPrinter* printer, QWidget* parent) : QPrintDialog(printer, parent) {
        // A dialog is a window of its own by default, even with a parent; this makes it an
        // ordinary child widget.
        setWindowFlags(Qt::Widget);
        setSizeGripEnabled(false);
        if (layout()) layout()->setContentsMargins(0, 0, 0, 0);
        // A list of proposals under the file's name would take the Return key.
        for (auto* field : findChildren<QLineEdit*>()) field->setCompleter(nullptr);
        // These are inner parts of Qt's dialog, so each search may come back empty; the panel then
        // leaves that part as it is.
        if (const auto* box = findChild<QDialogButtonBox*>())
            for (const auto which : {QDialogButtonBox::Ok, QDialogButtonBox::Cancel})
                if (QPushButton* button = box->button(which)) button->hide();
    }
    // Empty until showPrint sets it, hence the test in event().
    std::function<void(Size)> resized;

    // Qt asks only about files that were chosen in a dialog of their own.
    void accept() override {
        const auto* name = findChild<QLineEdit*>(QStringLiteral("filename"));
        // The field counts only while it is enabled, which is taken to mean that the output goes
        // to a file.
        if (name && name->isEnabled()) {
            const auto file = Zuv::PathFromText(name->text().toStdWString());
            std::error_code error;
            const QPointer<PrintPanel> self(this);  // the window may go while the question stands
            // A path that can't be examined sets error instead of throwing and counts as no file.
            // If the user declines, the dialog stays open for another name.
            if (std::filesystem::is_regular_file(file, error) && !Internal::mayReplace(file)) return;
            if (!self) return;
        }
        QPrintDialog::accept();
    }

    Size wantedSize() const {
        return {std::max(520.0, double(sizeHint().width())), double(sizeHint().height())};
    }

protected:
    void keyPressEvent(QKeyEvent* event) override {
        // The Return key would go to the dialog's default button, which is hidden here, so accept
        // is called directly.
        if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
            accept();
        else
            QPrintDialog::keyPressEvent(event);
    }
    bool event(QEvent* event) override {
        const bool done = QPrintDialog::event(event);
        // Qt sends this request when the contents need another layout, for instance after options
        // unfold. The base class handles it first, so the size hint is up to date.
        if (event->type() == QEvent::LayoutRequest && resized) resized(wantedSize());
        return done;
    }
};

}  // namespace

Status PrintSession::showPageSetup(Window parent, Done done) {
    if (!parent.exists()) return InvalidWindow;
    const QPageLayout page = format.layout().page;
    const std::vector<QPageSize> sizes = sizesWith(page.pageSize());

    SettingsWindow sheet(L"Page Setup", {340, 70}, parent, L"OK");
    const auto add = [&](Code kind, const Rect& frame, const std::wstring& title = {}) {
        const Control control = Control::create(kind, frame, title);
        sheet.room().addSubview(control);
        return control;
    };
    add(ControlKind::StaticText, {0, 4, 100, 20}, L"Paper size:");
    add(ControlKind::StaticText, {0, 42, 100, 20}, L"Orientation:");
    const Control paper = add(ControlKind::PopUpButton, {104, 0, 236, 26});
    const Control orientation = add(ControlKind::PopUpButton, {104, 38, 236, 26});
    for (const QPageSize& size : sizes) paper.menu().append(size.name().toStdWString());
    // Values count from 1 and the list from 0: sizes[0] has the value 1. A present size that isn't
    // a common one stands at the front and so gets 1; the way back below subtracts 1 again.
    paper.setRange(1, static_cast<int>(sizes.size()));
    for (std::size_t i = 0; i < sizes.size(); i++)
        if (sizes[i].isEquivalentTo(page.pageSize())) paper.setValue(static_cast<int>(i) + 1);
    for (const wchar_t* text : {L"Portrait", L"Landscape"}) orientation.menu().append(text);
    orientation.setRange(1, 2);
    orientation.setValue(page.orientation() == QPageLayout::Portrait ? 1 : 2);

    const Zuv::Handle<PrintSession> self(this);
    // Captures copies, because this method has long returned when the answer comes. The handle
    // keeps the session alive until then.
    return sheet.ask([=](bool accepted) {
        if (accepted) {
            QPageLayout chosen = page;
            // The present margins are passed as the least ones allowed, so the new size can't
            // bring them below what they were.
            chosen.setPageSize(sizes[paper.value() - 1], page.margins());
            chosen.setOrientation(orientation.value() == 1 ? QPageLayout::Portrait : QPageLayout::Landscape);
            self->format = Internal::formatOf(chosen);
        }
        // Also called after a cancel, with the format unchanged.
        done(*self, accepted);
    });
}

Status PrintSession::showPrint(Window parent, Done done) {
    if (!parent.exists()) return InvalidWindow;
    // The dialog works directly on the job's printer, so what the user picks there is in place
    // when printing starts.
    QPrinter& printer = job_->thePrinter();
    printer.setPageLayout(format.layout().page);
    printer.setDocName(QString::fromStdWString(settings.jobName));

    // The dialog itself decides whether what the user chose will do, and then says that it has finished.
    const auto panel = std::make_shared<QPointer<PrintPanel>>();
    // The sheet must exist before the dialog can be made inside it, so the button gets a shared
    // pointer that is filled in further down. It turns null by itself if the dialog goes first.
    const SettingsWindow sheet(L"Print", {}, parent, L"Print", [panel] {
        if (*panel) (*panel)->accept();
        return false;
    });
    auto* host = Internal::find<Internal::ViewBody>(sheet.room())->widget();
    auto* dialog = new PrintPanel(&printer, host);
    *panel = dialog;
    dialog->setMinMax(settings.lowestPage, settings.highestPage);
    dialog->setFromTo(settings.firstPage, settings.lastPage);
    auto* guest = new Internal::ViewBody(dialog, {}, true);
    // View and sheet must change together. Called once by hand for the first size, afterwards by
    // the panel's layout requests.
    dialog->resized = [sheet, guest](Size size) {
        guest->setFrame({0, 0, size.width, size.height});
        sheet.resizeRoom(size);
    };
    dialog->resized(dialog->wantedSize());
    dialog->show();
    // Qt proposes a name for the PDF file only under X11, and elsewhere its folder alone.
    if (auto* file = dialog->findChild<QLineEdit*>("filename"); file && file->text().endsWith('/')) {
        // Drops any folder and the last extension: "Report.v2.txt" becomes "Report.v2" and then
        // "Report.v2.pdf". A job without a name gives "print.pdf".
        const QString name = QFileInfo(printer.docName()).completeBaseName();
        file->setText(file->text() + (name.isEmpty() ? "print" : name) + ".pdf");
    }

    // Covers every way the dialog can end, the Escape key included. With the dialog as the context
    // object, the connection ends with it.
    QObject::connect(dialog, &QDialog::finished, dialog, [sheet](int result) {
        Internal::guardedCommand("the print dialog", [&] { sheet.answer(result == QDialog::Accepted); });
    });
    const Zuv::Handle<PrintSession> self(this);
    return sheet.ask([self, done = std::move(done)](bool accepted) {
        // Comes before done, so that the caller already sees the new format and page range.
        if (accepted) self->job_->take(*self);
        done(*self, accepted);
    });
}

// What the user chose in the dialog.
void PrintSession::Job::take(PrintSession& session) {
    // The dialog has put its choices into the printer, so they are read from there.
    session.format = Internal::formatOf(printer->pageLayout());
    // A first page of 0 means that no range was set. With a document of pages 1 to 12, that or
    // "all" gives 1 to 12, while a choice of 3 to 5 is taken as it is.
    const bool all = printer->printRange() == QPrinter::AllPages || printer->fromPage() == 0;
    session.settings.firstPage = all ? session.settings.lowestPage : printer->fromPage();
    session.settings.lastPage = all ? session.settings.highestPage : printer->toPage();
    // The layer writes PDF files itself, so that a failure leaves the old one whole.
    if (printer->outputFormat() == QPrinter::PdfFormat)
        pdf = Zuv::PathFromText(printer->outputFileName().toStdWString());
}

}  // namespace Platform
