/*
 * Declares the step from parsed records to entities: ReadEntity makes the object and fills in the
 * shared values, and the Read overloads add what belongs to its class. Which overload runs follows
 * from the static type at compile time. Some of them walk the groups from record.first, so the
 * shared values have to be read ahead of them.
 */
#pragma once

#include "dwg/database/drawingnames.h"

// From groups to values. All of these throw a BadRecord for what makes no sense.
namespace Zuv {

// Null for what is no entity of its own. Polylines and blocks with attributes go on in the records that
// follow.
std::unique_ptr<DbEntity> ReadEntity(DxfRecord& record, DxfGroups& following, DrawingNames& names);

// Does nothing: it serves kinds of which only the shared values are kept.
void Read(DbEntity&, const DxfRecord&, DrawingNames&);
void Read(DbLine& line, const DxfRecord& record, DrawingNames&);
void Read(DbArc& arc, const DxfRecord& record, DrawingNames&);
void Read(DbCircle& circle, const DxfRecord& record, DrawingNames&);
void Read(DbEllipse& ellipse, const DxfRecord& record, DrawingNames&);
void Read(DbPoint& point, const DxfRecord& record, DrawingNames&);
void Read(DbSpline& spline, const DxfRecord& record, DrawingNames&);
// Only for polylines with their vertices in one record; the kinds that go on in VERTEX records
// have readers of their own.
void Read(DbPolyline& polyline, const DxfRecord& record, DrawingNames&);
void Read(DbSubDMesh& mesh, const DxfRecord& record, DrawingNames&);
void Read(DbFace& face, const DxfRecord& record, DrawingNames&);
void Read(DbSolid& solid, const DxfRecord& record, DrawingNames&);
void Read(DbModelerGeometry& solid, const DxfRecord& record, DrawingNames&);
void Read(DbBlockReference& reference, const DxfRecord& record, DrawingNames& names);
// Calls the one above for what a single reference has, then adds the grid.
void Read(DbMInsertBlock& reference, const DxfRecord& record, DrawingNames& names);
void Read(DbViewport& viewport, const DxfRecord& record, DrawingNames&);
void Read(DbLight& light, const DxfRecord& record, DrawingNames&);
void Read(DbSection& section, const DxfRecord& record, DrawingNames&);

void Read(DbText& text, const DxfRecord& record, DrawingNames& names);
void Read(DbAttribute& attribute, const DxfRecord& record, DrawingNames& names);
void Read(DbAttributeDefinition& definition, const DxfRecord& record, DrawingNames& names);
void Read(DbMText& text, const DxfRecord& record, DrawingNames& names);
void Read(DbDimension& dimension, const DxfRecord& record, DrawingNames& names);
void Read(DbLinearDimension& dimension, const DxfRecord& record, DrawingNames& names);
void Read(DbRadialDimension& dimension, const DxfRecord& record, DrawingNames& names);
void Read(DbLeader& leader, const DxfRecord& record, DrawingNames& names);
void Read(DbMline& mline, const DxfRecord& record, DrawingNames& names);
void Read(DbRasterImage& image, const DxfRecord& record, DrawingNames&);
void Read(DbHatch& hatch, const DxfRecord& record, DrawingNames& names);

// Whichever of the two groups is missing keeps its value from otherwise, so a caller can pass the
// default of the field to be filled.
DbColour ReadColour(const DxfValues& values, int index, int trueColour, DbColour otherwise = {});
std::vector<HyperLinkInfo> ReadHyperlinks(const DxfRecord& record, const DrawingNames& names);
void Set(DimensionVariables& variables, int code, const DxfGroup& value, const DrawingNames& names);

}  // namespace Zuv
