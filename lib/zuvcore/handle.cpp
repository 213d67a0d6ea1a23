#include "zuvcore/handle.h"

namespace Zuv {

std::int32_t NewSerialNumber() {
    static std::atomic<std::int32_t> last{0};
    return ++last;
}

}  // namespace Zuv
