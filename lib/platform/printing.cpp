/*
 * Keeps page formats as Qt page layouts, turns them into bytes and back, and runs print jobs. A
 * job paints through one QPainter, either on the printer or on a PDF writer that fills a buffer in
 * memory; each page gets a fresh context on that painter. The first failure stays in the job's
 * status, which the later steps return, until beginDocument clears it. A PDF reaches the disk only
 * in endDocument, after everything else has succeeded.
 */
#include "platform/printing.h"

#include <QDataStream>
#include <QLocale>
#include <QPdfWriter>
#include <cmath>
#include <stdexcept>

#include "platform/internal/dispatch.h"
#include "platform/internal/painting.h"
#include "platform/internal/printjob.h"
#include "platform/program.h"
#include "platform/safefile.h"

namespace Platform {

using Internal::formatOf;

namespace {

// fromBytes reads the fields by position, so a change in their order or number needs a new
// version.
constexpr quint32 FormatMark = 0x70616765, FormatVersion = 1;

}  // namespace

PageFormat Internal::formatOf(QPageLayout page) {
    // In this mode the printable area leaves out the margins, which pageRect relies on. The unit
    // makes margins() give points, whatever the layout came with.
    page.setMode(QPageLayout::StandardMode);
    page.setUnits(QPageLayout::Point);
    return PageFormat(std::make_shared<const PageFormat::Layout>(PageFormat::Layout{page}));
}

// Page formats

PageFormat::PageFormat() {
    const bool american = QLocale().measurementSystem() == QLocale::ImperialUSSystem;
    const QPageSize size(american ? QPageSize::Letter : QPageSize::A4);
    const double margin = 18;  // which most printers reach
    *this = formatOf(QPageLayout(size, QPageLayout::Portrait, QMarginsF(margin, margin, margin, margin)));
}

std::vector<std::uint8_t> PageFormat::bytes() const {
    const QPageLayout& page = layout_->page;
    // The size is that of the upright sheet, whichever way the page lies; the orientation is
    // stored apart.
    const QSizeF size = page.pageSize().size(QPageSize::Point);
    const QMarginsF margins = page.margins();
    QByteArray bytes;
    QDataStream(&bytes, QIODevice::WriteOnly)
        << FormatMark << FormatVersion << page.pageSize().key() << page.pageSize().name() << size.width()
        << size.height() << (page.orientation() == QPageLayout::Landscape) << margins.left() << margins.top()
        << margins.right() << margins.bottom();
    return {bytes.begin(), bytes.end()};
}

Status PageFormat::fromBytes(std::span<const std::uint8_t> bytes, PageFormat& result) {
    QDataStream in(QByteArray(reinterpret_cast<const char*>(bytes.data()), qsizetype(bytes.size())));
    quint32 mark = 0, version = 0;
    QString key, name;
    double width = 0, height = 0, left = 0, top = 0, right = 0, bottom = 0;
    bool landscape = false;
    in >> mark >> version;
    // Reading past the end gives zeros, so empty input already fails here.
    if (mark != FormatMark || version != FormatVersion) return DamagedContents;
    in >> key >> name >> width >> height >> landscape >> left >> top >> right >> bottom;
    if (in.status() != QDataStream::Ok) return DamagedContents;
    constexpr double longest = 200 * 72;  // 200 inches, the largest page of a PDF
    // Margins belong to the sheet as it lies, so the sides change places: Letter of 612 by 792 is
    // 792 across and 612 down in landscape.
    const double across = landscape ? height : width, down = landscape ? width : height;
    // Asked as "not within", so that NaN, for which every comparison is false, is refused too. The
    // same goes for the margins.
    for (const double length : {width, height})
        if (!(length >= 1 && length <= longest)) return DamagedContents;
    for (const double margin : {left, top, right, bottom})
        if (!(margin >= 0)) return DamagedContents;
    if (!(left + right < across && top + bottom < down)) return DamagedContents;

    // A size close to a standard one is taken as that standard size.
    QPageSize size(QSizeF(width, height), QPageSize::Point, name, QPageSize::FuzzyMatch);
    result = formatOf(QPageLayout(size, landscape ? QPageLayout::Landscape : QPageLayout::Portrait,
                                  QMarginsF(left, top, right, bottom)));
    return NoError;
}

Rect PageFormat::pageRect() const {
    const QRectF printable = layout_->page.paintRect(QPageLayout::Point);
    return {0, 0, printable.width(), printable.height()};
}

Rect PageFormat::paperRect() const {
    const QRectF paper = layout_->page.fullRect(QPageLayout::Point);
    const QMarginsF margins = layout_->page.margins();
    // A4 of 595 by 842 with margins of 18 gives {-18, -18, 595, 842} here, and {0, 0, 559, 806} as
    // pageRect.
    return {-margins.left(), -margins.top(), paper.width(), paper.height()};
}

// Sessions

PrintSession::PrintSession() : job_(std::make_unique<Job>()) {}

PrintSession::~PrintSession() {
    // The context draws with the painter, and the painter on a device of the job, so they go in
    // this order.
    job_->page.reset();
    job_->painter.reset();
}

QPrinter& PrintSession::Job::thePrinter() {
    // Made at the first need, so a job that goes straight to a PDF file does without a printer.
    if (!printer) printer = std::make_unique<QPrinter>(QPrinter::HighResolution);
    return *printer;
}

void PrintSession::validateFormat() {
    if (!job_->pdf.empty()) return;  // takes any
    QPrinter& printer = job_->thePrinter();
    printer.setPageLayout(format.layout().page);
    // Reads back what the printer has made of the layout.
    format = formatOf(printer.pageLayout());
}

void PrintSession::printToFile(const std::filesystem::path& pdf) { job_->pdf = pdf; }
bool PrintSession::writesFile() const { return !job_->pdf.empty(); }

Status PrintSession::status() const { return job_->status; }

Status PrintSession::beginDocument() {
    if (!Internal::onMainThread()) return WrongThread;
    Job& job = *job_;
    if (job.painter) return BadParameter;
    job.status = NoError;
    job.pages = 0;
    const QString title = QString::fromStdWString(settings.jobName);
    QPagedPaintDevice* device = nullptr;
    if (job.pdf.empty()) {
        QPrinter& printer = job.thePrinter();
        printer.setDocName(title);
        printer.setCreator(QString::fromStdWString(program().name));
        device = &printer;
    } else {
        // A QBuffer takes new data only while it is closed.
        job.written.close();
        job.written.setData({});
        job.written.open(QIODevice::WriteOnly);
        auto pdf = std::make_unique<QPdfWriter>(&job.written);
        pdf->setTitle(title);
        pdf->setCreator(QString::fromStdWString(program().name));
        device = pdf.get();
        job.writer = std::move(pdf);
    }
    QPageLayout whole = format.layout().page;
    // Puts the origin at the corner of the paper rather than of the printable area, as beginPage
    // reckons with the whole sheet.
    whole.setMode(QPageLayout::FullPageMode);
    device->setPageLayout(whole);
    job.painter = std::make_unique<QPainter>();
    if (!job.painter->begin(device)) {
        // Without a painter the document counts as not begun, and another beginDocument is
        // possible.
        job.painter.reset();
        job.status = PrintingFailed;
    }
    return job.status;
}

Status PrintSession::beginPage() {
    Job& job = *job_;
    if (job.status) return job.status;
    if (!job.painter || job.page) return BadParameter;
    auto* device = static_cast<QPagedPaintDevice*>(job.painter->device());
    // The painter starts out on the first page, so only the second and later ones ask for a new
    // one.
    if (job.pages++ > 0 && !device->newPage()) return job.status = PrintingFailed;
    const double pixels = device->logicalDpiX() / 72.0;
    job.painter->resetTransform();
    // Moves the origin to the lower edge and turns y upwards. At 600 dpi a point is 8.33 pixels
    // and a sheet of 842 points about 7017, so y = 842 lands at 7017 - 7017 = 0, the top edge.
    job.painter->translate(0, format.paperRect().height * pixels);
    job.painter->scale(pixels, -pixels);
    job.page = Internal::contextFor(*job.painter);
    return NoError;
}

Context& PrintSession::pageContext() {
    if (!job_->page) throw std::logic_error("no page to draw on");
    return *job_->page;
}

Status PrintSession::endPage() {
    job_->page.reset();
    return job_->status;
}

Status PrintSession::endDocument() {
    Job& job = *job_;
    // A page that is still open ends here, before its painter does.
    job.page.reset();
    if (!job.painter) return job.status ? job.status : BadParameter;
    const bool ended = job.painter->end();
    job.painter.reset();
    // After an earlier failure the painter is still ended, but no file is written, so an existing
    // one stays as it was.
    if (job.status) return job.status;
    if (!ended || (job.pdf.empty() && job.thePrinter().printerState() == QPrinter::Error))
        return job.status = PrintingFailed;
    if (!job.pdf.empty()) {
        // The writer goes first, so nothing can add to the buffer while it is read.
        job.writer.reset();
        const QByteArray& pdf = job.written.data();
        job.status = replaceFile(job.pdf, {pdf.constData(), static_cast<std::size_t>(pdf.size())});
    }
    return job.status;
}

}  // namespace Platform
