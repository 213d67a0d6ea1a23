/*
 * Keeps message texts in a table fixed at compile time and finds them by binary search on their
 * number. DrawingText searches directly and turns a miss into a text that shows the number, while
 * InstallDrawingTexts hands the same search to SetNumberedTextLookup, where a miss is told by
 * false. Texts go out with their %ls and %d still in place, since nothing here fills them.
 */
#include "kstnkr/records/texts.h"

#include <algorithm>
#include <iterator>

#include "zuvcore/numberedtexts.h"

namespace Zuv {
namespace {

// The kind and order of the placeholders in a row bind whoever fills them: 355 takes three
// strings, 296 one int.
constexpr struct {
    std::uint32_t number;
    const wchar_t* text;
} texts[] = {
    {45, L"A name that a photo refers to isn't known here."},
    {54, L"\u201C%ls\u201D isn't a unit of length that drawings know."},
    {103, L"An opening parenthesis is missing at \u201C%ls\u201D."},
    {104, L"A closing parenthesis is missing at \u201C%ls\u201D."},
    {105, L"There is nothing to compare with at \u201C%ls\u201D."},
    {107, L"This is too much: \u201C%ls\u201D"},
    {108, L"The faces of a solid are damaged."},
    {197, L"This drawing"},
    {198, L"The drawing \u201C%ls\u201D"},
    {199, L"This window"},
    {200, L"The window \u201C%ls\u201D"},
    {206, L"%ls: %ls"},
    {261, L"A comma or a closing parenthesis is missing at \u201C%ls\u201D."},
    {262, L"The conditions are missing in \u201C%ls\u201D."},
    {263, L"\u201CNot\u201D can't stand before this: \u201C%ls\u201D"},
    {264, L"The list of conditions isn't finished. %ls"},
    {265, L"A second closing parenthesis is missing at \u201C%ls\u201D."},
    {266, L"A quotation mark isn't closed in \u201C%ls\u201D."},
    {267, L"\u201CAnd\u201D is missing at \u201C%ls\u201D."},
    {268, L"This can't stand here: \u201C%ls\u201D"},
    {285, L"The window \u201C%ls\u201D of \u201C%ls\u201D can't be shown in a photo."},
    {286, L"The window \u201C%ls\u201D can't be shown in a photo."},
    {296, L"View %d"},
    {315, L"The window \u201C%ls\u201D isn't in this drawing."},
    {321, L"The window \u201C%ls\u201D can't be shown: \u201C%ls\u201D can't be opened. %ls"},
    {345, L"The window \u201C%ls\u201D can't be shown in a photo. %ls"},
    {351, L"The object style \u201C%ls\u201D is missing."},
    {355, L"The window \u201C%ls\u201D of \u201C%ls\u201D can't be shown in a photo. %ls"},
    {356, L"There is no window \u201C%ls\u201D in \u201C%ls\u201D."},
    {1035, L"This part of the drawing belongs to another drawing and can't be changed here."},
    {1149, L"An assembly stands where only a layer can."},
    {1210, L"The distance to extrude a line is too short."},
};
// A row out of order stops the build, because the binary search would miss it. Equal numbers pass
// this test, and then lower_bound finds just the first of them.
static_assert(std::ranges::is_sorted(texts, {}, [](const auto& row) { return row.number; }));

bool lookUp(std::uint32_t number, std::wstring& text) {
    const auto place =
        std::ranges::lower_bound(texts, number, {}, [](const auto& row) { return row.number; });
    // lower_bound gives the first row that isn't below the number, so 106 lands on 107 and must
    // still be compared. Above 1210 it gives the end, which has to be ruled out before place is
    // read. On a miss the caller's text stays as it was.
    if (place == std::end(texts) || place->number != number) return false;
    text = place->text;
    return true;
}

}  // namespace

std::wstring DrawingText(std::uint32_t number) {
    std::wstring text;
    return lookUp(number, text) ? text : L"Undefined message " + std::to_wstring(number);
}

void InstallDrawingTexts() { SetNumberedTextLookup(lookUp); }

}  // namespace Zuv
