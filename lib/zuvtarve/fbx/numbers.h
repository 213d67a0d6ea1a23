#pragma once

#include <cstring>
#include <string_view>

// How numbers stand in a file: in binary ones least significant byte first, unaligned.
namespace Zuv::Fbx {

template <class T>
T Load(const char* at) {
    T value;
    std::memcpy(&value, at, sizeof value);
    return value;
}

// The bytes that a single value of a binary file takes after its mark; 0 for texts and arrays.
constexpr std::size_t SizeOfScalar(char kind) {
    switch (kind) {
        case 'C':
        case 'B':
            return 1;
        case 'Y':
            return 2;
        case 'I':
        case 'F':
            return 4;
        case 'L':
        case 'D':
            return 8;
        default:
            return 0;
    }
}

constexpr bool IsBlank(char c) { return c == ' ' || c == '\t' || c == '\r' || c == '\n'; }

// Reads one number of a text and leaves `text` behind it and behind the comma after it. Answers false when
// nothing is left. What is no number gives 0; infinities and the like, as some programs write them, too.
template <class T>
bool TakeNumber(std::string_view& text, T& number);

}  // namespace Zuv::Fbx
