#pragma once

#include <cstdint>
#include <span>

// The tools and effects of the program, with all that is known of them without a window: a row each in
// tools.cpp. Their panels are named in tessavel/tools/tools.cpp.

// What a stroke is made with. Styles and settings store these numbers. 2011 to 2015 are taken, too: they are
// the help pages of effects. So is 2018: see TextsNumber.
enum class ToolMode : int {
    None = 0,
    Brush = 2001,
    Cutout = 2002,
    Fill = 2003,
    Painter = 2004,
    Pan = 2005,
    Zoom = 2006,
    ColourPick = 2007,  // for the moment: the tool before it comes back
    Pen = 2008,
    MultiFill = 2009,
    Stamp = 2010,
    Light = 2016,
    MultiCutout = 2017,
};
// Texts are placed by the cutout tool, but have a help page and styles of their own.
inline constexpr int TextsNumber = 2018;

// What the stroke does to the picture. All but plain paint are laid with brush, fill, pen or stamp. 9 and 10
// are taken, too: lists of styles ask by them for textures and grains.
enum class EffectType : int { None = 0, Paint = 1, Edge, Construct, Restore, Filter, Water };

// The groups of settings that a style holds and that applying it changes.
enum StyleField : std::uint32_t {
    ToolField = 0x1,
    MatteField = 0x2,
    EffectField = 0x4,
    ColourField = 0x8,
    TextureField = 0x10,
    GrainField = 0x20,
    BlendField = 0x40,
    FogField = 0x80,
    ThumbnailFileField = 0x100,  // no settings: the style's own picture
    AllStyleFields = 0x1FF,
};

struct ToolRow {
    ToolMode mode;
    std::uint32_t name;    // message
    int icon;              // of the resources; 0: the mark that it makes shows it
    std::uint32_t fields;  // StyleFields that it works with,
    std::uint32_t fieldsWhileRestoring;

    bool paints() const { return fields != ToolField; }
    bool onlyLooks() const { return !paints(); }
    bool placesCutouts() const { return mode == ToolMode::Cutout || mode == ToolMode::MultiCutout; }
};

struct EffectRow {
    EffectType type;
    int storedCode;  // in the "ToolState" of styles
    int page;        // the number of its help page, among those of the tools
    std::uint32_t name;
    int icon;
};

std::span<const ToolRow> Tools();
std::span<const EffectRow> Effects();
const ToolRow* FindTool(ToolMode mode);  // null for a number that is no tool
const EffectRow* FindEffect(EffectType type);

// What the rows say of the tool with that number. No to all for one that has no row.
inline bool IsPaintingTool(ToolMode mode) {
    const ToolRow* tool = FindTool(mode);
    return tool && tool->paints();
}
inline bool OnlyLooks(ToolMode mode) {
    const ToolRow* tool = FindTool(mode);
    return tool && tool->onlyLooks();
}
inline bool PlacesCutouts(ToolMode mode) {
    const ToolRow* tool = FindTool(mode);
    return tool && tool->placesCutouts();
}

// The fields that a tool works with. While the restore effect is on it leaves colour and texture alone.
std::uint32_t StyleFieldsForMode(ToolMode mode, bool restore);
