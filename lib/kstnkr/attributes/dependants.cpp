/*
 * Keeps the list of dependants as plain addresses in a child record of the record they depend on.
 * A change reads the whole list, alters it in memory and writes it back. The child is created with
 * the first dependant and erased with the last, so a missing child means an empty list.
 */
#include "kstnkr/attributes/dependants.h"

#include <algorithm>

namespace Zuv {
namespace {

constexpr std::size_t ListAt = 8;

}  // namespace

KRDependants::KRDependants(const Handle<const ConstKSTNDocument>& document)
    : KRDMSRec(Image(ListAt, DependantsRecord), {document, 0}) {}

std::vector<KRPtrBase> KRDependants::dependants() const {
    std::vector<KRPtrBase> result;
    // No count is stored: the size of the image tells it. With addresses of four bytes, 20 bytes
    // hold (20 - 8) / 4 = 3 dependants.
    for (std::size_t at = ListAt; at + sizeof(DMS2::Address) <= data_.size(); at += sizeof(DMS2::Address))
        result.push_back(ptr_.at(data_.get<DMS2::Address>(at)));
    return result;
}

void KRDependants::setDependants(const std::vector<KRPtrBase>& objects) {
    // An address is only good within its own document. All are checked before data_ is replaced,
    // so a refused list leaves the old one as it was.
    for (const KRPtrBase& object : objects)
        if (object.document() != ptr_.document()) throw ZuvError(L"Illegal cross-document dependency");
    data_ = Image(ListAt + objects.size() * sizeof(DMS2::Address), DependantsRecord);
    for (std::size_t i = 0; i < objects.size(); ++i)
        data_.put(ListAt + i * sizeof(DMS2::Address), objects[i].address());
}

bool addDependant(const KRPtrBase& dependable, const KRPtrBase& object) {
    const KRPtrBase record = dependable.firstChild(DependantChildren);
    KRDependants list = record ? KRDependants(record) : KRDependants(dependable.document());
    std::vector<KRPtrBase> objects = list.dependants();
    // A second entry would outlive the first removeDependant in a reader's eyes, so a known object
    // changes nothing and nothing is written.
    if (std::ranges::find(objects, object) != objects.end()) return false;
    objects.push_back(object);
    list.setDependants(objects);
    // An existing child is overwritten in place; a new list has no record yet and is created below
    // dependable.
    if (record)
        list.putmem();
    else
        list.recreateImp(dependable);
    return true;
}

bool removeDependant(const KRPtrBase& dependable, const KRPtrBase& object) {
    const KRPtrBase record = dependable.firstChild(DependantChildren);
    if (!record) return false;
    KRDependants list(record);
    std::vector<KRPtrBase> objects = list.dependants();
    if (std::erase(objects, object) == 0) return false;
    if (objects.empty()) {
        record.erase();
    } else {
        list.setDependants(objects);
        list.putmem();
    }
    return true;
}

void addDependantToAll(const std::set<KRPtrBase>& dependables, const KRPtrBase& object) {
    for (const KRPtrBase& dependable : dependables) addDependant(dependable, object);
}

void removeDependantFromAll(const std::set<KRPtrBase>& dependables, const KRPtrBase& object) {
    for (const KRPtrBase& dependable : dependables) removeDependant(dependable, object);
}

}  // namespace Zuv
