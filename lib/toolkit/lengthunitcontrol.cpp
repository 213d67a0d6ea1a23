/*
 * Fills the menu with units from first on, so that item 1 is first itself: with first 2, unit 4 is
 * item 3.
 */
#include "toolkit/lengthunitcontrol.h"

#include "zuvcore/messages.h"

Platform::Status LengthUnitControl::attach(Platform::Window window, int controlId) {
    if (const Platform::Status status = DropListControl::attach(window, controlId)) return status;
    for (std::int32_t unit = first; unit < Zuv::LengthUnitCount; ++unit)
        control().menu().append(Zuv::MessageText(Zuv::UnitListMessage(unit)));
    control().setRange(1, control().menu().itemCount());
    return Platform::NoError;
}
