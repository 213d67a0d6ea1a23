#include <QPrintDialog>
#include <algorithm>

#include "platform/control.h"
#include "platform/files.h"
#include "platform/internal/printjob.h"
#include "platform/internal/settingswindow.h"
#include "platform/internal/view.h"

namespace Platform {

using Internal::SettingsWindow;

namespace {

constexpr QPageSize::PageSizeId CommonSizes[] = {QPageSize::A5,     QPageSize::A4,    QPageSize::A3,
                                                 QPageSize::A2,     QPageSize::A1,    QPageSize::A0,
                                                 QPageSize::Letter, QPageSize::Legal, QPageSize::Tabloid};

// The common sizes, and the present one when it is another.
std::vector<QPageSize> sizesWith(const QPageSize& present) {
    std::vector<QPageSize> sizes(std::begin(CommonSizes), std::end(CommonSizes));
    if (std::ranges::none_of(sizes, [&](const QPageSize& size) { return size.isEquivalentTo(present); }))
        sizes.insert(sizes.begin(), present);
    return sizes;
}

}  // namespace

Status PrintSession::showPageSetup(Window parent, Done done) {
    if (!parent.exists()) return InvalidWindow;
    const QPageLayout page = format.layout().page;
    const std::vector<QPageSize> sizes = sizesWith(page.pageSize());

    SettingsWindow sheet(L"Page Setup", {340, 92}, parent);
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
    paper.setRange(1, static_cast<int>(sizes.size()));
    for (std::size_t i = 0; i < sizes.size(); i++)
        if (sizes[i].isEquivalentTo(page.pageSize())) paper.setValue(static_cast<int>(i) + 1);
    for (const wchar_t* text : {L"Portrait", L"Landscape"}) orientation.menu().append(text);
    orientation.setRange(1, 2);
    orientation.setValue(page.orientation() == QPageLayout::Portrait ? 1 : 2);
    sheet.addButtons(L"OK");

    const Zuv::Handle<PrintSession> self(this);
    return sheet.ask([=](bool accepted) {
        if (accepted) {
            QPageLayout chosen = page;
            chosen.setPageSize(sizes[paper.value() - 1], page.margins());
            chosen.setOrientation(orientation.value() == 1 ? QPageLayout::Portrait : QPageLayout::Landscape);
            self->format = Internal::formatOf(chosen);
        }
        done(*self, accepted);
    });
}

Status PrintSession::showPrint(Window parent, Done done) {
    if (!parent.exists()) return InvalidWindow;
    QPrinter& printer = job_->thePrinter();
    printer.setPageLayout(format.layout().page);
    printer.setDocName(QString::fromStdWString(settings.jobName));

    const Size room{560, 420};
    SettingsWindow sheet(L"Print", room, parent);
    auto* host = Internal::find<Internal::ViewBody>(sheet.room())->widget();
    auto* dialog = new QPrintDialog(&printer, host);
    dialog->setWindowFlags(Qt::Widget);
    dialog->setSizeGripEnabled(false);
    dialog->setMinMax(settings.lowestPage, settings.highestPage);
    dialog->setFromTo(settings.firstPage, settings.lastPage);
    auto* guest = new Internal::ViewBody(dialog, {}, true);
    guest->setFrame({0, 0, room.width, room.height});
    dialog->show();

    QObject::connect(dialog, &QDialog::finished, dialog, [sheet](int result) {
        Internal::guarded("the print dialog", [&] { sheet.answer(result == QDialog::Accepted); });
    });
    const Zuv::Handle<PrintSession> self(this);
    return sheet.ask([self, done = std::move(done)](bool accepted) {
        if (accepted) self->job_->take(*self);
        done(*self, accepted);
    });
}

// What the user chose in the dialog.
void PrintSession::Job::take(PrintSession& session) {
    session.format = Internal::formatOf(printer->pageLayout());
    const bool all = printer->printRange() == QPrinter::AllPages || printer->fromPage() == 0;
    session.settings.firstPage = all ? session.settings.lowestPage : printer->fromPage();
    session.settings.lastPage = all ? session.settings.highestPage : printer->toPage();
    // The layer writes PDF files itself, so that a failure leaves the old one whole.
    if (printer->outputFormat() == QPrinter::PdfFormat)
        pdf = pathFromText(printer->outputFileName().toStdWString());
}

}  // namespace Platform
