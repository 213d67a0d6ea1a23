/*
 * Turns nested Element objects and the attribute and content calls between them into XML, passed
 * piece by piece to the derived class's write and writeEscaped. A start tag stays open, as
 * startTagOpen_ notes, until a child, content or the element's end closes it, so attributes must
 * come first. textWritten_ tells the destructor whether the end tag may take a line of its own.
 * The base64 and escaping functions outside the class keep no state.
 */
#include "kstnkr/xml/xmlwriter.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <exception>

#include "zuvcore/pathtext.h"

namespace Zuv {

// Tabs and line ends become numeric references, because an XML parser turns bare ones within an
// attribute into blanks.
std::wstring EscapedXML(std::wstring_view text) {
    std::wstring result;
    for (const wchar_t c : text) {
        const auto code = static_cast<char32_t>(c);
        const bool isControl = code < 0x20 && c != L'\t' && c != L'\r' && c != L'\n';
        const bool isHalfPair = code >= 0xD800 && code < 0xE000;
        if (c == L'<')
            result += L"&lt;";
        else if (c == L'>')
            result += L"&gt;";
        else if (c == L'&')
            result += L"&amp;";
        else if (c == L'"')
            result += L"&quot;";
        else if (c == L'\'')
            result += L"&apos;";
        else if (c == L'\t' || c == L'\r' || c == L'\n')
            result += L"&#" + std::to_wstring(code) + L";";
        else
            result += isControl || isHalfPair || code == 0xFFFE || code == 0xFFFF || code > 0x10FFFF
                          ? L'\uFFFD'
                          : c;
    }
    return result;
}

// Keeps the pointer to the name, not a copy, so the name must outlive the element. outerText_
// holds the parent's textWritten_ for the destructor to put back.
XMLWriter::Element::Element(XMLWriter& writer, const wchar_t* name)
    : writer_(writer), name_(name), outerText_(writer.textWritten_), exceptions_(std::uncaught_exceptions()) {
    if (writer.startTagOpen_) writer.write(L">");
    writer.write(L"\r\n<");
    writer.write(name);
    writer.startTagOpen_ = true;
}

XMLWriter::Element::~Element() noexcept(false) {
    // Compares counts rather than testing for any exception: an element made and ended while
    // another exception unwinds the stack still gets its end tag.
    if (std::uncaught_exceptions() > exceptions_) return;  // the file is lost anyway
    if (writer_.startTagOpen_) {
        writer_.write(L"/>");
    } else {
        // After text the end tag follows directly, since a line break there would become part of
        // the text.
        writer_.write(writer_.textWritten_ ? L"</" : L"\r\n</");
        writer_.write(name_);
        writer_.write(L">");
    }
    writer_.startTagOpen_ = false;
    writer_.textWritten_ = outerText_;
}

void XMLWriter::attribute(const wchar_t* name, std::wstring_view value) {
    write(L" ");
    write(name);
    write(L"=\"");
    writeEscaped(value, false);
    write(L"\"");
}

void XMLWriter::enumAttribute(const wchar_t* name, std::int64_t code, EnumTable words) {
    if (const wchar_t* word = WordOf(words, code)) attribute(name, word);
}

void XMLWriter::unsignedAttribute(const wchar_t* name, std::uint64_t value) {
    attribute(name, std::to_wstring(value));
}

void XMLWriter::signedAttribute(const wchar_t* name, std::int64_t value) {
    attribute(name, std::to_wstring(value));
}

// Takes 17 significant digits, enough to read the same double back, then adds power to the
// exponent. 1250 with power -3 goes from 1.2500000000000000e+03 to 1.25, and 1000 with power 0
// becomes 1E3.
void XMLWriter::doubleAttribute(const wchar_t* name, double value, int power) {
    if (value == 0) return attribute(name, L"0");
    if (!std::isfinite(value))
        return attribute(name, std::isnan(value) ? L"NAN" : value > 0 ? L"INF" : L"-INF");

    char text[40];
    char* end = std::to_chars(text, std::end(text), value, std::chars_format::scientific, 16).ptr;
    char* const mark = std::find(text, end, 'e');
    int exponent = 0;
    // from_chars accepts a minus but no plus, so the plus is stepped over.
    std::from_chars(mark[1] == '+' ? mark + 2 : mark + 1, end, exponent);
    exponent += power;
    // Stops at the decimal point at the latest, as 16 decimals are always written.
    end = mark;
    while (end[-1] == '0') --end;
    if (end[-1] == '.') --end;
    if (exponent != 0) {
        *end++ = 'E';
        end = std::to_chars(end, std::end(text), exponent).ptr;
    }
    attribute(name, std::wstring(text, end));
}

// The reference goes through write, because its ampersand must not be escaped.
void XMLWriter::quarkAttribute(const wchar_t* name, Quark value) {
    if (value) return attribute(name, value.text());
    write(L" ");
    write(name);
    write(L"=\"&");
    write(NullEntity);
    write(L";\"");
}

void XMLWriter::fileAttribute(const wchar_t* name, const std::wstring& path, int) {
    const bool special = path.starts_with(L'<');
    if (special || baseFolder.empty() || FileLayer::current().isURL(path)) return attribute(name, path);
    attribute(name, TextFromPath(PathFromText(path).lexically_proximate(PathFromText(baseFolder))));
}

// Marks text as written even when it is empty, so the element then gets an end tag instead of the
// short form.
void XMLWriter::beginContent() {
    if (startTagOpen_) write(L">");
    startTagOpen_ = false;
    textWritten_ = true;
}

void XMLWriter::text(std::wstring_view text) {
    beginContent();
    writeEscaped(text, true);
}

void XMLWriter::rawText(std::wstring_view text) {
    beginContent();
    write(text);
}

static constexpr std::wstring_view Base64Digits =
    L"ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

// Collects six bits a digit and takes a byte once eight are there. T and Q, 19 and 16, give 1232
// in 12 bits; shifted by 4 that is 77, the letter M, and the last 4 bits are dropped.
std::vector<std::byte> FromBase64(std::wstring_view text) {
    std::vector<std::byte> bytes;
    unsigned bits = 0, count = 0;
    for (const wchar_t c : text) {
        const std::size_t digit = Base64Digits.find(c);
        if (digit == Base64Digits.npos) continue;
        bits = bits << 6 | static_cast<unsigned>(digit);
        count += 6;
        if (count < 8) continue;
        count -= 8;
        bytes.push_back(static_cast<std::byte>(bits >> count & 0xFF));
    }
    return bytes;
}

void XMLWriter::base64(std::span<const std::byte> bytes) {
    beginContent();
    std::wstring out;
    int group = 0;
    for (std::size_t i = 0; i < bytes.size(); i += 3) {
        // The first line holds 19 groups and later ones 20, as the group after a break counts as
        // 0.
        if (++group == 20) {
            out += L"\r\n";
            group = 0;
        }
        const std::size_t left = bytes.size() - i;
        const auto byte = [&](std::size_t k) {
            return k < left ? std::to_integer<unsigned>(bytes[i + k]) : 0;
        };
        // Bytes past the end count as 0; the digits that would hold nothing else are written as =
        // below.
        const unsigned bits = byte(0) << 16 | byte(1) << 8 | byte(2);
        out += Base64Digits[bits >> 18];
        out += Base64Digits[bits >> 12 & 63];
        out += left > 1 ? Base64Digits[bits >> 6 & 63] : L'=';
        out += left > 2 ? Base64Digits[bits & 63] : L'=';
    }
    write(out + L"\r\n");
}

}  // namespace Zuv
