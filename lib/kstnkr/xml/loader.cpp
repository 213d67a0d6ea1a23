/*
 * Stores loaded records below their parents and notes by path which ones wait for an assembly and
 * where primitives went.
 */
#include "kstnkr/xml/loader.h"

#include "kstnkr/records/krdmsrec.h"

namespace Zuv {

void KSTNLoader::bodyHook(KRDMSRec& layer, const KRPtrBase& parent) { layer.recreateImp(parent); }
void KSTNLoader::objectHook(KRDMSRec& objectLike, const KRPtrBase& ocd, const LayLinkPath& assembly) {
    const KRPtrBase record = objectLike.recreateImp(ocd);
    if (!assembly.nested().empty()) waitingForParent.emplace(assembly, record);
}

void KSTNLoader::addPrimitiveLink(const KRPtrBase& record, const PriLinkPath& path) {
    // The first record fixes the document; emplace keeps the first address if a path comes twice.
    if (!document_) document_ = record.document();
    if (record.document() != document_) throw ZuvError(L"Record loaded into wrong document");
    links_.emplace(path, record.address());
}

}  // namespace Zuv
