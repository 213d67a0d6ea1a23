/*
 * Turns one DXF record into a drawing entity. ReadEntity first collects the values that entities
 * share, which also settles where those of the class itself begin; then a maker found by the
 * record's kind creates the object and calls the Read overload for its class. Polylines and
 * inserts with attributes go on taking records from the same stream until a SEQEND or a record of
 * another kind. The shared values are moved into the object last, so a maker sees them still at
 * their defaults.
 */
#include "dwg/database/readentities.h"

#include <algorithm>
#include <cmath>

// What all entities have, and those that go on in further records.
namespace Zuv {
namespace {

// The static type picks the overload of Read: a class without one of its own takes that of its
// nearest base, and DbEntity itself the empty one.
template <class Entity>
std::unique_ptr<DbEntity> make(const DxfRecord& record, DrawingNames& names) {
    auto entity = std::make_unique<Entity>();
    Read(*entity, record, names);
    return entity;
}

// A grid needs more than one column (70) or row (71): 3 columns and no 71 make a DbMInsertBlock,
// neither group a plain reference.
std::unique_ptr<DbEntity> makeReference(const DxfRecord& record, DrawingNames& names) {
    const bool repeated = record.integer(70, 1) > 1 || record.integer(71, 1) > 1;
    return repeated ? make<DbMInsertBlock>(record, names) : make<DbBlockReference>(record, names);
}

// The low four bits hold the kind, the higher ones are flags: 33 & 15 is 1, so aligned; 160 & 15
// is 0, so rotated. The rest, such as 2, become a plain DbDimension.
std::unique_ptr<DbEntity> makeDimension(const DxfRecord& record, DrawingNames& names) {
    switch (record.integer(70) & 15) {
        case 0:
            return make<DbRotatedDimension>(record, names);
        case 1:
            return make<DbAlignedDimension>(record, names);
        case 4:
            return make<DbRadialDimension>(record, names);
        default:
            return make<DbDimension>(record, names);
    }
}

struct Kind {
    std::string_view name;
    std::unique_ptr<DbEntity> (*make)(const DxfRecord&, DrawingNames&);
    const char* className = nullptr;  // other than that of what is made
};

// Searched from the top by exact name. A row whose maker stands in for another class needs the
// third column, or the object keeps the name of the class made. POLYLINE is absent because its
// maker needs the following records.
constexpr Kind kinds[] = {
    {"3DFACE", make<DbFace>},
    {"LINE", make<DbLine>},
    {"LWPOLYLINE", make<DbPolyline>},
    {"INSERT", makeReference},
    {"ARC", make<DbArc>},
    {"CIRCLE", make<DbCircle>},
    {"TEXT", make<DbText>},
    {"POINT", make<DbPoint>},
    {"SOLID", make<DbSolid>},
    {"TRACE", make<DbTrace>},
    {"ELLIPSE", make<DbEllipse>},
    {"SPLINE", make<DbSpline>},
    {"MESH", make<DbSubDMesh>},
    {"3DSOLID", make<Db3dSolid>},
    {"BODY", make<DbBody>},
    {"REGION", make<DbRegion>},
    {"MTEXT", make<DbMText>},
    {"ATTDEF", make<DbAttributeDefinition>},
    {"DIMENSION", makeDimension},
    {"HATCH", make<DbHatch>},
    {"LEADER", make<DbLeader>},
    {"MLINE", make<DbMline>},
    {"IMAGE", make<DbRasterImage>},
    {"WIPEOUT", make<DbWipeout>},
    {"VIEWPORT", make<DbViewport>},
    {"LIGHT", make<DbLight>},
    {"SECTIONOBJECT", make<DbSection>},
    {"ACAD_TABLE", make<DbBlockReference>, "AcDbTable"},
    {"MULTILEADER", make<DbEntity>, "AcDbMLeader"},
    {"MLEADER", make<DbEntity>, "AcDbMLeader"},
    {"ACAD_PROXY_ENTITY", make<DbEntity>, "AcDbProxyEntity"},
    {"OLE2FRAME", make<DbEntity>, "AcDbOle2Frame"},
    {"RAY", make<DbEntity>, "AcDbRay"},
    {"XLINE", make<DbEntity>, "AcDbXline"},
    {"SHAPE", make<DbEntity>, "AcDbShape"},
    {"TOLERANCE", make<DbEntity>, "AcDbFcf"},
    {"ARC_DIMENSION", make<DbEntity>, "AcDbArcDimension"},
    {"LARGE_RADIAL_DIMENSION", make<DbEntity>, "AcDbRadialDimensionLarge"},
    {"RTEXT", make<DbEntity>, "RText"},
    {"ARCALIGNEDTEXT", make<DbEntity>, "AcDbArcAlignedText"},
    {"HELIX", make<DbEntity>, "AcDbHelix"},
    {"CAMERA", make<DbEntity>, "AcDbCamera"},
    {"POSITIONMARKER", make<DbEntity>, "AcDbGeoPositionMarker"},
    {"OLEFRAME", make<DbEntity>, "AcDbOleFrame"},
    {"PDFUNDERLAY", make<DbEntity>, "AcDbUnderlayReference"},
    {"DWFUNDERLAY", make<DbEntity>, "AcDbUnderlayReference"},
    {"DGNUNDERLAY", make<DbEntity>, "AcDbUnderlayReference"},
    {"SURFACE", make<DbSurface>},
    {"EXTRUDEDSURFACE", make<DbSurface>, "AcDbExtrudedSurface"},
    {"LOFTEDSURFACE", make<DbSurface>, "AcDbLoftedSurface"},
    {"NURBSURFACE", make<DbSurface>, "AcDbNurbSurface"},
    {"PLANESURFACE", make<DbSurface>, "AcDbPlaneSurface"},
    {"REVOLVEDSURFACE", make<DbSurface>, "AcDbRevolvedSurface"},
    {"SWEPTSURFACE", make<DbSurface>, "AcDbSweptSurface"},
};

// ---- Entities that go on in further records, up to the end of their sequence

template <class Take>
void forFollowing(DxfGroups& following, std::string_view kind, Take take) {
    for (DxfRecord record; record.read(following);) {
        if (record.kind != kind) {
            // A SEQEND belongs to the sequence and is used up. Another kind means that the end
            // mark was left out: the stream goes back to where that record starts, or the next
            // read would miss it.
            if (record.kind != "SEQEND") following.goTo(record.start);
            return;
        }
        take(record);
    }
}

constexpr int ControlPoint = 16, MeshVertex = 64;

// A vertex without widths of its own takes those of its polyline: with a 40 of 2 there and none
// here, it starts 2 wide.
DbVertex readVertex(const DxfRecord& record, double startWidth, double endWidth) {
    return {record.point(10), record.number(42), record.number(40, startWidth), record.number(41, endWidth),
            (record.integer(70) & ControlPoint) != 0};
}

void Read(Db2dPolyline& polyline, const DxfRecord& record) {
    polyline.closed = record.integer(70) & 1;
    polyline.startWidth = record.number(40);
    polyline.endWidth = record.number(41);
    polyline.elevation = record.height(30);
    polyline.thickness = record.number(39);
    polyline.normal = record.normal();
}

void Read(Db3dPolyline& polyline, const DxfRecord& record) { polyline.closed = record.integer(70) & 1; }

void Read(DbPolygonMesh& mesh, const DxfRecord& record) {
    mesh.closedM = record.integer(70) & 1;
    mesh.closedN = record.integer(70) & 32;
    mesh.m = record.integer(71);
    mesh.n = record.integer(72);
    mesh.densityM = record.integer(73);
    mesh.densityN = record.integer(74);
    mesh.smoothType = record.integer(75);
}

template <class Polyline>
std::unique_ptr<DbEntity> makeWithVertices(const DxfRecord& record, DxfGroups& following) {
    auto polyline = std::make_unique<Polyline>();
    Read(*polyline, record);
    const double startWidth = record.number(40), endWidth = record.number(41);
    forFollowing(following, "VERTEX", [&](const DxfRecord& vertex) {
        polyline->vertices.push_back(readVertex(vertex, startWidth, endWidth));
    });
    return polyline;
}

std::unique_ptr<DbEntity> makePolyFaceMesh(DxfGroups& following) {
    auto mesh = std::make_unique<DbPolyFaceMesh>();
    forFollowing(following, "VERTEX", [&](const DxfRecord& vertex) {
        // Positions and faces both come as VERTEX: 192 has the bit 64 and is a position, 128 lacks
        // it and is a face. The four numbers stay as written; in DXF they count from 1, and a
        // negative one hides its edge.
        if (vertex.integer(70) & MeshVertex)
            mesh->vertices.push_back(vertex.point(10));
        else
            mesh->faces.push_back(
                {vertex.integer(71), vertex.integer(72), vertex.integer(73), vertex.integer(74)});
    });
    return mesh;
}

std::unique_ptr<DbEntity> makePolyline(const DxfRecord& record, DxfGroups& following) {
    // Other bits are left to Read: 9 is 8 + 1, a 3-D polyline that is closed.
    const int flags = record.integer(70);
    if (flags & 64) return makePolyFaceMesh(following);
    if (flags & 16) return makeWithVertices<DbPolygonMesh>(record, following);
    if (flags & 8) return makeWithVertices<Db3dPolyline>(record, following);
    return makeWithVertices<Db2dPolyline>(record, following);
}

// ---- What all entities have

// These values come first. Where the file tells the classes apart, they end with the second of them.
void readCommon(DbEntity& entity, DxfRecord& record, DrawingNames& names) {
    entity.hasReactors = record.hasReactors;
    int classes = 0;
    std::size_t at = 0;
    // Starts ahead of the class marks, as the handle (5) stands there. A record without marks is
    // gone through to its end, and of a repeated code the last counts.
    for (; at < record.groups.size(); ++at) {
        const DxfGroup& group = record.groups[at];
        switch (group.code) {
            case 5:
                entity.id = group.handle();
                break;
            case 6:
                entity.linetype = names.linetype(group.text());
                break;
            case 8:
                entity.layer = names.layer(group.text());
                break;
            case 60:
                entity.invisible = group.integer() == 1;
                break;
            case 62:
                entity.colour.index = group.colourIndex();
                break;
            case 347:
                entity.material = group.handle();
                break;
            case 370:
                entity.lineWeight = group.integer();
                break;
            case 380:
                entity.plotStyleByBlock = group.integer() == 1;
                break;
            case 390:
                entity.plotStyle = group.handle();
                break;
            case 420:
                entity.colour.rgb = std::uint32_t(group.integer()) & 0xFFFFFF;
                break;
            case 100:
                ++classes;
        }
        // The break above leaves only the switch. Ending the loop here keeps at on the second
        // mark, and keeps later groups that use the same codes for other things out of the switch.
        if (classes == 2) break;
    }
    if (entity.layer == 0) entity.layer = names.layer(record.text(8));  // some programs write it further on
    if (!record.extended.empty()) entity.hyperlinks = ReadHyperlinks(record, names);
    // Readers that walk the groups begin at record.first: just after the second mark, or where it
    // already was.
    if (classes == 2) record.first = at + 1;
}

}  // namespace

std::unique_ptr<DbEntity> ReadEntity(DxfRecord& record, DxfGroups& following, DrawingNames& names) {
    // Held apart because the object can be made only once its kind is known, while the makers need
    // record.first as readCommon leaves it.
    DbEntity common;
    readCommon(common, record, names);
    std::unique_ptr<DbEntity> entity;
    if (record.kind == "POLYLINE") {
        entity = makePolyline(record, following);
    } else if (record.kind != "VERTEX" && record.kind != "SEQEND" && record.kind != "ATTRIB") {
        // A kind that isn't in the table still gives a DbEntity, so its handle, layer and colour
        // are kept.
        const Kind* kind = std::ranges::find(kinds, record.kind, &Kind::name);
        entity = kind == std::end(kinds) ? std::make_unique<DbEntity>() : kind->make(record, names);
        if (kind != std::end(kinds) && kind->className) entity->className = kind->className;
    }
    if (!entity) return entity;
    // The assignment replaces the whole DbEntity part of the object, class name included, so the
    // name is carried over first. What the maker filled in beyond that part stays.
    common.className = entity->className;
    *entity = std::move(common);
    // Both results of makeReference are block references, so the cast holds. The attribute's
    // record isn't const: readCommon has to move its first before Read looks at it.
    if (record.kind == "INSERT" && record.integer(66) == 1)
        forFollowing(following, "ATTRIB", [&](DxfRecord& part) {
            auto attribute = std::make_unique<DbAttribute>();
            readCommon(*attribute, part, names);
            Read(*attribute, part, names);
            static_cast<DbBlockReference&>(*entity).attributes.push_back(std::move(attribute));
        });
    return entity;
}

void Read(DbEntity&, const DxfRecord&, DrawingNames&) {}

// The two parts are independent: a record with only the true colour replaces rgb and keeps the
// index of otherwise.
DbColour ReadColour(const DxfValues& values, int index, int trueColour, DbColour otherwise) {
    DbColour colour = otherwise;
    if (const DxfGroup* group = values.find(index)) colour.index = group->colourIndex();
    if (values.find(trueColour)) colour.rgb = std::uint32_t(values.integer(trueColour)) & 0xFFFFFF;
    return colour;
}

}  // namespace Zuv
