#pragma once

#include "platform/errors.h"

// The status code by which documents and style libraries report an error of the file system. 0 stays 0; an
// error that has no code of its own gives the fallback.
int MacErrorToStatus(Platform::Status error, int fallback);
