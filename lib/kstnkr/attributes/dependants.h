#pragma once

#include <set>
#include <vector>

#include "kstnkr/records/krdmsrec.h"

// Records know which objects link to them. The list is a record below the one that they depend on, as long as
// there are any.
namespace Zuv {

class KRDependants final : public KRDMSRec {
public:
    static constexpr RecordTest Test{DependantsRecord, 0};

    explicit KRDependants(const Handle<const ConstKSTNDocument>& document);
    explicit KRDependants(const KRPtrBase& record) : KRDMSRec(record.read().image(), record) {}

    std::vector<KRPtrBase> dependants() const;
    void setDependants(const std::vector<KRPtrBase>& objects);  // all of this record's document

    // It has no other form.
    bool valid() const override { throw ZuvError(L"KRDependants::valid"); }
    const wchar_t* xmlName() const override { throw ZuvError(L"KRDependants::xmlName"); }
    void xmlData(XMLWriter&) const override { throw ZuvError(L"KRDependants::xmlData"); }
    void getXML(const XMLR::Element&) override { throw ZuvError(L"KRDependants::getXML"); }
    void putRaw(KSTNFile::Writer&) const override { throw ZuvError(L"KRDependants::putRaw"); }
};

// Each object once. They answer whether the list changed.
bool addDependant(const KRPtrBase& dependable, const KRPtrBase& object);
bool removeDependant(const KRPtrBase& dependable, const KRPtrBase& object);
void addDependantToAll(const std::set<KRPtrBase>& dependables, const KRPtrBase& object);
void removeDependantFromAll(const std::set<KRPtrBase>& dependables, const KRPtrBase& object);

}  // namespace Zuv
