#pragma once

#include <QBuffer>
#include <QPageLayout>
#include <QPagedPaintDevice>
#include <QPainter>
#include <QPrinter>
#include <memory>

#include "platform/printing.h"

namespace Platform {

struct PageFormat::Layout {
    QPageLayout page;  // in points
};

namespace Internal {
PageFormat formatOf(QPageLayout page);
}

struct PrintSession::Job {
    QPrinter& thePrinter();  // made on first use: looking for printers takes a while
    void take(PrintSession& session);

    std::unique_ptr<QPrinter> printer;
    std::filesystem::path pdf;  // in place of a printer

    Status status = NoError;
    QBuffer written;  // the PDF as it grows
    std::unique_ptr<QPagedPaintDevice> writer;
    std::unique_ptr<QPainter> painter;
    std::unique_ptr<Context> page;
    int pages = 0;
};

}  // namespace Platform
