#pragma once

#include <filesystem>
#include <string>

#include "zuvcore/errors.h"

// What goes wrong with models. A user's cancel is no error: see Reporter::Abandoned.
namespace Zuv {

// A file that can't be read, or not as a model. Codes 1 to 60 have a text of their own, message 16000 + code,
// in the user's language; until there is one, and for all other codes, the fallback holds. A text may have
// one place, "%ls", for a detail. Line -1 is none.
class BadFile : public ZuvError {
public:
    BadFile(int code, const std::wstring& fallback, const std::filesystem::path& file, int line = -1);
    BadFile(int code, const std::wstring& fallback, const std::wstring& detail,
            const std::filesystem::path& file, int line = -1);
};

// A model that can't be written. Its codes are those of BadFile.
class ExportError : public ZuvError {
public:
    ExportError(int code, const std::wstring& fallback, const std::wstring& detail);
};

// A call of the system that failed, with the reason it left in errno.
class OSError : public ZuvError {
public:
    explicit OSError(const std::wstring& context = {});

    int number() const { return number_; }

private:
    int number_;
};

}  // namespace Zuv
