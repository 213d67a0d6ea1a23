#pragma once

#include <array>
#include <string>

#include "kstnkr/lines/krlinelike.h"
#include "zuvcore/viewdefinition.h"

namespace Zuv {

// A picture that lies on a parallelogram. Its outline is a line, as a rule around that.
class KRPhoto : public KRLineLike {
public:
    static constexpr RecordTest Test{0, PhotoBit};

    bool valid() const override;
    void clear() override;

    struct Corners {
        Point<3> origin, x, y;
    };
    Corners corners() const { return data_.get<Corners>(CornersAt); }
    void setCorners(const Corners& corners) { data_.put(CornersAt, corners); }

    std::unique_ptr<KRXMLRec> childElement(KSTNLoader& loader, const XMLR::Element& element) override;
    bool isBroken() const { return data_.get<std::uint16_t>(PhotoFlagsAt) & Broken; }
    void transform(const AffineTransform<3>& transform) override;

protected:
    enum : std::size_t { PhotoFlagsAt = 86, CornersAt = 88, NameAt = 160, NameRoom = 1025 };
    static constexpr std::uint16_t Broken = 2;

    KRPhoto(std::size_t size, RecordType type);
    KRPhoto(const KRPtrBase& record, std::size_t size);

    // Type, extent of the parallelogram, number and colour.
    void writeRawPhoto(KSTNFile::Writer& writer) const;
    void xmlOutline(XMLWriter& writer) const;  // extent, colour, corners and outline
};

class KRRasterPhoto final : public KRPhoto {
public:
    static constexpr RecordTest Test{RasterPhotoRecord, 0};

    KRRasterPhoto() : KRPhoto(Size, RasterPhotoRecord) {}
    explicit KRRasterPhoto(const KRPtrBase& record) : KRPhoto(record, Size) {}

    std::wstring fileName() const { return LoadText(data_, NameAt, NameRoom); }
    void setFileName(std::wstring_view name) { StoreText(data_, NameAt, NameRoom, name); }

    void putRaw(KSTNFile::Writer& writer) const override;
    void xmlData(XMLWriter& writer) const override;
    void getXML(const XMLR::Element& element) override;

private:
    static constexpr std::size_t Size = 4264;
};

// Shows a window of a drawing, and keeps it upright as it is turned.
class KRWindowPhoto final : public KRPhoto {
public:
    static constexpr RecordTest Test{WindowPhotoRecord, 0};

    KRWindowPhoto() : KRPhoto(Size, WindowPhotoRecord) {}
    explicit KRWindowPhoto(const KRPtrBase& record);

    bool valid() const override;
    // Empty means this document, and this window.
    std::wstring documentName() const { return LoadText(data_, NameAt, NameRoom); }
    void setDocumentName(std::wstring_view name) { StoreText(data_, NameAt, NameRoom, name); }
    std::wstring windowName() const { return LoadText(data_, WindowAt, NameRoom); }
    void setWindowName(std::wstring_view name) { StoreText(data_, WindowAt, NameRoom, name); }
    std::wstring documentDescription() const;
    std::wstring windowDescription() const;
    Handle<const ConstKSTNDocument> document() const;  // opened if need be; null when that fails

    ViewDefinition view() const;
    void setView(const ViewDefinition& view);
    void transform(const AffineTransform<3>& transform) override;

    // Marks the stored photo, and warns: of the document, or of the window in it.
    void markBroken(const std::wstring& reason, bool wholeDocument, bool windowFlag) const;

    void recreateDescendants(KSTNLoader& loader, const KRPtrBase& source) override;
    void preEraseDescendants() override;
    void putRaw(KSTNFile::Writer& writer) const override;
    void putRawDescendants(const KRWriter& writer) const override;

    void xmlData(XMLWriter& writer) const override;
    void getXML(const XMLR::Element& element) override;
    std::unique_ptr<KRXMLRec> childElement(KSTNLoader& loader, const XMLR::Element& element) override;

private:
    void turnView(const Corners& from, const Corners& to);

    static constexpr std::size_t WindowAt = 4260, ViewAt = 8360, Size = 8900;
};

}  // namespace Zuv
