/*
 * Holds the records that stand in a layer: plain objects, plain assemblies and instances. A record
 * is worked on as bytes, data_, at fixed offsets, while ptr_ names its place in the store; setters
 * change just the bytes, until putmem stores them. When XML is loaded, getXML and childElement
 * fill the bytes and endElement puts them. A copy goes through recreate, which calls the loader's
 * hook for the record and then sees to what hangs below it. putRaw and xmlData write the result
 * out.
 */
#include "kstnkr/records/krobjectlike.h"

#include <cmath>
#include <stdexcept>

#include "kstnkr/attributes/krattribute.h"
#include "kstnkr/clumps/xmlclump.h"
#include "kstnkr/records/field.h"
#include "kstnkr/records/krlayer.h"
#include "kstnkr/records/krprim.h"
#include "kstnkr/records/recordname.h"
#include "kstnkr/records/stylenames.h"
#include "kstnkr/xml/loader.h"
#include "kstnkr/xml/values.h"

namespace Zuv {

KRObjectLike::KRObjectLike(std::size_t size, RecordType type) : KRDMSRec(Image(size, type)) {
    ExtentState().store(data_, ObjectLikeAt::Extent);
    setFlagByte(1);
    setAxes({});
}

bool KRObjectLike::valid() const {
    if (scale() < 1e-9 || scale() > 1e8) return false;
    const Quark style = LoadName(data_, ObjectLikeAt::Objectstyle);
    return !style || krValidName(style.text());
}

// The store parent is the OCD record, and above that is the layer. The Parent field isn't used, as
// it may name an assembly.
bool KRObjectLike::isInNegativeLayer() const { return KRBody(ptr_.parent().parent()).isInNegativeLayer(); }
bool KRObjectLike::isOwned() const { return KRBody(ptr_.parent().parent()).isOwned(); }

ExtentState KRObjectLike::extentState(const KRPtrBase& objectLike) {
    if (!objectLike) throw std::logic_error("Null KRPtr in KRObjectLike::extentState");
    return ExtentState::load(CheckRecord(objectLike, Test).read().image(), ObjectLikeAt::Extent);
}

// ---- Where it stands

ObjectAxes KRObjectLike::placement() const {
    ObjectAxes axes = this->axes();
    if (axes.scale > 0) return axes;
    // Swaps the negative scale for a half turn about the second axis. Negating two columns leaves
    // the determinant at 1, so the matrix is still a rotation and can be given as angles. No turn
    // with scale -2 becomes diag(-1, 1, -1) with scale 2.
    Matrix<3> turn = AnglesToMatrix(axes.angles);
    for (int row = 0; row < 3; ++row) {
        turn[row][0] = -turn[row][0];
        turn[row][2] = -turn[row][2];
    }
    if (const auto angles = MatrixToAngles(turn)) axes.angles = *angles;
    axes.scale = -axes.scale;
    return axes;
}

// ---- What it belongs to

KRPtrBase KRObjectLike::parentAssembly() const {
    return ptr_.at(data_.get<DMS2::Address>(ObjectLikeAt::Parent));
}

LayLinkPath KRObjectLike::parentAssemblyPath() const {
    const KRPtrBase parent = parentAssembly();
    return !parent || !parent.exists() || !parent.isA(AssemblyBit) ? LayLinkPath() : layLinkPathOf(parent);
}

ObjLinkPath KRObjectLike::objLinkPath() const { return {layLinkPathOf(parentAssembly()), linkNumber()}; }
std::wstring KRObjectLike::ocdName() const { return KROcd(ptr_.parent()).name(); }

void KRObjectLike::placeIn(const KRPtrBase& layerLike) {
    // Instance assemblies and read-only ones take no new members. For a layer isA ends the test
    // early, as the Readonly offset belongs to object-like records.
    if (layerLike.isA(AssemblyBit) &&
        (layerLike.isA(InstanceBit) || layerLike.read().image().get<std::uint8_t>(ObjectLikeAt::Readonly)))
        throw ReadonlyRecord();
    // Called while data_ still names the old parent. The new one then stands in data_ alone until
    // putmem.
    FileLayer::current().flag_bod_modified(*this);
    data_.put(ObjectLikeAt::Parent, layerLike.address());
}

// ---- Style

Quark KRObjectLike::objectstyle() const { return LoadName(properties(), ObjectLikeAt::Objectstyle); }
void KRObjectLike::setObjectstyle(Quark style) { StoreName(data_, ObjectLikeAt::Objectstyle, style); }

std::unique_ptr<KRObjectLike> KRObjectLike::emptyClone() const {
    std::unique_ptr<KRObjectLike> clone;
    // For an instance these are the bytes of what it shows, which give the clone its styles and
    // numbers. Link number, axes and flag byte below are the instance's own.
    const Image own = properties();
    if (recordTypeFlags(type()) & ObjectBit) {
        auto object = std::make_unique<KRPlainObject>();
        for (const std::size_t at :
             {KRPlainObject::HighestPrimitiveAt, KRPlainObject::LightstyleAt, KRPlainObject::FlagsAt})
            object->data_.put(at, own.get<std::uint32_t>(at));
        clone = std::move(object);
    } else {
        clone = std::make_unique<KRPlainAssembly>();
    }
    clone->setLinkNumber(linkNumber());
    clone->setAxes(axes());
    clone->setFlagByte(flagByte());
    clone->setObjectstyle(LoadName(own, ObjectLikeAt::Objectstyle));
    return clone;
}

// ---- Storing

void KRObjectLike::endElement(KSTNLoader&) {
    extentState(ptr_).store(data_, ObjectLikeAt::Extent);  // its primitives have widened it meanwhile
    putmem();
}

void KRObjectLike::putmem() {
    // An instance may be put even when its Readonly byte is set. Both checks come before putData,
    // so a refused record leaves the store as it was.
    const bool instance = recordTypeFlags(type()) & InstanceBit;
    if (!instance && isReadonly()) throw ReadonlyRecord();
    if (!axes().isFinite()) throw std::runtime_error("corrupt axes");
    ptr_.putData(data_);
}

KRPtrBase KRObjectLike::recreateImp(const KRPtrBase& ocd) {
    CheckRecord(ocd, {OcdRecord, 0});
    // The copy starts directly in the layer, whatever assembly the source stood in; recreate gives
    // that path to the loader.
    data_.put(ObjectLikeAt::Parent, ocd.parent().address());
    if (!(recordTypeFlags(type()) & InstanceBit)) {
        // The primitives are recreated later, so the extent starts afresh for them to widen.
        // Readonly is cleared because putmem would refuse the copy otherwise.
        ExtentState().store(data_, ObjectLikeAt::Extent);
        data_.put(ObjectLikeAt::Readonly, std::uint8_t{0});
    }
    return KRDMSRec::recreateImp(ocd);
}

KRPtrBase KRObjectLike::recreate(KSTNLoader& loader, const KRPtrBase& ocd) {
    // Both are taken before the hook, because afterwards ptr_ serves as the new owner and source
    // as the old one. A record that was never stored has no source, so its path is empty.
    const KRPtrBase source = ptr_;
    const LayLinkPath assembly = source ? layLinkPathOf(parentAssembly()) : LayLinkPath();
    loader.objectHook(*this, CheckRecord(ocd, {OcdRecord, 0}), assembly);
    recreateDescendants(loader, source);
    return ptr_;
}

// ---- Raw form

void KRObjectLike::writeRawPlacement(KSTNFile::Writer& writer) const {
    // Takes axes() and not placement(), so a negative scale is kept.
    const ObjectAxes at = axes();
    writer.put(at.origin);
    writer.put(at.angles);
    writer.put(at.scale);
}

void KRObjectLike::writeRawParent(KSTNFile::Writer& writer) const {
    if (!ptr_) return;
    if (const LayLinkPath path = parentAssemblyPath(); path != LayLinkPath()) writer.writeData(path);
}

// ---- XML

namespace {

// The path of numbers that leads to the assembly: the layer's comes first.
std::unique_ptr<KRXMLRec> readParentAssembly(const KRPtrBase& record, LayLinkPath& path, KSTNLoader& loader) {
    // Numbers 3 and 7 become the layer's path, then 3, then 7. Layer and record are captured by
    // value, because the function may run after this one has returned. path is the record's
    // readParent_, which must still exist then.
    const LayLinkPath layer = layLinkPathOf(record.parent().parent());
    return XMLR::ReadLinkPath(L"ParentAssembly", [=, &path, &loader](std::span<const std::int32_t> numbers) {
        path = layer;
        for (const std::int32_t number : numbers) path = path.child(ObjLinkNum(number));
        // Notes that the record waits for this path; its Parent field isn't changed here.
        loader.waitingForParent.emplace(path, record);
    });
}

constexpr Field linkNumberField[] = {
    {L"LinkNumber", ObjectLikeAt::LinkNumber, Field::Int32, Field::Optional}};

}  // namespace

void KRObjectLike::getXML(const XMLR::Element& element) { ReadFields(element, linkNumberField, data_); }
void KRObjectLike::xmlLinkNumber(XMLWriter& writer) const { WriteFields(writer, linkNumberField, data_); }

std::unique_ptr<KRXMLRec> KRObjectLike::childElement(KSTNLoader& loader, const XMLR::Element& element) {
    const std::wstring tag = element.tagName();
    if (tag == L"Axes") return XMLR::ReadAxes([this](const ObjectAxes& axes) { setAxes(axes); });
    if (tag == L"ParentAssembly") return readParentAssembly(ptr_, readParent_, loader);
    return KRDMSRec::childElement(loader, element);
}

void KRObjectLike::xmlObjectLikeElements(XMLWriter& writer) const {
    if (ptr_) WriteExtent(writer, extentState(ptr_).extent());
    WriteAxes(writer, axes());
    if (!ptr_) return;
    // The nearest owner comes first, so records are dropped from the end until the outermost
    // assembly is last.
    std::vector<KRPtrBase> assemblies = OwnersOf(ptr_);
    while (!assemblies.empty() && !assemblies.back().isA(AssemblyBit)) assemblies.pop_back();
    if (assemblies.empty()) return;
    std::vector<std::int32_t> numbers;  // the outermost first
    // Assembly 7 inside assembly 3 gives 3, 7, the order that readParentAssembly expects. The test
    // lowers i before the body uses it, so index 0 is reached although i is unsigned.
    for (std::size_t i = assemblies.size(); i-- > 0;) numbers.push_back(linkNumberOf(assemblies[i]).pod());
    WriteLinkPath(writer, L"ParentAssembly", numbers);
}

// ---- Plain objects

namespace {

// The offsets repeat HighestPrimitiveAt, LightstyleAt and FlagsAt of KRPlainObject and have to
// change together with them.
constexpr Field objectFields[] = {
    {L"HighestPrimitiveLinkNumber", 132, Field::Int32, Field::Optional},
    {L"Lightstyle", 136, Field::Name, Field::Optional},
    {.name = L"ContainsItems", .at = 140, .kind = Field::Flag, .presence = Field::Optional, .bits = 1},
    {L"Objectstyle", ObjectLikeAt::Objectstyle, Field::Name, Field::IfSet},
};

// What a copy of another document's record refers to.
Image sourceImage(const Image& stored, std::size_t size) {
    const KRPtrBase source(
        ConstKSTNDocument::ofNumber(stored.get<std::uint32_t>(ObjectLikeAt::SourceDocument)),
        stored.get<DMS2::Address>(ObjectLikeAt::Source));
    return ReadImage(source, size);
}

}  // namespace

KRPlainObject::KRPlainObject() : KRObjectLike(Size, PlainObjectRecord) {
    // valid() refuses an object without a lightstyle, though a missing Objectstyle is fine.
    setLightstyle(Styles().defaultLightstyle);
}

KRPlainObject::KRPlainObject(const KRPtrBase& record) : KRObjectLike(ReadImage(record, Size), record) {
    // A read-only object stands for one in another document. Its words at 132, 136 and 140 are
    // taken from there whenever it is loaded, and put into data_ alone.
    if (!isReadonly()) return;
    const Image source = sourceImage(data_, Size);
    for (std::size_t at = HighestPrimitiveAt; at < Size; at += 4)
        data_.put(at, source.get<std::uint32_t>(at));
    data_.put(0, std::uint32_t{Size});
}

bool KRPlainObject::valid() const {
    return KRObjectLike::valid() && lightstyle() && krValidName(lightstyle().text());
}

PriLinkNum KRPlainObject::highestPrimitiveLinkNumber() const {
    return PriLinkNum(data_.get<std::int32_t>(HighestPrimitiveAt));
}
Quark KRPlainObject::lightstyle() const { return LoadName(data_, LightstyleAt); }
void KRPlainObject::setLightstyle(Quark style) { StoreName(data_, LightstyleAt, style); }
bool KRPlainObject::isItem() const { return data_.get<std::uint32_t>(FlagsAt) & 1; }
void KRPlainObject::setIsItem(bool on) { data_.put(FlagsAt, std::uint32_t{on}); }

void KRPlainObject::recreateDescendants(KSTNLoader& loader, const KRPtrBase& source) {
    CheckRecord(source, {0, ObjectBit});
    recreateAttributes(loader, source);
    if (!source) return;
    // ptr_ is the new object by now. krNewRecord picks the class of each primitive, which then
    // recreates its own attributes too.
    for (const KRPtrBase& prim : source.children(OrdinaryChildren)) krNewRecord(prim)->recreate(loader, ptr_);
}

void KRPlainObject::preEraseDescendants() {
    EraseChildren(ptr_, AttributeChildren);
    EraseChildren(ptr_, OrdinaryChildren);
}

// The order of these calls is the layout of the raw record.
void KRPlainObject::putRaw(KSTNFile::Writer& writer) const {
    writer.beginRecord(PlainObjectRecord);
    writer.put(ptr_ ? extentState(ptr_).extent() : Extent<3>::wholeSpace);
    writeRawPlacement(writer);
    writer.put(std::uint16_t{0});
    writer.put(linkNumber().pod());
    writer.put(highestPrimitiveLinkNumber().pod());
    writer.writeData(lightstyle());
    writer.put(data_.get<std::uint16_t>(FlagsAt));
    writeRawParent(writer);
    if (objectstyle()) {
        writer.optionalMark();
        writer.writeData(objectstyle());
    }
    writer.endRecord();
}

void KRPlainObject::putRawTree(const KRWriter& writer) const {
    if (ptr_.hasChildren(AttributeChildren) || ptr_.hasChildren(OrdinaryChildren))
        KRDMSRec::putRawTree(writer);
}

void KRPlainObject::putRawDescendants(const KRWriter& writer) const {
    putRawAttributes(writer);
    for (const KRPtrBase& prim : writer.children(ptr_, OrdinaryChildren))
        krNewRecord(prim)->putRawTree(writer);
}

void KRPlainObject::xmlData(XMLWriter& writer) const {
    xmlLinkNumber(writer);
    WriteFields(writer, objectFields, data_);
    xmlObjectLikeElements(writer);
}

void KRPlainObject::getXML(const XMLR::Element& element) {
    KRObjectLike::getXML(element);
    ReadFields(element, objectFields, data_);
    // The XML may leave the lightstyle out, but valid() needs one.
    if (!lightstyle()) setLightstyle(Styles().defaultLightstyle);
}

std::unique_ptr<KRXMLRec> KRPlainObject::childElement(KSTNLoader& loader, const XMLR::Element& element) {
    // Primitives are given ptr_ as their object, so it has to be stored before its child elements
    // are read. endElement puts it again with the widened extent.
    if (element.tagName() == L"ClumpPrimitive") return std::make_unique<XMLR::XMLClump>(ptr_);
    return KRObjectLike::childElement(loader, element);
}

// ---- Plain assemblies

KRPlainAssembly::KRPlainAssembly(const KRPtrBase& record)
    : KRObjectLike(ReadImage(record, ObjectLikeAt::Size), record) {
    data_.put(0, std::uint32_t{ObjectLikeAt::Size});
}

LayLinkPath KRPlainAssembly::layLinkPath() const {
    // Assembly 7 in assembly 3 has the layer's path, then 3, then 7. This relies on Parent being
    // set already.
    return layLinkPathOf(parentAssembly()).child(linkNumber());
}

void KRPlainAssembly::endElement(KSTNLoader& loader) {
    // Parent may not be set yet, so the path comes from the ParentAssembly element. An empty
    // readParent_ means that there was none and the assembly stands directly in the layer.
    const LayLinkPath parent =
        readParent_ != LayLinkPath() ? readParent_ : layLinkPathOf(ptr_.parent().parent());
    loader.addPrimitiveLink(ptr_, {parent.child(linkNumber()), ObjLinkNum(0), PriLinkNum(0)});
    KRObjectLike::endElement(loader);
}

void KRPlainAssembly::recreateDescendants(KSTNLoader& loader, const KRPtrBase& source) {
    recreateAttributes(loader, CheckRecord(source, {0, AssemblyBit}));
    // The link is made with the source's path, not that of the copy. Members aren't recreated
    // here.
    if (source)
        loader.addPrimitiveLink(ptr_, {KRPlainAssembly(source).layLinkPath(), ObjLinkNum(0), PriLinkNum(0)});
}

void KRPlainAssembly::preEraseDescendants() { EraseMembers(ptr_); }

void KRPlainAssembly::putRaw(KSTNFile::Writer& writer) const {
    writer.beginRecord(PlainAssemblyRecord);
    writeRawPlacement(writer);
    writer.put(linkNumber().pod());
    writeRawParent(writer);
    if (objectstyle()) {
        writer.optionalMark();
        writer.writeData(objectstyle());
    }
    writer.endRecord();
}

void KRPlainAssembly::putRawTree(const KRWriter& writer) const {
    // The mark on the attribute list decides; members alone don't get an assembly written here.
    if (ptr_.document()->readStore()->isMarked(ptr_.address(), AttributeChildren))
        KRDMSRec::putRawTree(writer);
}

void KRPlainAssembly::xmlData(XMLWriter& writer) const {
    xmlLinkNumber(writer);
    xmlObjectLikeElements(writer);
}

// ---- Instances

namespace {

// Room is counted in characters of four bytes. The document name at 244 has 1025 of them and ends
// at 244 + 4100 = 4344, where the layer name starts. That ends at 4344 + 1028 = 5372, and the
// object name at 5372 + 1028 = 6400, the size of the image. No room can grow without moving what
// follows.
constexpr std::size_t LayerNameAt = 4344, ObjectNameAt = 5372, NameRoom = 257;

constexpr Field instanceFields[] = {
    {.name = L"LayerName",
     .at = LayerNameAt,
     .kind = Field::Text,
     .presence = Field::Optional,
     .room = NameRoom},
    {L"LayerLinkNumber", 236, Field::Int32, Field::Optional},
    {.name = L"ObjectName",
     .at = ObjectNameAt,
     .kind = Field::Text,
     .presence = Field::Optional,
     .room = NameRoom},
    {L"ObjectLinkNumber", 240, Field::Int32, Field::Optional},
};
constexpr std::size_t DocumentAt = 244, DocumentRoom = 1025;

}  // namespace

KRPtrBase KRInstance::shown() const {
    const auto address = data_.get<DMS2::Address>(ObjectLikeAt::Source);
    if (address == 0) return {};
    return {ConstKSTNDocument::ofNumber(data_.get<std::uint32_t>(ObjectLikeAt::SourceDocument)), address};
}

void KRInstance::setShown(const KRPtrBase& record) {
    data_.put(ObjectLikeAt::SourceDocument, record ? record.document()->number() : 0);
    data_.put(ObjectLikeAt::Source, record.address());
}

void KRInstance::setExtent(const Extent<3>& extent) {
    ExtentState state(extent);
    // putRaw writes the whole space when there is no stored record to ask, so here it is kept as
    // unknown and not as a real size.
    if (extent == Extent<3>::wholeSpace) state.setUnknown();
    state.store(data_, ObjectLikeAt::Extent);
}

std::wstring KRInstance::documentName() const { return LoadText(data_, DocumentAt, DocumentRoom); }
std::wstring KRInstance::layerName() const { return LoadText(data_, LayerNameAt, NameRoom); }
std::wstring KRInstance::objectName() const { return LoadText(data_, ObjectNameAt, NameRoom); }

Image KRInstance::properties() const {
    const KRPtrBase source = shown();
    // While nothing is shown, a new plain object lends its bytes, so emptyClone still finds a
    // default lightstyle.
    return source ? source.read().image() : Image(KRPlainObject().data());
}

void KRInstance::endElement(KSTNLoader& loader) {
    // The base version isn't called, since it would replace an extent read from XML by the stored
    // one. The hook comes after putmem and so meets a stored record.
    putmem();
    loader.instanceHook(*this);
}

void KRInstance::recreateDescendants(KSTNLoader& loader, const KRPtrBase& source) {
    CheckRecord(source, Test);
    if (source)
        for (const KRPtrBase& attribute : source.children(AttributeChildren)) {
            if (IsReadonlyAttribute(attribute)) continue;
            // Within one document the attribute itself moves and the source loses it. moveChild
            // throws for another document, so there it is made anew. children() gives a finished
            // list, which moving doesn't upset.
            if (attribute.document() == ptr_.document())
                ptr_.moveChild(AttributeChildren, attribute);
            else
                krNewRecord(attribute)->recreate(loader, ptr_);
        }
    loader.instanceHook(*this);
}

void KRInstance::preEraseDescendants() {
    // An instance assembly has members to erase. Otherwise read-only attributes are passed over,
    // as KRPtrBase::erase throws for a read-only record.
    if (type() == InstanceAssemblyRecord) return EraseMembers(ptr_);
    for (const KRPtrBase& attribute : ptr_.children(AttributeChildren))
        if (!IsReadonlyAttribute(attribute)) attribute.erase();
}

void KRInstance::putRaw(KSTNFile::Writer& writer) const {
    writer.beginRecord(InstanceObjectRecord);
    writer.put(ptr_ ? extentState(ptr_).extent() : Extent<3>::wholeSpace);
    writeRawPlacement(writer);
    writer.put(linkNumber().pod());
    writer.writePath(documentName(), 0);
    writer.writeText(layerName());
    writer.put(data_.get<std::int32_t>(236));
    writer.writeText(objectName());
    writer.put(data_.get<std::int32_t>(240));
    writeRawParent(writer);
    writer.endRecord();
}

void KRInstance::putRawDescendants(const KRWriter& writer) const {
    for (const KRPtrBase& attribute : writer.children(ptr_, AttributeChildren))
        if (!IsReadonlyAttribute(attribute)) krNewRecord(attribute)->putRawTree(writer);
}

void KRInstance::xmlData(XMLWriter& writer) const {
    xmlLinkNumber(writer);
    writer.fileAttribute(L"Document", documentName(), 0);
    WriteFields(writer, instanceFields, data_);
    xmlObjectLikeElements(writer);
}

std::unique_ptr<KRXMLRec> KRInstance::childElement(KSTNLoader& loader, const XMLR::Element& element) {
    // An instance has no primitives of its own to widen its extent, so it is read from the
    // element.
    if (element.tagName() != L"Extent") return KRObjectLike::childElement(loader, element);
    return XMLR::ReadExtent([this](const Extent<3>& extent) { setExtent(extent); });
}

void KRInstance::getXML(const XMLR::Element& element) {
    KRObjectLike::getXML(element);
    std::wstring document;
    element.optionalFileAttribute(L"Document", document, 0);
    StoreText(data_, DocumentAt, DocumentRoom, document);
    ReadFields(element, instanceFields, data_);
}

}  // namespace Zuv
