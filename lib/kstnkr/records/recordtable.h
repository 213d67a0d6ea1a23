#pragma once

#include <cstdint>
#include <span>
#include <utility>
#include <vector>

#include "kstnkr/records/image.h"
#include "zuvcore/errors.h"
#include "zuvcore/handle.h"
#include "zuvcore/interlock.h"

// Where the records of a document are kept.
namespace Zuv::DMS2 {

// The block in the upper half, the slot in it in the lower. 0 is no record.
using Address = std::uint32_t;

class DeletedRecord : public ZuvError {
public:
    DeletedRecord() : ZuvError(L"Record is deleted") {}
};

// Something that hangs on a record while the program runs, and isn't stored: one for each key.
class Annotation : public Handlable {
public:
    virtual std::int32_t key() const = 0;
    virtual bool keptByDocument() const { return false; }  // which then looks after it itself
};

struct Record : Handlable {
    explicit Record(Image bytes) : image(std::move(bytes)) {}

    Image image;
    std::vector<Handle<Annotation>> annotations;  // the newest first
};

// Copies share their records: one that is changed here stays as it was there.
//
// It is no lock: somebody who reads while another one writes gets an error (interlock.h).
class RecordTable {
public:
    RecordTable() : blocks_(MakeHandle<Blocks>()) { blocks_->blocks.push_back(MakeHandle<Block>()); }
    RecordTable(const RecordTable& other) : blocks_(other.blocks_) {}
    RecordTable& operator=(const RecordTable&) = delete;

    bool isDeleted(Address address) const { return !find(address); }
    Handle<const Record> find(Address address) const;  // null when there is none
    Handle<Annotation> findAnnotation(Address address, std::int32_t key) const;
    void setAnnotation(Address address, const Handle<Annotation>& annotation);

    // For the store that the table belongs to.
    Address add(Image image);
    void replace(Address address, Image image);  // annotations stay
    void remove(Address address);

private:
    static constexpr std::size_t SlotsPerBlock = 16382;

    struct Block : Handlable {
        std::vector<Handle<Record>> slots{1};  // the first one of the first block is never used
    };
    struct Blocks : Handlable {
        std::vector<Handle<Block>> blocks;
    };

    Handle<Record>& slotToChange(Address address);

    mutable InterlockWord interlock_{0};
    Handle<Blocks> blocks_;
};

// A record while it is read. It stays as it is, whatever becomes of the table.
class RecordAccess {
public:
    RecordAccess() = default;
    RecordAccess(const RecordTable& table, Address address) : record_(table.find(address)) {
        if (!record_) throw DeletedRecord();
    }

    explicit operator bool() const { return bool(record_); }
    const Image& image() const { return record_->image; }

private:
    Handle<const Record> record_;
};

}  // namespace Zuv::DMS2

namespace Zuv {

// What is being rewritten can't be read.
class DMSChanged : public ZuvError {
public:
    DMSChanged() : ZuvError(L"dms changed") {}
};

}  // namespace Zuv
