/*
 * Keeps records under addresses in two levels of shared, reference-counted vectors. Whoever
 * changes something takes the interlock exclusively and first copies each level that somebody else
 * still holds, so that copies of the table and records being read stay as they were.
 */
#include "kstnkr/records/recordtable.h"

#include <algorithm>

namespace Zuv::DMS2 {

Handle<const Record> RecordTable::find(Address address) const {
    const SharedInterlock reading(interlock_);
    // 0x00010005 is slot 5 of block 1. A removed record leaves an empty slot, which gives null as
    // well.
    const std::size_t block = address >> 16, slot = address & 0xFFFF;
    if (block >= blocks_->blocks.size() || slot >= blocks_->blocks[block]->slots.size()) return {};
    return blocks_->blocks[block]->slots[slot];
}

Handle<Annotation> RecordTable::findAnnotation(Address address, std::int32_t key) const {
    // The handle keeps the record while its list is searched, since find has already given up the
    // interlock.
    if (const Handle<const Record> record = find(address))
        for (const Handle<Annotation>& annotation : record->annotations)
            if (annotation->key() == key) return annotation;
    return {};
}

// Makes private what leads to the record.
Handle<Record>& RecordTable::slotToChange(Address address) {
    const std::size_t block = address >> 16, slot = address & 0xFFFF;
    // Callers hold the interlock exclusively. Blocks comes first: copying it adds a holder to each
    // block, by which the next test sees that it is shared.
    if (blocks_->refCount() > 1) blocks_ = MakeHandle<Blocks>(*blocks_);
    if (block >= blocks_->blocks.size()) throw ZuvError(L"Record does not exist");
    Handle<Block>& own = blocks_->blocks[block];
    if (own->refCount() > 1) own = MakeHandle<Block>(*own);
    if (slot >= own->slots.size() || !own->slots[slot]) throw ZuvError(L"Record does not exist");
    return own->slots[slot];
}

void RecordTable::setAnnotation(Address address, const Handle<Annotation>& annotation) {
    const ExclusiveInterlock writing(interlock_);
    Handle<Record>& record = slotToChange(address);
    // The list is in the record itself, so a shared record is copied too; replace puts in a new
    // one instead.
    if (record->refCount() > 1) record = MakeHandle<Record>(*record);
    for (Handle<Annotation>& present : record->annotations) {
        if (present->key() != annotation->key()) continue;
        present = annotation;
        return;
    }
    record->annotations.insert(record->annotations.begin(), annotation);
}

Address RecordTable::add(Image image) {
    const ExclusiveInterlock writing(interlock_);
    if (blocks_->refCount() > 1) blocks_ = MakeHandle<Blocks>(*blocks_);
    std::vector<Handle<Block>>& blocks = blocks_->blocks;
    if (blocks.back()->slots.size() == SlotsPerBlock) {
        // The block number has 16 bits in an address.
        if (blocks.size() == 0x10000) throw ZuvError(L"Too many records");
        blocks.push_back(MakeHandle<Block>());
    }
    if (blocks.back()->refCount() > 1) blocks.back() = MakeHandle<Block>(*blocks.back());
    std::vector<Handle<Record>>& slots = blocks.back()->slots;
    slots.push_back(MakeHandle<Record>(std::move(image)));
    return static_cast<Address>((blocks.size() - 1) << 16 | (slots.size() - 1));
}

void RecordTable::replace(Address address, Image image) {
    const ExclusiveInterlock writing(interlock_);
    Handle<Record>& record = slotToChange(address);
    Handle<Record> next = MakeHandle<Record>(std::move(image));
    next->annotations = record->annotations;
    record = next;
}

void RecordTable::remove(Address address) {
    const ExclusiveInterlock writing(interlock_);
    // Since add only appends, the empty slot and its address aren't used again.
    slotToChange(address) = nullptr;
}

}  // namespace Zuv::DMS2
