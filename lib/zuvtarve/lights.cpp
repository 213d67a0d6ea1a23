/*
 * Adds up the lights of a scene and numbers those that cast shadows. For any normal, colour is the
 * sum of unshadowedColour and of shadowColour for each number below shadowCount.
 */
#include "zuvtarve/lights.h"

namespace Zuv {

static constexpr Rgb Black{0, 0, 0};

// The reference holds only until a later call grows the list, which may move its places.
Handle<Light>& LightSet::light(std::size_t index) {
    if (index >= lights.size()) lights.resize(index + 1);
    return lights[index];
}

Rgb LightSet::colour(const Vector<3>& normal) const {
    Rgb sum = Black;
    for (const Handle<Light>& light : lights)
        if (light) sum = sum + light->colour(normal);
    return sum;
}

int LightSet::shadowCount() const {
    int count = 0;
    for (const Handle<Light>& light : lights) count += light && light->shadows();
    return count;
}

const Light* LightSet::shadowLight(int number) const {
    // The number falls only at lights that cast shadows, because the tests before it come first.
    // Negative numbers and those too high give null, which callers turn into black or a default
    // ray.
    for (const Handle<Light>& light : lights)
        if (light && light->shadows() && number-- == 0) return light.get();
    return nullptr;
}

Ray LightSet::shadowRay(int light) const {
    const Light* found = shadowLight(light);
    return found ? found->ray() : Ray(0, 0);
}

Rgb LightSet::unshadowedColour(const Vector<3>& normal) const {
    Rgb sum = Black;
    for (const Handle<Light>& light : lights)
        if (light && !light->shadows()) sum = sum + light->colour(normal);
    return sum;
}

Rgb LightSet::shadowColour(const Vector<3>& normal, int light) const {
    const Light* found = shadowLight(light);
    return found ? found->colour(normal) : Black;
}

Vector<3> LightSet::mainDirection() const {
    Vector<3> direction;
    double brightest = 0;
    bool ofShadowLight = false;
    for (const Handle<Light>& light : lights) {
        if (!light || !light->directional() || (ofShadowLight && !light->shadows())) continue;
        const Vector<3> way = light->ray().zAxis;
        // The brightness is that of a surface facing the light squarely.
        const Rgb c = light->colour(-way);
        const double brightness = c.red * c.red + c.green * c.green + c.blue * c.blue;
        // The first lit light with shadows wins over any without, even a brighter one: 0.25
        // replaces 3. From then on only lights with shadows are compared.
        if (brightness > brightest || (!ofShadowLight && light->shadows() && brightness > 0)) {
            direction = way;
            brightest = brightness;
            ofShadowLight = light->shadows();
        }
    }
    return direction;
}

}  // namespace Zuv
