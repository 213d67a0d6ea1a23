/*
 * Turns a section into either a cutting plane or a box, adds the look that the handler knows, and
 * hands it over in one call. Sections that aren't live are passed over as done, unless a view
 * forces them.
 */
#include "dwg/database/database.h"
#include "dwg/dumpers/dumpers.h"
#include "dwg/dwgtarget.h"

namespace Zuv {

bool Dump(const DbSection& section, DWGTarget& target) { return DumpSection(section, target, false); }

bool DumpSection(const DbSection& section, DWGTarget& target, bool forced) {
    BeginEntity(section, target);
    if (!forced && !section.live) return true;
    enum State { IsPlane = 1, IsBoundary = 2, IsVolume = 4 };
    const auto& vertices = section.vertices;
    DWGTarget::Section result;
    result.forced = forced;
    result.isBoundary = section.state == IsBoundary;
    if (section.state == IsPlane) {
        // A plane with another number of vertices is skipped quietly, whereas a box without its
        // four corners throws.
        if (vertices.size() != 2) return true;
        result.plane = Plane(-section.normal(), vertices[0]);
    } else if (section.state == IsBoundary || section.state == IsVolume) {
        if (vertices.size() < 4) throw DWGException("a section lacks corners");
        const Vector<3> up = section.vertical.unit();
        // The box starts below the first vertex: with 3 above and 1 below, it begins 1 lower and
        // is 4 high.
        result.box = {vertices[0] - up * section.heightBelow,
                      {vertices[1] - vertices[0], vertices[3] - vertices[0],
                       up * (section.heightAbove + section.heightBelow)}};
    }
    if (const Handle<DWGHandler> handler = target.handler()) {
        const DWGHandler::SectionLook look = handler->sectionLook();
        result.linetype = look.linetype;
        result.lineWeight = look.lineWeight;
        result.hatchPattern = look.hatchPattern;
    }
    return target.section(result);
}

}  // namespace Zuv
