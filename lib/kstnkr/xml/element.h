#pragma once

#include <cstdint>
#include <limits>
#include <string>

#include "kstnkr/records/words.h"
#include "zuvcore/quark.h"

// An element while its XML is read. There is no reader here: each call throws NotImplemented with its own
// name.
namespace Zuv::XMLR {

class Element {
public:
    virtual ~Element() = default;

    virtual std::wstring tagName() const;
    [[noreturn]] virtual void throwNoAttribute(const wchar_t* name) const;

    // Each answers whether the attribute is there; if not, the value stays. What it says but can't be is an
    // error.
    virtual bool optionalAttribute(const wchar_t* name, std::wstring& value) const;
    virtual bool optionalAttribute(const wchar_t* name, Quark& value) const;
    virtual bool optionalAttribute(const wchar_t* name, bool& value) const;
    // Written times 10^power: read back without.
    virtual bool optionalAttribute(const wchar_t* name, double& value, int power) const;
    virtual bool optionalSigned(const wchar_t* name, std::int32_t& value,
                                std::int32_t lowest = std::numeric_limits<std::int32_t>::min(),
                                std::int32_t highest = std::numeric_limits<std::int32_t>::max()) const;
    virtual bool optionalUnsigned(const wchar_t* name, std::uint32_t& value, std::uint32_t lowest = 0,
                                  std::uint32_t highest = std::numeric_limits<std::uint32_t>::max()) const;
    virtual bool optionalEnum(const wchar_t* name, EnumTable words, std::int32_t& code) const;
    virtual bool optionalFileAttribute(const wchar_t* name, std::wstring& path, int flag) const;

    void require(const wchar_t* name, bool isThere) const {
        if (!isThere) throwNoAttribute(name);
    }
};

}  // namespace Zuv::XMLR
