#include "tvlmain/document/displayunit.h"

#include "tvlmain/document/document.h"
#include "tvlmain/preferences/preferences.h"

int GetDisplayUnitType(const VumoDocument* document) {
    bool documentsOwn = true;
    GetPrefDisplayDocUnits(documentsOwn);
    if (documentsOwn) return document ? document->camera.lengthUnit : 2;
    std::int32_t unit = 2;
    GetPrefDisplayUnitType(unit);
    return unit;
}
