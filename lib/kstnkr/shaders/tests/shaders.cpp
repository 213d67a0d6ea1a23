/*
 * Checks the built-in shader presets, the text form of parameters, the way a shader takes over and
 * merges parameters, and the way through XML and back. The tests compare with fixed counts, names
 * and values, so a change to the catalogue of presets has to be made here too. Small helpers fetch
 * a preset, turn a parameter into text and list names in order. The last test joins the parts: it
 * writes the presets as XML, reads them, applies the preset and expects equal parameters.
 */
#include <gtest/gtest.h>

#include <sstream>

#include "kstnkr/records/filelayer.h"
#include "kstnkr/shaders/shader.h"
#include "kstnkr/shaders/shaderkind.h"
#include "kstnkr/shaders/xmlshader.h"
#include "kstnkr/testing/rawfile.h"
#include "kstnkr/testing/xmlfile.h"

using namespace Zuv;

namespace {

// The round trip through XML goes over this list, so a new shader class is tested there once it is
// added here.
constexpr ShaderClass allKinds[] = {COLOUR_SHADER, REFLECT_SHADER, TRANSP_SHADER,     DISPLACE_SHADER,
                                    BG_SHADER,     FG_SHADER,      LIGHT_SHADER,      TSPACE,
                                    ENV_SHADER,    TONE_SHADER,    POSTPROCESS_SHADER};

// The name must be that of a preset of the kind, since the result of the search is dereferenced
// without a test.
const SHADER& preset(ShaderClass kind, const wchar_t* name) {
    return *MAttr::shaderClassForKind(kind)->find(Quark(name));
}

// Goes through putOn, so the expected strings in the tests fix the readable form to the letter.
std::wstring textOf(const MATTRIBUTE& attribute) {
    std::wostringstream out;
    attribute.putOn(out);
    return out.str();
}

// Keeps the order of the list, so comparing the result checks the order of the presets as well as
// their names.
std::vector<std::wstring> namesOf(const MAttr::AClass& presets) {
    std::vector<std::wstring> names;
    for (const SHADER& preset : presets.list()) names.push_back(preset.name.text());
    return names;
}

}  // namespace

// Counts the presets of a class and then the parameters of all its presets together: the three
// tone presets, for example, have 2 parameters between them.
TEST(ShaderCatalogue, HasThePresetsOfEachKind) {
    const struct {
        ShaderClass kind;
        std::size_t presets, parameters;
    } expected[] = {{COLOUR_SHADER, 39, 388},   {REFLECT_SHADER, 42, 383}, {TRANSP_SHADER, 11, 34},
                    {DISPLACE_SHADER, 46, 404}, {TSPACE, 11, 50},          {FG_SHADER, 8, 45},
                    {BG_SHADER, 10, 30},        {ENV_SHADER, 4, 19},       {LIGHT_SHADER, 13, 194},
                    {TONE_SHADER, 3, 2},        {POSTPROCESS_SHADER, 3, 5}};
    for (const auto& [kind, presets, parameters] : expected) {
        const MAttr::AClass* const found = MAttr::shaderClassForKind(kind);
        EXPECT_EQ(found->list().size(), presets) << kind;
        std::size_t count = 0;
        for (const SHADER& preset : found->list()) {
            EXPECT_EQ(preset.shaderClass(), kind);
            for (const MATTRIBUTE& attribute : preset.attributes) {
                // Each parameter needs a row in the table of kinds, or WriteShader would skip it.
                EXPECT_TRUE(FindShaderKind(attribute.kind));
                ++count;
            }
        }
        EXPECT_EQ(count, parameters) << kind;
    }
    // Numbers that belong to no class give null and not an empty class.
    for (const int none : {0, 5, 13, -1}) EXPECT_FALSE(MAttr::shaderClassForKind(none));
}

// The first parameter has the unit code 3 behind its text FloatDistance, and the detail of 3 is
// the medium one that XML leaves out.
TEST(ShaderCatalogue, GivesParametersTheirDefaults) {
    const SHADER& birch = preset(COLOUR_SHADER, L"birch");
    EXPECT_EQ(birch.id, 15026u);
    EXPECT_EQ(textOf(birch.attributes[0]),
              L"MATTRIBUTE \"pattern scale\" LW\"scale\" Float(5;FloatDistance)");
    EXPECT_EQ(birch.find(Quark(L"wood colour"))->colour().red(), 0.67F);
    EXPECT_EQ(preset(COLOUR_SHADER, L"blue marble").find(Quark(L"detail"))->integer(), 3);
    // Compares addresses: both searches must lead to the same preset object and not to an equal
    // copy.
    EXPECT_EQ(MAttr::shaderClassForKind(COLOUR_SHADER)->findByImplementationName(Quark(L"birch")), &birch);
    EXPECT_FALSE(MAttr::shaderClassForKind(COLOUR_SHADER)->findByImplementationName({}));
}

TEST(ShaderCatalogue, SelectsLightsAndToneOperators) {
    using Names = std::vector<std::wstring>;
    EXPECT_EQ(namesOf(MAttr::sunLightClass()), (Names{L"none", L"sun", L"zuv sun sky"}));
    EXPECT_EQ(namesOf(MAttr::ambientLightClass()), (Names{L"none", L"sky", L"environment", L"ambient"}));
    EXPECT_EQ(namesOf(MAttr::toneOperatorClass()),
              (Names{L"", L"tone contrast scale", L"tone linear ceiling"}));
    // One less than the 13 presets of LIGHT_SHADER.
    EXPECT_EQ(MAttr::lightSourceClass().list().size(), 12u);
    EXPECT_EQ(namesOf(MAttr::basicLightClass()), (Names{L"ambient", L"distant", L"eye"}));
    // In this class colour and intensity are the visible parameters and the others are not.
    for (const SHADER& light : MAttr::basicLightClass().list())
        for (const MATTRIBUTE& attribute : light.attributes) {
            const std::wstring name = attribute.name.text();
            EXPECT_EQ(attribute.visibility == MATTRIBUTE::Visible, name == L"colour" || name == L"intensity");
        }
    // The same light in the full catalogue still shows its shadow type, so the basic class must
    // have changed copies and not the presets themselves.
    EXPECT_EQ(preset(LIGHT_SHADER, L"distant").find(Quark(L"shadow type"))->visibility, MATTRIBUTE::Visible);
}

TEST(MAttribute, WritesItselfForDevelopers) {
    MATTRIBUTE scale(Quark(L"scale factor"), 1, 1.0, 1);
    EXPECT_EQ(textOf(scale), L"MATTRIBUTE \"scale factor\" ID==0 LW\"\" Invisible Float(1;FloatScalar)");
    // With this header the text has no ID, LW or Invisible part, so what follows the name is the
    // value alone. The prefix is cut off by its length, less 1 for the zero that ends the literal.
    const auto value = [](MATTRIBUTE attribute) {
        attribute.setHeader(1, {}, MATTRIBUTE::Visible);
        return textOf(attribute).substr(std::size(L"MATTRIBUTE \"a\" ") - 1);
    };
    const Quark a(L"a");
    // A code above 6 counts as 6, and (6 - 3) * 90 gives 270. Code 3 is no turn.
    EXPECT_EQ(value({a, 12, 9}), L"Rotation90(270)");
    EXPECT_EQ(value({a, 12, 3}), L"Rotation90(0)");
    // Code 8 has a word in XML but none in the readable form, so the type name and the number
    // appear. The detail 77 below is shown in the same way.
    EXPECT_EQ(value({a, 101, 8}), L"IntensityUnits(IntensityUnits_t(8))");
    EXPECT_EQ(value({a, 116, 3}), L"AspectModeView");
    EXPECT_EQ(value({a, 4, 2}), L"1");
    EXPECT_EQ(value({a, 9, 77}), L"Detail(77)");
    // No row has the code 8, so the text says that the kind is unknown.
    EXPECT_EQ(value({a, 8, 1}), L"ShaderAttribute(8)<<<<unknown>>>>\n");
    EXPECT_EQ(value({a, 512, 1}), L"degenerate");
    EXPECT_THROW(value({a, 513, 1}), NotImplemented);
}

// The code is the number of quarter turns plus 3. Angles go to the nearest quarter, with 45 going
// up: 44 gives 3 and 45 gives 4. The sign is kept, so 180 gives 5 but -180 gives 1, and a full
// turn either way is again 3.
TEST(MAttribute, CountsQuarterTurns) {
    const std::pair<double, int> turns[] = {{0, 3},   {44, 3},  {45, 4},   {90, 4},   {180, 5}, {270, 6},
                                            {360, 3}, {-90, 2}, {-180, 1}, {-270, 0}, {-360, 3}};
    for (const auto& [degrees, code] : turns) EXPECT_EQ(rot90Code(degrees), code) << degrees;
}

TEST(Shader, TakesTheParametersOfItsPreset) {
    // There is no document at this address. The pointer is there to be compared, and the shader
    // must not follow it.
    const auto document = reinterpret_cast<const ConstKSTNDocument*>(8);
    SHADER shader(COLOUR_SHADER, document);
    shader.setName(Quark(L"colour blend"));
    EXPECT_EQ(shader.document(), document);
    EXPECT_EQ(shader.find(Quark(L"width"))->number(), 100);  // the preset's is 1, but a picture has its own
    EXPECT_EQ(preset(COLOUR_SHADER, L"colour blend").find(Quark(L"width"))->number(), 1);
    // A name without a preset leaves no parameters behind from the name before.
    shader.setName(Quark(L"no such thing"));
    EXPECT_TRUE(shader.attributes.empty());

    SHADER copy(COLOUR_SHADER);
    copy = shader;
    EXPECT_EQ(copy.document(), document);
    // The shader assigned here has no document, and the target then keeps the one it had.
    copy = SHADER(COLOUR_SHADER);
    EXPECT_EQ(copy.document(), document);
}

// Mode keeps its integer 4, flag turns the boolean 2 into 1, and turn brings 9 down to 6. Text
// can't keep an integer as a real number, so it gets the wanted 5. Old isn't wanted at all: it
// goes to the end with its 8 and is suppressed.
TEST(Shader, KeepsItsValuesWhenAPresetIsApplied) {
    SHADER wanted(BG_SHADER);
    for (const auto& [name, kind] : {std::pair{L"mode", 109}, {L"flag", 109}, {L"turn", 12}, {L"text", 1}})
        wanted.put({Quark(name), kind, 5});
    SHADER shader(BG_SHADER);
    shader.put({Quark(L"mode"), 2, 4});
    shader.put({Quark(L"flag"), 4, 2});
    shader.put({Quark(L"turn"), 12, 9});
    shader.put({Quark(L"text"), 2, 7});  // of another kind
    shader.put({Quark(L"old"), 1, 8});
    shader.mergeFrom(wanted);
    std::vector<double> values;
    for (const MATTRIBUTE& attribute : shader.attributes) values.push_back(attribute.number());
    EXPECT_EQ(values, (std::vector<double>{4, 1, 6, 5, 8}));
    EXPECT_EQ(shader.attributes.back().visibility, MATTRIBUTE::Suppressed);
}

// An old name is replaced when the preset is applied, and the parameters then come from the preset
// with the new name.
TEST(Shader, KnowsNamesOfOlderDrawings) {
    SHADER plane(TSPACE);
    plane.name = Quark(L"z plane");
    plane.applyPreset();
    EXPECT_EQ(plane.name, Quark(L"object z plane"));
    EXPECT_EQ(plane.attributes, preset(TSPACE, L"object z plane").attributes);

    SHADER cube(ENV_SHADER);
    cube.name = Quark(L"fixed distance cube");
    cube.applyPreset();
    EXPECT_EQ(cube.name, Quark(L"cube map"));
    EXPECT_EQ(cube.find(Quark(L"kind"))->integer(), 1);
    // The raw form goes back to the older name, although the shader in memory has the new one.
    MemoryWriter file;
    cube.saveRaw(file);
    EXPECT_EQ(MemoryReader(file.bytes).requiredName(), Quark(L"fixed distance cube"));

    // This class has no preset of that name, so the name and the parameters stay as they were.
    SHADER unknown(TONE_SHADER);
    unknown.name = Quark(L"x plane");
    unknown.put({Quark(L"a"), 1, 8});
    unknown.applyPreset();
    EXPECT_EQ(unknown.name, Quark(L"x plane"));
    EXPECT_EQ(textOf(unknown.attributes[0]), L"MATTRIBUTE \"a\" ID==0 LW\"\" Float(8;FloatUnits(0))");
}

TEST(Shader, ComesBackFromXml) {
    for (const ShaderClass kind : allKinds) {
        for (const SHADER& preset : MAttr::shaderClassForKind(kind)->list()) {
            // The inner block closes the Shader element before the text is taken from the writer.
            MemoryXMLWriter writer(L"Shader");
            {
                const XMLWriter::Element element(writer, L"Shader");
                WriteShader(writer, preset);
            }
            SHADER read(kind);
            KSTNLoader loader;
            ReadXML(writer.utf8(), *XMLR::ReadShader(L"Shader", read), loader);
            // XML holds a parameter's name, visibility, value and unit. What else belongs to it
            // has to come from the preset, so this must run before the comparison.
            read.applyPreset();
            EXPECT_EQ(read.name, preset.name);
            EXPECT_TRUE(read.attributes == preset.attributes)
                << kind << ' ' << WideToUtf8(preset.name.text());
        }
    }
}
