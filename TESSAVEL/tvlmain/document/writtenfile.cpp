/*
 * Commits a file when its format reported 0, then lets an error that the file itself holds refine
 * the status, except Cancelled, which stays as it is.
 */
#include "tvlmain/document/writtenfile.h"

#include "platform/safefile.h"
#include "zuvcore/messages.h"
#include "zuvvumo/documentstatus.h"
#include "zuvvumo/filestatus.h"

int FinishWriting(Platform::SafeFile& file, int status) {
    if (status == 0) status = MacErrorToStatus(file.commit(), WriteFailed);
    return status != Cancelled && file.status() ? MacErrorToStatus(file.status(), status) : status;
}

std::wstring WriteErrorText(int status) {
    constexpr std::uint32_t noFolder = 90018;
    return status == NoSuchFile ? Zuv::MessageText(noFolder) : Zuv::ErrorText(status);
}
