#include "zuvcore/format.h"

#include <algorithm>
#include <cstdio>
#include <optional>

#include "zuvcore/widestring.h"

namespace Zuv {

// Takes a format apart and has the system library write each number, with an argument of the very type that
// the format asks for. Widths of texts are counted in characters.
class Formatter {
public:
    explicit Formatter(std::span<const FormatArgument> arguments) : arguments_(arguments) {}

    std::optional<std::wstring> format(std::wstring_view format) {
        while (!format.empty()) {
            const std::size_t percent = std::min(format.find(L'%'), format.size());
            result_ += format.substr(0, percent);
            format.remove_prefix(percent);
            if (!format.empty() && !conversion(format)) return std::nullopt;
        }
        return std::move(result_);
    }

private:
    struct Spec {
        std::string flags;
        int width = 0, precision = -1;
        char type = 0;
    };

    bool conversion(std::wstring_view& format) {
        std::size_t i = 1;
        const auto at = [&] { return i < format.size() ? format[i] : L'\0'; };
        Spec spec;
        for (; at() && std::wstring_view(L"-+ #0").find(at()) != std::wstring_view::npos; ++i)
            spec.flags += static_cast<char>(at());
        if (!count(format, i, spec.width)) return false;
        if (spec.width < 0) {
            spec.flags += '-';
            spec.width = -spec.width;
        }
        if (at() == L'.') {
            spec.precision = 0;
            if (!count(format, ++i, spec.precision)) return false;
        }
        // The arguments know their own size.
        while (at() && std::wstring_view(L"hlLqjzt").find(at()) != std::wstring_view::npos) ++i;
        if (at() == 0 || at() > L'z') return false;
        spec.type = static_cast<char>(at());
        format.remove_prefix(i + 1);

        if (spec.type == '%') {
            result_ += L'%';
            return true;
        }
        const FormatArgument* argument = next();
        return argument && write(spec, *argument);
    }

    // A width or precision: digits, or * for the next argument.
    bool count(std::wstring_view format, std::size_t& i, int& value) {
        constexpr int most = 100000;
        if (i < format.size() && format[i] == L'*') {
            ++i;
            const FormatArgument* argument = next();
            if (!argument || argument->kind_ != FormatArgument::Integer) return false;
            value = static_cast<int>(argument->integer_);
        } else {
            for (; i < format.size() && format[i] >= L'0' && format[i] <= L'9' && value <= most; ++i)
                value = value * 10 + (format[i] - L'0');
        }
        return value >= -most && value <= most;
    }

    const FormatArgument* next() { return next_ < arguments_.size() ? &arguments_[next_++] : nullptr; }

    // An integer shorter than an int counts as an int: a byte of 200 is 200 for %d too.
    static unsigned unusedBits(unsigned bytes) { return 64 - 8 * std::max(bytes, 4u); }

    bool write(const Spec& spec, const FormatArgument& argument) {
        switch (spec.type) {
            case 'd':
            case 'i': {
                if (argument.kind_ != FormatArgument::Integer) return false;
                const unsigned unused = unusedBits(argument.bytes_);
                number(spec, "ll", static_cast<long long>(argument.integer_ << unused) >> unused);
                return true;
            }
            case 'u':
            case 'x':
            case 'X':
            case 'o': {
                if (argument.kind_ != FormatArgument::Integer) return false;
                const unsigned unused = unusedBits(argument.bytes_);
                number(spec, "ll", static_cast<unsigned long long>(argument.integer_ << unused >> unused));
                return true;
            }
            case 'c':
                if (argument.kind_ != FormatArgument::Integer) return false;
                text(spec, std::wstring(1, static_cast<wchar_t>(argument.integer_)));
                return true;
            case 's':
                if (argument.kind_ == FormatArgument::Wide) {
                    text(spec, std::wstring(argument.wide_));
                } else if (argument.kind_ == FormatArgument::Narrow) {
                    text(spec, MultibyteToWide(argument.narrow_));
                } else {
                    return false;
                }
                return true;
            default:
                if (std::string_view("fFeEgGaA").find(spec.type) == std::string_view::npos) return false;
                if (argument.kind_ != FormatArgument::Real) return false;
                number(spec, "", argument.real_);
                return true;
        }
    }

    template <class Number>
    void number(const Spec& spec, const char* size, Number value) {
        const std::string format = '%' + spec.flags + "*.*" + size + spec.type;
        char buffer[400];
        const int length =
            std::snprintf(buffer, sizeof buffer, format.c_str(), spec.width, spec.precision, value);
        if (length < 0) return;
        std::string longer;
        const char* digits = buffer;
        if (static_cast<std::size_t>(length) >= sizeof buffer) {
            longer.resize(static_cast<std::size_t>(length) + 1);
            std::snprintf(longer.data(), longer.size(), format.c_str(), spec.width, spec.precision, value);
            digits = longer.data();
        }
        result_.append(digits, digits + length);
    }

    void text(const Spec& spec, std::wstring value) {
        if (spec.precision >= 0 && value.size() > static_cast<std::size_t>(spec.precision))
            value.resize(static_cast<std::size_t>(spec.precision));
        const auto width = static_cast<std::size_t>(spec.width);
        const std::size_t padding = width > value.size() ? width - value.size() : 0;
        const bool left = spec.flags.find('-') != std::string::npos;
        result_.append(left ? 0 : padding, L' ').append(value).append(left ? padding : 0, L' ');
    }

    std::span<const FormatArgument> arguments_;
    std::size_t next_ = 0;
    std::wstring result_;
};

std::wstring FormatWideStringV(const std::wstring& format, std::span<const FormatArgument> arguments) {
    return Formatter(arguments).format(format).value_or(format);
}

std::string FormatStringV(const std::string& format, std::span<const FormatArgument> arguments) {
    return WideToMultibyte(FormatWideStringV(MultibyteToWide(format), arguments));
}

}  // namespace Zuv
