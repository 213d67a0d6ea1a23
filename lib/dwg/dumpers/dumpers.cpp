/*
 * Takes entities that get no conversion: the handler, where there is one, learns of them before
 * otherEntity gets their class name.
 */
#include "dwg/dumpers/dumpers.h"

#include "dwg/dwgtarget.h"

namespace Zuv {

bool Dump(const DbEntity& entity, DWGTarget& target) {
    BeginEntity(entity, target);
    target.otherEntity(entity.className);
    return true;
}

void BeginEntity(const DbEntity& entity, DWGTarget& target) {
    if (const Handle<DWGHandler> handler = target.handler()) handler->setCurrentEntity(&entity);
}

}  // namespace Zuv
