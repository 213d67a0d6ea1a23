#pragma once

#include <compare>
#include <cstdint>
#include <span>
#include <vector>

#include "kstnkr/records/document.h"
#include "kstnkr/records/recordkind.h"

namespace Zuv {

// Which record in which document. It may have been deleted. A default one is none.
class KRPtrBase {
public:
    KRPtrBase() = default;
    KRPtrBase(Handle<const ConstKSTNDocument> document, DMS2::Address address)
        : document_(std::move(document)), address_(address) {}

    const Handle<const ConstKSTNDocument>& document() const { return document_; }
    DMS2::Address address() const { return address_; }
    KRPtrBase at(DMS2::Address address) const { return {document_, address}; }  // another one of the document

    explicit operator bool() const { return address_ != 0; }
    bool isDeleted() const;
    bool exists() const { return address_ != 0 && !isDeleted(); }
    std::uint16_t type() const;
    bool isA(RecordType type) const { return this->type() == type; }
    bool isA(RecordClass which) const { return recordTypeFlags(type()) & which; }

    // ---- Its place among the others
    KRPtrBase parent() const;
    KRPtrBase firstChild(int list) const;
    std::vector<KRPtrBase> children(int list) const;  // as of now: they may be erased or moved meanwhile
    bool hasChildren(int list) const;
    void moveChild(int list, const KRPtrBase& child) const;  // ZuvError for one of another document

    // ---- Its bytes
    DMS2::RecordAccess read() const;                       // throws DMS2::DeletedRecord
    void putData(std::span<const std::byte> image) const;  // as DMS::putData
    KRPtrBase createChild(int list, int placement, const Image& image) const;
    void finishNewRecord() const;

    Handle<DMS2::Annotation> annotation(std::int32_t key) const;
    void addAnnotation(const Handle<DMS2::Annotation>& annotation) const;

    // Runs what the record does before it goes, and what hangs below it. A read-only one is an error.
    void erase() const;
    void eraseFromStore() const;  // without that

    // By document, then by address.
    friend bool operator==(const KRPtrBase&, const KRPtrBase&) = default;
    friend std::strong_ordering operator<=>(const KRPtrBase& a, const KRPtrBase& b);

private:
    Handle<const ConstKSTNDocument> document_;
    DMS2::Address address_ = 0;
};

struct RecordTest {
    std::uint16_t type;     // or 0, then
    std::uint16_t classes;  // one of RecordClass
};
bool IsRecord(const KRPtrBase& record, RecordTest test);
// Throws std::logic_error "bad krUnsafeCast" for an existing record of another kind. None, and a deleted one,
// pass.
const KRPtrBase& CheckRecord(const KRPtrBase& record, RecordTest test);

// One to a record of class T, which has the test as T::Test.
template <class T>
class KRPtr : public KRPtrBase {
public:
    KRPtr() = default;
    explicit KRPtr(const KRPtrBase& record) : KRPtrBase(CheckRecord(record, T::Test)) {}
};

template <class T>
bool isType(const KRPtrBase& record) {
    return IsRecord(record, T::Test);
}

// Classes of records that have no C++ class of their own.
struct KRAttributable {
    static constexpr RecordTest Test{0, AttributableBit};
};
struct KRDependable {
    static constexpr RecordTest Test{0, DependableBit};
};

}  // namespace Zuv
