#pragma once

#include "tvlmain/light/lightparameters.h"
#include "tvlmain/programpart.h"

class VumoDocument;

// The light that was set last, as long as nothing else was done since. It can be changed by its handles.

const VumoDocument* GetLastLightDocument();  // null when there is none
const LightParameters& GetLastLightParameters();
void RememberLight(const VumoDocument& document, const LightParameters& light);
void ForgetLastLight();

// Told when there is another one, or none any more.
class LastLightWatcher : public ProgramPart<LastLightWatcher> {
public:
    virtual void lastLightChanged() {}
};
