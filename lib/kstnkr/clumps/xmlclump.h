#pragma once

#include "kstnkr/clumps/krclump.h"
#include "kstnkr/clumps/writesolid.h"

namespace Zuv::XMLR {

// Reads a "ClumpPrimitive" element. Its record stands in the object from the beginning, and gets its faces at
// the end.
class XMLClump final : public KRXMLRec {
public:
    explicit XMLClump(const KRPtrBase& object);

    bool valid() const override { return true; }
    const wchar_t* xmlName() const override { return L"ClumpPrimitive"; }
    void xmlData(XMLWriter&) const override {}
    void getXML(const Element& element) override;
    std::unique_ptr<KRXMLRec> childElement(KSTNLoader& loader, const Element& element) override;
    void endElement(KSTNLoader& loader) override;

private:
    KRClump record_;
    SurfaceBuilder builder_;
    bool mirrored_ = false, solid_ = false;
    std::int32_t smoothing_ = 0;
    double angle_ = 0;
    Quark linestyle_, matstyle_;
};

}  // namespace Zuv::XMLR
