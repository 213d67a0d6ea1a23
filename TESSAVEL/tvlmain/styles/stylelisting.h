#pragma once

#include <functional>
#include <string>

#include "tvlmain/styles/stylelib.h"

// A library as a text to read or print.

using LineOutput = std::function<void(const std::wstring& line)>;

void WriteStyleLibraryListing(StyleLib& library, const LineOutput& line);
void StyleSummaryText(TsvStyle& style, const LineOutput& line);  // its name, indented, and what it sets
std::wstring StyleInfoText(TsvStyle& style);                     // the same in one text, without the name
