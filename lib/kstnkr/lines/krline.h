#pragma once

#include "kstnkr/lines/krlinelike.h"

namespace Zuv {

// A line of a drawing. One that is made in memory needs no document.
class KRLine final : public KRLineLike {
public:
    static constexpr RecordTest Test{LineRecord, 0};

    KRLine();
    explicit KRLine(const KRPtrBase& record);  // a stored one

    bool valid() const override;
    void clear() override;
    void setLinestyle(Quark linestyle) override;  // std::logic_error for no name

    bool flag4() const { return flag(OwnFlag); }
    void setFlag4(bool on) { setFlag(OwnFlag, on); }

    void xmlData(XMLWriter& writer) const override;
    void getXML(const XMLR::Element& element) override;
    void putRaw(KSTNFile::Writer& writer) const override;
};

}  // namespace Zuv
