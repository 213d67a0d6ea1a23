#pragma once

class VumoDocument;

// The unit for showing lengths (Zuv::LengthUnit): the document's own or the user's, as the user wants it.
int GetDisplayUnitType(const VumoDocument* document);
