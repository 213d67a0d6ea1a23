#pragma once

#include "zuvcore/transform.h"
#include "zuvtarve/lights.h"

// The light in which a placed model stands: from all around, a little more from above, and from where the
// shadows of cutouts come from. The model itself may be turned, mirrored and stretched.
Zuv::Handle<Zuv::LightSet> LightOfPlacedModel(const Zuv::NonUniformTransform<3>& placement,
                                              const Zuv::Vector<3>& towardsLight);
// Only the last, for its shadows.
Zuv::Handle<Zuv::LightSet> ShadowLightOfPlacedModel(const Zuv::NonUniformTransform<3>& placement,
                                                    const Zuv::Vector<3>& towardsLight);
