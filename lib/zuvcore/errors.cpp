#include "zuvcore/errors.h"

#include "zuvcore/widestring.h"

namespace Zuv {

ZuvError::ZuvError(const std::wstring& text) : std::runtime_error("") { setText(text); }

void ZuvError::setText(const std::wstring& text) {
    wide_ = text;
    narrow_ = WideToMultibyte(text);
}

NotImplemented::NotImplemented(const std::wstring& text)
    : std::logic_error(""), narrow_(WideToMultibyte(text)), wide_(text) {}

NumberedErrorBase::NumberedErrorBase(std::uint32_t number)
    : ZuvError(NumberedErrorText(number)), number_(number) {}

void ThrowIntegerOutOfRange() { throw ZuvError(L"integer value right out of range"); }

}  // namespace Zuv
