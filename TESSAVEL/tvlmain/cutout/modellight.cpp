#include "tvlmain/cutout/modellight.h"

#include <algorithm>

#include "tvlmain/cutout/cutoutdefaults.h"
#include "tvlmain/cutout/cutoutsettings.h"
#include "tvlmain/document/document.h"

using Zuv::Rgb;
using Zuv::Vector;
using Placement = Zuv::NonUniformTransform<3>;

namespace {

Vector<3> unitOrNone(const Vector<3>& v) { return v.length() > 0 ? v.unit() : Vector<3>{}; }

// Surface normals of a model, as they stand in the world.
class PlacedNormals {
public:
    explicit PlacedNormals(const Placement& placement)
        : x(placement.preDivide(Vector<3>{1, 0, 0})),
          y(placement.preDivide(Vector<3>{0, 1, 0})),
          z(placement.preDivide(Vector<3>{0, 0, 1})) {}
    Vector<3> inWorld(const Vector<3>& normal) const {
        return unitOrNone({dot(x, normal), dot(y, normal), dot(z, normal)});
    }

private:
    const Vector<3> x, y, z;
};

class TessavelAmbientLight final : public Zuv::AmbientLight {
public:
    TessavelAmbientLight(const Rgb& top, const Rgb& bottom, const Placement& placement)
        : AmbientLight(top, bottom), normals(placement) {}
    Rgb colour(const Vector<3>& normal) const override {
        return AmbientLight::colour(normals.inWorld(normal));
    }

private:
    const PlacedNormals normals;
};

class TessavelParallelLight final : public Zuv::Light {
public:
    TessavelParallelLight(const Placement& placement, const Vector<3>& direction, bool castsShadows)
        : normals(placement),
          towards(unitOrNone(direction)),
          inModel(unitOrNone(placement.preDivide(direction))),
          casts(castsShadows) {}

    Rgb colour(const Vector<3>& normal) const override {
        return Rgb{1, 1, 1} * std::max(0.0, dot(normals.inWorld(normal), towards));
    }
    bool shadows() const override { return casts; }
    Zuv::Ray ray() const override { return {0, 0, inModel}; }
    bool directional() const override { return true; }

private:
    const PlacedNormals normals;
    const Vector<3> towards, inModel;
    const bool casts;
};

}  // namespace

Zuv::Handle<Zuv::LightSet> LightOfPlacedModel(const Placement& placement, const Vector<3>& towardsLight,
                                              bool castsShadows) {
    const auto lights = Zuv::MakeHandle<Zuv::LightSet>();
    lights->light(0) =
        Zuv::MakeHandle<TessavelAmbientLight>(Rgb{0.6, 0.6, 0.6}, Rgb{0.4, 0.4, 0.4}, placement);
    if (towardsLight.length() > 0)
        lights->light(1) = Zuv::MakeHandle<TessavelParallelLight>(placement, towardsLight, castsShadows);
    return lights;
}

CutoutLight PresentCutoutLight(const VumoDocument& document, const CutoutSettings& settings,
                               bool castsShadow) {
    const CutoutDefaults& now = document.cutoutDefaults;
    const bool castsShadows = CurrentShadowCasting().generatesShadows;
    const bool isBlurredModel = settings.sourceInfo.is3D && settings.cutoutStyle == CutoutSettings::Blur;
    const bool isOnItself = isBlurredModel && castsShadow && castsShadows;
    return {now.lightDirection, now.lightSpread, castsShadows, isOnItself ? now.shadowStrength : 0,
            now.shadowColour};
}

Zuv::Handle<Zuv::LightSet> ShadowLightOfPlacedModel(const Placement& placement,
                                                    const Vector<3>& towardsLight) {
    const auto lights = Zuv::MakeHandle<Zuv::LightSet>();
    lights->light(0) = Zuv::MakeHandle<TessavelParallelLight>(placement, towardsLight, true);
    return lights;
}
