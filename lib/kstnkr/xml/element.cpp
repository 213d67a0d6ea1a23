/*
 * Answers calls to these Element methods by passing the method's own name to NotHere, and does
 * nothing else. No argument is read and no output parameter is set.
 */
#include "kstnkr/xml/element.h"

#include "kstnkr/records/filelayer.h"

namespace Zuv::XMLR {

// Nothing is returned after the call, here as in the bool methods below, so they all rely on
// NotHere not coming back.
std::wstring Element::tagName() const { NotHere(L"XMLR::Element::tagName"); }
void Element::throwNoAttribute(const wchar_t*) const { NotHere(L"XMLR::Element::throwNoAttribute"); }

// The overloads report the same name, so the message doesn't tell which type was asked for.
bool Element::optionalAttribute(const wchar_t*, std::wstring&) const {
    NotHere(L"XMLR::Element::optionalAttribute");
}
bool Element::optionalAttribute(const wchar_t*, Quark&) const {
    NotHere(L"XMLR::Element::optionalAttribute");
}
bool Element::optionalAttribute(const wchar_t*, bool&) const { NotHere(L"XMLR::Element::optionalAttribute"); }
bool Element::optionalAttribute(const wchar_t*, double&, int) const {
    NotHere(L"XMLR::Element::optionalAttribute");
}
bool Element::optionalSigned(const wchar_t*, std::int32_t&, std::int32_t, std::int32_t) const {
    NotHere(L"XMLR::Element::optionalSigned");
}
bool Element::optionalUnsigned(const wchar_t*, std::uint32_t&, std::uint32_t, std::uint32_t) const {
    NotHere(L"XMLR::Element::optionalUnsigned");
}
bool Element::optionalEnum(const wchar_t*, EnumTable, std::int32_t&) const {
    NotHere(L"XMLR::Element::optionalEnum");
}
bool Element::optionalFileAttribute(const wchar_t*, std::wstring&, int) const {
    NotHere(L"XMLR::Element::optionalFileAttribute");
}

}  // namespace Zuv::XMLR
