/*
 * Turns errno numbers and std::error_code values into the layer's Status numbers. Several errno
 * values share one answer, so a Status doesn't tell which of them was the cause.
 */
#include "platform/errors.h"

#include <cerrno>

namespace Platform {

Status statusFromErrno(int error) {
    switch (error) {
        case 0:
            return NoError;
        case ENOENT:
            return FileNotFound;
        case ENOTDIR:
            return FolderNotFound;
        case EACCES:
        case EPERM:
        case EISDIR:
            return NoPermission;
        case EROFS:
            return VolumeLocked;
        case ENOSPC:
        case EDQUOT:
        case EFBIG:
            return DiskFull;
        case EBUSY:
        case ETXTBSY:
            return FileBusy;
        case EEXIST:
        case ENOTEMPTY:
            return FileExists;
        case ENAMETOOLONG:
        case ELOOP:
            return BadFileName;
        case ENOMEM:
            return OutOfMemory;
        case EMFILE:
        case ENFILE:
            return TooManyFilesOpen;
        case ENODEV:
        case ENXIO:
        case ETIMEDOUT:  // it is silent
            return NoSuchVolume;
        case EBADF:
            return FileNotOpen;
        case EINVAL:
            return BadParameter;
        case ECANCELED:
            return UserCancelled;
        default:
            return InputOutputError;
    }
}

Status statusFromError(const std::error_code& error) {
    if (!error) return NoError;
    // Only values of these two categories are read as errno numbers. Another category may use the
    // same number for something else, so its value must not reach the switch: ENOENT of
    // generic_category gives FileNotFound, an error of iostream_category gives InputOutputError.
    if (error.category() == std::system_category() || error.category() == std::generic_category())
        return statusFromErrno(error.value());
    return InputOutputError;
}

}  // namespace Platform
