#pragma once

#include <cstdint>
#include <stdexcept>
#include <string>
#include <utility>

#include "zuvcore/messages.h"

namespace Zuv {

// Every failure that libraries and programs report is one of these, thrown by value, caught by reference.
// wideWhat is what the user reads; what() is the same text in the encoding of the locale.
class ZuvError : public std::runtime_error {
public:
    ZuvError() : ZuvError(std::wstring()) {}
    explicit ZuvError(const std::wstring& text);

    void setText(const std::wstring& text);
    const char* what() const noexcept override { return narrow_.c_str(); }
    virtual const wchar_t* wideWhat() const noexcept { return wide_.c_str(); }

private:
    std::string narrow_;
    std::wstring wide_;
};

// For what this program can't do, and for colliding users of a shared structure.
class NotImplemented : public std::logic_error {
public:
    explicit NotImplemented(const std::wstring& text);

    const char* what() const noexcept override { return narrow_.c_str(); }
    virtual const wchar_t* wideWhat() const noexcept { return wide_.c_str(); }

private:
    std::string narrow_;
    std::wstring wide_;
};

// An error with a number of the drawing model's own count, which says nothing about the program's messages.
class NumberedErrorBase : public ZuvError {
public:
    NumberedErrorBase() = default;
    explicit NumberedErrorBase(std::uint32_t number);

    // The text is that of the number with the arguments filled in, as far as it has places for them.
    template <class... Arguments>
    void setMessage(std::uint32_t number, const Arguments&... arguments) {
        number_ = number;
        setText(FormatWideString(NumberedErrorText(number), arguments...));
    }
    virtual std::uint32_t messageNumber() const noexcept { return number_; }

private:
    std::uint32_t number_ = 0;
};

class NumberedError : public NumberedErrorBase {
public:
    template <class... Arguments>
    explicit NumberedError(std::uint32_t number, const Arguments&... arguments) {
        setMessage(number, arguments...);
    }
};

class GeometryError : public NumberedErrorBase {
public:
    template <class... Arguments>
    explicit GeometryError(std::uint32_t number, const Arguments&... arguments) {
        setMessage(number, arguments...);
    }
};

// Throws a ZuvError "integer value right out of range".
[[noreturn]] void ThrowIntegerOutOfRange();

// The same integer in another type, or that error where it doesn't fit.
template <class To, class From>
To Narrowed(From value) {
    if (!std::in_range<To>(value)) ThrowIntegerOutOfRange();
    return static_cast<To>(value);
}

}  // namespace Zuv
