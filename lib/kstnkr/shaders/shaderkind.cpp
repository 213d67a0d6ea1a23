/*
 * Holds the constant table that says how a shader parameter of a given kind is stored, what it is
 * called, and which words stand for its values in XML and in the readable form. The word tables
 * come first, and the rows of the main table refer to them, so a number in a word table is the
 * value that is stored. Lookup by code is a binary search that needs the rows in order of code,
 * while lookup by element name goes through them from the front. The XML writer and reader both
 * work from the row found here, so a changed word or omitted value affects both directions at
 * once.
 */
#include "kstnkr/shaders/shaderkind.h"

#include <algorithm>

namespace Zuv {
namespace {

// Words of the XML form. Codes of a rotation are quarter turns from -270 degrees on; half a turn back is
// written for both half turns.
constexpr EnumEntry shaderFloatUnitNames[] = {{L"ShaderFloatDistance", 3}, {L"ShaderFloatArea", 6},
                                              {L"ShaderFloatVolume", 7},   {L"ShaderFloatDegrees", 4},
                                              {L"ShaderFloatRadians", 5},  {L"ShaderFloatScalar", 1},
                                              {L"ShaderFloatFraction", 2}};
// The word Medium is for the value 3, which unwritten() gives for this kind. The XML writer leaves
// that value out, so the word matters for reading files that do spell it out.
constexpr EnumEntry detailNames[] = {{L"None", 0}, {L"VLow", 1},  {L"Low", 2},      {L"Medium", 3},
                                     {L"High", 4}, {L"VHigh", 5}, {L"ExtraHigh", 6}};
// The codes must agree with those of fallOffTexts, which has other words for two of them: 2 is
// Inverse2 here and InverseSquared there.
constexpr EnumEntry fallOffNames[] = {
    {L"Constant", 0}, {L"Inverse", 1}, {L"Inverse2", 2}, {L"ClampedInverse", 3}, {L"ClampedInverse2", 4}};
// DegM180 stands for 1 and also for 5, and its entry for 5 comes ahead of Deg180. A search from
// the front by code thus meets DegM180 for 5, and Deg180 serves only to be read. Changing the
// order of these two entries would change what is written.
constexpr EnumEntry cardinalRotationNames[] = {{L"DegM270", 0}, {L"DegM180", 1}, {L"DegM90", 2},
                                               {L"Deg0", 3},    {L"Deg90", 4},   {L"DegM180", 5},
                                               {L"Deg180", 5},  {L"Deg270", 6}};
constexpr EnumEntry hardSoftNames[] = {{L"Hard", 0}, {L"Soft", 1}, {L"HardWithShadowMap", 2}};
// The order matters as well as the codes: the readable form takes the first eight entries, so NIT,
// code 8, has a word in XML alone. An entry put ahead of it would push another one out of the
// readable form.
constexpr EnumEntry intensityUnitNames[] = {{L"Empirical", 0}, {L"Candela", 1},    {L"KiloCandela", 2},
                                            {L"Lumen", 3},     {L"KiloLumen", 4},  {L"Lux", 5},
                                            {L"KiloLux", 6},   {L"FootCandle", 7}, {L"NIT", 8}};
// The entries aren't in order of code: RepLadder is second but has code 3. Look a word up by its
// code, never by its place in the table.
constexpr EnumEntry replicationNames[] = {
    {L"RepSquares", 0}, {L"RepLadder", 3}, {L"RepHerringbone", 1}, {L"RepFloorboards", 2}};
constexpr EnumEntry brickBondNames[] = {{L"BrickStretcher", 0}, {L"BrickCommon", 1}, {L"BrickFlemish", 2},
                                        {L"BrickEnglish", 3},   {L"BrickStack", 4},  {L"BrickRowlock", 5}};
constexpr EnumEntry sunAutoModeNames[] = {
    {L"SunAutoNone", 0}, {L"SunAutoPosition", 1}, {L"SunAutoIntensity", 2}, {L"SunAutoAll", 3}};
constexpr EnumEntry graniteTypeNames[] = {{L"GraniteTypeSierra", 0},
                                          {L"GraniteTypeBianco", 1},
                                          {L"GraniteTypeDiamond", 2},
                                          {L"GraniteTypeAzalea", 3},
                                          {L"GraniteTypeAuburn", 4}};
constexpr EnumEntry shadowCatchNames[] = {
    {L"ShadowCatchNone", 0}, {L"ShadowCatchAll", 1}, {L"ShadowCatchShadows", 2}};
constexpr EnumEntry roofTileNames[] = {
    {L"RoofTileFlat", 0},    {L"RoofTileScalloped", 1}, {L"RoofTileDiamond", 2}, {L"RoofTileHexagonal", 3},
    {L"RoofTileClassic", 4}, {L"RoofTileEspana", 5},    {L"RoofTileSpanish", 6}, {L"RoofTileRoma", 7}};
// Shared by the kinds 109 and 116. Their readable form takes the first six entries, codes 0 to 5,
// so the two clipped modes, 6 and 7, have words in XML alone and must stay at the end.
constexpr EnumEntry aspectModeNames[] = {{L"AspectModeStretch", 0},        {L"AspectModePreserve", 1},
                                         {L"AspectModeLetterbox", 2},      {L"AspectModeView", 3},
                                         {L"AspectModeCentre", 4},         {L"AspectModeRepeat", 5},
                                         {L"AspectModeStretchClipped", 6}, {L"AspectModePreserveClipped", 7}};
constexpr EnumEntry metalFlakeNames[] = {
    {L"MetalFlakeAluminium", 0}, {L"MetalFlakeSilver", 1}, {L"MetalFlakeGold", 2}};
constexpr EnumEntry roofShingleNames[] = {{L"RoofShinglesRectangular", 0},
                                          {L"RoofShinglesDoubleCastellated", 1},
                                          {L"RoofShinglesTripleSawTooth", 2},
                                          {L"RoofShinglesTripleCurvedSlotTooth", 3}};
constexpr EnumEntry tileShiftAxisNames[] = {{L"TileShiftNone", 0}, {L"TileShiftS", 1}, {L"TileShiftT", 2}};
constexpr EnumEntry scatteringModelNames[] = {{L"ScatteringIsotropic", 0},
                                              {L"ScatteringRayleigh", 1},
                                              {L"ScatteringMIEHazy", 2},
                                              {L"ScatteringMIEMurky", 3},
                                              {L"ScatteringHenyeyGreenstein", 4}};
constexpr EnumEntry skyTypeNames[] = {{L"SkyTypeCIEOvercast", 0},       {L"SkyTypeCIEIntermediate", 1},
                                      {L"SkyTypeCIEClear", 2},          {L"SkyTypeIESNAOvercast", 3},
                                      {L"SkyTypeIESNAIntermediate", 4}, {L"SkyTypeIESNAClear", 5}};
constexpr EnumEntry toneHistogramNames[] = {{L"ToneHistogramLinearCeiling", 0},
                                            {L"ToneHistogramHumanCeiling", 1}};
constexpr EnumEntry toneMethodNames[] = {{L"ToneMethodEmpirical", 0}, {L"ToneMethodPhysical", 1}};
constexpr EnumEntry orientationControlNames[] = {{L"OrientationControlWorldUp", 0},
                                                 {L"OrientationControlCoordPlanes", 1}};
// Here too the place isn't the code: the first entry, EnvFixed, is 1 and the second, EnvInfinite,
// is 0.
constexpr EnumEntry envKindNames[] = {{L"EnvFixed", 1}, {L"EnvInfinite", 0}};
constexpr EnumEntry envMapLayoutNames[] = {{L"EnvMapAuto", 0},    {L"EnvMapHCross", 1},
                                           {L"EnvMapVCross", 2},  {L"EnvMapVstrip", 3},
                                           {L"EnvMapLatLong", 4}, {L"EnvMapAngular", 5}};
constexpr EnumEntry sunSkyTypeNames[] = {{L"SunSkyTypeClear", 0},        {L"SunSkyTypeHazy", 1},
                                         {L"SunSkyTypeIntermediate", 2}, {L"SunSkyTypeOvercast", 3},
                                         {L"SunSkyTypeRedClouds", 4},    {L"SunSkyTypeSodiumGlow", 5}};

// Names in the readable form, where they differ.
constexpr EnumEntry detailTexts[] = {{L"DetNone", 0},     {L"DetVLow", 1}, {L"DetLow", 2},
                                     {L"DetMedium", 3},   {L"DetHigh", 4}, {L"DetVHigh", 5},
                                     {L"DetExtraHigh", 6}};
constexpr EnumEntry fallOffTexts[] = {{L"Constant", 0},
                                      {L"Inverse", 1},
                                      {L"InverseSquared", 2},
                                      {L"ClampedInverse", 3},
                                      {L"ClampedInverseSquared", 4}};
// Same codes as shaderFloatUnitNames, in another order. Neither table has an entry for 0, so a
// number whose unit is 0 has no unit name and is shown with the type name instead, as
// FloatUnits(0).
constexpr EnumEntry floatUnitTexts[] = {{L"FloatScalar", 1},  {L"FloatFraction", 2}, {L"FloatDistance", 3},
                                        {L"FloatDegrees", 4}, {L"FloatRadians", 5},  {L"FloatArea", 6},
                                        {L"FloatVolume", 7}};
// These cover four states, among them -1, so the code can't serve as an index. The XML form has
// its own shorter table with two words.
constexpr EnumEntry visibilityTexts[] = {
    {L"Visible", 1}, {L"Invisible", 0}, {L"InvisibleTemp", -1}, {L"Suppressed", 2}};

// The columns are code, type name, XML element, storage, value type, readable names and XML words.
// A row that stops early has a null value type and empty tables. In row 1 the words name the unit
// and not the number itself. Row 12 has words for XML but none for the readable form, where a
// rotation is shown in degrees. Where both forms use the same names, the row gives the same table
// twice. The codes have gaps, such as 8 and 11, so they can't be used as an index.
constexpr ShaderKind kinds[] = {
    {1, L"FLOAT_ATTRIBUTE", L"ShaderFloat", ShaderKind::Real, L"FloatUnits", floatUnitTexts,
     shaderFloatUnitNames},
    {2, L"INTEGER_ATTRIBUTE", L"ShaderInteger", ShaderKind::Integer},
    {3, L"FILENAME_ATTRIBUTE", L"ShaderFilename", ShaderKind::Name},
    {4, L"BOOLEAN_ATTRIBUTE", L"ShaderBoolean", ShaderKind::Flag},
    {5, L"POINT_ATTRIBUTE", L"ShaderPoint", ShaderKind::Position},
    {6, L"VECTOR_ATTRIBUTE", L"ShaderVector", ShaderKind::Direction},
    {7, L"COLOUR_ATTRIBUTE", L"ShaderColour", ShaderKind::Colour},
    {9, nullptr, L"ShaderDetail", ShaderKind::Byte, L"Detail", detailTexts, detailNames},
    {10, L"FALLOFF_ATTRIBUTE", L"ShaderFallOff", ShaderKind::Byte, L"Falloff", fallOffTexts, fallOffNames},
    {12, L"ROT90_ATTRIBUTE", L"ShaderCardinalRot", ShaderKind::Rotation, nullptr, {}, cardinalRotationNames},
    {100, L"HARDSOFT_ATTRIBUTE", L"ShaderHardSoft", ShaderKind::Word, L"HardSoft", hardSoftNames,
     hardSoftNames},
    {101, L"INTENSITYUNITS_ATTRIBUTE", L"ShaderIntensityUnits", ShaderKind::Units, L"IntensityUnits_t",
     std::span(intensityUnitNames).first(8), intensityUnitNames},
    {102, L"REPLICATION_ATTRIBUTE", L"ShaderReplication", ShaderKind::Word, L"Replication", replicationNames,
     replicationNames},
    {103, L"UNSIGNED_ATTRIBUTE", L"ShaderUnsigned", ShaderKind::Unsigned},
    {104, L"BRICKBOND_ATTRIBUTE", L"ShaderBrickBond", ShaderKind::Word, L"BrickBond", brickBondNames,
     brickBondNames},
    {105, L"SUNAUTOMODE_ATTRIBUTE", L"ShaderSunAutoMode", ShaderKind::Word, L"SunAutoMode", sunAutoModeNames,
     sunAutoModeNames},
    {106, L"GRANITETYPE_ATTRIBUTE", L"ShaderGraniteType", ShaderKind::Word, L"GraniteType", graniteTypeNames,
     graniteTypeNames},
    {107, L"SHADOWCATCH_ATTRIBUTE", L"ShaderShadowCatch", ShaderKind::Word, L"ShadowCatch", shadowCatchNames,
     shadowCatchNames},
    {108, L"ROOFTILEPATTERN_ATTRIBUTE", L"ShaderRoofTilePattern", ShaderKind::Word, L"RoofTilePattern",
     roofTileNames, roofTileNames},
    {109, L"ASPECTMODE_ATTRIBUTE_BG", L"ShaderAspectModeBG", ShaderKind::Word, L"AspectMode",
     std::span(aspectModeNames).first(6), aspectModeNames},
    {110, L"METALFLAKES_ATTRIBUTE", L"ShaderMetalFlakes", ShaderKind::Word, L"MetalFlakes", metalFlakeNames,
     metalFlakeNames},
    {111, L"ROOFSHINGLEPATTERN_ATTRIBUTE", L"ShaderRoofShinglePattern", ShaderKind::Word,
     L"RoofShinglesPattern", roofShingleNames, roofShingleNames},
    {112, L"TILESHIFTAXIS_ATTRIBUTE", L"ShaderTileShiftAxis", ShaderKind::Word, L"TileShiftAxis",
     tileShiftAxisNames, tileShiftAxisNames},
    {113, L"SCATTERINGMODEL_ATTRIBUTE", L"ShaderScatteringModel", ShaderKind::Word, L"ScatteringModel",
     scatteringModelNames, scatteringModelNames},
    {114, L"SKYTYPE_ATTRIBUTE", L"ShaderSkyType", ShaderKind::Word, L"SkyType", skyTypeNames, skyTypeNames},
    {115, L"TONEHISTOGRAM_ATTRIBUTE", L"ShaderToneHistogram", ShaderKind::Word, L"ToneHistogram",
     toneHistogramNames, toneHistogramNames},
    {116, L"ASPECTMODE_ATTRIBUTE_FG", L"ShaderAspectModeFG", ShaderKind::Word, L"AspectMode",
     std::span(aspectModeNames).first(6), aspectModeNames},
    {117, L"TONEMETHOD_ATTRIBUTE", L"ShaderToneMethod", ShaderKind::Word, L"ToneMethod", toneMethodNames,
     toneMethodNames},
    {118, L"ORIENTATIONCONTROL_ATTRIBUTE", L"ShaderOrientationControl", ShaderKind::Word,
     L"OrientationControl", orientationControlNames, orientationControlNames},
    {119, L"ENVKIND_ATTRIBUTE", L"ShaderEnvKind", ShaderKind::Word, L"EnvKind", envKindNames, envKindNames},
    {120, L"ENVMAPLAYOUT_ATTRIBUTE", L"ShaderEnvMapLayout", ShaderKind::Word, L"EnvMapLayout",
     envMapLayoutNames, envMapLayoutNames},
    {121, L"SUNSKYTYPE_ATTRIBUTE", L"ShaderSunSkyType", ShaderKind::Word, L"SunSkyType", sunSkyTypeNames,
     sunSkyTypeNames},
    {512, L"BOUNDS_ATTRIBUTE", L"ShaderBounds", ShaderKind::Bounds},
    {513, L"DATETIME_ATTRIBUTE", L"ShaderDateTime", ShaderKind::Date},
};
// The search by code relies on this order, and a row added in the wrong place stops the build.
// Equal codes would pass the check, and the search would then find the first of them.
static_assert(std::ranges::is_sorted(kinds, {}, &ShaderKind::code));

}  // namespace

// The span refers to the constant table itself, so it stays valid for as long as the program runs.
std::span<const ShaderKind> ShaderKinds() { return kinds; }

// Gives null for a code without a row, which callers use to recognise parameters of an unknown
// kind.
const ShaderKind* FindShaderKind(std::int32_t code) {
    // This finds the first row whose code isn't less than the one wanted, which needn't be a
    // match. For 8 it stops at the row of 9, and for 600 it reaches the end, hence the two tests
    // that follow.
    const auto place = std::ranges::lower_bound(kinds, code, {}, &ShaderKind::code);
    return place != std::end(kinds) && place->code == code ? &*place : nullptr;
}

// The rows aren't sorted by element, so this search tries them in turn. The match is exact,
// including upper and lower case.
const ShaderKind* FindShaderKind(std::wstring_view element) {
    // The view makes this a comparison of text and not of pointers. It needs an element name in
    // each row, unlike the type name, which is null in the row of 9.
    const auto place = std::ranges::find(
        kinds, element, [](const ShaderKind& kind) { return std::wstring_view(kind.element); });
    return place != std::end(kinds) ? &*place : nullptr;
}

// The rule has a direction: kind 109 takes a value of kind 2, but kind 2 doesn't take one of kind
// 109. A kind takes values of its own kind in any case.
bool ShaderKind::takesValueOf(std::int32_t other) const {
    if (other == code) return true;
    // The range also takes in 103, which is a plain unsigned number without words, so that kind
    // accepts an integer too.
    const bool enumerated = code >= 100 && code <= 121, aspectMode = code == 109 || code == 116;
    // An integer fits any kind from 100 to 121, and a flag fits the two aspect modes besides.
    // Kinds 9, 10 and 12 lie outside the range, so they take no integer although they have words.
    return (enumerated && other == 2) || (aspectMode && other == 4);
}

// The writer omits this value and the reader starts from it, so both must get the same answer.
// Another number here would also change the meaning of existing files in which the value is left
// out. For the other kinds there is no such value, and theirs is written whatever it is.
std::optional<std::int32_t> ShaderKind::unwritten() const {
    if (code == 9) return 3;   // medium detail
    if (code == 10) return 0;  // constant
    if (code == 12) return 3;  // not turned
    return std::nullopt;
}

// Names for the readable form, including the states that XML can't tell apart.
EnumTable VisibilityNames() { return visibilityTexts; }

}  // namespace Zuv
