#include "tarvek/palette/viewparampanel.h"

void ReloadViewParamPanel() {}
PickMode ViewParamPickMode() { return PickMode::None; }
