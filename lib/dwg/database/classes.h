#pragma once

#include "dwg/database/entities.h"

namespace Zuv {

class DWGTarget;

using Dumper = bool (*)(const DbEntity&, DWGTarget&);

// What kinds of entities there are, and who converts them.
struct EntityClass {
    const char* name;
    const char* parent;
    Dumper dumper;  // none: the parent's
    // The dumper is only for those who want each kind of dimension by itself.
    bool separateDimensions = false;
};

const EntityClass* FindEntityClass(const char* name);

// Whether it, or a class above it, has a dumper of its own.
bool IsConverted(const char* className);

// Of the entity's class, or of the nearest one above it.
Dumper DumperOf(const DbEntity& entity, bool separateDimensions = false);

}  // namespace Zuv
