/*
 * Fills in the names, codes and folders by which the platform layer knows the program; event class
 * and signature share one code.
 */
#include "tessavel/identity.h"

#include "platform/code.h"

using namespace Platform;

ProgramIdentity TessavelIdentity() {
    return {.identifier = "com.halvorsine.tessavel",
            .name = L"Tessavel",
            .eventClass = "TSVL"_code,
            .signature = "TSVL"_code,
            .resources = sharedFolder("tessavel"),
            .icon = "icons/zuvlogo.svg",
            .samples = sharedFolder("halvorsine/samples")};
}
