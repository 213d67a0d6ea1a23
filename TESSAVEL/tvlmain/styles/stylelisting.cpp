/*
 * Turns a style library, or a single style, into lines of plain text that go one by one to a
 * function given by the caller. The walk through the library writes a category's styles before its
 * subcategories, and depth in the tree becomes blanks at the start of a line. The option bits
 * decide which extra lines come with a name. What a style sets is put together in one place, which
 * serves both the indented listing and the unindented info text.
 */
#include "tvlmain/styles/stylelisting.h"

#include <bit>

#include "platform/locale.h"
#include "tvlmain/styles/settingsstore.h"
#include "zuvcore/messages.h"
#include "zuvcore/pathtext.h"

namespace {

constexpr int Step = 8;  // blanks for each level

// A file's path as the library stores it.
std::wstring ShownPath(const std::wstring& path, const std::wstring& library) {
    // Without a slash rfind gives npos, which plus one wraps to 0, so the folder is empty and the
    // path stays whole. A library "/a/b/lib" gives "/a/b/", and "/a/b/img/x.png" is then shown as
    // "img/x.png".
    const std::wstring folder = library.substr(0, library.rfind(L'/') + 1);
    return !folder.empty() && path.starts_with(folder) ? path.substr(folder.size()) : path;
}

void WriteFields(TsvStyle& style, const LineOutput& line) {
    // The effect has no entry of its own here: StyleFieldSummary joins it to the tool's text.
    constexpr std::uint32_t Parts[] = {ToolField, MatteField, TextureField, GrainField, BlendField, FogField};
    if (style.isCommand()) return;
    std::wstring list;
    for (const std::uint32_t field : Parts) {
        if (!(style.activeFields & field)) continue;
        const bool speaksForItself = field == BlendField;
        const std::wstring label = speaksForItself ? L"" : StyleFieldName(field) + L": ";
        list += (list.empty() ? L"" : L", ") + label + StyleFieldSummary(style, field);
    }
    if (!list.empty()) line(list);

    const SettingsStore store(&style);
    const auto writeFile = [&](std::uint32_t field, const wchar_t* section) {
        const std::wstring path = store.getPath(section, L"Filename", L"");
        if ((style.activeFields & field) && !path.empty()) line(ShownPath(path, style.location()));
    };
    if (style.toolMode() == ToolMode::Brush) writeFile(ToolField, L"Brush");
    if (style.toolMode() == ToolMode::Cutout) writeFile(ToolField, L"Cutout");
    writeFile(TextureField, L"Texture");
    writeFile(GrainField, L"Grain");
    if (!style.tags().empty()) line(style.tagsText());
}

void WriteItem(StyleItem& item, int indent, const LineOutput& line, unsigned options) {
    // indent mustn't be negative, since it becomes an unsigned length; so a category's level has
    // to be 1 or more.
    const std::wstring blanks(indent, L' ');
    line(blanks + item.name());
    if ((options & ListDescriptions) && !item.description().empty())
        line(blanks + L"    " + item.description());
    if ((options & ListURLs) && !item.url().empty()) line(blanks + L"    " + item.url());
}

void WriteCategories(const std::vector<Zuv::Handle<StyleCat>>& categories, const LineOutput& line,
                     unsigned options) {
    for (const auto& category : categories) {
        // Level 1 starts at the margin and level 2 at 8 blanks, in line with the styles of the
        // level 1 category above it.
        WriteItem(*category, Step * (category->level() - 1), line, options);
        for (const auto& style : category->styles()) StyleSummaryText(*style, line, options);
        WriteCategories(category->categories(), line, options);
    }
}

}  // namespace

std::wstring StyleFieldName(std::uint32_t field) {
    constexpr std::uint32_t FirstName = 10601;
    // field must be a single bit, whose position picks the message: 8 is bit 3 and gives 10604.
    return Zuv::MessageText(FirstName + std::countr_zero(field));
}

std::wstring StyleCommandText(int command) {
    constexpr std::uint32_t FirstCommand = 10761;
    constexpr int Count = 13;
    // Commands count from 1, so 1 gives message 10761 and 13 gives 10773.
    return command < 1 || command > Count ? std::wstring() : Zuv::MessageText(FirstCommand + command - 1);
}

std::wstring StyleFieldSummary(TsvStyle& style, std::uint32_t field) {
    const ToolState& state = style.toolState();
    switch (field) {
        case ToolField: {
            const bool showsEffect =
                (style.activeFields & EffectField) && state.effectType > EffectType::Paint;
            return showsEffect ? state.toolText + L" : " + state.effectText : state.toolText;
        }
        case MatteField:
            return state.locksText;
        case EffectField:
            return state.effectText;
        case ColourField:
            return state.resultText;
        case TextureField:
            return state.textureText;
        case GrainField:
            return state.grainText;
        case BlendField:
            return state.blendText + L' ' + std::to_wstring(state.fade) + L'%';
        case FogField:
            return state.fogText;
        default:
            return {};
    }
}

void StyleSummaryText(TsvStyle& style, const LineOutput& line, unsigned options) {
    const int indent = style.parentCategory() ? Step * style.parentCategory()->level() : 0;
    WriteItem(style, indent, line, options);
    // Field lines go 4 blanks deeper than the name: for a style in a level 2 category, 20 after
    // 16.
    if (options & ListFields)
        WriteFields(style, [&](const std::wstring& text) { line(std::wstring(indent + 4, L' ') + text); });
}

std::wstring StyleInfoText(TsvStyle& style) {
    std::wstring info;
    WriteFields(style, [&](const std::wstring& text) { info += (info.empty() ? L"" : L"\n") + text; });
    return info;
}

void WriteStyleLibraryListing(StyleLib& library, const LineOutput& line, unsigned options) {
    WriteItem(library, 0, line, options);
    if (!library.location().empty()) {
        line(library.location());
        line(Platform::modificationDateText(Zuv::PathFromText(library.location())));
    }
    line(L"");
    WriteCategories(library.categories(), line, options);
}
