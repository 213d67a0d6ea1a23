/*
 * Lets a document be found by its number. The constructor enters it in a map for the whole
 * process, the destructor takes it out, and ofNumber() looks it up, all under one mutex.
 */
#include "kstnkr/records/document.h"

#include <mutex>
#include <unordered_map>

namespace Zuv {
namespace {

struct Register {
    std::mutex mutex;
    std::unordered_map<std::uint32_t, const ConstKSTNDocument*> documents;
};
Register& documents() {
    // Never deleted, so that a document that dies while the program is ending still finds the map
    // and the mutex.
    static Register& all = *new Register;
    return all;
}

}  // namespace

ConstKSTNDocument::ConstKSTNDocument() : number_(static_cast<std::uint32_t>(NewSerialNumber())) {
    const std::lock_guard lock(documents().mutex);
    documents().documents[number_] = this;
}

ConstKSTNDocument::~ConstKSTNDocument() {
    const std::lock_guard lock(documents().mutex);
    documents().documents.erase(number_);
}

Handle<const ConstKSTNDocument> ConstKSTNDocument::ofNumber(std::uint32_t number) {
    const std::lock_guard lock(documents().mutex);
    const auto found = documents().documents.find(number);
    if (found == documents().documents.end()) throw ZuvError(L"Record refers to a document that isn't open");
    return found->second;
}

}  // namespace Zuv
