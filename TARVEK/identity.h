#pragma once

#include "platform/program.h"

// Who the program is to the layer under it, and where its resources lie.
Platform::ProgramIdentity TarvekIdentity();

inline constexpr wchar_t TarvekVersion[] = L"6.0.2";
