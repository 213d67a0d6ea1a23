#pragma once

#include <span>
#include <string>
#include <vector>

#include "tessavel/stylebrowser/itempicture.h"
#include "toolkit/columnheader.h"

// The columns that lists of styles can have, and what stands in them.

struct StyleColumn {
    Platform::Code id;
    int order;            // stored in libraries and settings
    std::uint32_t field;  // StyleField; 0 for those that all items have
    std::uint32_t title;  // message
    int minimumWidth, width;
};

namespace StyleColumns {
using namespace Platform;
inline constexpr Code Name = "Name"_code, Tool = "Appl"_code, Locks = "Lock"_code, Colour = "Colo"_code,
                      Texture = "Text"_code, Grain = "Gran"_code, Blend = "Blnd"_code, Fog = "Fade"_code,
                      Description = "Desc"_code;
}  // namespace StyleColumns

std::span<const StyleColumn> BrowserColumns();   // by their order
std::span<const StyleColumn> SelectorColumns();  // of the recorder, too

std::wstring StyleCellText(StyleItem& item, Platform::Code column);
bool HasStyleCellPicture(StyleItem& item, Platform::Code column);
ItemPicture StyleCellPicture(StyleItem& item, Platform::Code column);
// For the name where it is all that tells of the style. Of a list of textures or grain it shows these.
ItemPicture StyleNamePicture(StyleItem& item, int filter);

// Numbers as settings and libraries hold them: "0,1,4". Reads ten at most, and stops at what is none.
std::vector<int> NumbersFromText(const std::wstring& text);
std::wstring TextOfNumbers(std::span<const int> numbers);
