/*
 * Writes a shader's name and parameters as XML and reads them back. Both directions use the table
 * of shader kinds: the writer finds a row by the parameter's code, the reader by the element's
 * tag, and the row's storage decides how the value is handled. In reading, Shader takes the name
 * and makes a ShaderAttribute for each known element within. That one collects a single parameter
 * from attributes or a nested element, and puts it into the shader when its element ends.
 */
#include "kstnkr/shaders/xmlshader.h"

#include <algorithm>

namespace Zuv {
namespace {

// Two words are enough for reading, because the writer uses no others. A suppressed parameter is
// written as Invisible and so comes back as Invisible.
constexpr EnumEntry visibilityWords[] = {{L"Visible", MATTRIBUTE::Visible},
                                         {L"Invisible", MATTRIBUTE::Invisible}};

// A value is written either as an attribute of the open element or, for points, vectors, colours
// and extents, by the writer function for that type.
void writeValue(XMLWriter& writer, const ShaderKind& kind, const MATTRIBUTE& attribute) {
    switch (kind.storage) {
        case ShaderKind::Real:
            writer.doubleAttribute(L"Value", attribute.number());
            return writer.enumAttribute(L"Units", attribute.second, kind.words);
        case ShaderKind::Date:
            return writer.doubleAttribute(L"Value", attribute.number());
        case ShaderKind::Integer:
        case ShaderKind::Unsigned:
            // The number is kept as a double. 64 bits have room for the signed range as well as
            // for unsigned values up to 4294967295.
            return writer.signedAttribute(L"Value", static_cast<std::int64_t>(attribute.number()));
        case ShaderKind::Name:
            return writer.fileAttribute(L"Value", attribute.file ? attribute.file.text() : L"", 0);
        case ShaderKind::Flag:
            return writer.boolAttribute(L"Value", attribute.flag());
        case ShaderKind::Position:
            return WritePoint(writer, attribute.point(), 0);
        case ShaderKind::Direction:
            return WriteVector(writer, attribute.vector());
        case ShaderKind::Colour:
            return WriteColourRGB(writer, attribute.colour());
        case ShaderKind::Bounds:
            return WriteExtent(writer, attribute.bounds(), 0);
        default:
            // A kind without an omitted value gives an empty optional, which equals no integer, so
            // its value is written. For a detail, 3 writes nothing and 4 writes High.
            if (attribute.integer() != kind.unwritten())
                writer.enumAttribute(L"Value", attribute.integer(), kind.words);
    }
}

}  // namespace

void WriteShader(XMLWriter& writer, const SHADER& shader) {
    writer.quarkAttribute(L"Name", shader.name);
    for (const MATTRIBUTE& attribute : shader.attributes) {
        const ShaderKind* const kind = FindShaderKind(attribute.kind);
        // Parameters of an unknown kind have no element name to be written under, and temporarily
        // hidden ones aren't kept in XML.
        if (!kind || attribute.visibility == MATTRIBUTE::InvisibleTemp) continue;
        const XMLWriter::Element element(writer, kind->element);
        writer.quarkAttribute(L"Name", attribute.name);
        writer.attribute(L"Visibility",
                         attribute.visibility == MATTRIBUTE::Visible ? L"Visible" : L"Invisible");
        writeValue(writer, *kind, attribute);
    }
}

namespace XMLR {
namespace {

// Reads one parameter. The element's tag has already chosen the kind, so it can't change while
// reading.
class ShaderAttribute final : public KRXMLRec {
public:
    ShaderAttribute(const ShaderKind& kind, SHADER& shader) : kind_(kind), shader_(shader) {
        attribute_.kind = kind.code;
    }

    bool valid() const override { return true; }
    const wchar_t* xmlName() const override { return kind_.element; }
    void xmlData(XMLWriter&) const override {}

    void getXML(const Element& element) override {
        // The name is required, since put() gets nothing else that tells this parameter from
        // another of the same kind.
        element.require(L"Name", element.optionalAttribute(L"Name", attribute_.name));
        element.optionalEnum(L"Visibility", visibilityWords, attribute_.visibility);
        readValue(element);
    }

    Reader childElement(KSTNLoader&, const Element& element) override {
        const std::wstring tag = element.tagName();
        // The setter holds a pointer to this object, so this object must still be there when the
        // nested reader hands over its value.
        const auto set = [this](const auto& value) { attribute_.set(value); };
        // Storage and tag must both fit: a Point within a parameter that holds a colour gets no
        // reader.
        if (kind_.storage == ShaderKind::Position && tag == L"Point") return ReadPoint(set, 0);
        if (kind_.storage == ShaderKind::Direction && tag == L"Vector") return ReadVector(set);
        if (kind_.storage == ShaderKind::Colour && tag == L"ColourRGB") return ReadColourRGB(set);
        if (kind_.storage == ShaderKind::Bounds && tag == L"Extent") return ReadExtent(set, 0);
        return nullptr;
    }
    // The parameter is put into the shader here and not in getXML, because a nested value arrives
    // after the attributes have been read.
    void endElement(KSTNLoader&) override { shader_.put(attribute_); }

private:
    void readValue(const Element& element) {
        constexpr const wchar_t* name = L"Value";
        // Starts from the value that the writer leaves out, such as 3 for a detail, or from 0 for
        // kinds without one.
        std::int32_t integer = kind_.unwritten().value_or(0);
        std::uint32_t count = 0;
        // Stays true for kinds that have their value in a nested element or may omit it, so that
        // the check at the end doesn't ask for the attribute.
        bool flag = false, isThere = true;
        double& number = attribute_.numbers[0];
        switch (kind_.storage) {
            case ShaderKind::Real:
                // The unit is read first, and the number is then read as for a date.
                element.optionalEnum(L"Units", kind_.words, attribute_.second);
                [[fallthrough]];
            case ShaderKind::Date:
                isThere = element.optionalAttribute(name, number, 0);
                break;
            case ShaderKind::Integer:
                isThere = element.optionalSigned(name, integer);
                number = integer;
                break;
            case ShaderKind::Unsigned:
                isThere = element.optionalUnsigned(name, count);
                number = count;
                break;
            case ShaderKind::Flag:
                isThere = element.optionalAttribute(name, flag);
                number = flag;
                break;
            case ShaderKind::Name: {
                std::wstring path;
                isThere = element.optionalFileAttribute(name, path, 0);
                attribute_.file = Quark(path);
                break;
            }
            case ShaderKind::Position:
            case ShaderKind::Direction:
            case ShaderKind::Colour:
            case ShaderKind::Bounds:
                break;  // an element within
            default:
                // The result isn't kept in isThere, because a missing attribute is allowed here
                // and leaves the starting value.
                element.optionalEnum(name, kind_.words, integer);
                number = integer;
        }
        element.require(name, isThere);
    }

    const ShaderKind& kind_;
    SHADER& shader_;
    MATTRIBUTE attribute_;
};

// Reads the shader element itself. It fills the caller's shader directly, so that must outlive
// this reader.
class Shader final : public KRXMLRec {
public:
    Shader(std::wstring tag, SHADER& shader) : tag_(std::move(tag)), shader_(shader) {}

    bool valid() const override { return true; }
    const wchar_t* xmlName() const override { return tag_.c_str(); }
    void xmlData(XMLWriter& writer) const override { WriteShader(writer, shader_); }
    void getXML(const Element& element) override {
        // Reading replaces the parameters. Without this, those from before would stay among the
        // new ones.
        shader_.attributes.clear();
        element.require(L"Name", element.optionalAttribute(L"Name", shader_.name));
    }
    Reader childElement(KSTNLoader&, const Element& element) override {
        // An element that names no known kind gets a null reader.
        const ShaderKind* const kind = FindShaderKind(element.tagName());
        return kind ? std::make_unique<ShaderAttribute>(*kind, shader_) : nullptr;
    }
    void endElement(KSTNLoader&) override {}

private:
    // An own copy, because xmlName() gives out a pointer into it.
    std::wstring tag_;
    SHADER& shader_;
};

}  // namespace

Reader ReadShader(std::wstring tag, SHADER& shader) {
    return std::make_unique<Shader>(std::move(tag), shader);
}

}  // namespace XMLR
}  // namespace Zuv
