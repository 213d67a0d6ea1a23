/*
 * Keeps a shader's parameters in step with the preset of its name, writes shaders out, and builds
 * the catalogue of presets from the tables. A shader finds its preset through its kind and name:
 * setName takes the preset's values, while applyPreset keeps the shader's own and takes the rest.
 * Names without a preset go to noPreset, which translates older ones. The catalogue makes the list
 * of a kind when it is first asked for and keeps it to the end of the program, and the selections
 * of lights and tone operators are copies from those lists.
 */
#include "kstnkr/shaders/shader.h"

#include <algorithm>
#include <initializer_list>
#include <ostream>
#include <span>
#include <utility>

#include "kstnkr/records/filelayer.h"
#include "kstnkr/shaders/presets.h"
#include "zuvcore/clock.h"

namespace Zuv {

// The kind is not copied, so a shader keeps its own even when the other is of a different one.
SHADER& SHADER::operator=(const SHADER& other) {
    id = other.id;
    name = other.name;
    implementationName = other.implementationName;
    attributes = other.attributes;
    if (!document_) document_ = other.document_;
    return *this;
}

// The pointer leads into the vector, so it holds until an attribute is added or the list is
// replaced.
MATTRIBUTE* SHADER::find(Quark parameter) {
    const auto place = std::ranges::find(attributes, parameter, &MATTRIBUTE::name);
    return place == attributes.end() ? nullptr : &*place;
}

// The whole attribute is replaced, header and all, but its place in the order stays.
void SHADER::put(const MATTRIBUTE& attribute) {
    if (MATTRIBUTE* present = find(attribute.name))
        *present = attribute;
    else
        attributes.push_back(attribute);
}

namespace {

const SHADER* presetOf(const SHADER& shader) {
    const MAttr::AClass* presets = MAttr::shaderClassForKind(shader.shaderClass());
    return presets ? presets->find(shader.name) : nullptr;
}

}  // namespace

// Values set before are lost, unlike with applyPreset.
void SHADER::setName(Quark newName) {
    name = newName;
    attributes.clear();
    if (const SHADER* preset = presetOf(*this)) {
        const ConstKSTNDocument* const own = document_;
        *this = *preset;
        // The assignment would give a shader without a document that of the preset, so its own is
        // put back, null included.
        document_ = own;
    }
    // A picture has a size of its own.
    if (kind_ > DISPLACE_SHADER && kind_ != LIGHT_SHADER) return;
    // Kinds 1 to 4 and LIGHT_SHADER come this far. Pictures of backgrounds and foregrounds are
    // left as the preset has them.
    if (!find(Quark(L"file name"))) return;
    // Only the number changes and the unit stays: a "wrapped image" of 1 by 1 Distance becomes 100
    // by 100.
    for (const wchar_t* side : {L"height", L"width"})
        if (MATTRIBUTE* size = find(Quark(side)); size && size->kind == Presets::Float) size->set(100.0);
}

// The result has the preset's name and order. The preset must not be this shader itself, whose
// attributes are emptied first.
void SHADER::mergeFrom(const SHADER& preset) {
    // The old values are moved out first, because the assignment overwrites the list.
    const std::vector<MATTRIBUTE> before = std::exchange(attributes, {});
    *this = preset;
    for (const MATTRIBUTE& old : before) {
        if (MATTRIBUTE* present = find(old.name)) {
            present->takeValueOf(old);
        } else {
            // What the preset does not know is kept behind its parameters. Suppressed attributes
            // are still saved, so a later merge with a preset that has the name can use the value.
            attributes.push_back(old);
            attributes.back().visibility = MATTRIBUTE::Suppressed;
        }
    }
}

// This and noPreset call each other. That ends because noPreset renames only to names that the
// tables contain.
void SHADER::applyPreset() {
    if (const SHADER* preset = presetOf(*this))
        mergeFrom(*preset);
    else
        noPreset();
}

void SHADER::noPreset() {
    const auto isNamed = [&](const wchar_t* text) { return name == Quark(text); };
    const auto rename = [&](const wchar_t* text) {
        name = Quark(text);
        applyPreset();
    };
    if (kind_ == TSPACE) {
        if (isNamed(L"x plane")) return rename(L"object x plane");
        if (isNamed(L"y plane")) return rename(L"object y plane");
        if (isNamed(L"z plane")) return rename(L"object z plane");
    }
    // The reverse of saveRaw: two stored names become one preset, and "kind" tells them apart.
    if (kind_ == ENV_SHADER && (isNamed(L"image cube") || isNamed(L"fixed distance cube"))) {
        // The value must be in place before the renaming, since the merge carries it over and
        // isNamed would no longer see the old name.
        put({Quark(L"kind"), Presets::EnvKind, isNamed(L"image cube") ? 0.0 : 1.0});
        return rename(L"cube map");
    }
    // With no preset to tell what matters, all parameters are shown.
    for (MATTRIBUTE& attribute : attributes) {
        attribute.id = 0;
        attribute.implementationName = Quark(L"");
        attribute.visibility = MATTRIBUTE::Visible;
    }
}

// The order is name, count, then for each attribute its name, kind, numbers, second and file. Ids,
// renderer names and visibility are not written; applyPreset takes them from the preset again.
void SHADER::saveRaw(KSTNFile::Writer& writer) const {
    Quark stored = name;
    if (kind_ == ENV_SHADER && name == Quark(L"cube map")) {  // as older programs call it
        const MATTRIBUTE* const fixed = find(Quark(L"kind"));
        stored = Quark(fixed && fixed->integer() != 0 ? L"fixed distance cube" : L"image cube");
    }
    writer.writeData(stored);
    // The count and the loop must use the same test, or the count would not match the attributes
    // that follow it.
    const auto isKept = [](const MATTRIBUTE& a) { return a.visibility != MATTRIBUTE::InvisibleTemp; };
    writer.put(static_cast<std::uint32_t>(std::ranges::count_if(attributes, isKept)));
    for (const MATTRIBUTE& attribute : attributes) {
        if (!isKept(attribute)) continue;
        writer.writeData(attribute.name);
        writer.put(attribute.kind);
        writer.put(attribute.numbers);
        writer.put(attribute.second);
        writer.writeData(attribute.file);
    }
}

// A background "image" gives: "image" LW"imageSI" 1 attrs: and then a line for its file name.
void SHADER::dump(std::wostream& out) const {
    const auto quoted = [&](Quark text) { out << L'"' << (text ? text.text() : L"") << L'"'; };
    out << L' ';
    quoted(name);
    if (id == 0) out << L" ID==0";
    if (!presetOf(*this)) out << L" NO_PROTOTYPE";
    if (implementationName != name) {
        out << L" LW";
        quoted(implementationName);
    }
    out << L' ' << attributes.size() << L" attrs:\n";
    for (const MATTRIBUTE& attribute : attributes) attribute.putOn(out << L"   ") << L'\n';
    out << L'\n';
}

SHADER defaultShader(ShaderClass kind, const ConstKSTNDocument* document) {
    SHADER shader(kind, document);
    // The empty name is also that of the first entry in toneOperatorClass().
    shader.setName(Quark(kind == POSTPROCESS_SHADER ? L"" : L"none"));
    return shader;
}

// ---- The catalogue

namespace MAttr {

// A deque does not move its elements when it grows at the end, so the pointers in byName_ and
// those given out stay valid.
SHADER* AClass::addPreset(std::uint32_t id, Quark name, Quark implementation) {
    if (byName_.contains(name)) return nullptr;
    SHADER& preset = presets_.emplace_back(kind_);
    preset.id = id;
    preset.name = name;
    preset.implementationName = implementation ? implementation : name;
    return byName_[name] = &preset;
}

// Null is let through, so the result of a find can be passed on as it is. The copy has attributes
// of its own.
SHADER* AClass::addCopy(const SHADER* preset) {
    SHADER* const copy = preset ? addPreset(preset->id, preset->name, preset->implementationName) : nullptr;
    if (copy) copy->attributes = preset->attributes;
    return copy;
}

const SHADER* AClass::find(Quark name) const {
    const auto found = byName_.find(name);
    return found == byName_.end() ? nullptr : found->second;
}

// Presets may share a renderer's name; the first one added wins.
const SHADER* AClass::findByImplementationName(Quark name) const {
    if (!name) return nullptr;
    const auto place = std::ranges::find(presets_, name, &SHADER::implementationName);
    return place == presets_.end() ? nullptr : &*place;
}

namespace {

MATTRIBUTE attributeOf(const Presets::Row& row) {
    MATTRIBUTE attribute(Quark(row.name), row.kind, row.values[0], row.second);
    // Colours go through Colour, so their numbers are rounded as those of a colour set later are.
    if (row.kind == Presets::ColourKind)
        attribute.set(Colour::fromRGB(row.values[0], row.values[1], row.values[2]));
    else
        std::ranges::copy(row.values, attribute.numbers.begin());
    if (row.kind == Presets::Filename) attribute.file = Quark(L"");
    // The catalogue is built once, so shaders that take this preset later all start from the same
    // time.
    if (row.kind == Presets::DateTime) attribute.set(AbsoluteTimeNow());
    // The word's number replaces the 0 that word() left in the first value.
    if (row.word) attribute.set(*CodeOf(FindShaderKind(row.kind)->texts, row.word));
    attribute.setHeader(row.message, row.implementation ? Quark(row.implementation) : Quark(),
                        row.visible ? MATTRIBUTE::Visible : MATTRIBUTE::Invisible);
    return attribute;
}

// The first row must be a preset, and a name may occur once in a table, because parameters go to
// the preset that addPreset last returned.
const AClass* build(ShaderClass kind, std::span<const Presets::Row> rows) {
    auto* const presets = new AClass(kind);
    SHADER* preset = nullptr;
    for (const Presets::Row& row : rows) {
        if (row.kind == Presets::Preset)
            preset = presets->addPreset(row.message, Quark(row.name),
                                        row.implementation ? Quark(row.implementation) : Quark());
        else
            preset->put(attributeOf(row));
    }
    return presets;
}

// There is one static for each Kind, so the rows are read at the first call and ignored
// afterwards.
template <ShaderClass Kind>
const AClass* presetsOf(std::span<const Presets::Row> rows) {
    static const AClass* const presets = build(Kind, rows);
    return presets;
}

// A "none" of its own, if it has a number, and copies of others by name.
const AClass& selection(ShaderClass kind, const wchar_t* none, std::uint32_t noneId,
                        std::initializer_list<const wchar_t*> names) {
    auto& presets = *new AClass(kind);
    if (none) presets.addPreset(noneId, Quark(none));
    // A name that the full list lacks gives null and is passed over.
    for (const wchar_t* name : names) presets.addCopy(shaderClassForKind(kind)->find(Quark(name)));
    return presets;
}

constexpr std::uint32_t NoneId = 15256;

}  // namespace

// Takes a plain number, so values that are no ShaderClass, such as 5, are allowed and give null.
const AClass* shaderClassForKind(std::int32_t kind) {
    using namespace Presets;
    switch (kind) {
        case COLOUR_SHADER:
            return presetsOf<COLOUR_SHADER>(colourPresets);
        case REFLECT_SHADER:
            return presetsOf<REFLECT_SHADER>(reflectancePresets);
        case TRANSP_SHADER:
            return presetsOf<TRANSP_SHADER>(transparencyPresets);
        case DISPLACE_SHADER:
            return presetsOf<DISPLACE_SHADER>(displacementPresets);
        case BG_SHADER:
            return presetsOf<BG_SHADER>(backgroundPresets);
        case FG_SHADER:
            return presetsOf<FG_SHADER>(foregroundPresets);
        case LIGHT_SHADER:
            return presetsOf<LIGHT_SHADER>(lightPresets);
        case TSPACE:
            return presetsOf<TSPACE>(textureSpacePresets);
        case ENV_SHADER:
            return presetsOf<ENV_SHADER>(environmentPresets);
        case TONE_SHADER:
            return presetsOf<TONE_SHADER>(tonePresets);
        case POSTPROCESS_SHADER:
            return presetsOf<POSTPROCESS_SHADER>(postProcessPresets);
        default:
            return nullptr;
    }
}

const AClass& sunLightClass() {
    static const AClass& presets = selection(LIGHT_SHADER, L"none", NoneId, {L"sun", L"zuv sun sky"});
    return presets;
}

const AClass& ambientLightClass() {
    static const AClass& presets =
        selection(LIGHT_SHADER, L"none", NoneId, {L"sky", L"environment", L"ambient"});
    return presets;
}

// "None" has an empty name and no text number here, unlike in the selections of lights.
const AClass& toneOperatorClass() {
    static const AClass& presets =
        selection(POSTPROCESS_SHADER, L"", 0, {L"tone contrast scale", L"tone linear ceiling"});
    return presets;
}

const AClass& lightSourceClass() {
    // The function in the initialiser runs once, at the first call.
    static const AClass& presets = *[] {
        auto* const lights = new AClass(LIGHT_SHADER);
        for (const SHADER& preset : shaderClassForKind(LIGHT_SHADER)->list())
            if (preset.name != Quark(L"none")) lights->addCopy(&preset);
        return lights;
    }();
    return presets;
}

// The three names must be in the table of lights, as the copies are used without a test. The other
// parameters are hidden but keep their values and are saved with a shader. Since the copies are
// separate, the full list still shows them.
const AClass& basicLightClass() {
    static const AClass& presets = *[] {
        auto* const lights = new AClass(LIGHT_SHADER);
        for (const wchar_t* name : {L"ambient", L"distant", L"eye"}) {
            SHADER* const light = lights->addCopy(shaderClassForKind(LIGHT_SHADER)->find(Quark(name)));
            for (MATTRIBUTE& attribute : light->attributes)
                if (attribute.name != Quark(L"colour") && attribute.name != Quark(L"intensity"))
                    attribute.visibility = MATTRIBUTE::Invisible;
        }
        return lights;
    }();
    return presets;
}

}  // namespace MAttr
}  // namespace Zuv
