#pragma once

#include "kstnkr/records/krdmsrec.h"
#include "zuvcore/transform.h"

namespace Zuv {

// What stands in an object: a line, a solid, a text or a photo.
class KRPrim : public KRDMSRec {
public:
    static constexpr RecordTest Test{0, PrimitiveBit};

    bool isReadonly() const override { return data_.get<std::uint8_t>(ReadonlyAt) != 0; }
    bool isInNegativeLayer() const override;
    bool isOwned() const;  // its layer is

    PriLinkNum linkNumber() const { return PriLinkNum(data_.get<std::int32_t>(LinkNumberAt)); }
    void setLinkNumber(PriLinkNum number) { data_.put(LinkNumberAt, number.pod()); }
    PriLinkPath linkPath() const;  // of a stored one
    static PriLinkNum aliasLinkNum(const KRPtrBase& prim);

    // ---- Looks. Styles that a kind hasn't are none, and can't be set.
    DrawingColour colour() const { return LoadColour(data_, ColourAt); }
    void setColour(const DrawingColour& colour) { StoreColour(data_, ColourAt, colour); }
    virtual Quark linestyle() const { return {}; }
    virtual void setLinestyle(Quark) {}
    virtual Quark matstyle() const { return {}; }
    virtual void setMatstyle(Quark) {}

    // ---- Geometry
    virtual void clear() = 0;  // as a new one
    virtual bool isMirrored() const = 0;
    virtual void transform(const AffineTransform<3>& transform) = 0;
    // 1 in front or in it, -1 behind, 0 both, -2 if empty.
    virtual int sideOfPlane(const Plane& plane) const = 0;
    virtual ExtentState extentFromPoints() const = 0;  // computed now
    // As kept from the last time.
    Extent<3> extent() const { return currentExtent().extent(); }
    ExtentState cachedExtent() const { return ExtentState::load(data_, ExtentAt); }
    // Of a stored one: computed, and stored, when that is out of date.
    static ExtentState extentState(const KRPtrBase& prim, bool exact);

    // Its colour, beside what may stand below any record.
    std::unique_ptr<KRXMLRec> childElement(KSTNLoader& loader, const XMLR::Element& element) override;

    // ---- Storing
    // With the next number of the object that it goes to.
    KRPtrBase recreateWithLinkNumber(const KRPtrBase& object);
    void recreateDescendants(KSTNLoader& loader, const KRPtrBase& source) override;
    void putRawDescendants(const KRWriter& writer) const override { putRawAttributes(writer); }
    void preEraseImp() override;
    void preEraseDescendants() override { EraseChildren(ptr_, AttributeChildren); }

protected:
    enum : std::size_t { ExtentAt = 8, ValidityAt = 56, ReadonlyAt = 60, LinkNumberAt = 64, ColourAt = 68 };

    using KRDMSRec::KRDMSRec;

    bool isValidColour() const { return colour().isRGB() || colour().index() <= 256; }
    void markExtentUnknown() { data_.put(ValidityAt, std::uint32_t{ExtentState::Unknown}); }
    ExtentState currentExtent() const;
    void updateExtent() { currentExtent().store(data_, ExtentAt); }
    // Tells the object that the extent is another one now.
    void extentChanged(const ExtentState& before) const;

    void writeRawHeader(KSTNFile::Writer& writer) const;  // extent, link number and colour
    void readRawHeader(KSTNFile::Reader& reader);

    void xmlExtentAndColour(XMLWriter& writer) const;

    // For a record that shows one of another document. Its bytes say where that is.
    static bool isAlias(const Image& stored) { return stored.get<std::uint8_t>(ReadonlyAt) != 0; }
    static KRPtrBase aliasSource(const Image& stored);
};

}  // namespace Zuv
