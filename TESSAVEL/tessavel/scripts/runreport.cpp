/*
 * Collects what went wrong in a run and makes one text of it. Failures that differ only in the
 * name of the current picture are merged into one entry that lists its pictures. Files written for
 * more than one picture are noted beside them, and text() puts failures, such files and the number
 * of pictures left in this order.
 */
#include "tessavel/scripts/runreport.h"

#include <algorithm>

#include "platform/files.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"
#include "zuvcore/pathtext.h"

namespace {

constexpr std::uint32_t MoreFailures = 90066, AndMore = 16007, PicturesLeft = 90185, OnlyLastThere = 90186;

std::wstring without(const std::wstring& name, std::wstring text) {
    for (std::size_t at = 0; (at = text.find(name, at)) != text.npos;) text.erase(at, name.size());
    return text;
}

}  // namespace

std::wstring RunReport::Failure::text() const {
    if (pictures.empty()) return reason;
    const std::wstring first = Zuv::TextFromPath(pictures.front());  // each folder may have one of that name
    const int others = int(pictures.size()) - 1;
    // With three pictures, the first is named and the message gets 2 for the others.
    return (others ? Zuv::FormatWideString(Zuv::MessageText(AndMore), first, others) : first) + L" – " +
           reason;
}

void RunReport::addFailure(const std::wstring& reason) {
    // While a.vmp has its turn, "a.vmp is damaged" becomes " is damaged", which the same failure
    // of b.vmp will match.
    const std::wstring same = picture.empty() ? reason : without(Platform::displayName(picture), reason);
    auto known = std::ranges::find(failures_, same, &Failure::sameReason);
    if (known == failures_.end()) known = failures_.insert(known, {reason, same, {}});
    if (picture.empty()) return;
    const std::filesystem::path fromFolder = picture.lexically_relative(folder);
    // Looking at the last one is enough while each picture has a single turn: its repeats follow
    // each other.
    if (known->pictures.empty() || known->pictures.back() != fromFolder)
        known->pictures.push_back(fromFolder);
}

void RunReport::addWritten(const std::filesystem::path& file) {
    // try_emplace keeps the first picture, so a picture that writes its own file twice isn't
    // noted.
    if (!picture.empty() && writtenFor.try_emplace(file, picture).first->second != picture)
        writtenAgain.insert(file);
}

std::wstring RunReport::text() const {
    constexpr std::size_t mostTold = 10;
    std::vector<std::wstring> lines;
    for (const Failure& failure : failures_) lines.push_back(failure.text());
    if (lines.size() > mostTold) {  // the last one says why the run has ended early, if it has
        const std::size_t more = lines.size() - mostTold;
        // Of 13 lines, 3 are more: the tenth to twelfth go, and their number is told between the
        // ninth and the last.
        const auto left = lines.erase(lines.end() - 1 - std::ptrdiff_t(more), lines.end() - 1);
        lines.insert(left, Zuv::FormatWideString(Zuv::MessageText(MoreFailures), int(more)));
    }
    for (const auto& file : writtenAgain)
        lines.push_back(Zuv::FormatWideString(Zuv::MessageText(OnlyLastThere), Platform::displayName(file)));
    // An early end without any failure gives no text at all.
    if (!lines.empty() && picturesLeft)
        lines.push_back(Zuv::FormatWideString(Zuv::MessageText(PicturesLeft), int(picturesLeft)));

    std::wstring text;
    for (const std::wstring& line : lines) text += (text.empty() ? L"" : L"\n") + line;
    return text;
}
