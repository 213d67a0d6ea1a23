#pragma once

#include <functional>
#include <string>

#include "kstnkr/records/krdmsrec.h"

namespace Zuv {

// The inclusion list of a phase, as text.
class KRInclusionList final : public KRDMSRec {
public:
    static constexpr RecordTest Test{InclusionListRecord, 0};
    static constexpr std::size_t Longest = 4000;

    KRInclusionList() : KRDMSRec(Image(12, InclusionListRecord)) {}
    explicit KRInclusionList(const KRPtrBase& record) : KRDMSRec(record.read().image(), record) {}

    bool valid() const override { return listText().size() <= Longest; }
    std::wstring listText() const;
    void setText(std::wstring_view source);  // in the one spelling; throws what InclusionList::create does

    void putmem() override;
    KRPtrBase recreateImp(const KRPtrBase& phase) override;
    void putRaw(KSTNFile::Writer& writer) const override;
    void readText(KSTNFile::Reader& reader);  // an unsound list is reported, and empty

    void xmlData(XMLWriter& writer) const override;
    void getXML(const XMLR::Element&) override {}
    std::unique_ptr<KRXMLRec> childElement(KSTNLoader& loader, const XMLR::Element& element) override;

private:
    void setStored(std::wstring_view text);
    void checkLength() const;
};

// The lines of a list as elements, within one that is open; and what reads one of them.
void WriteInclusions(XMLWriter& writer, const std::wstring& text);
std::unique_ptr<KRXMLRec> ReadInclusion(const std::wstring& tag,
                                        std::function<void(const std::wstring& line)> done);
// A whole "InclusionList" element that is no record.
std::unique_ptr<KRXMLRec> ReadInclusionList(std::function<void(const std::wstring& text)> done);

}  // namespace Zuv
