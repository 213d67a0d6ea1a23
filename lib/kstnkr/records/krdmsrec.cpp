/*
 * Carries records between their working copies and the store, and walks their trees for copying,
 * raw output and erasure. In XML reading, childElement picks the kind and wraps a fresh record in
 * NewRecord, which stores it once its attributes are read; endElement then writes the completed
 * bytes back. Copying rebinds ptr_ to the new record, so whoever needs the old one must save it
 * first.
 */
#include "kstnkr/records/krdmsrec.h"

#include <exception>

#include "kstnkr/xml/element.h"
#include "kstnkr/xml/values.h"
#include "zuvcore/widestring.h"

namespace Zuv {

const wchar_t* KRDMSRec::xmlName() const { return FindRecordKind(type())->element; }
void KRDMSRec::endElement(KSTNLoader&) { putmem(); }

std::unique_ptr<KRXMLRec> KRDMSRec::childElement(KSTNLoader&, const XMLR::Element& element) {
    const std::wstring tag = element.tagName();
    if (tag == L"Extent") return std::make_unique<XMLR::KRIgnored>(element);
    const RecordKind* kind = FindChildKind(type(), tag);
    // ptr_ becomes the child's parent, so this record must already be stored when its child
    // elements arrive.
    return kind ? ReadRecord(kind->fresh(), ptr_) : nullptr;
}

namespace {

class NewRecord final : public KRXMLRecDecorator {
public:
    NewRecord(std::unique_ptr<KRDMSRec> record, const KRPtrBase& parent)
        : record_(std::move(record)), parent_(parent) {}

    KRXMLRec& krXMLRec() override { return *record_; }
    // Attributes come first because recreateImp stores data_ as it is at that moment.
    void getXML(const XMLR::Element& element) override {
        record_->getXML(element);
        record_->recreateImp(parent_).finishNewRecord();
    }

private:
    std::unique_ptr<KRDMSRec> record_;
    KRPtrBase parent_;
};

}  // namespace

std::unique_ptr<KRXMLRec> ReadRecord(std::unique_ptr<KRDMSRec> record, const KRPtrBase& parent) {
    return std::make_unique<NewRecord>(std::move(record), parent);
}

void KRDMSRec::putmem() {
    if (isReadonly()) throw ReadonlyRecord();
    ptr_.putData(data_);
}

KRPtrBase KRDMSRec::recreateImp(const KRPtrBase& parent) {
    const RecordKind& kind = *FindRecordKind(type());
    // A kind names its parent either by class bits or by one exact type, which fill different
    // halves of the test.
    CheckRecord(parent, kind.parentClass ? RecordTest{0, kind.parent} : RecordTest{kind.parent, 0});
    return ptr_ = parent.createChild(kind.list, kind.placement, data_);
}

KRPtrBase KRDMSRec::recreate(KSTNLoader& loader, const KRPtrBase& parent) {
    // Saved because recreateImp rebinds ptr_, and the descendants are still to be read from the
    // old record.
    const KRPtrBase source = ptr_;
    recreateImp(parent);
    recreateDescendants(loader, source);
    return ptr_;
}

void KRDMSRec::putRawTree(const KRWriter& writer) const {
    writer.beginRecord(*this);
    try {
        putRawDescendants(writer);
    } catch (...) {
        // Keeps beginRecord and endRecord paired when a descendant fails, before the error goes on
        // to the caller.
        writer.endRecord();
        throw;
    }
    writer.endRecord();
}

void KRDMSRec::preErase() {
    // Each step has its own try, so a failure in preEraseImp is reported and preEraseDescendants
    // still runs.
    const auto run = [this](void (KRDMSRec::*step)()) {
        try {
            (this->*step)();
        } catch (const ZuvError& error) {
            ptr_.document()->reportError(std::wstring(error.wideWhat()) + L"\n");
        } catch (const std::exception& error) {
            ptr_.document()->reportError(MultibyteToWide(error.what()) + L"\n");
        }
    };
    run(&KRDMSRec::preEraseImp);
    run(&KRDMSRec::preEraseDescendants);
}

void KRDMSRec::putRawAttributes(const KRWriter& writer) const {
    for (const KRPtrBase& attribute : writer.children(ptr_, AttributeChildren))
        krNewRecord(attribute)->putRawTree(writer);
}

void KRDMSRec::recreateAttributes(KSTNLoader& loader, const KRPtrBase& source) const {
    // A record that was never stored has no attributes to copy.
    if (!source) return;
    for (const KRPtrBase& attribute : source.children(AttributeChildren))
        krNewRecord(attribute)->recreate(loader, ptr_);
}

std::unique_ptr<KRDMSRec> krNewRecord(const KRPtrBase& record) {
    const std::uint16_t type = record.type();
    if (type == OlePhotoRecord) NotHere(L"KROlePhoto");
    const RecordKind* kind = FindRecordKind(type);
    // A kind can be known and still have no class to bind to, which also gives nothing.
    return kind && kind->bind ? kind->bind(record) : nullptr;
}

Image ReadImage(const KRPtrBase& record, std::size_t size) {
    return Image(record.read().image().bytes(0, size));
}

void EraseChildren(const KRPtrBase& record, int list) {
    for (const KRPtrBase& child : record.children(list))
        if (child.exists()) child.erase();  // an assembly takes its members with it
}

}  // namespace Zuv
