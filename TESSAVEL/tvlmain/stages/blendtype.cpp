#include "tvlmain/stages/blendtype.h"

int BlendModeMessage(int type) {
    constexpr int Unknown = 10034;
    if (type < 0 || type >= BlendTypeCount) return Unknown;
    return type < 4 ? 10169 + type : 10177 + type - 4;
}
