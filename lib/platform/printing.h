#pragma once

#include <any>
#include <cstdint>
#include <filesystem>
#include <functional>
#include <map>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "platform/context.h"
#include "platform/errors.h"
#include "platform/window.h"
#include "zuvcore/handle.h"

// Printing, from page set-up to the last page. Main thread only.
namespace Platform {

inline constexpr Status PrintingFailed = -30870;
inline constexpr Status PrintingCancelled = 128;  // by the user: no reason for an alert

// The paper, which way it lies, and its margins. Lengths are in points, 72 to an inch.
class PageFormat {
public:
    PageFormat();  // what is usual here, upright

    // For keeping it in the preferences. DamagedContents for other bytes; the result is left alone then.
    std::vector<std::uint8_t> bytes() const;
    static Status fromBytes(std::span<const std::uint8_t> bytes, PageFormat& result);

    // The part that can be printed on, and the whole sheet around it. Both count from the upper left corner
    // of the former.
    Rect pageRect() const;
    Rect paperRect() const;

    struct Layout;
    const Layout& layout() const { return *layout_; }
    explicit PageFormat(std::shared_ptr<const Layout> layout) : layout_(std::move(layout)) {}

private:
    std::shared_ptr<const Layout> layout_;
};

struct PrintSettings {
    std::wstring jobName;
    int firstPage = 1, lastPage = 1;      // to print
    int lowestPage = 1, highestPage = 1;  // the document's
};

// One page set-up or print job. Sheets hold a reference while they are open.
class PrintSession : public Zuv::Handlable {
public:
    using Done = std::function<void(PrintSession& session, bool accepted)>;

    PrintSession();

    PageFormat format;
    PrintSettings settings;
    std::map<std::string, std::any> data;  // the caller's own

    void validateFormat();  // gives it what the printer has in place of what it hasn't

    // Hang on the window and return at once. An accepted sheet has changed format or settings. The function
    // is called exactly once, unless the sheet couldn't be shown.
    Status showPageSetup(Window parent, Done done);
    Status showPrint(Window parent, Done done);

    // The job goes into a PDF file in place of a printer; no sheet is needed.
    void printToFile(const std::filesystem::path& pdf);
    bool writesFile() const;  // also when the user has chosen that in the sheet

    // beginDocument, for each page beginPage, pageContext and endPage, then endDocument. Once a call has
    // failed all others do nothing and report the same; endDocument is due whenever beginDocument succeeded.
    Status beginDocument();
    Status beginPage();
    // In points from the paper's lower left corner, y up. Gone with the end of the page; none outside one,
    // which throws std::logic_error.
    Context& pageContext();
    Status endPage();
    Status endDocument();
    Status status() const;

    struct Job;

protected:
    ~PrintSession() override;

private:
    std::unique_ptr<Job> job_;
};

}  // namespace Platform
