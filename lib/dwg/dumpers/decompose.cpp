/*
 * Draws splines and modeler solids by exploding them into simpler entities and dumping these in
 * their place. While the parts are dumped, the target is in a decomposing state with the material
 * of the whole, and a guard object puts it back afterwards.
 */
#include "dwg/database/classes.h"
#include "dwg/dumpers/dumpers.h"
#include "dwg/dwgtarget.h"
#include "dwg/exploding/explode.h"

// Entities whose parts are drawn in their place.
namespace Zuv {
namespace {

bool dumpParts(const DbEntity& whole, const std::vector<std::unique_ptr<DbEntity>>& parts, bool isSpline,
               DWGTarget& target) {
    BeginEntity(whole, target);
    if (parts.empty()) return false;
    const Handle<DWGHandler> handler = target.handler();

    // Everything is as before when the parts end, however they end.
    struct Decomposing {
        Decomposing(const DbEntity& itsWhole, DWGTarget& itsTarget, const std::wstring& material, bool spline)
            : entity(itsWhole), to(itsTarget) {
            to.pushMaterial(material);
            to.setDecomposing(spline);
        }
        // Undoes the constructor's steps in reverse order, also when a part throws. The target
        // must be given the whole again, as it may still refer to the last part.
        ~Decomposing() {
            to.setDecomposing(false);
            to.popMaterial();
            BeginEntity(entity, to);  // the parts are gone soon
        }
        const DbEntity& entity;
        DWGTarget& to;
    };
    // The material is read before the first part begins, while the target's handler still belongs
    // to the whole. Without a handler it is empty.
    const Decomposing decomposing(whole, target, handler ? handler->materialName() : std::wstring(),
                                  isSpline);
    // What a single part returns is not looked at: once there are parts, the whole counts as
    // drawn.
    for (const auto& part : parts) DumperOf (*part)(*part, target);
    return true;
}

}  // namespace

bool Dump(const DbSpline& spline, DWGTarget& target) {
    // The exploded parts are a temporary that lives until dumpParts has returned, so the guard has
    // finished by then.
    return dumpParts(spline, Explode(spline), true, target);
}

bool Dump(const DbModelerGeometry& solid, DWGTarget& target) {
    return dumpParts(solid, Explode(solid), false, target);
}

}  // namespace Zuv
