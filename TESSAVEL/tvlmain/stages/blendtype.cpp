#include "tvlmain/stages/blendtype.h"

#include <iterator>

int BlendModeMessage(int type) {
    constexpr int Unknown = 10034;
    constexpr int names[] = {10169, 10170, 10171, 10172, 10177, 10178, 10179, 10180, 10181,
                             10182, 10183, 10184, 10185, 10186, 10187, 10188, 10189, 10190};
    static_assert(std::size(names) == BlendTypeCount);
    return type >= 0 && type < BlendTypeCount ? names[type] : Unknown;
}
