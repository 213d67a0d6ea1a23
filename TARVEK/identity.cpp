/*
 * Fills in the names, codes, icon and resource folders by which the platform layer knows the
 * program.
 */
#include "tarvek/identity.h"

#include "platform/code.h"

using namespace Platform;

ProgramIdentity TarvekIdentity() {
    return {.identifier = "com.halvorsine.tarvek",
            .name = L"Tarvek",
            .eventClass = "TARV"_code,
            .signature = "TARV"_code,
            .resources = sharedFolder("tarvek"),
            .icon = "icons/tarvek.svg",
            .samples = sharedFolder("halvorsine/samples")};
}
