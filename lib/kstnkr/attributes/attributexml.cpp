/*
 * Writes an attribute as an element with one child for each value, and fills an attribute again
 * from such elements. When reading, getXML sets name and type, childElement hands each value to a
 * small reader that adds it, and endElement stores the result. Links are written as paths of
 * numbers. On the way back a link gets no address: its path waits in a LinkAnnotation, and the
 * attribute joins the loader's unresolved links.
 */
#include <algorithm>
#include <iterator>

#include "kstnkr/attributes/krattribute.h"
#include "kstnkr/xml/loader.h"
#include "kstnkr/xml/values.h"

// Attributes as XML elements.

namespace Zuv {
namespace {

// The element that each type's values stand in, and the power of ten that they are written with.
constexpr struct {
    // The rows stand in the order of KRAttribute::Type: writing takes the type as the index, and
    // reading takes the index of the row found as the type.
    const wchar_t* element;
    int power;
} valueElements[] = {
    {L"TextValue", 0},    {L"WordValue", 0},    {L"DoubleValue", 0}, {L"SingleValue", 0},
    {L"IntegerValue", 0}, {L"LengthValue", -4}, {L"AreaValue", -8},  {L"VolumeValue", -12},
    {L"DateValue", 0},    {L"URLValue", 0},     {L"LinkValue", 0},
};

}  // namespace

void KRAttribute::xmlData(XMLWriter& writer) const {
    writer.quarkAttribute(L"Mnemonic", mnemonic());
    writer.enumAttribute(L"Type", attType(), attributeTypeNames);
    // An unknown type has no row in the table, so just its name and type are written.
    if (attType() > Link || count() == 0) return;
    if (attType() == Link) {
        for (const std::size_t i : linksToWrite()) xmlLink(writer, i);
        return;
    }
    const auto& [name, power] = valueElements[attType()];
    // For a text size() is 1, while count() is its number of characters, so a text gives one
    // element and a list gives one for each value.
    for (std::size_t i = 0; i < size(); ++i) {
        const XMLWriter::Element value(writer, name);
        switch (attType()) {
            case Text:
                writer.text(text());
                break;
            case URL:
                writer.attribute(L"Value", text());
                break;
            case Words:
                writer.unsignedAttribute(L"Value", word(i));
                break;
            case Integer:
                writer.signedAttribute(L"Value", integer(i));
                break;
            default:
                writer.doubleAttribute(L"Value", doubleValue(i), power);
        }
    }
}

namespace {

const wchar_t* pathElementOf(const LinkEntry& link) {  // null for a free one
    // From the narrowest kind to the widest: an object link has the bits of a layer link as well
    // and would otherwise be written as LayerRef.
    if (link.is(PrimitiveLink)) return L"PrimitiveRef";
    if (link.is(ObjectLink)) return L"ObjectRef";
    if (link.is(LayerLikeLink)) return L"LayerLikeRef";
    return link.is(LayerLink) ? L"LayerRef" : nullptr;
}

// The point bit is left out on both sides because a link that is being read gets it only with its
// Point child, after this has been asked. is(JustificationLink) would still say no then.
bool isJustification(const LinkEntry& link) {
    constexpr std::uint32_t text = JustificationLink & ~std::uint32_t{HasPoint};
    return (link.geometry & ~std::uint32_t{HasPoint}) == text;
}

}  // namespace

void KRAttribute::xmlLink(XMLWriter& writer, std::size_t i) const {
    const AttributeLink link = this->link(i);
    const XMLWriter::Element value(writer, L"LinkValue");
    // The name doesn't tell about the point, as the Point child does that: 0x4000405D is looked up
    // as 0x4000405C.
    writer.enumAttribute(L"Geometry", link.geometry & ~std::uint32_t{HasPoint}, linkGeometryNames);
    if (link.is(JustificationLink))
        writer.enumAttribute(L"Justification", link.index, textJustificationNames);
    // A justification lies in index too, but its bits share none with AnyIndex, so it isn't
    // written a second time as a number.
    if (link.hasIndex()) writer.unsignedAttribute(L"IndexWithinPrimitive", link.index);
    if (link.hasDistance()) writer.doubleAttribute(L"DistanceAlong", link.distance, LengthPower);
    if (link.is(PrimitiveLink)) writer.unsignedAttribute(L"PriToObjLevels", link.levels);
    if (link.is(HasPoint)) WritePoint(writer, link.point);
    const wchar_t* const element = pathElementOf(link);
    if (!element) return;

    const PriLinkPath path = pathOf(i);
    // From the outside in: layer 5, nested assembly 3, object 7 and primitive 2 give 5 3 7 2.
    // Reading relies on the last one or two being the object and the primitive.
    std::vector<std::int32_t> numbers{path.layer.layer()};
    numbers.insert(numbers.end(), path.layer.nested().begin(), path.layer.nested().end());
    if (link.is(ObjectLink)) numbers.push_back(path.object.pod());
    if (link.is(PrimitiveLink)) numbers.push_back(path.primitive.pod());
    WriteLinkPath(writer, element, numbers);
}

// The whole attribute is replaced by an empty one of the same document, so values added before
// this are lost. Name and type must be known before the first value, since the add methods check
// the type.
void KRAttribute::getXML(const XMLR::Element& element) {
    Quark name;
    std::int32_t type = NoType;
    element.require(L"Mnemonic", element.optionalAttribute(L"Mnemonic", name));
    element.require(L"Type", element.optionalEnum(L"Type", attributeTypeNames, type));
    *this = KRAttribute(ptr_.document(), name, Type(type));
}

namespace {

class TextValue final : public KRXMLRec {
public:
    TextValue(KRAttribute& attribute, bool isURL) : attribute_(attribute), isURL_(isURL) {}

    bool valid() const override { return true; }
    const wchar_t* xmlName() const override { return isURL_ ? L"URLValue" : L"TextValue"; }
    void xmlData(XMLWriter&) const override {}
    void getXML(const XMLR::Element& element) override {
        if (isURL_) element.require(L"Value", element.optionalAttribute(L"Value", text_));
    }
    void characters(KSTNLoader&, std::wstring_view text) override {  // which may come in pieces
        if (!isURL_) text_ += text;
    }
    // Set only here, when all pieces are together, because setText replaces what is there and
    // doesn't append.
    void endElement(KSTNLoader&) override { attribute_.setText(text_); }

private:
    KRAttribute& attribute_;
    bool isURL_;
    std::wstring text_;
};

// A link, whose target will be found by its path.
class LinkValue final : public KRXMLRec {
public:
    explicit LinkValue(KRAttribute& attribute) : attribute_(attribute) {}

    // A link with a target needs a path, and a free one must not have any.
    bool valid() const override { return link_.is(LayerLink) == !path_.empty(); }
    const wchar_t* xmlName() const override { return L"LinkValue"; }
    void xmlData(XMLWriter&) const override {}
    void getXML(const XMLR::Element& element) override;
    std::unique_ptr<KRXMLRec> childElement(KSTNLoader&, const XMLR::Element& element) override;
    void endElement(KSTNLoader&) override;

private:
    KRAttribute& attribute_;
    LinkEntry link_;
    std::vector<std::int32_t> path_;
};

// Geometry comes first, as it decides which of the other attributes are looked for and which of
// them must be there.
void LinkValue::getXML(const XMLR::Element& element) {
    std::int32_t geometry = 0, justification = 0;
    element.require(L"Geometry", element.optionalEnum(L"Geometry", linkGeometryNames, geometry));
    link_.geometry = static_cast<std::uint32_t>(geometry);
    if (isJustification(link_) &&
        element.optionalEnum(L"Justification", textJustificationNames, justification))
        link_.index = static_cast<std::uint32_t>(justification);
    if (link_.hasIndex())
        element.require(L"IndexWithinPrimitive",
                        element.optionalUnsigned(L"IndexWithinPrimitive", link_.index));
    if (link_.hasDistance())
        element.require(L"DistanceAlong",
                        element.optionalAttribute(L"DistanceAlong", link_.distance, LengthPower));
    // May be missing: levels then stays 0, which means the object that the primitive is in.
    if (link_.is(PrimitiveLink)) element.optionalUnsigned(L"PriToObjLevels", link_.levels);
}

// A point goes with any kind of link. The path must stand in the element that belongs to the
// geometry, so an ObjectRef within a link to a layer is refused. The readers keep a pointer to
// this one and write into it, so it has to outlive them.
std::unique_ptr<KRXMLRec> LinkValue::childElement(KSTNLoader&, const XMLR::Element& element) {
    const std::wstring tag = element.tagName();
    if (tag == L"Point")
        return XMLR::ReadPoint([this](const Point<3>& p) {
            link_.geometry |= HasPoint;
            link_.point = p;
        });
    const wchar_t* const expected = pathElementOf(link_);
    if (!expected || tag != expected) return nullptr;
    return XMLR::ReadLinkPath(
        expected, [this](std::span<const std::int32_t> path) { path_.assign(path.begin(), path.end()); });
}

void LinkValue::endElement(KSTNLoader&) {
    // How many numbers follow those of the layer or assembly. At least one must be left for the
    // layer, so a primitive link needs three or more.
    const std::size_t further = link_.is(PrimitiveLink) ? 2 : link_.is(ObjectLink) ? 1 : 0;
    if (link_.is(LayerLink) && path_.size() <= further) throw ZuvError(L"Link with an incomplete path");
    // The numbers as paths are stored: how many lead to the layer or assembly, then all of them.
    std::vector<std::int32_t> words{static_cast<std::int32_t>(path_.size() - further)};
    words.insert(words.end(), path_.begin(), path_.end());
    // Zeros stand for the object and primitive that the link doesn't name. A layer path 5 becomes
    // 1 5 0 0, the object path 5 7 becomes 1 5 7 0, and the primitive path 5 3 7 2 becomes 2 5 3 7
    // 2 without any filling.
    words.resize(path_.size() + 1 + 2 - further);
    LinkWords rest = words;
    const PriLinkPath path = link_.is(LayerLink) ? PriLinkPath::read(rest) : PriLinkPath();

    const KRPtrBase& record = attribute_.krPtr();
    // Link and path are added together, so the path at place i belongs to link i. A free link adds
    // an empty path to keep the two in step.
    attribute_.addLink({link_, record.document()});
    Handle<DMS2::Annotation> annotation = record.annotation(LinkAnnotation::Key());
    if (!annotation) record.addAnnotation(annotation = MakeHandle<LinkAnnotation>());
    dynamic_cast<LinkAnnotation&>(*annotation).paths.push_back(path);
}

}  // namespace

std::unique_ptr<KRXMLRec> KRAttribute::childElement(KSTNLoader&, const XMLR::Element& element) {
    using XMLR::Value;
    // One row for each power of ten, from 0 down to -12 in steps of four.
    static constexpr Field real[][1] = {{{L"Value", 0, Field::Double}},
                                        {{L"Value", 0, Field::Double, Field::Always, {}, -4}},
                                        {{L"Value", 0, Field::Double, Field::Always, {}, -8}},
                                        {{L"Value", 0, Field::Double, Field::Always, {}, -12}}};
    static constexpr Field word[] = {{L"Value", 0, Field::UInt16}}, integer[] = {{L"Value", 0, Field::Int32}};
    const std::wstring tag = element.tagName();
    const auto kind =
        std::ranges::find(valueElements, tag, [](const auto& row) { return std::wstring_view(row.element); });
    if (kind == std::end(valueElements)) return nullptr;
    // The tag picks the reader, not the attribute's type. Where the two don't go together, as a
    // WordValue in a text, the add method throws.
    switch (kind - valueElements) {
        case Text:
        case URL:
            return std::make_unique<TextValue>(*this, tag == L"URLValue");
        case Words:
            return std::make_unique<Value<std::uint16_t>>(kind->element, word,
                                                          [this](std::uint16_t value) { addWord(value); });
        case Integer:
            return std::make_unique<Value<std::int32_t>>(kind->element, integer,
                                                         [this](std::int32_t value) { addInteger(value); });
        case Link:
            return std::make_unique<LinkValue>(*this);
        default:
            // The power gives the row: -8 for an area leads to 8 / 4 = 2, the third one.
            return std::make_unique<Value<double>>(kind->element, real[-kind->power / 4],
                                                   [this](double value) { addReal(value); });
    }
}

// The values reach the record only here. A link attribute without links is then erased again, and
// one that has paths is left for the loader to resolve.
void KRAttribute::endElement(KSTNLoader& loader) {
    putmem();
    if (attType() != Link) return;
    if (count() == 0)
        ptr_.erase();
    else if (ptr_.annotation(LinkAnnotation::Key()))
        loader.unresolvedLinks.push_back(ptr_);
}

}  // namespace Zuv
