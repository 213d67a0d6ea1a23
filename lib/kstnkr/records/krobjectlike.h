#pragma once

#include <string>

#include "kstnkr/records/krdmsrec.h"
#include "kstnkr/records/ownership.h"

// What stands in a layer: objects, which hold primitives; assemblies, which hold objects and assemblies; and
// instances, which show one of either from anywhere else.
namespace Zuv {

class KRObjectLike : public KRDMSRec {
public:
    static constexpr RecordTest Test{0, ObjectLikeBit};
    using Readonly = ReadonlyRecord;

    bool valid() const override;
    bool isReadonly() const override { return data_.get<std::uint8_t>(ObjectLikeAt::Readonly) != 0; }
    bool isInNegativeLayer() const override;
    bool isOwned() const;  // its layer is

    ObjLinkNum linkNumber() const { return ObjLinkNum(data_.get<std::int32_t>(ObjectLikeAt::LinkNumber)); }
    void setLinkNumber(ObjLinkNum number) { data_.put(ObjectLikeAt::LinkNumber, number.pod()); }
    std::uint8_t flagByte() const { return data_.get<std::uint8_t>(ObjectLikeAt::FlagByte); }
    void setFlagByte(std::uint8_t flags) { data_.put(ObjectLikeAt::FlagByte, flags); }
    ExtentState cachedExtent() const { return ExtentState::load(data_, ObjectLikeAt::Extent); }
    // Of a stored one.
    static ExtentState extentState(const KRPtrBase& objectLike);

    // ---- Where it stands
    ObjectAxes axes() const { return data_.get<ObjectAxes>(ObjectLikeAt::Axes); }
    void setAxes(const ObjectAxes& axes) { data_.put(ObjectLikeAt::Axes, axes); }
    ObjectAxes placement() const;  // the same, with a positive scale
    double scale() const { return std::abs(axes().scale); }

    // ---- What it belongs to
    KRPtrBase parentAssembly() const;        // or the layer
    LayLinkPath parentAssemblyPath() const;  // empty for the layer
    ObjLinkPath objLinkPath() const;
    std::wstring ocdName() const;
    void placeIn(const KRPtrBase& layerLike);

    // ---- Style. Instances have that of what they show, and can't be given one.
    Quark objectstyle() const;
    virtual void setObjectstyle(Quark style);

    std::unique_ptr<KRObjectLike> emptyClone() const;  // a plain one with the same properties, not stored

    // ---- Storing
    void endElement(KSTNLoader& loader) override;
    void putmem() override;  // std::runtime_error "corrupt axes" for such
    KRPtrBase recreateImp(const KRPtrBase& ocd) override;
    KRPtrBase recreate(KSTNLoader& loader, const KRPtrBase& ocd) override;

    void getXML(const XMLR::Element& element) override;
    std::unique_ptr<KRXMLRec> childElement(KSTNLoader& loader, const XMLR::Element& element) override;

protected:
    KRObjectLike(std::size_t size, RecordType type);
    explicit KRObjectLike(Image data, const KRPtrBase& record) : KRDMSRec(std::move(data), record) {}

    // The bytes that have the style and, of an object, its numbers: of an instance those of what it shows.
    virtual Image properties() const { return data_; }

    void writeRawPlacement(KSTNFile::Writer& writer) const;
    void writeRawParent(KSTNFile::Writer& writer) const;
    void xmlLinkNumber(XMLWriter& writer) const;
    void xmlObjectLikeElements(XMLWriter& writer) const;  // extent, axes and assemblies

    LayLinkPath readParent_;  // the assembly that its element names
};

// Holds primitives of its own.
class KRPlainObject final : public KRObjectLike {
public:
    static constexpr RecordTest Test{PlainObjectRecord, 0};

    KRPlainObject();
    explicit KRPlainObject(const KRPtrBase& record);

    bool valid() const override;
    PriLinkNum highestPrimitiveLinkNumber() const;
    Quark lightstyle() const;
    void setLightstyle(Quark style);
    bool isItem() const;
    void setIsItem(bool on);

    void recreateDescendants(KSTNLoader& loader, const KRPtrBase& source) override;
    void preEraseDescendants() override;
    void putRaw(KSTNFile::Writer& writer) const override;
    void putRawTree(const KRWriter& writer) const override;
    void putRawDescendants(const KRWriter& writer) const override;

    void xmlData(XMLWriter& writer) const override;
    void getXML(const XMLR::Element& element) override;
    std::unique_ptr<KRXMLRec> childElement(KSTNLoader& loader, const XMLR::Element& element) override;

private:
    friend class KRObjectLike;
    enum : std::size_t { HighestPrimitiveAt = 132, LightstyleAt = 136, FlagsAt = 140, Size = 144 };
};

class KRPlainAssembly final : public KRObjectLike {
public:
    static constexpr RecordTest Test{PlainAssemblyRecord, 0};

    KRPlainAssembly() : KRObjectLike(ObjectLikeAt::Size, PlainAssemblyRecord) {}
    explicit KRPlainAssembly(const KRPtrBase& record);

    LayLinkPath layLinkPath() const;

    void endElement(KSTNLoader& loader) override;
    void recreateDescendants(KSTNLoader& loader, const KRPtrBase& source) override;
    void preEraseDescendants() override;
    void putRaw(KSTNFile::Writer& writer) const override;
    void putRawTree(const KRWriter& writer) const override;
    void putRawDescendants(const KRWriter& writer) const override { putRawAttributes(writer); }

    void xmlData(XMLWriter& writer) const override;
};

// Shows an object or an assembly: InstanceObjectRecord or InstanceAssemblyRecord.
class KRInstance final : public KRObjectLike {
public:
    static constexpr RecordTest Test{0, InstanceBit};

    explicit KRInstance(RecordType type = InstanceObjectRecord) : KRObjectLike(6400, type) {}
    explicit KRInstance(const KRPtrBase& record) : KRObjectLike(ReadImage(record, 6400), record) {}

    KRPtrBase shown() const;  // none when it isn't known yet
    void setShown(const KRPtrBase& record);
    void setExtent(const Extent<3>& extent);  // the whole space stands for an unknown one
    void setObjectstyle(Quark) override { throw ReadonlyRecord(); }

    // How it is found again: document, layer and object.
    std::wstring documentName() const;
    std::wstring layerName() const;
    std::wstring objectName() const;

    void endElement(KSTNLoader& loader) override;
    void recreateDescendants(KSTNLoader& loader, const KRPtrBase& source) override;
    void preEraseDescendants() override;
    void putRaw(KSTNFile::Writer& writer) const override;
    void putRawDescendants(const KRWriter& writer) const override;

    void xmlData(XMLWriter& writer) const override;
    void getXML(const XMLR::Element& element) override;
    std::unique_ptr<KRXMLRec> childElement(KSTNLoader& loader, const XMLR::Element& element) override;

private:
    Image properties() const override;
};

}  // namespace Zuv
