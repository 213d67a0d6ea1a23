/*
 * Translates between words and numbers by walking small constant tables from the front. WordOf and
 * CodeOf read the same rows in opposite directions, so one new row serves both. A miss comes back
 * as null or as an empty optional, and the caller decides what to do about it.
 */
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

// The XML form writes words where records hold numbers.
namespace Zuv {

// The tables below point at string literals, so a name that WordOf returns from them stays valid
// for the whole run.
struct EnumEntry {
    const wchar_t* name;
    std::int32_t code;
};
using EnumTable = std::span<const EnumEntry>;  // the first row that fits counts, either way

// The code comes in with 64 bits so that a larger number isn't cut down to one that fits:
// 0x100000002 would otherwise turn into 2 and pass for ByAngle in smoothTypeNames. Check for null
// before making a std::wstring of the result.
constexpr const wchar_t* WordOf(EnumTable table, std::int64_t code) {  // null when there is none
    for (const EnumEntry& entry : table)
        if (entry.code == code) return entry.name;
    return nullptr;
}
// The match is exact, including case, so "byangle" finds nothing. The optional is needed because 0
// is a proper code, such as that of ByInteraction, and couldn't also mean a miss.
constexpr std::optional<std::int32_t> CodeOf(EnumTable table, std::wstring_view word) {
    for (const EnumEntry& entry : table)
        if (entry.name == word) return entry.code;
    return std::nullopt;
}

// Solids and photos.
inline constexpr EnumEntry smoothTypeNames[] = {{L"ByAngle", 2}, {L"ByInteraction", 0}, {L"ByGeneration", 1}};
// The words "0" and "1" are not their own codes: "0" has code 1 and "1" has code 2. Reading such a
// word as a number would give the wrong code.
inline constexpr EnumEntry photoTransparencyNames[] = {{L"Alpha", 0}, {L"0", 1}, {L"1", 2}};

// Attributes. A link's geometry has all bits of the kind that it refines: (geometry & kind) == kind.
inline constexpr EnumEntry attributeTypeNames[] = {
    {L"Text", 0}, {L"Words", 1},  {L"Single", 3}, {L"Double", 2}, {L"Integer", 4}, {L"Length", 5},
    {L"Area", 6}, {L"Volume", 7}, {L"Date", 8},   {L"URL", 9},    {L"Link", 10}};
// Refinement shows in the bits: LineSegmentPosition 0x4000303C holds all of LineSegmentNumber
// 0x4000103C, which holds all of LinePrimitive 0x4000003C. It lacks bit 0x800, so it doesn't
// refine LineVertexNumber. WordOf still compares whole codes, so a mixture of bits without a row
// of its own has no word. A new row needs all bits of its parent and at least one more.
inline constexpr EnumEntry linkGeometryNames[] = {{L"Free", 0x2},
                                                  {L"Layer", 0x4},
                                                  {L"LayerLike", 0x40000004},
                                                  {L"Obj", 0x4000000C},
                                                  {L"Primitive", 0x4000001C},
                                                  {L"LinePrimitive", 0x4000003C},
                                                  {L"TextPrimitive", 0x4000005C},
                                                  {L"ClumpPrimitive", 0x4000009C},
                                                  {L"RasterPrimitive", 0x4000011C},
                                                  {L"OlePrimitive", 0x4000021C},
                                                  {L"PhotoPrimitive", 0x4000041C},
                                                  {L"LineVertexNumber", 0x4000083C},
                                                  {L"LineSegmentNumber", 0x4000103C},
                                                  {L"LineSegmentPosition", 0x4000303C},
                                                  {L"TextJustification", 0x4000405C},
                                                  {L"ClumpVertexNumber", 0x4000809C},
                                                  {L"ClumpEdgeNumber", 0x4001009C},
                                                  {L"ClumpFaceNumber", 0x4002009C},
                                                  {L"ClumpEdgePosition", 0x4005009C},
                                                  {L"ClumpFacePosition", 0x400A009C},
                                                  {L"RasterVertexNumber", 0x4010011C},
                                                  {L"RasterSegmentNumber", 0x4020011C},
                                                  {L"RasterSegmentPosition", 0x4060011C},
                                                  {L"OleVertexNumber", 0x4080021C},
                                                  {L"OleSegmentNumber", 0x4100021C},
                                                  {L"OleSegmentPosition", 0x4300021C},
                                                  {L"PhotoVertexNumber", 0x4400041C},
                                                  {L"PhotoSegmentNumber", 0x4800041C},
                                                  {L"PhotoSegmentPosition", 0x5800041C},
                                                  {L"PhotoContentPosition", 0x6000041C}};

// Texts.
inline constexpr EnumEntry textDirectionNames[] = {
    {L"Horizontal", 0}, {L"VerticalLeftToRight", 2}, {L"VerticalRightToLeft", 1}};
// The code is 3 * row + column, with rows B, C, T and columns L, C, R counted from 0. So TR is 3 *
// 2 + 2 = 8 and CL is 3 * 1 + 0 = 3.
inline constexpr EnumEntry textJustificationNames[] = {{L"TL", 6}, {L"TC", 7}, {L"TR", 8},
                                                       {L"CL", 3}, {L"CC", 4}, {L"CR", 5},
                                                       {L"BL", 0}, {L"BC", 1}, {L"BR", 2}};

// Phases.
inline constexpr EnumEntry phaseOverrideStateNames[] = {{L"Invisible", 0}, {L"Visible", 1}, {L"Hittable", 2}};
// Codes 0 to 2 have the same words as in phaseOverrideStateNames. Editable is in this table alone,
// so WordOf gives null for 3 when it is asked with the override table.
inline constexpr EnumEntry phaseStateNames[] = {
    {L"Invisible", 0}, {L"Visible", 1}, {L"Hittable", 2}, {L"Editable", 3}};

// Views.
inline constexpr EnumEntry viewProjectionNames[] = {
    {L"Orthographic", 0},    {L"Isometric", 1},      {L"Dimetric", 2},  {L"Planometric", 4},
    {L"Cabinet", 5},         {L"Cavalier", 6},       {L"Trimetric", 3}, {L"Perspective-1", 101},
    {L"Perspective-2", 102}, {L"Perspective-3", 103}};
// The codes jump from 0 to 11, so they can't serve as an index into the rows.
inline constexpr EnumEntry viewLinesNames[] = {
    {L"WireLine", 0}, {L"Hide", 11}, {L"HideDotted", 12}, {L"HideShaded", 13}, {L"HideShadedEdges", 14}};
inline constexpr EnumEntry viewSmoothFadeNames[] = {{L"Full", 0}, {L"Partial", 1}, {L"Omit", 2}};
// The digit in the word isn't the code: 2 belongs to "3D", while "2D" has 0.
inline constexpr EnumEntry viewTypeNames[] = {{L"2D", 0}, {L"PrintLayout", 1}, {L"3D", 2}};

}  // namespace Zuv
