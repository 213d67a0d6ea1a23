#pragma once

#include <array>
#include <optional>
#include <string>

#include "kstnkr/records/krprim.h"
#include "zuvcore/drawinggeometry.h"

namespace Zuv {

// A block of text, with markup. One of nine points of the block lies on its anchor.
class KRText final : public KRPrim {
public:
    static constexpr RecordTest Test{TextRecord, 0};

    KRText();
    explicit KRText(const KRPtrBase& record);

    bool valid() const override;
    void clear() override;

    const std::wstring& definitionText() const { return text_; }
    void setDefinitionText(std::wstring text);

    // ---- Looks
    Quark linestyle() const override { return LoadName(data_, LinestyleAt); }
    void setLinestyle(Quark style) override { StoreName(data_, LinestyleAt, style); }
    Quark matstyle() const override { return LoadName(data_, MatstyleAt); }
    void setMatstyle(Quark style) override { StoreName(data_, MatstyleAt, style); }
    Quark charstyle() const { return LoadName(data_, CharstyleAt); }
    void setCharstyle(Quark style);
    // From 0 at the bottom left to 8 at the top right.
    std::uint8_t justification() const { return data_.get<std::uint8_t>(JustificationAt); }
    void setJustification(std::uint8_t justification) { data_.put(JustificationAt, justification); }
    bool isMirrored() const override { return data_.get<std::uint8_t>(FlagsAt) & Mirrored; }

    // ---- Geometry. The scale is the size of the characters.
    ObjectAxes axes() const { return data_.get<ObjectAxes>(AxesAt); }
    void setAxes(const ObjectAxes& axes);
    // Of the block, from whoever measures texts: without it nothing is known of where the text reaches.
    void setBlockSize(double width, double height);
    bool isBlockSizeKnown() const { return blockFlags() & SizeKnown; }
    using ReferencePoints = std::array<Point<3>, 9>;  // as justifications are counted
    ReferencePoints calculateIncs() const;            // NotImplemented for an unknown size

    void transform(const AffineTransform<3>& transform) override;
    int sideOfPlane(const Plane& plane) const override;
    ExtentState extentFromPoints() const override;

    // ---- Storing
    void putmem() override;
    KRPtrBase recreateImp(const KRPtrBase& object) override;
    // The size of its block isn't that of the copy: another document has other styles.
    KRPtrBase recreate(KSTNLoader& loader, const KRPtrBase& object) override;
    void putRaw(KSTNFile::Writer&) const override { NotHere(L"KRText::putRaw"); }

    void xmlData(XMLWriter& writer) const override;
    void getXML(const XMLR::Element& element) override;
    std::unique_ptr<KRXMLRec> childElement(KSTNLoader& loader, const XMLR::Element& element) override;

private:
    enum : std::size_t {
        CharstyleAt = 76,
        LinestyleAt = 80,
        MatstyleAt = 84,
        JustificationAt = 88,
        FlagsAt = 89,
        AxesAt = 92,
        YFactorAt = 156,
        CountAt = 160,
        BlockWidthAt = 168,
        BlockHeightAt = 176,
        BlockFlagsAt = 184,
        Size = 188,
    };
    enum : std::uint8_t { Mirrored = 8, SizeKnown = 2, ForThisEpoch = 0x20, NotExact = 0x40 };

    std::uint8_t blockFlags() const { return data_.get<std::uint8_t>(BlockFlagsAt); }
    void forgetBlockSize();
    void transformEvenly(const AffineTransform<3>& transform, double scale);
    Image storedImage();
    void storeOverflow(const KRPtrBase& record) const;

    std::wstring text_;
};

}  // namespace Zuv
