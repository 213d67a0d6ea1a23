#pragma once

#include <span>
#include <string>

class VumoDocument;

// The unit for showing lengths (Zuv::LengthUnit): the document's own or the user's, as the user wants it.
int GetDisplayUnitType(const VumoDocument* document);
// What stands beside fields for them: "m". A picture that was seen in no scene counts in its pixels.
std::wstring LengthSymbol(const VumoDocument* document);
// Lengths, with that unit: "0.000/1.500/2.750 m".
std::wstring LengthsText(std::span<const double> millimetres, const VumoDocument* document);
