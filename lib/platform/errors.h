#pragma once

#include <system_error>

#include "platform/status.h"

namespace Platform {

// What calls on files report, besides the numbers of status.h.
inline constexpr Status DiskFull = -34;
inline constexpr Status NoSuchVolume = -35;
inline constexpr Status InputOutputError = -36;
inline constexpr Status BadFileName = -37;  // too long, or not a name
inline constexpr Status FileNotOpen = -38;
inline constexpr Status TooManyFilesOpen = -42;
inline constexpr Status FileNotFound = -43;
inline constexpr Status VolumeLocked = -46;  // a read-only file system
inline constexpr Status FileBusy = -47;
inline constexpr Status FileExists = -48;
inline constexpr Status NoPermission = -54;
inline constexpr Status OutOfMemory = -108;
inline constexpr Status FolderNotFound = -120;
inline constexpr Status DamagedContents = -4960;  // not what the file should hold

// The one place that turns the system's error numbers into these. What has no counterpart gives
// InputOutputError.
Status statusFromErrno(int error);
Status statusFromError(const std::error_code& error);  // NoError when it holds none

}  // namespace Platform
