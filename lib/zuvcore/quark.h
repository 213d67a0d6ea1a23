#pragma once

#include <cstddef>
#include <functional>
#include <iosfwd>
#include <string_view>

namespace Zuv {

// A name that is kept once in the whole program, so that comparing two is comparing pointers. A default Quark
// is no name at all, which is not the empty name.
class Quark {
public:
    Quark() = default;
    explicit Quark(std::wstring_view name);  // QuarkTable::instance().intern(name)

    const wchar_t* text() const { return text_; }  // lasts as long as the program; null for no name
    explicit operator bool() const { return text_ != nullptr; }
    friend bool operator==(Quark a, Quark b) { return a.text_ == b.text_; }

private:
    friend class QuarkTable;
    const wchar_t* text_ = nullptr;
};

// An order for maps. It holds within one run and has nothing to do with the alphabet.
struct QuarkLess {
    bool operator()(Quark a, Quark b) const { return std::less<const wchar_t*>()(a.text(), b.text()); }
};

// All names. Any thread may ask.
class QuarkTable {
public:
    static QuarkTable& instance();

    Quark intern(std::wstring_view name);
    const wchar_t* text(Quark quark) const { return quark.text(); }

private:
    struct Names;

    QuarkTable();

    Names& names_;
};

std::wostream& operator<<(std::wostream& stream, Quark quark);  // for diagnostics

}  // namespace Zuv

template <>
struct std::hash<Zuv::Quark> {
    std::size_t operator()(Zuv::Quark quark) const { return std::hash<const wchar_t*>()(quark.text()); }
};
