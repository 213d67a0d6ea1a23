#include "zuvcore/clock.h"

#include <chrono>

namespace Zuv {

double CurrentTimeSeconds() {
    return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

}  // namespace Zuv
