#pragma once

#include <string>

#include "kstnkr/records/krdmsrec.h"
#include "zuvcore/viewdefinition.h"

namespace Zuv {

// A view of a window under a name, with a small picture.
class KRSavedView final : public KRDMSRec {
public:
    static constexpr RecordTest Test{SavedViewRecord, 0};

    KRSavedView();
    // A new one with a name that the window doesn't have yet. It isn't stored.
    KRSavedView(const KRPtrBase& window, const ViewDefinition& view);
    explicit KRSavedView(const KRPtrBase& record);

    bool valid() const override;
    std::wstring name() const;
    void setName(std::wstring_view name);  // up to 256 characters of it
    ViewDefinition view() const;
    void setView(const ViewDefinition& view);
    const Handle<Thumbnail>& thumbnail() const { return thumbnail_; }

    // A name that the window has already is a std::logic_error.
    void putmem() override;
    KRPtrBase recreateImp(const KRPtrBase& window) override;
    void preEraseImp() override;

    void putRaw(KSTNFile::Writer& writer) const override;

    void xmlData(XMLWriter& writer) const override;
    void getXML(const XMLR::Element& element) override;
    std::unique_ptr<KRXMLRec> childElement(KSTNLoader& loader, const XMLR::Element& element) override;

private:
    void checkName(const KRPtrBase& window) const;

    Handle<Thumbnail> thumbnail_;
};

KRPtrBase findSavedView(const KRPtrBase& window, std::wstring_view name);  // none when there isn't one

}  // namespace Zuv
