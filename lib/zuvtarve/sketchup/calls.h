#pragma once

#include <filesystem>
#include <optional>
#include <utility>

#include "zuvcore/messages.h"
#include "zuvtarve/errors.h"
#include "zuvtarve/sketchup/interfaces.h"

// How the reader takes failures of the library.
namespace Zuv {

// A call that must succeed. Otherwise the file is bad, and the message names the call.
template <class Call>
auto Checked(const std::filesystem::path& file, const wchar_t* name, Call call) {
    try {
        return call();
    } catch (const SkpError& error) {
        std::wstring detail;
        constexpr std::uint32_t resultAndCall = 16058;
        if (!GetResourceString(resultAndCall, detail)) detail = L"Error %08X in %ls";
        throw BadFile(59, L"SketchUp API failed\n%ls", FormatWideString(detail, error.result, name), file);
    }
}

// A call that may fail: then there is no result.
template <class Call>
auto Tried(Call call) -> std::optional<decltype(call())> {
    try {
        return call();
    } catch (const SkpError&) {
        return {};
    }
}

// What can't be missing unless the library is broken.
template <class T>
const Handle<T>& Needed(const Handle<T>& object) {
    constexpr std::int32_t nullPointer = -0x7FFFFFFB;
    if (!object) throw SkpError(nullPointer);
    return object;
}

}  // namespace Zuv
