#include "zuvcore/random.h"

namespace Zuv {

RandomGenerator& SharedRandom() {
    thread_local RandomGenerator generator;
    return generator;
}

}  // namespace Zuv
