#include "zuvvumo/filestatus.h"

int MacErrorToStatus(Platform::Status error, int fallback) {
    static constexpr struct {
        Platform::Status error;
        int status;
    } known[] = {
        {0, 0},       {-28, -24},  // not open
        {-34, -14},                // disk full
        {-35, -24},                // no such volume
        {-37, -18},                // bad name
        {-38, -3},                 // file not open
        {-43, -24},                // file not found
        {-44, -15},                // write-protected disk
        {-45, -15},                // file locked
        {-46, -15},                // volume locked
        {-47, -29},                // file busy
        {-48, -17},                // duplicate name
        {-49, -19},                // already open for writing
        {-54, -16},                // permission denied
        {-56, -24},                // no such drive
        {-61, -16},                // write permission denied
        {-108, -10},               // out of memory
        {-120, -24},               // folder not found
        {-128, -11},               // user cancelled
        {-5000, -16},              // network access denied
        {-5006, -19},              // network deny conflict
    };
    for (const auto& entry : known)
        if (entry.error == error) return entry.status;
    return fallback;
}
