/*
 * Picks the function that converts an entity by looking its class name up in a constant table,
 * where each row names its parent class. DumperOf starts at the entity's own row and climbs from
 * parent to parent until it meets a dumper that it may use. IsConverted climbs in the same way to
 * tell whether there is one below the root. Both go through FindEntityClass, whose map is made
 * from the table on first use.
 */
#include "dwg/database/classes.h"

#include <string_view>
#include <unordered_map>

#include "dwg/dumpers/dumpers.h"

namespace Zuv {
namespace {

// Gives the converters of all kinds the one signature that the table holds. The cast isn't
// checked, so an entity's class name must fit its C++ type: an AcDbTable, which ends up at
// dump<DbBlockReference>, has to be a DbBlockReference or something derived from it.
template <class Entity>
bool dump(const DbEntity& entity, DWGTarget& target) {
    return Dump(static_cast<const Entity&>(entity), target);
}

constexpr const char* Any = "AcDbEntity";

// Each parent must be the name of another row, and the parents must lead to AcDbEntity without a
// ring, or a climb would stop early or not end. The order of the rows doesn't matter.
constexpr EntityClass classes[] = {
    {"AcDbEntity", nullptr, dump<DbEntity>},
    {"AcDb2dPolyline", Any, dump<Db2dPolyline>},
    {"AcDb3dPolyline", Any, dump<Db3dPolyline>},
    {"AcDbFace", Any, dump<DbFace>},
    {"AcDbArc", Any, dump<DbArc>},
    {"AcDbText", Any, dump<DbText>},
    {"AcDbAttribute", "AcDbText", nullptr},
    {"AcDbAttributeDefinition", "AcDbText", dump<DbAttributeDefinition>},
    {"AcDbBlockReference", Any, dump<DbBlockReference>},
    {"AcDbMInsertBlock", "AcDbBlockReference", dump<DbMInsertBlock>},
    {"AcDbTable", "AcDbBlockReference", nullptr},
    {"AcDbCircle", Any, dump<DbCircle>},
    {"AcDbDimension", Any, dump<DbDimension>},
    {"AcDbAlignedDimension", "AcDbDimension", dump<DbAlignedDimension>, true},
    {"AcDbRotatedDimension", "AcDbDimension", dump<DbRotatedDimension>, true},
    {"AcDbRadialDimension", "AcDbDimension", dump<DbRadialDimension>, true},
    {"AcDbEllipse", Any, dump<DbEllipse>},
    {"AcDbHatch", Any, dump<DbHatch>},
    {"AcDbRasterImage", Any, dump<DbRasterImage>},
    {"AcDbWipeout", "AcDbRasterImage", dump<DbWipeout>},
    {"AcDbLeader", Any, dump<DbLeader>},
    {"AcDbLight", Any, dump<DbLight>},
    {"AcDbLine", Any, dump<DbLine>},
    {"AcDbMline", Any, dump<DbMline>},
    {"AcDbMText", Any, dump<DbMText>},
    {"AcDbPoint", Any, dump<DbPoint>},
    {"AcDbPolyFaceMesh", Any, dump<DbPolyFaceMesh>},
    {"AcDbPolygonMesh", Any, dump<DbPolygonMesh>},
    {"AcDbPolyline", Any, dump<DbPolyline>},
    {"AcDbSection", Any, dump<DbSection>},
    {"AcDbSolid", Any, dump<DbSolid>},
    {"AcDbTrace", Any, dump<DbTrace>},
    {"AcDbSubDMesh", Any, dump<DbSubDMesh>},
    {"AcDbViewport", Any, dump<DbViewport>},
    {"AcDb3dSolid", Any, dump<Db3dSolid>},
    {"AcDbBody", Any, dump<DbBody>},
    {"AcDbRegion", Any, dump<DbRegion>},
    {"AcDbSurface", Any, dump<DbSurface>},
    {"AcDbExtrudedSurface", "AcDbSurface", nullptr},
    {"AcDbLoftedSurface", "AcDbSurface", nullptr},
    {"AcDbNurbSurface", "AcDbSurface", nullptr},
    {"AcDbPlaneSurface", "AcDbSurface", nullptr},
    {"AcDbRevolvedSurface", "AcDbSurface", nullptr},
    {"AcDbSweptSurface", "AcDbSurface", nullptr},
    {"AcDbSpline", Any, dump<DbSpline>},
    // What isn't read, or not converted: only their names go to the target.
    {"AcDbMLeader", Any, nullptr},
    {"AcDbProxyEntity", Any, nullptr},
    {"AcDbOle2Frame", Any, nullptr},
    {"AcDbRay", Any, nullptr},
    {"AcDbXline", Any, nullptr},
    {"AcDbShape", Any, nullptr},
    {"AcDbFcf", Any, nullptr},
    {"AcDbArcDimension", Any, nullptr},
    {"AcDbRadialDimensionLarge", Any, nullptr},
    {"RText", Any, nullptr},
    {"AcDbArcAlignedText", Any, nullptr},
    {"AcDbHelix", Any, nullptr},
    {"AcDbCamera", Any, nullptr},
    {"AcDbGeoPositionMarker", Any, nullptr},
    {"AcDbOleFrame", Any, nullptr},
    {"AcDbUnderlayReference", Any, nullptr},
};

}  // namespace

// Null for a name that the table lacks. The name itself must not be null, as it becomes a
// string_view.
const EntityClass* FindEntityClass(const char* name) {
    // Made once and never deleted, so it can still be used while static objects are being
    // destroyed.
    static const auto& byName = *[] {
        auto* map = new std::unordered_map<std::string_view, const EntityClass*>;
        for (const EntityClass& one : classes) map->emplace(one.name, &one);
        return map;
    }();
    const auto found = byName.find(name);
    return found == byName.end() ? nullptr : found->second;
}

// AcDbAttribute has no dumper and climbs to AcDbText, which has one: true. AcDbRay climbs to
// AcDbEntity, the only row without a parent, whose dumper doesn't count here: false, as for an
// unknown name.
bool IsConverted(const char* className) {
    const EntityClass* one = FindEntityClass(className);
    while (one && one->parent && !one->dumper) one = FindEntityClass(one->parent);
    return one && one->parent;
}

// Without separateDimensions an AcDbAlignedDimension passes over its own row and gets the dumper
// of AcDbDimension.
Dumper DumperOf(const DbEntity& entity, bool separateDimensions) {
    for (const EntityClass* one = FindEntityClass(entity.className); one;
         one = one->parent ? FindEntityClass(one->parent) : nullptr)
        if (one->dumper && (separateDimensions || !one->separateDimensions)) return one->dumper;
    // Only for names that the table lacks: other climbs end at AcDbEntity at the latest, which has
    // a dumper.
    return dump<DbEntity>;
}

}  // namespace Zuv
