#pragma once

#include <string>
#include <vector>

#include "kstnkr/records/krdmsrec.h"
#include "zuvcore/uuid.h"

// What a drawing is divided into: layers, and the classes (OCD records) that their objects are sorted by.
namespace Zuv {

// Layers and assemblies
struct KRLayerLike {
    static constexpr RecordTest Test{0, LayerLikeBit};
};

// The objects and assemblies that belong to a layer or, at any depth, to an assembly.
std::vector<KRPtrBase> ObjectLikesIn(const KRPtrBase& layerLike);
// Erases them, with the layer's or assembly's attributes.
void EraseMembers(const KRPtrBase& layerLike);

// Orders records by what they belong to, from the layer down: an assembly comes before its members. Only so
// many levels count, if the depth isn't negative.
class KRPathLess {
public:
    explicit KRPathLess(int depth = -1) : depth_(depth) {}
    bool operator()(const KRPtrBase& a, const KRPtrBase& b) const;

private:
    int depth_;
};

class KRBody final : public KRDMSRec {
public:
    static constexpr RecordTest Test{LayerRecord, 0};

    KRBody();
    explicit KRBody(const KRPtrBase& record);

    bool valid() const override;
    std::wstring name() const;
    void setName(std::wstring_view name);
    Uuid guid() const;  // nil when it has none
    LayLinkNum layLinkNum() const;
    void setLayLinkNum(LayLinkNum number);
    bool isOwned() const;
    bool isInNegativeLayer() const override { return layLinkNum().isNegative(); }
    ExtentState cachedExtent() const;

    static ObjLinkNum nextObjectLinkNumber(const KRPtrBase& layer);  // counts it up

    KRPtrBase recreateIn(const KRPtrBase& parent);  // and tells the document that there is a new layer
    KRPtrBase recreate(KSTNLoader& loader, const KRPtrBase& parent) override;
    void recreateDescendants(KSTNLoader& loader, const KRPtrBase& source) override;
    void preEraseImp() override;
    void preEraseDescendants() override { EraseMembers(ptr_); }

    void putRaw(KSTNFile::Writer& writer) const override;
    void getRaw(KSTNFile::Reader& reader);
    void putRawDescendants(const KRWriter& writer) const override;

    void xmlData(XMLWriter& writer) const override;
    void getXML(const XMLR::Element& element) override;
};

// Holds objects of one class. The name has up to six words.
class KROcd final : public KRDMSRec {
public:
    static constexpr RecordTest Test{OcdRecord, 0};

    KROcd() : KROcd(L"") {}
    explicit KROcd(std::wstring_view name);
    explicit KROcd(const KRPtrBase& record);

    bool valid() const override;  // the name is in its canonical form
    std::wstring name() const;
    void setName(std::wstring_view name);

    void recreateDescendants(KSTNLoader& loader, const KRPtrBase& source) override;
    void preEraseDescendants() override;

    void putRaw(KSTNFile::Writer& writer) const override;
    void putRawTree(const KRWriter& writer) const override;  // nothing when all that it holds is read-only
    void putRawDescendants(const KRWriter& writer) const override;

    void xmlData(XMLWriter& writer) const override;
    void getXML(const XMLR::Element& element) override;
};

}  // namespace Zuv
