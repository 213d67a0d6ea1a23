#pragma once

#include "dwg/database/entities.h"

namespace Zuv {

class DWGTarget;

// Each hands one kind of entity to the target, and answers whether it could be converted. The one for
// DbEntity takes all others.
bool Dump(const DbEntity& entity, DWGTarget& target);

bool Dump(const DbLine& line, DWGTarget& target);
bool Dump(const DbArc& arc, DWGTarget& target);
bool Dump(const DbCircle& circle, DWGTarget& target);
bool Dump(const DbEllipse& ellipse, DWGTarget& target);
bool Dump(const DbPoint& point, DWGTarget& target);
bool Dump(const DbPolyline& polyline, DWGTarget& target);
bool Dump(const Db2dPolyline& polyline, DWGTarget& target);
bool Dump(const Db3dPolyline& polyline, DWGTarget& target);

bool Dump(const DbPolygonMesh& mesh, DWGTarget& target);
bool Dump(const DbPolyFaceMesh& mesh, DWGTarget& target);
bool Dump(const DbSubDMesh& mesh, DWGTarget& target);
bool Dump(const DbFace& face, DWGTarget& target);
bool Dump(const DbSolid& solid, DWGTarget& target);

bool Dump(const DbText& text, DWGTarget& target);
bool Dump(const DbAttributeDefinition& definition, DWGTarget& target);
bool Dump(const DbMText& text, DWGTarget& target);
bool Dump(const DbDimension& dimension, DWGTarget& target);
bool Dump(const DbAlignedDimension& dimension, DWGTarget& target);
bool Dump(const DbRotatedDimension& dimension, DWGTarget& target);
bool Dump(const DbRadialDimension& dimension, DWGTarget& target);
bool Dump(const DbLeader& leader, DWGTarget& target);
bool Dump(const DbMline& mline, DWGTarget& target);

bool Dump(const DbBlockReference& reference, DWGTarget& target);
bool Dump(const DbMInsertBlock& reference, DWGTarget& target);
bool Dump(const DbViewport& viewport, DWGTarget& target);
bool Dump(const DbLight& light, DWGTarget& target);
bool Dump(const DbRasterImage& image, DWGTarget& target);
bool Dump(const DbWipeout& wipeout, DWGTarget& target);
bool Dump(const DbHatch& hatch, DWGTarget& target);
bool Dump(const DbSection& section, DWGTarget& target);  // when it is live
bool Dump(const DbSpline& spline, DWGTarget& target);
bool Dump(const DbModelerGeometry& solid, DWGTarget& target);

// Every dumper's first step: the target's handler answers for this entity from now on.
void BeginEntity(const DbEntity& entity, DWGTarget& target);

// A text with another tag and contents than its own; both may be null.
bool DumpText(const DbText& text, DWGTarget& target, const wchar_t* tag, const wchar_t* contents);

// Forced is for a section that a view uses, whether it is live or not.
bool DumpSection(const DbSection& section, DWGTarget& target, bool forced);

}  // namespace Zuv
