/*
 * Lists what is directly in a container: its categories first, then its styles, each group sorted
 * by name. passes decides which styles a filter lets through; categories aren't filtered.
 */
#include "tessavel/stylebrowser/collectitems.h"

#include <algorithm>

#include "tvlmain/brush/stampstorage.h"
#include "tvlmain/styles/settingsstore.h"
#include "tvlmain/styles/stylelib.h"
#include "zuvcore/widestring.h"

namespace {

constexpr int StampFilter = int(ToolMode::Stamp);

int storedType(TsvStyle& style, const wchar_t* tool, int standard) {
    return SettingsStore(&style).getInt(tool, L"Type", standard);
}

// Brushes that put down stamps show with the stamp.
bool isStampBrush(TsvStyle& style) { return IsStampAsBrush(SettingsStore(&style)); }

bool passes(TsvStyle& style, int filter) {
    if (filter == 0) return true;
    if (style.isCommand()) return false;
    const ToolState& state = style.toolState();
    // Here and below, a setting counts only when its field is active in the style.
    if (filter == TextureFilter) return (style.activeFields & TextureField) && state.textureOn;
    if (filter == GrainFilter)
        return (style.activeFields & GrainField) && state.grainMode != 0 && state.grainMode != -1;

    const auto effect = style.activeFields & EffectField ? state.effectType : EffectType::Paint;
    // Effects are tried before tools: a style with an effect other than Paint shows under that
    // effect and not under its tool.
    if (FindEffect(EffectType(filter))) return int(effect) == filter;
    if (effect != EffectType::Paint) return false;

    const int tool = style.activeFields & ToolField ? int(style.toolMode()) : 0;
    if (filter == int(ToolMode::Brush)) return tool == filter && !isStampBrush(style);
    if (filter == StampFilter) return tool == filter || (tool == int(ToolMode::Brush) && isStampBrush(style));
    // The stored type tells the two filters apart: type 1 passes for TextsNumber (true == true)
    // but not for Cutout (true == false). With no type stored, the 0 goes with Cutout.
    if (filter == int(ToolMode::Cutout) || filter == TextsNumber)
        return tool == int(ToolMode::Cutout) &&
               (storedType(style, L"Cutout", 0) == 1) == (filter == TextsNumber);
    return tool == filter;
}

template <class Items>
void append(StyleItems& all, const Items& items, int filter) {
    std::vector<std::pair<std::wstring, Zuv::Handle<StyleItem>>> named;
    for (const auto& item : items) {
        if constexpr (std::is_same_v<Items, std::vector<Zuv::Handle<TsvStyle>>>)
            if (!passes(*item, filter)) continue;
        named.emplace_back(item->name(), item);
    }
    // Stable, so items whose names compare equal keep the order they had in the container.
    std::ranges::stable_sort(named,
                             [](const auto& a, const auto& b) { return Zuv::Collate(a.first, b.first) < 0; });
    for (auto& entry : named) all.push_back(std::move(entry.second));
}

}  // namespace

StyleItems CollectItems(const StyleItem& container, Listed what, int filter) {
    StyleItems items;
    const auto* const category =
        container.kind == StyleItem::Category ? static_cast<const StyleCat*>(&container) : nullptr;
    if (what != Listed::Styles) {
        if (category)
            append(items, category->categories(), 0);
        else if (container.kind == StyleItem::Library)
            append(items, static_cast<const StyleLib&>(container).categories(), 0);
    }
    // Styles are taken from categories only, so asking a library for just its styles gives an
    // empty list.
    if (what != Listed::Categories && category) append(items, category->styles(), filter);
    return items;
}
