#pragma once

#include <map>
#include <vector>

#include "kstnkr/records/krptr.h"
#include "zuvcore/linkpath.h"

namespace Zuv {

class KRDMSRec;

// Whoever builds a document out of elements, or out of the records of another one. What refers to records
// that aren't there yet waits here.
class KSTNLoader {
public:
    virtual ~KSTNLoader() = default;

    // Store a record under its new parent: a layer, or what belongs to the assembly with that path.
    virtual void bodyHook(KRDMSRec& layer, const KRPtrBase& parent);
    virtual void objectHook(KRDMSRec& objectLike, const KRPtrBase& ocd, const LayLinkPath& assembly);
    virtual void instanceHook(KRDMSRec&) {}  // one that is complete

    std::multimap<LayLinkPath, KRPtrBase> waitingForParent;  // objects and assemblies, by the assembly
    std::vector<KRPtrBase> unresolvedLinks;                  // link attributes

    // Where records have come to be. ZuvError for one of another document than the first.
    void addPrimitiveLink(const KRPtrBase& record, const PriLinkPath& path);
    const std::map<PriLinkPath, DMS2::Address>& links() const { return links_; }

private:
    Handle<const ConstKSTNDocument> document_;
    std::map<PriLinkPath, DMS2::Address> links_;
};

}  // namespace Zuv
