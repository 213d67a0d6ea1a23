#pragma once

#include "zuvcore/transform.h"
#include "zuvtarve/lights.h"

struct CutoutSettings;

// The light in which a placed model stands: from all around, a little more from above, and from where the
// shadows of cutouts come from. The model itself may be turned, mirrored and stretched.
Zuv::Handle<Zuv::LightSet> LightOfPlacedModel(const Zuv::NonUniformTransform<3>& placement,
                                              const Zuv::Vector<3>& towardsLight);
// With which a blurred model shadows itself, as everything is set now. It is drawn with these shadows, so
// that they blur with it. 0 for none.
float StrengthOfOwnShadow(const CutoutSettings& settings, bool castsShadow);

// Only the last light, for its shadows.
Zuv::Handle<Zuv::LightSet> ShadowLightOfPlacedModel(const Zuv::NonUniformTransform<3>& placement,
                                                    const Zuv::Vector<3>& towardsLight);
