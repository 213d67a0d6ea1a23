#pragma once

#include "tvlmain/document/displayunit.h"
#include "tvlmain/program.h"

// The document that the user works in; null when none is open.
inline VumoDocument* FrontDocument() {
    const VumoViewBase* view = FrontDocumentView();
    return view ? &view->document() : nullptr;
}

// The unit in which windows show its lengths (Zuv::LengthUnit).
inline int FrontDisplayUnit() { return GetDisplayUnitType(FrontDocument()); }
// As it stands beside their fields.
inline std::wstring FrontLengthSymbol() { return LengthSymbol(FrontDocument()); }
