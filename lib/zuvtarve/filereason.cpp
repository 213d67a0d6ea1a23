/*
 * Turns a platform status into the program's own wording and trims it to stand inside a longer
 * sentence.
 */
#include "zuvtarve/filereason.h"

#include <algorithm>
#include <iterator>

#include "zuvcore/messages.h"
#include "zuvcore/widestring.h"

namespace Zuv {

std::wstring FileReason(Platform::Status error) {
    static constexpr struct {
        Platform::Status error;
        int status;  // of ErrorText
    } known[] = {{Platform::DiskFull, -14},       {Platform::VolumeLocked, -15},
                 {Platform::NoPermission, -16},   {Platform::FileNotFound, -24},
                 {Platform::FolderNotFound, -24}, {Platform::BadFileName, -18},
                 {Platform::OutOfMemory, -10}};
    const auto found = std::ranges::find(known, error, [](const auto& entry) { return entry.error; });
    // A status that isn't in the table goes to ErrorText as it is.
    std::wstring text = ErrorText(found == std::end(known) ? error : found->status);
    if (text.ends_with(L'.')) text.pop_back();
    // substr throws when it starts past the end, so the min keeps an empty text empty.
    text = ToLower(text.substr(0, 1)) + text.substr(std::min<std::size_t>(text.size(), 1));
    return text;
}

}  // namespace Zuv
