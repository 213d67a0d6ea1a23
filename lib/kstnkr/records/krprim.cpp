/*
 * Gives primitives their common header of extent, link number and colour, and keeps their extents
 * in step with the object that holds them. An extent is cached in the record and computed again
 * from the points when the cache won't do. When it changes, or the primitive is about to be
 * erased, the old and new extents are passed to the object.
 */
#include "kstnkr/records/krprim.h"

#include <stdexcept>

#include "kstnkr/records/ownership.h"
#include "kstnkr/xml/values.h"

namespace Zuv {

bool KRPrim::isInNegativeLayer() const {
    return ptr_.parent().parent().parent().read().image().get<std::int32_t>(LayerAt::LinkNumber) < 0;
}

bool KRPrim::isOwned() const {
    return ptr_.parent().parent().parent().read().image().get<std::uint32_t>(LayerAt::Flags) & 2;
}

PriLinkPath KRPrim::linkPath() const { return {objLinkPathOf(ptr_.parent()), linkNumber()}; }

KRPtrBase KRPrim::aliasSource(const Image& stored) {
    // In an alias the bytes from 64 on hold a document number and then an address, where other
    // primitives have link number and colour. Those must be read from the source.
    return {ConstKSTNDocument::ofNumber(stored.get<std::uint32_t>(LinkNumberAt)),
            stored.get<DMS2::Address>(LinkNumberAt + 4)};
}

PriLinkNum KRPrim::aliasLinkNum(const KRPtrBase& prim) {
    DMS2::RecordAccess record = prim.read();
    if (isAlias(record.image())) record = aliasSource(record.image()).read();
    return PriLinkNum(record.image().get<std::int32_t>(LinkNumberAt));
}

ExtentState KRPrim::currentExtent() const {
    // Computes just when the extent is unknown; unlike extentState, this doesn't ask whether a
    // known one is out of date.
    const ExtentState cached = cachedExtent();
    return cached.validity() == ExtentState::Unknown ? extentFromPoints() : cached;
}

ExtentState KRPrim::extentState(const KRPtrBase& prim, bool exact) {
    if (!prim) throw std::logic_error("Null KRPtr in KRPrim::extentState");
    const ExtentState stored = ExtentState::load(prim.read().image(), ExtentAt);
    if (stored.isUsable(prim.document()->extentEpoch(), exact)) return stored;

    const ExtentState fresh = krNewRecordOf<KRPrim>(prim)->extentFromPoints();
    if (fresh != stored) {
        // The first 60 bytes are enough: the extent takes 8 to 55 and its validity starts at 56.
        // The store is written just when the result differs.
        Image front = ReadImage(prim, ReadonlyAt);
        fresh.store(front, ExtentAt);
        prim.putData(front);
    }
    return fresh;
}

void KRPrim::extentChanged(const ExtentState& before) const {
    const KRPtrBase object = ptr_.parent();
    if (object.exists() && object.isA(ObjectBit)) widenObjectExtent(object, before, cachedExtent());
}

KRPtrBase KRPrim::recreateWithLinkNumber(const KRPtrBase& object) {
    CheckRecord(object, {PlainObjectRecord, 0});
    // The number has to be in data_ before recreateImp uses it.
    setLinkNumber(nextPrimitiveLinkNumber(object));
    return recreateImp(object);
}

void KRPrim::recreateDescendants(KSTNLoader& loader, const KRPtrBase& source) {
    recreateAttributes(loader, CheckRecord(source, Test));
}

void KRPrim::preEraseImp() {
    const KRPtrBase object = ptr_.parent();
    // Taken from the store, since data_ may hold changes that were never put. The empty state
    // stands for the extent after erasing.
    const ExtentState stored = ExtentState::load(ptr_.read().image(), ExtentAt);
    if (object.exists() && object.isA(ObjectBit)) widenObjectExtent(object, stored, ExtentState());
}

std::unique_ptr<KRXMLRec> KRPrim::childElement(KSTNLoader& loader, const XMLR::Element& element) {
    auto colour =
        XMLR::ReadDrawingColour(element.tagName(), [this](const DrawingColour& c) { setColour(c); });
    return colour ? std::move(colour) : KRDMSRec::childElement(loader, element);
}

void KRPrim::xmlExtentAndColour(XMLWriter& writer) const {
    WriteExtent(writer, currentExtent().extent());
    if (!colour().isZeroIndex()) WriteDrawingColour(writer, colour());
}

void KRPrim::writeRawHeader(KSTNFile::Writer& writer) const {
    writer.put(currentExtent().extent());
    writer.put(linkNumber().pod());
    writer.writeColour(colour());
}

void KRPrim::readRawHeader(KSTNFile::Reader& reader) {
    ExtentState(reader.get<Extent<3>>()).store(data_, ExtentAt);
    setLinkNumber(PriLinkNum(reader.get<std::int32_t>()));
    setColour(reader.requiredColour());
}

}  // namespace Zuv
