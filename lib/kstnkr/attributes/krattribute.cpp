#include "kstnkr/attributes/krattribute.h"

#include <algorithm>
#include <iterator>
#include <stdexcept>

#include "kstnkr/attributes/dependants.h"
#include "kstnkr/records/krprim.h"
#include "kstnkr/records/ownership.h"
#include "kstnkr/xml/loader.h"
#include "kstnkr/xml/values.h"
#include "zuvcore/textwalk.h"
#include "zuvcore/widestring.h"

namespace Zuv {
namespace {

bool isText(KRAttribute::Type type) { return type == KRAttribute::Text || type == KRAttribute::URL; }

// The letter says what the attribute hangs below.
wchar_t letterOf(Quark mnemonic) { return mnemonic ? mnemonic.text()[0] : L'\0'; }

// The record that has the values: that itself, or what it shows of another document.
DMS2::RecordAccess valuesOf(const KRPtrBase& attribute) {
    DMS2::RecordAccess access = attribute.read();
    if (!access.image().get<std::uint8_t>(6)) return access;
    const KRPtrBase source(ConstKSTNDocument::ofNumber(access.image().get<std::uint32_t>(8)),
                           access.image().get<DMS2::Address>(12));
    return source.read();
}

}  // namespace

std::size_t KRAttribute::bytesPerValue(Type type) {
    static constexpr std::uint8_t sizes[] = {4, 2, 8, 4, 4, 8, 8, 8, 8, 4, sizeof(LinkEntry)};
    if (type > Link) throw ZuvError(L"Unknown attribute type");
    return sizes[type];
}

KRAttribute::KRAttribute(const Handle<const ConstKSTNDocument>& document, Quark mnemonic, Type type)
    : KRDMSRec(Image(HeaderSize, AttributeRecord), {document, 0}) {
    data_.put(TypeAt, type);
    StoreName(data_, MnemonicAt, mnemonic);
}

KRAttribute::KRAttribute(const KRPtrBase& record) : KRDMSRec(Image(), record) {
    const bool shown = IsReadonlyAttribute(record);
    const DMS2::RecordAccess access = valuesOf(record);
    const Image& stored = access.image();
    data_ = Image(stored.bytes(0, HeaderSize));
    data_.put(ReadonlyAt, std::uint8_t{shown});
    if (attType() > Link) return;
    const auto values = stored.bytes(HeaderSize, count() * bytesPerValue(attType()));
    values_.assign(values.begin(), values.end());
}

bool KRAttribute::valid() const {
    return FileLayer::current().isValidMnemonic(mnemonic() ? mnemonic().text() : L"");
}

// ---- Values

std::size_t KRAttribute::size() const { return isText(attType()) ? 1 : count(); }

template <class T>
T KRAttribute::value(std::size_t i) const {
    if (i >= count()) throw ZuvError(L"Attribute list index out of range");
    return LoadValue<T>(values_, i * sizeof(T));
}

template <class T>
void KRAttribute::append(const T& value) {
    const auto bytes = std::as_bytes(std::span(&value, 1));
    values_.insert(values_.end(), bytes.begin(), bytes.end());
    data_.put(CountAt, count() + 1);
}

std::uint16_t KRAttribute::word(std::size_t i) const {
    if (attType() != Words) throw ZuvError(L"Not a word attribute");
    return value<std::uint16_t>(i);
}

std::int32_t KRAttribute::integer(std::size_t i) const {
    if (attType() != Integer) throw ZuvError(L"Not an integer attribute");
    return value<std::int32_t>(i);
}

double KRAttribute::doubleValue(std::size_t i) const {
    if (i >= count()) throw ZuvError(L"Attribute list index out of range");
    switch (attType()) {
        case Single:
            return value<float>(i);
        case Double:
        case Length:
        case Area:
        case Volume:
        case Date:
            return value<double>(i);
        default:
            throw ZuvError(L"Attribute is not double valued");
    }
}

AttributeLink KRAttribute::link(std::size_t i) const {
    if (attType() != Link) throw ZuvError(L"Not a link attribute");
    return {value<LinkEntry>(i), ptr_.document()};
}

std::wstring KRAttribute::text() const {
    if (!isText(attType()) || count() == 0) return {};
    return LoadText(values_, 0, count());
}

std::wstring KRAttribute::line(std::size_t n) const {
    const std::wstring text = this->text();
    using Lines = LineIterator<std::wstring::const_iterator>;
    const Lines end(text.end());
    for (Lines line(text.begin(), text.end()); line != end; ++line)
        if (n-- == 0) return *line;
    return {};
}

std::size_t KRAttribute::setText(std::wstring_view text) {
    if (!isText(attType())) throw ZuvError(L"Not a text attribute");
    const std::wstring kept = TrimLineEnd(text);
    const auto bytes = std::as_bytes(std::span(kept.c_str(), kept.size() + 1));
    values_.assign(bytes.begin(), bytes.end());
    data_.put(CountAt, Narrowed<std::uint32_t>(kept.size() + 1));
    return kept.size();
}

void KRAttribute::addWord(std::uint16_t value) {
    if (attType() != Words) throw ZuvError(L"Not a word attribute");
    append(value);
}

void KRAttribute::addInteger(std::int32_t value) {
    if (attType() != Integer) throw ZuvError(L"Not an integer attribute");
    append(value);
}

void KRAttribute::addReal(double value) {
    if (attType() == Single) return append(static_cast<float>(value));
    if (attType() != Double && !(attType() >= Length && attType() <= Date))
        throw ZuvError(L"Attribute is not double valued");
    append(value);
}

void KRAttribute::addLink(const AttributeLink& link) {
    if (attType() != Link) throw ZuvError(L"Not a link attribute");
    if (link.document != ptr_.document()) throw ZuvError(L"Illegal cross-document link attribute");
    append<LinkEntry>(link);
}

// ---- Links

std::set<KRPtrBase> KRAttribute::linkTargets() const {
    std::set<KRPtrBase> targets;
    if (attType() != Link) return targets;
    for (std::size_t i = 0; i < count(); ++i)
        if (const KRPtrBase target = link(i).dependsOn()) targets.insert(target);
    return targets;
}

KRPtrBase KRAttribute::linkOwner() const {
    if (attType() != Link || !ptr_) return {};
    const KRPtrBase parent = ptr_.parent();
    switch (letterOf(mnemonic())) {
        case L'L':
        case L'O':
        case L'W':
            return {};
        case L'P':
            return CheckRecord(parent, KRPrim::Test).parent();
        default:
            return CheckRecord(parent, {0, ObjectLikeBit});
    }
}

// What the owner depends on through its other links, and those of its primitives.
std::set<KRPtrBase> KRAttribute::targetsOfOthers(const KRPtrBase& owner) const {
    std::set<KRPtrBase> targets;
    const auto add = [&](const KRPtrBase& record) {
        for (const KRPtrBase& attribute : record.children(AttributeChildren))
            if (attribute != ptr_) targets.merge(KRAttribute(attribute).linkTargets());
    };
    add(owner);
    if (owner.isA(ObjectBit))
        for (const KRPtrBase& prim : owner.children(OrdinaryChildren)) add(prim);
    return targets;
}

namespace {

std::set<KRPtrBase> without(const std::set<KRPtrBase>& all, const std::set<KRPtrBase>& some) {
    std::set<KRPtrBase> rest;
    std::ranges::set_difference(all, some, std::inserter(rest, rest.end()));
    return rest;
}

}  // namespace

// ---- Storing

bool IsReadonlyAttribute(const KRPtrBase& attribute) {
    return attribute.read().image().get<std::uint8_t>(6) != 0;
}

KRPtrBase findAttribute(const KRPtrBase& parent, Quark mnemonic) {
    for (const KRPtrBase& attribute : parent.children(AttributeChildren))
        if (LoadName(valuesOf(attribute).image(), 16) == mnemonic) return attribute;
    return {};
}

void CheckAttributesWritable(const KRPtrBase& record) {
    switch (record.type()) {
        case WindowRecord:
        case LayerRecord:
        case OcdRecord:
        case InstanceObjectRecord:
        case InstanceAssemblyRecord:
            return;
    }
    if (!record.isA(RecordClass(PrimitiveBit | ObjectLikeBit)) || krNewRecord(record)->isReadonly())
        throw ReadonlyRecord();
}

void KRAttribute::checkSuitable(const KRPtrBase& parent) const {
    const auto suits = [&] {
        switch (letterOf(mnemonic())) {
            case L'L':
                return parent.isA(LayerRecord);
            case L'O':
                return parent.isA(OcdRecord);
            case L'P':
                return parent.isA(PrimitiveBit);
            case L'W':
                return parent.isA(WindowRecord) || parent.isA(WindowPhotoRecord);
            default:
                return parent.isA(ObjectLikeBit);
        }
    };
    if (!suits()) throw ZuvError(L"Unsuitable parent for attribute applicability");
}

Image KRAttribute::storedImage() const {
    if (attType() > Link) throw ZuvError(L"Unknown attribute type");
    Image image = data_;
    image.resize(HeaderSize + values_.size());
    image.put(0, static_cast<std::uint32_t>(image.size()));
    std::ranges::copy(values_, image.bytes().begin() + HeaderSize);
    return image;
}

void KRAttribute::putmem() {
    const KRPtrBase owner = linkOwner();
    std::set<KRPtrBase> before;
    if (owner) before = KRAttribute(ptr_).linkTargets();
    data_.put(ReadonlyAt, std::uint8_t{0});
    const Image image = storedImage();
    data_ = Image(image.bytes(0, HeaderSize));
    ptr_.putData(image);
    if (!owner) return;
    const std::set<KRPtrBase> after = linkTargets();
    addDependantToAll(without(after, before), owner);
    removeDependantFromAll(without(without(before, after), targetsOfOthers(owner)), owner);
}

KRPtrBase KRAttribute::recreateImp(const KRPtrBase& parent) {
    CheckRecord(parent, KRAttributable::Test);
    CheckAttributesWritable(parent);
    checkSuitable(parent);
    const auto paths = ptr_ && attType() == Link ? ptr_.annotation(LinkAnnotation::Key()) : nullptr;
    data_.put(ReadonlyAt, std::uint8_t{0});
    const Image image = storedImage();
    data_ = Image(image.bytes(0, HeaderSize));
    ptr_ = parent.createChild(AttributeChildren, 0, image);
    if (paths) ptr_.addAnnotation(paths);
    if (const KRPtrBase owner = linkOwner()) addDependantToAll(linkTargets(), owner);
    return ptr_;
}

void KRAttribute::moveTo(const KRPtrBase& record) {
    if (record != ptr_) {
        CheckAttributesWritable(record.parent());
        ptr_ = record;
    }
    putmem();
}

void KRAttribute::preEraseImp() {
    if (const KRPtrBase owner = linkOwner())
        removeDependantFromAll(without(linkTargets(), targetsOfOthers(owner)), owner);
}

// ---- Raw form

void KRAttribute::putRaw(KSTNFile::Writer& writer) const {
    if (attType() == Link) return putRawLinks(writer);
    if (count() == 0) return;
    const std::size_t bytes = count() * bytesPerValue(attType());
    const wchar_t letter = letterOf(mnemonic());
    const bool many = bytes > 1600;
    std::uint16_t tag = attType() <= Length ? 'n' : 'o';
    if (letter == L'P') tag = 'o';
    if (letter == L'W' || attType() == URL) tag = 'p';
    writer.beginRecord(many ? 'q' : tag);
    writer.put(attType());
    if (many)
        writer.put(count());
    else
        writer.put(static_cast<std::uint16_t>(count()));
    writer.writeData(mnemonic());
    writer.optionalMark();
    putValues(writer);
    writer.endRecord();
}

void KRAttribute::putValues(KSTNFile::Writer& writer) const {
    if (attType() == Link) throw ZuvError(L"A link attribute cannot be saved here");
    if (isText(attType())) return writer.writeText(text());
    writer.write(values_.data(), values_.size());
}

void KRAttribute::getValues(KSTNFile::Reader& reader, std::uint32_t count) {
    if (attType() == Link) throw ZuvError(L"A link attribute cannot be read here");
    values_.clear();
    data_.put(CountAt, std::uint32_t{0});
    if (attType() > Link) {
        reader.reportCorruption();
        data_.put(TypeAt, Text);
        setText(L"Corrupt");
    } else if (isText(attType())) {
        const std::wstring text = reader.readText(~std::size_t{0});
        if (count > 0 || !text.empty()) setText(text);
    } else {
        const std::size_t size = bytesPerValue(attType());
        std::byte one[8];
        while (this->count() < count && reader.readOptional(one, size)) {
            values_.insert(values_.end(), one, one + size);
            data_.put(CountAt, this->count() + 1);
        }
    }
    data_.put(0, static_cast<std::uint32_t>(HeaderSize + values_.size()));
}

// Links whose target has gone are left out.
std::vector<std::size_t> KRAttribute::linksToWrite() const {
    std::vector<std::size_t> result;
    for (std::size_t i = 0; i < count(); ++i) {
        const AttributeLink link = this->link(i);
        if (!link.is(LayerLink) || link.target == 0 || KRPtrBase(link.document, link.target).exists())
            result.push_back(i);
    }
    return result;
}

PriLinkPath KRAttribute::pathOf(std::size_t i) const {
    const AttributeLink link = this->link(i);
    if (!link.is(LayerLink) || link.target != 0) return link.targetPath();
    const Handle<DMS2::Annotation> annotation = ptr_ ? ptr_.annotation(LinkAnnotation::Key()) : nullptr;
    const auto* paths = dynamic_cast<const LinkAnnotation*>(annotation.get());
    if (!paths || i >= paths->paths.size()) throw ZuvError(L"Should still have annotation if unresolved");
    return paths->paths[i];
}

void KRAttribute::putRawLinks(KSTNFile::Writer& writer) const {
    const std::vector<std::size_t> links = linksToWrite();
    if (links.empty()) return;
    writer.beginRecord('q');
    writer.put(attType());
    writer.put(static_cast<std::uint32_t>(links.size()));
    writer.writeData(mnemonic());
    writer.optionalMark();
    for (const std::size_t i : links) writer.put(std::uint64_t{link(i).geometry});
    for (const std::size_t i : links) writer.put(link(i).point);
    for (const std::size_t i : links) writer.writeData(pathOf(i));
    for (const std::size_t i : links) writer.put(std::uint64_t{link(i).index});
    for (const std::size_t i : links) writer.put(link(i).distance);
    for (const std::size_t i : links) writer.put(link(i).levels);
    writer.endRecord();
}

// ---- XML

namespace {

// The element that each type's values stand in, and the power of ten that they are written with.
constexpr struct {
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
    if (attType() > Link || count() == 0) return;
    if (attType() == Link) {
        for (const std::size_t i : linksToWrite()) xmlLink(writer, i);
        return;
    }
    const auto& [name, power] = valueElements[attType()];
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
    if (link.is(PrimitiveLink)) return L"PrimitiveRef";
    if (link.is(ObjectLink)) return L"ObjectRef";
    if (link.is(LayerLikeLink)) return L"LayerLikeRef";
    return link.is(LayerLink) ? L"LayerRef" : nullptr;
}

bool isJustification(const LinkEntry& link) {
    constexpr std::uint32_t text = JustificationLink & ~std::uint32_t{HasPoint};
    return (link.geometry & ~std::uint32_t{HasPoint}) == text;
}

}  // namespace

void KRAttribute::xmlLink(XMLWriter& writer, std::size_t i) const {
    const AttributeLink link = this->link(i);
    const XMLWriter::Element value(writer, L"LinkValue");
    writer.enumAttribute(L"Geometry", link.geometry & ~std::uint32_t{HasPoint}, linkGeometryNames);
    if (link.is(JustificationLink))
        writer.enumAttribute(L"Justification", link.index, textJustificationNames);
    if (link.hasIndex()) writer.unsignedAttribute(L"IndexWithinPrimitive", link.index);
    if (link.hasDistance()) writer.doubleAttribute(L"DistanceAlong", link.distance, LengthPower);
    if (link.is(PrimitiveLink)) writer.unsignedAttribute(L"PriToObjLevels", link.levels);
    if (link.is(HasPoint)) WritePoint(writer, link.point);
    const wchar_t* const element = pathElementOf(link);
    if (!element) return;

    const PriLinkPath path = pathOf(i);
    std::vector<std::int32_t> numbers{path.layer.layer()};
    numbers.insert(numbers.end(), path.layer.nested().begin(), path.layer.nested().end());
    if (link.is(ObjectLink)) numbers.push_back(path.object.pod());
    if (link.is(PrimitiveLink)) numbers.push_back(path.primitive.pod());
    WriteLinkPath(writer, element, numbers);
}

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
    if (link_.is(PrimitiveLink)) element.optionalUnsigned(L"PriToObjLevels", link_.levels);
}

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
    const std::size_t further = link_.is(PrimitiveLink) ? 2 : link_.is(ObjectLink) ? 1 : 0;
    if (link_.is(LayerLink) && path_.size() <= further) throw ZuvError(L"Link with an incomplete path");
    // The numbers as paths are stored: how many lead to the layer or assembly, then all of them.
    std::vector<std::int32_t> words{static_cast<std::int32_t>(path_.size() - further)};
    words.insert(words.end(), path_.begin(), path_.end());
    words.resize(path_.size() + 1 + 2 - further);
    LinkWords rest = words;
    const PriLinkPath path = link_.is(LayerLink) ? PriLinkPath::read(rest) : PriLinkPath();

    const KRPtrBase& record = attribute_.krPtr();
    attribute_.addLink({link_, record.document()});
    Handle<DMS2::Annotation> annotation = record.annotation(LinkAnnotation::Key());
    if (!annotation) record.addAnnotation(annotation = MakeHandle<LinkAnnotation>());
    dynamic_cast<LinkAnnotation&>(*annotation).paths.push_back(path);
}

}  // namespace

std::unique_ptr<KRXMLRec> KRAttribute::childElement(KSTNLoader&, const XMLR::Element& element) {
    using XMLR::Value;
    static constexpr Field real[][1] = {{{L"Value", 0, Field::Double}},
                                        {{L"Value", 0, Field::Double, Field::Always, {}, -4}},
                                        {{L"Value", 0, Field::Double, Field::Always, {}, -8}},
                                        {{L"Value", 0, Field::Double, Field::Always, {}, -12}}};
    static constexpr Field word[] = {{L"Value", 0, Field::UInt16}}, integer[] = {{L"Value", 0, Field::Int32}};
    const std::wstring tag = element.tagName();
    const auto kind =
        std::ranges::find(valueElements, tag, [](const auto& row) { return std::wstring_view(row.element); });
    if (kind == std::end(valueElements)) return nullptr;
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
            return std::make_unique<Value<double>>(kind->element, real[-kind->power / 4],
                                                   [this](double value) { addReal(value); });
    }
}

void KRAttribute::endElement(KSTNLoader& loader) {
    putmem();
    if (attType() != Link) return;
    if (count() == 0)
        ptr_.erase();
    else if (ptr_.annotation(LinkAnnotation::Key()))
        loader.unresolvedLinks.push_back(ptr_);
}

}  // namespace Zuv
