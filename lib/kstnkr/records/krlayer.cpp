/*
 * Implements layers and the OCD records below them, and gathers, orders and erases what belongs to
 * a layer or assembly. In the store, objects and assemblies alike hang below a layer's OCD
 * records; membership in an assembly is a matter of ownership, so it has to be tested record by
 * record. Copying and raw output go from layer to OCD record to object, and skip read-only objects
 * on the way. Erasing a layer goes through EraseMembers, which takes out objects before
 * assemblies.
 */
#include "kstnkr/records/krlayer.h"

#include <algorithm>
#include <ranges>

#include "kstnkr/attributes/krattribute.h"
#include "kstnkr/records/field.h"
#include "kstnkr/records/krobjectlike.h"
#include "kstnkr/records/ocdname.h"
#include "kstnkr/records/ownership.h"
#include "kstnkr/records/recordname.h"
#include "kstnkr/xml/loader.h"
#include "kstnkr/xml/values.h"

namespace Zuv {

// ---- What belongs to a layer or an assembly

std::vector<KRPtrBase> ObjectLikesIn(const KRPtrBase& layerLike) {
    // The whole layer is walked even for an assembly, whose members are not its children in the
    // store. For a layer the ownership test can be left out. The assembly itself is never part of
    // the result.
    const KRPtrBase layer = layerOf(layerLike);
    const bool all = layer == layerLike;
    std::vector<KRPtrBase> result;
    for (const KRPtrBase& ocd : layer.children(OrdinaryChildren))
        for (const KRPtrBase& record : ocd.children(OrdinaryChildren))
            if (record != layerLike && (all || isWithin(record, layerLike))) result.push_back(record);
    return result;
}

namespace {

bool isReadonlyObject(const KRPtrBase& record) {
    return record.read().image().get<std::uint8_t>(ObjectLikeAt::Readonly) != 0;
}

void eraseOwnAttributes(const KRPtrBase& record) {
    for (const KRPtrBase& attribute : record.children(AttributeChildren))
        if (!IsReadonlyAttribute(attribute)) attribute.erase();
}

}  // namespace

// Read-only objects are taken straight out of the store, other objects go through erase, and
// assemblies are put aside until the loop is done. Read-only attributes are left in place.
void EraseMembers(const KRPtrBase& layerLike) {
    eraseOwnAttributes(layerLike);
    std::vector<KRPtrBase> assemblies;
    for (const KRPtrBase& record : ObjectLikesIn(layerLike)) {
        if (isReadonlyObject(record))
            record.eraseFromStore();
        else if (record.isA(ObjectBit))
            record.erase();
        else
            assemblies.push_back(CheckRecord(record, {0, AssemblyBit}));
    }
    std::ranges::sort(assemblies, KRPathLess());
    // The sort puts an owner before its members, so if A holds B, the reversed walk erases B and
    // then A. Only preEraseImp is called: assemblies at any depth are already in the list, so each
    // needs no descent of its own.
    for (const KRPtrBase& assembly : assemblies | std::views::reverse) {  // the innermost first
        eraseOwnAttributes(assembly);
        krNewRecord(assembly)->preEraseImp();
        assembly.eraseFromStore();
    }
}

// Builds each record's path from itself up to the layer, then compares from the layer end. Records
// that no longer exist sort last and count as equal to each other, which keeps the order
// consistent for sorting.
bool KRPathLess::operator()(const KRPtrBase& a, const KRPtrBase& b) const {
    if (!a.exists()) return false;
    if (!b.exists()) return true;
    const auto pathOf = [](KRPtrBase record) {
        std::vector<KRPtrBase> path;
        // A primitive has its parent as the next step of the path; owners are looked up from that
        // parent.
        if (record.isA(PrimitiveBit)) {
            path.push_back(record);
            record = record.parent();
        }
        path.push_back(record);
        if (record.isA(LayerRecord)) return path;
        const std::vector<KRPtrBase> owners = OwnersOf(CheckRecord(record, {0, ObjectLikeBit}));
        path.insert(path.end(), owners.begin(), owners.end());
        return path;
    };
    const std::vector<KRPtrBase> first = pathOf(a), second = pathOf(b);
    // A path that ends first comes first: for an assembly with path {assembly, layer} and its
    // member with {member, assembly, layer}, levels 0 and 1 match, and at level 2 the assembly's
    // path is used up. Testing second before first makes equal paths give false. With depth 1 only
    // the layers are compared.
    for (std::size_t level = 0; depth_ < 0 || level < static_cast<std::size_t>(depth_); ++level) {
        if (level == second.size()) return false;
        if (level == first.size()) return true;
        const KRPtrBase &x = first[first.size() - 1 - level], &y = second[second.size() - 1 - level];
        if (x != y) return x < y;
    }
    return false;
}

// ---- Layers

namespace {

// The places adjoin: 1112 + 128 characters of 4 bytes = 1624, where the GUID starts. Its 37
// characters are the 36 of the usual text form and the closing 0.
constexpr std::size_t LabelAt = 1112, LabelRoom = 128, GuidAt = 1624, GuidRoom = 37;
constexpr std::uint32_t Registered = 1, Owned = 2;

// Shared by xmlData and getXML, so that what is written can be read back under the same names.
constexpr Field layerFields[] = {
    {.name = L"Name", .at = LayerAt::Name, .kind = Field::Text, .room = 257},
    {.name = L"Label", .at = LabelAt, .kind = Field::Text, .presence = Field::Optional, .room = LabelRoom},
    {L"LinkNumber", LayerAt::LinkNumber, Field::Int32},
    {L"HighestObjectLinkNumber", LayerAt::HighestObject, Field::Int32},
};

}  // namespace

KRBody::KRBody() : KRDMSRec(Image(LayerAt::Size, LayerRecord)) {
    data_.put(8, std::uint32_t{1});
    // A zeroed image would hold zeros where the extent belongs, so a new layer is marked as having
    // an unknown one.
    ExtentState unknown;
    unknown.setUnknown();
    unknown.store(data_, LayerAt::Extent);
}

KRBody::KRBody(const KRPtrBase& record) : KRDMSRec(ReadImage(record, LayerAt::Size), record) {}

bool KRBody::valid() const { return krValidName(name()); }
std::wstring KRBody::name() const { return LoadText(data_, LayerAt::Name, 257); }
void KRBody::setName(std::wstring_view name) { StoreText(data_, LayerAt::Name, 257, name); }
LayLinkNum KRBody::layLinkNum() const { return LayLinkNum(data_.get<std::int32_t>(LayerAt::LinkNumber)); }
void KRBody::setLayLinkNum(LayLinkNum number) { data_.put(LayerAt::LinkNumber, number.pod()); }
bool KRBody::isOwned() const { return data_.get<std::uint32_t>(LayerAt::Flags) & Owned; }
ExtentState KRBody::cachedExtent() const { return ExtentState::load(data_, LayerAt::Extent); }

Uuid KRBody::guid() const {
    Uuid id;
    // Text that isn't a valid UUID is never parsed and leaves the id nil.
    if (const std::wstring text = LoadText(data_, GuidAt, GuidRoom); Uuid::isValidText(text)) id.parse(text);
    return id;
}

// Reads the stored layer, so a highest number of 7 gives 8 and stores 8. Another KRBody already
// bound to this layer keeps its old count, and its putmem would write that back.
ObjLinkNum KRBody::nextObjectLinkNumber(const KRPtrBase& layer) {
    KRBody body(layer);
    const auto number = body.data_.get<std::int32_t>(LayerAt::HighestObject) + 1;
    body.data_.put(LayerAt::HighestObject, number);
    body.putmem();
    return ObjLinkNum(number);
}

// The document is told only after the layer is stored, and only about registered layers whose link
// number isn't negative.
KRPtrBase KRBody::recreateIn(const KRPtrBase& parent) {
    recreateImp(parent);
    const bool registered = data_.get<std::uint32_t>(LayerAt::Flags) & Registered;
    if (registered && !layLinkNum().isNegative()) parent.document()->layerAdded(layLinkNum());
    return ptr_;
}

KRPtrBase KRBody::recreate(KSTNLoader& loader, const KRPtrBase& parent) {
    const KRPtrBase source = ptr_;
    // Takes the place of recreateImp for layers. The descendants are then copied below whatever
    // ptr_ is bound to, from the source saved before the call.
    loader.bodyHook(*this, parent);
    recreateDescendants(loader, source);
    return ptr_;
}

void KRBody::recreateDescendants(KSTNLoader& loader, const KRPtrBase& source) {
    CheckRecord(source, Test);
    recreateAttributes(loader, source);
    if (!source) return;
    for (const KRPtrBase& ocd : source.children(OrdinaryChildren)) KROcd(ocd).recreate(loader, ptr_);
}

void KRBody::preEraseImp() {
    // In a mapped document neither notice is given.
    if (ptr_.document()->isMapped()) return;
    ptr_.document()->layerErased(layLinkNum());
    ptr_.document()->noteErasure();
}

// The order of the fields is the format: getRaw reads them in the same sequence, so both must
// change together. A layer that isn't stored writes the whole space as its extent.
void KRBody::putRaw(KSTNFile::Writer& writer) const {
    writer.beginRecord(LayerRecord);
    writer.put(layLinkNum().pod());
    writer.put(data_.get<std::int32_t>(LayerAt::HighestObject));
    writer.writeText(name());
    writer.writeText(LoadText(data_, LabelAt, LabelRoom));
    writer.writeText(LoadText(data_, GuidAt, GuidRoom));
    writer.put(ptr_ ? cachedExtent().extent() : Extent<3>::wholeSpace);
    writer.endRecord();
}

void KRBody::getRaw(KSTNFile::Reader& reader) {
    reader.beginRecord();
    setLayLinkNum(LayLinkNum(reader.get<std::int32_t>()));
    data_.put(LayerAt::HighestObject, reader.get<std::int32_t>());
    setName(reader.readText(257));
    StoreText(data_, LabelAt, LabelRoom, reader.readText(LabelRoom));
    StoreText(data_, GuidAt, GuidRoom, reader.readText(GuidRoom));
    Extent<3> extent;
    // If the extent is absent, the one in data_ stays; in a newly made layer that is the unknown
    // one.
    if (reader.readOptional(&extent, sizeof extent)) ExtentState(extent).store(data_, LayerAt::Extent);
    reader.endRecord();
}

void KRBody::putRawDescendants(const KRWriter& writer) const {
    putRawAttributes(writer);
    for (const KRPtrBase& ocd : writer.children(ptr_, OrdinaryChildren)) KROcd(ocd).putRawTree(writer);
}

void KRBody::xmlData(XMLWriter& writer) const {
    WriteFields(writer, layerFields, data_);
    if (const Uuid id = guid(); !id.isNull()) writer.attribute(L"GUID", id.toString());
    if (ptr_) WriteExtent(writer, cachedExtent().extent());
}

// Invalid GUID text is stored as empty, so guid() gives nil. Without the attribute, the text
// already in data_ stays.
void KRBody::getXML(const XMLR::Element& element) {
    ReadFields(element, layerFields, data_);
    std::wstring id;
    if (element.optionalAttribute(L"GUID", id))
        StoreText(data_, GuidAt, GuidRoom, Uuid::isValidText(id) ? id : L"");
}

// ---- OCD records

namespace {

constexpr std::size_t OcdNameAt = 8, LongestOcdName = 256;

}  // namespace

KROcd::KROcd(std::wstring_view name) { setName(name); }
KROcd::KROcd(const KRPtrBase& record) : KRDMSRec(record.read().image(), record) {}

std::wstring KROcd::name() const {
    // The record has no fixed size; the room for the name follows from its length. "Wall" takes 8
    // + 5 * 4 = 28 bytes, which gives room 5 again.
    return LoadText(data_, OcdNameAt, (data_.size() - OcdNameAt) / sizeof(wchar_t));
}

void KROcd::setName(std::wstring_view name) {
    name = name.substr(0, LongestOcdName);
    // The size depends on the name, so the image is built anew, with its length and type set by
    // the constructor. The extra character is the closing 0 that StoreText needs room for.
    data_ = Image(OcdNameAt + (name.size() + 1) * sizeof(wchar_t), OcdRecord);
    StoreText(data_, OcdNameAt, name.size() + 1, name);
}

bool KROcd::valid() const { return name() == ocdCanonicalName(name()); }

// Attributes are copied before the objects, and read-only objects are left out, as they are in raw
// output.
void KROcd::recreateDescendants(KSTNLoader& loader, const KRPtrBase& source) {
    CheckRecord(source, Test);
    recreateAttributes(loader, source);
    if (!source) return;
    for (const KRPtrBase& record : source.children(OrdinaryChildren))
        if (!isReadonlyObject(record))
            krNewRecord(CheckRecord(record, {0, ObjectLikeBit}))->recreate(loader, ptr_);
}

void KROcd::preEraseDescendants() {
    EraseChildren(ptr_, AttributeChildren);
    EraseChildren(ptr_, OrdinaryChildren);
}

void KROcd::putRaw(KSTNFile::Writer& writer) const {
    writer.beginRecord(OcdRecord);
    writer.writeText(name());
    writer.endRecord();
}

// An empty record without attributes is left out too, since all_of holds for no members. The test
// looks at all stored members, not at the writer's choice, so a record can be written although the
// writer wants none of its objects.
void KROcd::putRawTree(const KRWriter& writer) const {
    const auto members = ptr_.children(OrdinaryChildren);
    if (ptr_.hasChildren(AttributeChildren) || !std::ranges::all_of(members, isReadonlyObject))
        KRDMSRec::putRawTree(writer);
}

void KROcd::putRawDescendants(const KRWriter& writer) const {
    putRawAttributes(writer);
    for (const KRPtrBase& record : writer.children(ptr_, OrdinaryChildren))
        if (!isReadonlyObject(record)) krNewRecord(record)->putRawTree(writer);
}

void KROcd::xmlData(XMLWriter& writer) const { writer.attribute(L"Name", name()); }

void KROcd::getXML(const XMLR::Element& element) {
    std::wstring name;
    // optionalAttribute fills name and tells whether it was there; require gets that answer before
    // setName uses the text.
    element.require(L"Name", element.optionalAttribute(L"Name", name));
    setName(name);
}

}  // namespace Zuv
