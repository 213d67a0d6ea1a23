#pragma once

#include "dwg/database/entities.h"

namespace Zuv {

class DWGTarget;

// Each hands one kind of entity to the target, and answers whether it could be converted. The one for
// DbEntity takes all others.
bool Dump(const DbEntity& entity, DWGTarget& target);

// Every dumper's first step: the target's handler answers for this entity from now on.
void BeginEntity(const DbEntity& entity, DWGTarget& target);

}  // namespace Zuv
