/*
 * Keeps a tree of records in memory so that code working on documents can be run without a file.
 * MemoryStore holds the record images in a table and, beside it, a map from address to parent,
 * list number and children. Both must change together when a record is created or erased.
 * MemoryDocument gives out this store for reading and writing, and notes errors and erasures in
 * public fields where a test can look at them.
 */
#pragma once

#include <algorithm>
#include <map>
#include <string>
#include <vector>

#include "kstnkr/records/document.h"
#include "kstnkr/records/krptr.h"

// A document whose records are kept in memory: nothing reads or writes a file.
namespace Zuv {

class MemoryStore final : public DMS {
public:
    // The root must exist before the first record is created, because createChild looks up the
    // parent's entry. Address 0 also stands for "none" in the results below.
    MemoryStore() { links_[0] = {}; }

    const DMS2::RecordTable& storeTable() const override { return table_; }
    // The root has no image in the table, so its type is given as 0 without looking.
    std::uint16_t recordType(Address record) const override {
        return record == 0 ? 0 : DMS2::RecordAccess(table_, record).image().type();
    }
    Address firstChild(Address record, int list) const override {
        const std::vector<Address>* children = childrenOf(record, list);
        return children && !children->empty() ? children->front() : 0;
    }
    // Finds the record in its parent's list and takes the one after it, or 0 at the end. The
    // record must be in the store and can't be the root, which is in no list.
    Address nextSibling(Address record) const override {
        const Links& own = links_.at(record);
        const std::vector<Address>& children = *childrenOf(own.parent, own.list);
        const auto next = std::ranges::find(children, record) + 1;
        return next == children.end() ? 0 : *next;
    }
    Address parent(Address record) const override {
        const auto found = links_.find(record);
        return found == links_.end() ? 0 : found->second.parent;
    }
    bool hasChildren(Address record, int list) const override { return firstChild(record, list) != 0; }
    bool isMarked(Address, int) const override { return true; }

    // The new record goes to the end of the list, so siblings come in the order in which they were
    // created.
    Address createChild(Address parent, int list, int, const Image& image) override {
        const Address record = table_.add(image);
        links_[record] = {parent, list, {}};
        links_.at(parent).children[list].push_back(record);
        return record;
    }
    void finishNewRecord(Address) override {}
    // The image begins with its full length. If fewer bytes are given, they replace just the front
    // of the record: with a length of 100 and 40 bytes given, bytes 0 to 39 change and 40 to 99
    // stay. The range check refuses a piece longer than the stored record.
    void putData(Address record, std::span<const std::byte> image) override {
        const auto length = LoadValue<std::uint32_t>(image, 0);
        if (image.size() >= length) return table_.replace(record, Image(image));
        Image whole = DMS2::RecordAccess(table_, record).image();
        CheckRange(0, image.size(), whole.size());
        std::ranges::copy(image, whole.bytes().begin());
        table_.replace(record, std::move(whole));
    }
    // Unlinking comes first, since it needs the old parent and list. The record's own children
    // stay with it, and it goes to the end of the new list.
    void moveChild(Address to, int list, Address child) override {
        unlink(child);
        links_[child].parent = to;
        links_[child].list = list;
        links_.at(to).children[list].push_back(child);
    }
    // Only the top record has to be unlinked, as the lists below it go away with their owners.
    void erase(Address record) override {
        unlink(record);
        removeTree(record);
    }
    void setAnnotation(Address record, const Handle<DMS2::Annotation>& annotation) override {
        table_.setAnnotation(record, annotation);
    }

    // The root has an entry too but isn't a record.
    std::size_t recordCount() const { return links_.size() - 1; }

private:
    struct Links {
        // The parent and the number of the list in it that holds this record. Both must match the
        // place where the address really is, or unlink() and nextSibling() look in the wrong list.
        Address parent = 0;
        int list = 0;
        std::map<int, std::vector<Address>> children;
    };

    // Null if the record is unknown or the list was never used. A list that has lost its children
    // is still there but empty, so callers have to expect both.
    const std::vector<Address>* childrenOf(Address record, int list) const {
        const auto own = links_.find(record);
        if (own == links_.end()) return nullptr;
        const auto children = own->second.children.find(list);
        return children == own->second.children.end() ? nullptr : &children->second;
    }
    void unlink(Address record) {
        const Links& own = links_.at(record);
        std::erase(links_.at(own.parent).children[own.list], record);
    }
    // Goes down before it erases, as the loop reads the record's own entry. Erasing other entries
    // of a std::map leaves that one in place. Calling unlink() here would change the vector that
    // the loop is going through.
    void removeTree(Address record) {
        for (const auto& [list, children] : links_.at(record).children)
            for (const Address child : children) removeTree(child);
        links_.erase(record);
        table_.remove(record);
    }

    DMS2::RecordTable table_;
    std::map<Address, Links> links_;  // address 0 holds the layers and windows
};

class MemoryDocument final : public ConstKSTNDocument {
public:
    // Reading and writing share one store, so a change can be seen at once without a save.
    Handle<const DMS> readStore() const override { return store; }
    Handle<DMS> writeStore() const override { return store; }
    std::uint32_t extentEpoch() const override { return epoch; }
    // The pointer leads into the map, and null means that there is no such style.
    const std::vector<LinestyleStroke>* linestyle(Quark name) const override {
        const auto found = linestyles.find(name);
        return found == linestyles.end() ? nullptr : &found->second;
    }
    std::wstring projectTitle() const override { return L"House"; }
    // Texts are added one after another without a separator.
    void reportError(const std::wstring& text) const override { errors += text; }
    void recordErased(const KRPtrBase& record) const override { erased.push_back(record.address()); }
    void layerErased(LayLinkNum layer) const override { erasedLayers.push_back(layer); }

    // Address 0 of this document, the parent to give to add() for records at the top.
    KRPtrBase root() const { return {this, 0}; }
    KRPtrBase add(const KRPtrBase& parent, int list, const Image& image) const {
        return parent.createChild(list, 0, image);
    }

    Handle<MemoryStore> store = MakeHandle<MemoryStore>();
    // Set by hand: nothing in this class changes it when records do.
    std::uint32_t epoch = 0;
    std::map<Quark, std::vector<LinestyleStroke>, QuarkLess> linestyles;
    // Mutable, because the document reports through const methods.
    mutable std::wstring errors;
    mutable std::vector<DMS2::Address> erased;
    mutable std::vector<LayLinkNum> erasedLayers;
};

}  // namespace Zuv
