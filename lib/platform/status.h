#pragma once

#include <cstdint>

// What calls of the layer report: 0, or one of the toolbox's error numbers, which callers map to messages.
namespace Platform {

using Status = std::int32_t;

inline constexpr Status NoError = 0;

// Events and handlers
inline constexpr Status ParameterNotFound = -9870;  // missing, or of another type
inline constexpr Status EventNotHandled = -9874;    // pass it on
inline constexpr Status HandlerNotFound = -9861;
inline constexpr Status LoopTimedOut = -9875;

// References to things that are gone, or never were
inline constexpr Status InvalidWindow = -5600;
inline constexpr Status InvalidMenu = -5623;
inline constexpr Status InvalidControl = -30584;
inline constexpr Status InvalidObject = -22080;

// Properties, control data, menu items
inline constexpr Status PropertyNotFound = -5604;
inline constexpr Status DataNotSupported = -30581;
inline constexpr Status WrongDataSize = -30591;
inline constexpr Status MenuItemNotFound = -5622;

// Interface files and view classes
inline constexpr Status InterfaceNotFound = -10960;
inline constexpr Status InterfaceObjectNotFound = -10961;
inline constexpr Status ClassExists = -22081;
inline constexpr Status ClassNotFound = -22082;

// General
inline constexpr Status BadParameter = -50;
inline constexpr Status UserCancelled = -128;
inline constexpr Status WrongThread = -10870;  // a main-thread call from another thread

}  // namespace Platform
