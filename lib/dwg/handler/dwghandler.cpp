/*
 * Makes handlers and gives them out in a Handle; the target is just stored, and openDrawing later
 * shows it progress.
 */
#include "dwg/dwghandler.h"

#include "dwg/database/database.h"

namespace Zuv {

DWGHandler::DWGHandler(DWGTarget* itsTarget, bool separate)
    : target(itsTarget), separateDimensions(separate) {}

DWGHandler::~DWGHandler() = default;

Handle<DWGHandler> DWGHandler::create(DWGTarget* target, bool separateDimensions) {
    return new DWGHandler(target, separateDimensions);
}

}  // namespace Zuv
