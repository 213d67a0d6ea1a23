/*
 * Turns a document and an address into a handle on a stored record. Reading goes through the
 * document's read store and changes through its write store, while parents and children come back
 * as pointers into the same document. Erasing first lets the record's class prepare, then removes
 * it.
 */
#include "kstnkr/records/krptr.h"

#include <functional>
#include <stdexcept>

#include "kstnkr/records/krdmsrec.h"

namespace Zuv {

bool KRPtrBase::isDeleted() const { return document_->readStore()->storeTable().isDeleted(address_); }
std::uint16_t KRPtrBase::type() const { return document_->readStore()->recordType(address_); }

KRPtrBase KRPtrBase::parent() const { return at(document_->readStore()->parent(address_)); }
KRPtrBase KRPtrBase::firstChild(int list) const {
    return at(document_->readStore()->firstChild(address_, list));
}

std::vector<KRPtrBase> KRPtrBase::children(int list) const {
    std::vector<KRPtrBase> result;
    const Handle<const DMS> store = document_->readStore();
    // The whole list is gathered before it is returned, so callers may move or erase children
    // while they go through it.
    for (auto child = store->firstChild(address_, list); child; child = store->nextSibling(child))
        result.push_back(at(child));
    return result;
}

bool KRPtrBase::hasChildren(int list) const { return document_->readStore()->hasChildren(address_, list); }
void KRPtrBase::moveChild(int list, const KRPtrBase& child) const {
    if (child.document() != document_) throw ZuvError(L"Record of another document");
    document_->writeStore()->moveChild(address_, list, child.address());
}

DMS2::RecordAccess KRPtrBase::read() const { return {document_->readStore()->storeTable(), address_}; }

void KRPtrBase::putData(std::span<const std::byte> image) const {
    if (isDeleted()) throw DMS2::DeletedRecord();
    document_->writeStore()->putData(address_, image);
}

KRPtrBase KRPtrBase::createChild(int list, int placement, const Image& image) const {
    return at(document_->writeStore()->createChild(address_, list, placement, image));
}

void KRPtrBase::finishNewRecord() const { document_->writeStore()->finishNewRecord(address_); }

Handle<DMS2::Annotation> KRPtrBase::annotation(std::int32_t key) const {
    return document_->readStore()->storeTable().findAnnotation(address_, key);
}

void KRPtrBase::addAnnotation(const Handle<DMS2::Annotation>& annotation) const {
    if (annotation->keptByDocument())
        document_->keepAnnotation(address_, annotation);
    else
        document_->writeStore()->setAnnotation(address_, annotation);
}

void KRPtrBase::erase() const {
    const std::unique_ptr<KRDMSRec> record = krNewRecord(*this);
    if (!record) throw ZuvError(L"Record of an unknown kind");
    // Checked before preErase, so a refused record still has everything below it.
    if (record->isReadonly()) throw ReadonlyRecord();
    record->preErase();
    eraseFromStore();
}

void KRPtrBase::eraseFromStore() const {
    // The document is told while the record is still in the store.
    document_->recordErased(*this);
    document_->writeStore()->erase(address_);
}

std::strong_ordering operator<=>(const KRPtrBase& a, const KRPtrBase& b) {
    // Documents are ordered by where they lie in memory, so the order between two of them can
    // differ from run to run. Within one the address decides.
    const auto documents = std::compare_three_way()(a.document_.get(), b.document_.get());
    return documents != 0 ? documents : a.address_ <=> b.address_;
}

bool IsRecord(const KRPtrBase& record, RecordTest test) {
    const std::uint16_t type = record.type();
    // When classes is set, one shared bit is enough and type is ignored: {0, ObjectBit} takes any
    // kind of object, {PlainObjectRecord, 0} just that type.
    return test.classes ? (recordTypeFlags(type) & test.classes) != 0 : type == test.type;
}

const KRPtrBase& CheckRecord(const KRPtrBase& record, RecordTest test) {
    // A record that doesn't exist passes, so callers have to test for null themselves. The
    // argument is returned by reference and can be used in the same expression.
    if (record.exists() && !IsRecord(record, test)) throw std::logic_error("bad krUnsafeCast");
    return record;
}

}  // namespace Zuv
