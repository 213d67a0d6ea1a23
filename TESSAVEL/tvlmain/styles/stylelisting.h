#pragma once

#include <functional>
#include <string>

#include "tvlmain/styles/stylelib.h"

// A library as a text to read or print.

using LineOutput = std::function<void(const std::wstring& line)>;
enum ListingOption : unsigned { ListDescriptions = 1, ListURLs = 2, ListFields = 4 };

void WriteStyleLibraryListing(StyleLib& library, const LineOutput& line, unsigned options);

// One style: its name, indented below its category, and what it sets.
void StyleSummaryText(TsvStyle& style, const LineOutput& line, unsigned options);
std::wstring StyleInfoText(TsvStyle& style);  // what it sets, in lines of one text

// What a style sets for one of its fields, "Brush : Edge" for the tool.
std::wstring StyleFieldSummary(TsvStyle& style, std::uint32_t field);

std::wstring StyleFieldName(std::uint32_t field);  // "Tool"
std::wstring StyleCommandText(int command);        // what a command style does
