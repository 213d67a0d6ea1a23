/*
 * Tells lists of styles which text and which picture stand in a cell, given an item and a column,
 * and holds the column tables of the browser and the selector. Texts of style columns, and the
 * question whether a style has a picture, pass through fills(), so a cell stays empty when the
 * style doesn't set that column's field. StyleCellPicture() doesn't repeat this check and relies
 * on HasStyleCellPicture() having been asked. The two functions at the end turn numbers into
 * comma-separated text and back.
 */
#include "tessavel/stylebrowser/stylecells.h"

#include <cwchar>

#include "platform/icon.h"
#include "tessavel/stylebrowser/collectitems.h"
#include "tvlmain/styles/stylelisting.h"

using namespace Platform;

namespace {

// The effect stands beside the tool: 3 is the number of a column that it once had.
constexpr StyleColumn Browser[] = {
    {StyleColumns::Name, 0, 0, 10600, 70, 160},
    {StyleColumns::Tool, 1, ToolField, 10601, 90, 95},
    {StyleColumns::Locks, 2, MatteField, 10602, 70, 85},
    {StyleColumns::Colour, 4, ColourField, 10604, 70, 85},
    {StyleColumns::Texture, 5, TextureField, 10605, 70, 85},
    {StyleColumns::Grain, 6, GrainField, 10606, 70, 85},
    {StyleColumns::Blend, 7, BlendField, 10607, 70, 85},
    {StyleColumns::Fog, 8, FogField, 10608, 70, 85},
};
constexpr StyleColumn Selector[] = {
    {StyleColumns::Name, 0, 0, 10600, 70, 90},
    {StyleColumns::Description, 1, 0, 10616, 70, 180},
};

// Gives 0 for the name, the description and unknown columns. No bit of activeFields matches 0, so
// fills() is then false.
std::uint32_t fieldOf(Code column) {
    for (const StyleColumn& known : Browser)
        if (known.id == column) return known.field;
    return 0;
}

bool hasEffect(TsvStyle& style) {
    return (style.activeFields & EffectField) && style.toolState().effectType > EffectType::Paint;
}

// The tool column also takes commands and styles that set just an effect; the other columns stay
// empty for a command.
bool fills(TsvStyle& style, Code column) {
    if (column == StyleColumns::Tool)
        return style.isCommand() || (style.activeFields & ToolField) || hasEffect(style);
    return !style.isCommand() && (style.activeFields & fieldOf(column));
}

std::wstring toolText(TsvStyle& style) {
    if (style.isCommand()) return StyleCommandText(style.command);
    const ToolState& state = style.toolState();
    if (!hasEffect(style)) return state.toolText;
    if (!(style.activeFields & ToolField)) return state.effectText;
    // With both a tool and an effect, the effect is named first, but only if the mode of that tool
    // has an effect field at all. Otherwise the tool's text stands alone.
    const bool laysEffects = StyleFieldsForMode(style.toolMode(), false) & EffectField;
    return laysEffects ? state.effectText + L", " + state.toolText : state.toolText;
}

ItemPicture pictureOf(TsvStyle& style, std::uint32_t field) {
    if (field == ColourField) return {.colour = ColourOfStyle(style), .isSwatch = true};
    return {.image = StyleIconImage(style, field), .colour = ColourOfStyle(style)};
}

}  // namespace

std::span<const StyleColumn> BrowserColumns() { return Browser; }
std::span<const StyleColumn> SelectorColumns() { return Selector; }

std::wstring StyleCellText(StyleItem& item, Code column) {
    if (column == StyleColumns::Name) return item.name();
    if (column == StyleColumns::Description) return item.description();
    if (item.kind != StyleItem::Style) return {};
    auto& style = static_cast<TsvStyle&>(item);
    if (!fills(style, column)) return {};
    return column == StyleColumns::Tool ? toolText(style) : StyleFieldSummary(style, fieldOf(column));
}

bool HasStyleCellPicture(StyleItem& item, Code column) {
    // Of the items that aren't styles, only categories have a picture, and only beside their name.
    if (item.kind != StyleItem::Style)
        return column == StyleColumns::Name && item.kind == StyleItem::Category;
    const bool hasOne = column == StyleColumns::Tool || column == StyleColumns::Colour ||
                        column == StyleColumns::Texture || column == StyleColumns::Grain;
    return hasOne && fills(static_cast<TsvStyle&>(item), column);
}

ItemPicture StyleCellPicture(StyleItem& item, Code column) {
    if (item.kind != StyleItem::Style) return {.image = Icon::stock("fldr"_code).image(32)};
    return pictureOf(static_cast<TsvStyle&>(item), fieldOf(column));
}

ItemPicture StyleNamePicture(StyleItem& item, int filter) {
    const std::uint32_t field = filter == GrainFilter     ? +GrainField
                                : filter == TextureFilter ? +TextureField
                                                          : 0;
    return field && item.kind == StyleItem::Style ? pictureOf(static_cast<TsvStyle&>(item), field)
                                                  : PictureOfItem(item);
}

// "0,1,4" gives three numbers, "3,x" gives just 3, and empty text gives none.
std::vector<int> NumbersFromText(const std::wstring& text) {
    constexpr std::size_t Most = 10;
    std::vector<int> numbers;
    const wchar_t* at = text.c_str();
    while (numbers.size() < Most) {
        wchar_t* end = nullptr;
        const long number = std::wcstol(at, &end, 10);
        if (end == at) break;
        // Clamped before the cast, so that a long always fits an int: 250000 becomes 100000.
        numbers.push_back(int(std::clamp(number, -100000L, 100000L)));
        if (*end != L',') break;
        at = end + 1;
    }
    return numbers;
}

std::wstring TextOfNumbers(std::span<const int> numbers) {
    std::wstring text;
    for (const int number : numbers) text += (text.empty() ? L"" : L",") + std::to_wstring(number);
    return text;
}
