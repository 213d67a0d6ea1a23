#pragma once

#include "zuvcore/transform.h"
#include "zuvtarve/lights.h"

struct CutoutLight;
struct CutoutSettings;
class VumoDocument;

// The light in which a placed model stands: from all around, a little more from above, and from where the
// shadows of cutouts come from. The model itself may be turned, mirrored and stretched.
Zuv::Handle<Zuv::LightSet> LightOfPlacedModel(const Zuv::NonUniformTransform<3>& placement,
                                              const Zuv::Vector<3>& towardsLight, bool castsShadows = false);
// As the document has it now. A blurred model that casts a shadow has one on itself, too: it is drawn with
// it, so that it blurs with the model.
CutoutLight PresentCutoutLight(const VumoDocument& document, const CutoutSettings& settings,
                               bool castsShadow);

// Only the last light, for its shadows.
Zuv::Handle<Zuv::LightSet> ShadowLightOfPlacedModel(const Zuv::NonUniformTransform<3>& placement,
                                                    const Zuv::Vector<3>& towardsLight);
