#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <string>
#include <string_view>

namespace Zuv {

// What a text model is written in: words, numbers and names, with white space or "@" between them. Each call
// reads the next one, and throws a BadFile when it isn't there.
class ThfText {
public:
    // Throws an OSError when the file can't be read. Calls the checkpoint now and then meanwhile.
    ThfText(std::filesystem::path file, const std::function<void()>& checkpoint);

    bool atEnd();  // nothing but separators follows
    double fractionRead() const { return text.empty() ? 1 : 1 - double(end - at) / text.size(); }

    std::string_view word();  // up to the next space, at most nine bytes
    std::int32_t integer();
    std::int32_t count();  // not negative
    double coordinate();
    std::uint32_t vertexNumber(std::size_t count);  // from 1 to the count of vertices
    std::wstring name();                            // the rest of the line, at most 31 bytes

    [[noreturn]] void fail(int code, const wchar_t* text) const;

private:
    template <class Number>
    Number number();

    std::filesystem::path file_;
    std::string text;
    const char *at, *end;
};

}  // namespace Zuv
