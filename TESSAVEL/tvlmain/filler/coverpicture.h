#pragma once

#include <cstdint>

class Applicator;
class VumoDocument;
class VumoViewBase;

// Lays the applicator's paint on the whole document, row by row. The view shows what is done already, and the
// user sees how far it is: the message names the work. When he cancels, the applicator stops.
void CoverPicture(Applicator& applicator, VumoDocument& document, VumoViewBase& view, std::uint32_t message);
