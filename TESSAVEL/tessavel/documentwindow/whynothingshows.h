#pragma once

#include <string>

class VumoDocument;

// For the status bar: why nothing shows of the last stroke in the document, as far as the tools are still
// those that made it, and what helps. Empty when it shows.
std::wstring WhyStrokeDoesntShow(VumoDocument& document);
