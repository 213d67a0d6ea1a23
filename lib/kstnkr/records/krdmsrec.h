#pragma once

#include <cstddef>
#include <memory>

#include "kstnkr/records/extentstate.h"
#include "kstnkr/records/krptr.h"
#include "kstnkr/xml/krxmlrec.h"

namespace Zuv {

class KRDMSRec;

// A record that belongs to another document, or to what an instance shows, can't be changed: message 1035.
class ReadonlyRecord : public NumberedErrorBase {
public:
    ReadonlyRecord() : NumberedErrorBase(1035) {}
};

// Writes out a record and what hangs below it.
class KRWriter {
public:
    virtual ~KRWriter() = default;
    virtual void beginRecord(const KRDMSRec& record) const = 0;
    virtual void endRecord() const = 0;  // after what hangs below it
    // Which of them it wants.
    virtual std::vector<KRPtrBase> children(const KRPtrBase& record, int list) const {
        return record.children(list);
    }
};

// Lists of a record's children.
enum ChildList { OrdinaryChildren = 0, AttributeChildren = 1, DependantChildren = 2 };

// The working copy of a record: bound to one in a store, or made in memory and stored by create.
class KRDMSRec : public KRXMLRec {
public:
    static void* operator new(std::size_t size) { return krScratchAlloc(size); }
    static void* operator new(std::size_t, void* place) { return place; }
    static void operator delete(void* record) noexcept { krScratchFree(record); }

    std::uint16_t type() const { return data_.type(); }
    const KRPtrBase& krPtr() const { return ptr_; }  // none until it is stored
    const Image& data() const { return data_; }

    const wchar_t* xmlName() const override;
    // By the table of kinds: what may stand below this record. Its extent is computed, and needn't be read.
    std::unique_ptr<KRXMLRec> childElement(KSTNLoader& loader, const XMLR::Element& element) override;
    void endElement(KSTNLoader& loader) override;  // stores it
    virtual bool isReadonly() const { return false; }
    virtual bool isInNegativeLayer() const { return false; }

    // ---- Storing
    virtual void putmem();  // writes it back
    // As a new record, to which it is bound from then on.
    virtual KRPtrBase recreateImp(const KRPtrBase& parent);
    // The same with what hangs below the record that it was.
    virtual KRPtrBase recreate(KSTNLoader& loader, const KRPtrBase& parent);
    virtual void recreateDescendants(KSTNLoader&, const KRPtrBase& /*source*/) {}

    // ---- Raw form
    virtual void putRaw(KSTNFile::Writer& writer) const = 0;
    virtual void putRawTree(const KRWriter& writer) const;
    virtual void putRawDescendants(const KRWriter&) const {}

    // ---- Before it is erased. What goes wrong is told to the document, and doesn't keep the record.
    void preErase();
    virtual void preEraseImp() {}
    virtual void preEraseDescendants() {}

protected:
    KRDMSRec() = default;
    explicit KRDMSRec(Image data) : data_(std::move(data)) {}
    KRDMSRec(Image data, KRPtrBase ptr) : data_(std::move(data)), ptr_(std::move(ptr)) {}

    void putRawAttributes(const KRWriter& writer) const;
    void recreateAttributes(KSTNLoader& loader, const KRPtrBase& source) const;

    Image data_;  // as it is stored
    KRPtrBase ptr_;
};

// The record object for a stored record; nothing for a type that none of these has a class for.
std::unique_ptr<KRDMSRec> krNewRecord(const KRPtrBase& record);
template <class T>
std::unique_ptr<T> krNewRecordOf(const KRPtrBase& record) {
    if (!isType<T>(record)) return nullptr;
    return std::unique_ptr<T>(static_cast<T*>(krNewRecord(record).release()));
}

// Reads an element as a new record below the parent: stored as soon as its attributes are known, so that it
// can be referred to, and again when it is complete.
std::unique_ptr<KRXMLRec> ReadRecord(std::unique_ptr<KRDMSRec> record, const KRPtrBase& parent);

// A record of this size, of a stored one that may be longer. ZuvError when it is shorter.
Image ReadImage(const KRPtrBase& record, std::size_t size);

// Erases all of a record's children in a list.
void EraseChildren(const KRPtrBase& record, int list);

}  // namespace Zuv
