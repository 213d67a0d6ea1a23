/*
 * Checks that page formats survive being turned into bytes and that a print session writes a PDF
 * file. A session goes through beginDocument, then beginPage and endPage for each page, then
 * endDocument, and the file appears only with the last step. Failures to write are reported there
 * too.
 */
#include "platform/printing.h"

#include <gtest/gtest.h>

#include <cstdlib>

#include "platform/files.h"

namespace Platform {
namespace {

// HOME must be set, since a path can't be made from a null pointer.
std::filesystem::path home() { return std::getenv("HOME"); }

TEST(PageFormat, ComesBackFromItsBytes) {
    const PageFormat usual;
    PageFormat read;
    EXPECT_EQ(PageFormat::fromBytes(usual.bytes(), read), NoError);
    EXPECT_EQ(read.paperRect(), usual.paperRect());
    EXPECT_EQ(read.pageRect(), usual.pageRect());
    EXPECT_TRUE(usual.paperRect().contains(usual.pageRect()));
    EXPECT_LT(usual.paperRect().x, 0) << "both count from the printable area";

    auto bytes = usual.bytes();
    // One byte too few must be noticed, as must no bytes at all.
    bytes.resize(bytes.size() - 1);
    EXPECT_EQ(PageFormat::fromBytes(bytes, read), DamagedContents);
    EXPECT_EQ(PageFormat::fromBytes({}, read), DamagedContents);
    bytes = usual.bytes();
    // The length is right this time, so only a check of the values themselves can refuse these
    // bytes.
    std::fill(bytes.end() - 32, bytes.end(), 0x7F);  // margins beyond all paper
    EXPECT_EQ(PageFormat::fromBytes(bytes, read), DamagedContents);
    // The failed reads left the earlier format in place.
    EXPECT_EQ(read.paperRect(), usual.paperRect());
}

TEST(PrintSession, PrintsPagesToAFile) {
    const auto session = Zuv::MakeHandle<PrintSession>();
    const auto file = home() / "two pages.pdf";
    session->settings.jobName = L"Two";
    session->printToFile(file);
    // There is a context only between beginPage and endPage.
    EXPECT_THROW(session->pageContext(), std::logic_error);
    ASSERT_EQ(session->beginDocument(), NoError);
    for (int page = 0; page < 2; page++) {
        ASSERT_EQ(session->beginPage(), NoError);
        // Two red pixels, an inch wide, at the page's upper left corner once y grows downwards.
        Context& context = session->pageContext();
        const Rect paper = session->format.paperRect();
        // The context starts at the paper's lower left with y upwards, while the format counts
        // from the printable area with y downwards. With paper.x = -18 and paper.bottom() = 774,
        // the image's corner lands 18 from the left and 774 up. The flip must come first, or the
        // vertical shift would need the other sign.
        context.scale(1, -1);
        context.translate(-paper.x, -paper.bottom());
        context.drawImage({0, 0, 72, 36}, Image::owning({255, 0, 0, 255, 0, 0},
                                                        {.width = 2, .height = 1, .form = PixelForm::Rgb}));
        ASSERT_EQ(session->endPage(), NoError);
    }
    EXPECT_FALSE(std::filesystem::exists(file)) << "nothing half-printed";
    ASSERT_EQ(session->endDocument(), NoError);

    std::string pdf;
    ASSERT_EQ(readFile(file, pdf), NoError);
    EXPECT_TRUE(pdf.starts_with("%PDF"));
    EXPECT_NE(pdf.find("/Count 2"), std::string::npos);
    EXPECT_NE(pdf.find("/Width 2\n/Height 1"), std::string::npos) << "the image goes in as it is";
}

TEST(PrintSession, ReportsAFileThatCannotBeWritten) {
    const auto session = Zuv::MakeHandle<PrintSession>();
    session->printToFile(home() / "no folder" / "page.pdf");
    EXPECT_EQ(session->beginDocument(), NoError);
    EXPECT_EQ(session->beginPage(), NoError);
    EXPECT_EQ(session->endPage(), NoError);
    EXPECT_NE(session->endDocument(), NoError);
    // Once it has failed, the session refuses further pages with the status it kept.
    EXPECT_EQ(session->beginPage(), session->status());
}

}  // namespace
}  // namespace Platform
