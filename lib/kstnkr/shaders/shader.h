#pragma once

#include <cstdint>
#include <deque>
#include <iosfwd>
#include <map>
#include <vector>

#include "kstnkr/shaders/mattribute.h"

namespace Zuv {

class ConstKSTNDocument;
namespace KSTNFile {
class Writer;
}

enum ShaderClass : std::int32_t {
    COLOUR_SHADER = 1,
    REFLECT_SHADER = 2,
    TRANSP_SHADER = 3,
    DISPLACE_SHADER = 4,
    BG_SHADER = 6,
    FG_SHADER = 7,
    LIGHT_SHADER = 8,
    TSPACE = 9,
    ENV_SHADER = 10,
    TONE_SHADER = 11,
    POSTPROCESS_SHADER = 12,
};

// How something looks, or what lights or surrounds it: the name of a preset, and parameters of one's own.
class SHADER {
public:
    std::uint32_t id = 0;  // of the preset
    Quark name, implementationName;
    std::vector<MATTRIBUTE> attributes;  // as the preset orders them

    explicit SHADER(ShaderClass kind, const ConstKSTNDocument* document = nullptr)
        : kind_(kind), document_(document) {}
    // The kind stays, and the document, if it has one.
    SHADER(const SHADER&) = default;
    SHADER& operator=(const SHADER& other);

    ShaderClass shaderClass() const { return kind_; }
    const ConstKSTNDocument* document() const { return document_; }
    void setDocument(const ConstKSTNDocument* document) { document_ = document; }

    MATTRIBUTE* find(Quark parameter);
    const MATTRIBUTE* find(Quark parameter) const { return const_cast<SHADER*>(this)->find(parameter); }
    void put(const MATTRIBUTE& attribute);  // in place of the one with that name, or at the end

    void setName(Quark name);              // with the parameters of that preset, or without any
    void mergeFrom(const SHADER& preset);  // its parameters, with the values that this one has
    void applyPreset();                    // merges from that of its name; noPreset if there is none
    void noPreset();                       // names of older drawings become those of today

    void saveRaw(KSTNFile::Writer& writer) const;
    void dump(std::wostream& out) const;  // for developers

private:
    ShaderClass kind_;
    const ConstKSTNDocument* document_;
};

SHADER defaultShader(ShaderClass kind, const ConstKSTNDocument* document);

namespace MAttr {

// The presets of one kind. The lists below are built when they are first asked for, and never change.
class AClass {
public:
    explicit AClass(ShaderClass kind) : kind_(kind) {}

    // Null, and no change, when there is one of that name.
    SHADER* addPreset(std::uint32_t id, Quark name, Quark implementation = {});
    SHADER* addCopy(const SHADER* preset);

    const SHADER* find(Quark name) const;
    const SHADER* findByImplementationName(Quark name) const;
    const std::deque<SHADER>& list() const { return presets_; }  // in the order in which they were added

private:
    ShaderClass kind_;
    std::deque<SHADER> presets_;
    std::map<Quark, SHADER*, QuarkLess> byName_;
};

const AClass* shaderClassForKind(std::int32_t kind);  // null for no kind

// Selections of lights and tone operators
const AClass& sunLightClass();
const AClass& ambientLightClass();
const AClass& toneOperatorClass();
const AClass& lightSourceClass();
const AClass& basicLightClass();  // with nothing to set but colour and intensity

}  // namespace MAttr
}  // namespace Zuv
