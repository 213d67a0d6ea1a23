#include "zuvcore/clock.h"

#include <chrono>

namespace Zuv {

double CurrentTimeSeconds() {
    return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

double AbsoluteTimeNow() {
    constexpr double from1970 = 978307200;  // where the system counts from
    return std::chrono::duration<double>(std::chrono::system_clock::now().time_since_epoch()).count() -
           from1970;
}

}  // namespace Zuv
