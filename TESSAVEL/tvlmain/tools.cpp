/*
 * Holds the fixed tables of tools and effects and the toolbox state that the whole program shares.
 * The finders go through a table row by row and give null for what has no row. StyleFieldsForMode
 * builds on them to tell which style fields go with a tool.
 */
#include "tvlmain/tools.h"

#include <algorithm>

#include "tvlmain/toolboxstate.h"

namespace {

constexpr std::uint32_t Painting = 0xFF, WithoutEffect = Painting & ~EffectField,
                        Placing = WithoutEffect & ~TextureField, LeftByRestore = ColourField | TextureField;

constexpr ToolRow tools[] = {
    {ToolMode::Brush, 1100, 0, Painting, Painting & ~LeftByRestore},
    {ToolMode::Cutout, 1101, 0, Placing, Placing},
    {ToolMode::Fill, 1247, 802, Painting, Painting & ~LeftByRestore},
    {ToolMode::Painter, 1106, 0, Painting, Painting & ~LeftByRestore},
    {ToolMode::Pan, 10611, 816, ToolField, ToolField},
    {ToolMode::Zoom, 10612, 817, ToolField, ToolField},
    {ToolMode::Pen, 1219, 801, Painting, Painting & ~LeftByRestore},
    {ToolMode::MultiFill, 1228, 804, WithoutEffect, WithoutEffect & ~LeftByRestore},
    {ToolMode::Stamp, 1123, 0, Painting, Painting & ~LeftByRestore},
    {ToolMode::Light, 1124, 846, WithoutEffect, WithoutEffect},
    {ToolMode::MultiCutout, 1125, 840, Placing, Placing},
};

constexpr EffectRow effects[] = {
    {EffectType::Paint, 1, 0, 1200, 0},          {EffectType::Edge, 3, 2013, 1201, 843},
    {EffectType::Construct, 4, 2014, 1202, 844}, {EffectType::Restore, 5, 2011, 1203, 842},
    {EffectType::Filter, 7, 2012, 1205, 841},    {EffectType::Water, 8, 2015, 1214, 845},
};

}  // namespace

std::span<const ToolRow> Tools() { return tools; }
std::span<const EffectRow> Effects() { return effects; }

// The pointer leads into the constant table, so it stays valid, but callers must check it for
// null.
const ToolRow* FindTool(ToolMode mode) {
    const auto* found = std::ranges::find(tools, mode, &ToolRow::mode);
    return found == std::end(tools) ? nullptr : found;
}

const EffectRow* FindEffect(EffectType type) {
    const auto* found = std::ranges::find(effects, type, &EffectRow::type);
    return found == std::end(effects) ? nullptr : found;
}

// While restoring, a brush loses the colour and texture fields, whereas a light keeps the same
// ones. An unknown mode gets only ToolField.
std::uint32_t StyleFieldsForMode(ToolMode mode, bool restore) {
    const ToolRow* tool = FindTool(mode);
    return !tool ? +ToolField : restore ? tool->fieldsWhileRestoring : tool->fields;
}

ToolboxState& Toolbox() {
    // Made with its defaults at the first call; every caller shares it.
    static ToolboxState state;
    return state;
}
