#pragma once

#include "dwg/database/drawingnames.h"

// What a drawing has beside entities, from groups to values. All of these throw a BadRecord for what makes no
// sense.
namespace Zuv {

void ReadHeader(DbHeader& header, const DxfRecord& section, DrawingNames& names);
void ReadTableRecord(DrawingDatabase& database, const DxfRecord& record, DrawingNames& names);

// Null for those that nobody asks for.
std::unique_ptr<DbObject> ReadObject(const DxfRecord& record, DrawingNames& names);

}  // namespace Zuv
