/*
 * Puts together the texts of model errors. A code picks a message from the resources or else the
 * fallback, a detail is filled in, and the file and line are added last.
 */
#include "zuvtarve/errors.h"

#include <cerrno>
#include <cstring>

#include "zuvcore/widestring.h"

namespace Zuv {

namespace {

constexpr int FirstMessage = 16000, LastCode = 60;

std::wstring Text(int code, const std::wstring& fallback) {
    std::wstring text;
    return code >= 1 && code <= LastCode && GetResourceString(FirstMessage + code, text) ? text : fallback;
}

std::wstring Located(const std::wstring& text, const std::filesystem::path& file, int line) {
    // Without a file the line is dropped too. Text and name go in as arguments, so percent signs
    // in them do no harm.
    if (file.empty()) return text;
    const std::wstring name = Utf8ToWide(file.string());
    if (line == -1) return FormatWideString(L"%ls in %ls", text, name);
    return FormatWideString(L"%ls at line %llu in %ls", text, static_cast<std::uint64_t>(line), name);
}

}  // namespace

// Code 7 looks for message 16007. With no detail the text is not used as a format.
BadFile::BadFile(int code, const std::wstring& fallback, const std::filesystem::path& file, int line)
    : ZuvError(Located(Text(code, fallback), file, line)) {}

BadFile::BadFile(int code, const std::wstring& fallback, const std::wstring& detail,
                 const std::filesystem::path& file, int line)
    : ZuvError(Located(FormatWideString(Text(code, fallback), detail), file, line)) {}

ExportError::ExportError(int code, const std::wstring& fallback, const std::wstring& detail)
    : ZuvError(FormatWideString(Text(code, fallback), detail)) {}

// errno is saved first, because the calls below may change it. For the same reason the error must
// be made right after the call that failed.
OSError::OSError(const std::wstring& context) : number_(errno) {
    const std::wstring reason = MultibyteToWide(std::strerror(number_));
    setText(context.empty() ? reason : context + L": " + reason);
}

}  // namespace Zuv
