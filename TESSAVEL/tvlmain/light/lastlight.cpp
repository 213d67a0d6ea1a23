/*
 * Keeps one document pointer and one copy of the light for the whole program, and tells the
 * watcher after either is set or the pointer is cleared.
 */
#include "tvlmain/light/lastlight.h"

namespace {

const VumoDocument* lastDocument = nullptr;
LightParameters lastLight;

}  // namespace

const VumoDocument* GetLastLightDocument() { return lastDocument; }
const LightParameters& GetLastLightParameters() { return lastLight; }

void RememberLight(const VumoDocument& document, const LightParameters& light) {
    lastDocument = &document;
    lastLight = light;
    LastLightWatcher::current().lastLightChanged();
}

// The parameters keep their old values; the null document alone says that there is none.
void ForgetLastLight() {
    if (!lastDocument) return;
    lastDocument = nullptr;
    LastLightWatcher::current().lastLightChanged();
}
