#include "tvlmain/cutout/cutoutdefaults.h"

CutoutDefaults& CurrentCutoutDefaults() {
    static CutoutDefaults defaults;
    return defaults;
}

void LoadCutoutDefaults() {}  // there are no stored settings yet
