/*
 * Keeps pictures that lie on a parallelogram, taken from a raster file or a window of a drawing,
 * and moves, reads and writes them. KRPhoto holds three corners in the record's data beside the
 * outline points of KRLineLike, so a transform has to move both. The two kinds share its raw and
 * XML writing. A window photo also stores a view, which turnView corrects by comparing the corners
 * before and after a move.
 */
#include "kstnkr/lines/krphoto.h"

#include <cmath>
#include <numbers>

#include "kstnkr/records/field.h"
#include "kstnkr/records/loadwarning.h"
#include "kstnkr/records/ownership.h"
#include "kstnkr/records/recordname.h"
#include "kstnkr/records/texts.h"
#include "kstnkr/views/krphase.h"
#include "kstnkr/views/viewimage.h"
#include "kstnkr/views/xmlview.h"
#include "kstnkr/xml/values.h"
#include "zuvcore/widestring.h"

namespace Zuv {
namespace {

constexpr Field photoFields[] = {
    {L"LinkNumber", 64, Field::Int32, Field::Optional},
    {.name = L"Mirrored", .at = 84, .kind = Field::Flag, .bits = 8},
    {L"Linestyle", 80, Field::Name, Field::IfSet},
};
// Kept apart from photoFields, since a window photo uses those too, and its window name begins at
// byte 4260.
constexpr Field transparencyField[] = {
    {L"Transparency", 4260, Field::Int32, Field::Always, photoTransparencyNames}};

}  // namespace

KRPhoto::KRPhoto(std::size_t size, RecordType type) : KRLineLike(Image(size, type)) { markExtentUnknown(); }
KRPhoto::KRPhoto(const KRPtrBase& record, std::size_t size) : KRLineLike(record, size) {
    // The points of one of another document already stand where its object does.
    if (!isReadonly()) return;
    // The corners are still as stored, relative to the owner, so they are put in place here.
    // Without an owner they stay as they are.
    const KRPtrBase object = record.parent();
    if (!object.exists()) return;
    const auto place = ownerTransform(object);
    const Corners at = corners();
    setCorners({place.preMultiply(at.origin), place.preMultiply(at.x), place.preMultiply(at.y)});
}

void KRPhoto::clear() {
    beginPoints();
    data_ = Image(data_.size(), RecordType(type()));
}

bool KRPhoto::valid() const {
    const Quark style = linestyle();
    // The count is tested ahead of point(0) and lastPoint(), which don't check for an empty line.
    // Three points are the least that pass, the third on the first.
    return KRLineLike::valid() && (!style || krValidName(style.text())) && pointCount() > 2 &&
           point(0).coincides(lastPoint());
}

void KRPhoto::transform(const AffineTransform<3>& transform) {
    KRLineLike::transform(transform);
    const Corners at = corners();
    setCorners({transform.preMultiply(at.origin), transform.preMultiply(at.x), transform.preMultiply(at.y)});
}

void KRPhoto::writeRawPhoto(KSTNFile::Writer& writer) const {
    const Corners at = corners();
    // The fourth corner is worked out. With origin (0, 0), x (4, 0) and y (1, 3) it is (5, 3),
    // which takes the extent to 5 where the other three reach 4.
    const Extent<3> extent = Extent<3>(at.origin, at.x) | at.y | (at.x + (at.y - at.origin));
    // The record is left open: putRaw of either kind ends it.
    writer.beginRecord(type());
    writer.put(extent);
    writer.put(linkNumber().pod());
    writer.writeColour(colour());
}

void KRPhoto::xmlOutline(XMLWriter& writer) const {
    xmlExtentAndColour(writer);
    const Corners at = corners();
    {
        const XMLWriter::Element destination(writer, L"Destination");
        for (const Point<3>& corner : {at.origin, at.x, at.y}) WritePoint(writer, corner);
    }
    WritePolyline(writer, points());
}

std::unique_ptr<KRXMLRec> KRPhoto::childElement(KSTNLoader& loader, const XMLR::Element& element) {
    if (element.tagName() != L"Destination") return KRLineLike::childElement(loader, element);
    return XMLR::ReadPoints(L"Destination", 3, [this](std::span<const Point<3>> points) {
        if (points.size() == 3) setCorners({points[0], points[1], points[2]});
    });
}

// ---- Pictures from files

void KRRasterPhoto::putRaw(KSTNFile::Writer& writer) const {
    writeRawPhoto(writer);
    writer.endRecord();
}

void KRRasterPhoto::xmlData(XMLWriter& writer) const {
    WriteFields(writer, photoFields, data_);
    writer.fileAttribute(L"FileName", fileName(), 0);
    WriteFields(writer, transparencyField, data_);
    xmlOutline(writer);
}

void KRRasterPhoto::getXML(const XMLR::Element& element) {
    ReadFields(element, photoFields, data_);
    std::wstring name;
    element.require(L"FileName", element.optionalFileAttribute(L"FileName", name, 0));
    setFileName(name);
    ReadFields(element, transparencyField, data_);
}

// ---- Windows of drawings

bool KRWindowPhoto::valid() const {
    // Both edges from the origin need length, for turnView takes the picture's angle from one and
    // its side from the two together.
    const Corners at = corners();
    return KRPhoto::valid() && WindowPhotoIsValid(LoadView(data_, ViewAt)) && !at.origin.coincides(at.x) &&
           !at.origin.coincides(at.y);
}

ViewDefinition KRWindowPhoto::view() const { return UnpackViewDefinition(LoadView(data_, ViewAt)); }
void KRWindowPhoto::setView(const ViewDefinition& view) {
    StoreView(data_, ViewAt, PackViewDefinition(view));
}

std::wstring KRWindowPhoto::documentDescription() const {
    return documentName().empty() ? DrawingText(197) : FormatWideString(DrawingText(198), documentName());
}
std::wstring KRWindowPhoto::windowDescription() const {
    return windowName().empty() ? DrawingText(199) : FormatWideString(DrawingText(200), windowName());
}

// An empty name gives the photo's own document. Otherwise the mapped path is sought among the open
// documents before it is opened. A failure to open marks the stored record and warns, so this
// const call can write to the store.
Handle<const ConstKSTNDocument> KRWindowPhoto::document() const {
    if (documentName().empty()) return ptr_.document();
    const std::wstring path = mapPhotoDocumentName(*this, documentName());
    if (const auto open = ptr_.document()->findDocument(path)) return open;
    try {
        return ptr_.document()->openDocument(path);
    } catch (const ZuvError& error) {
        markBroken(error.wideWhat(), true, false);
    } catch (const std::exception& error) {
        markBroken(MultibyteToWide(error.what()), true, false);
    }
    return {};
}

namespace {

// How the photo's picture lies in the drawing: the direction of its lower edge, and whether it is turned
// over.
struct Lie {
    // Works in x and y alone. side is the sign of the edges' cross product, with 0 counted as 1.
    // angle runs against the edge's own: a quarter turn to the left has u = (0, 1), which gives
    // atan2(-1, 0) = -π/2. Flipped left to right, u = (-1, 0) and v = (0, 1) give side -1 and
    // angle 0.
    explicit Lie(const KRPhoto::Corners& at) {
        const Vector<3> u = at.x - at.origin, v = at.y - at.origin;
        side = u.x * v.y - u.y * v.x < 0 ? -1 : 1;
        angle = std::atan2(-u.y, side * u.x);
    }
    double side, angle;
};

}  // namespace

void KRWindowPhoto::turnView(const Corners& from, const Corners& to) {
    const Lie before(from), after(to);
    ViewDefinition view = this->view();
    const double turn = !view.parallel ? view.roll : view.unrotated ? 0 : view.rotation;
    // Takes the turn out of the old lie and puts it into the new one. From side 1, angle 0 to a
    // quarter left, angle -π/2, a turn of 0 becomes -π/2. Flipped to side -1, angle 0, a turn of
    // 0.5 becomes -0.5. The remainder brings the result between -π and π.
    const double turned = after.side * (after.angle + before.side * turn - before.angle);
    (view.parallel ? view.rotation : view.roll) = std::remainder(turned, 2 * std::numbers::pi);
    setView(view);
}

void KRWindowPhoto::transform(const AffineTransform<3>& transform) {
    // Taken first, since KRPhoto::transform overwrites the corners that turnView has to compare.
    const Corners before = corners();
    KRPhoto::transform(transform);
    turnView(before, corners());
}

KRWindowPhoto::KRWindowPhoto(const KRPtrBase& record) : KRPhoto(record, Size) {
    if (isReadonly() && record.parent().exists()) {  // its corners have been moved, and the view must follow
        // KRPhoto's constructor has already put the corners through this place, so dividing by it
        // gives back the stored ones, to which the stored view belongs. The condition must match
        // the one there, or the view would turn without its corners.
        const auto place = ownerTransform(record.parent());
        const Corners at = corners();
        turnView({place.preDivide(at.origin), place.preDivide(at.x), place.preDivide(at.y)}, at);
    }
}

void KRWindowPhoto::markBroken(const std::wstring& reason, bool wholeDocument, bool windowFlag) const {
    // The flags fill bytes 86 and 87, just ahead of CornersAt at 88, so the front of the record is
    // enough. data_ isn't changed, so isBroken() on this object still answers from what it held
    // before.
    Image front = ReadImage(ptr_, CornersAt);
    front.put(PhotoFlagsAt, static_cast<std::uint16_t>(front.get<std::uint16_t>(PhotoFlagsAt) | Broken));
    ptr_.putData(front);
    using namespace YellowShriek;
    if (wholeDocument)
        ptr_.document()->warn(MakeHandle<BrokenPhotoDocWarning>(*this, reason));
    else
        ptr_.document()->warn(MakeHandle<BrokenPhotoWndWarning>(*this, reason, windowFlag));
}

void KRWindowPhoto::recreateDescendants(KSTNLoader& loader, const KRPtrBase& source) {
    KRPhoto::recreateDescendants(loader, source);
    CheckRecord(source, Test);
    if (!source) return;
    for (const KRPtrBase& phase : source.children(OrdinaryChildren))
        KRPhaseOverride(phase).recreate(loader, ptr_);
}

void KRWindowPhoto::preEraseDescendants() {
    KRPhoto::preEraseDescendants();
    EraseChildren(ptr_, OrdinaryChildren);
}

void KRWindowPhoto::putRaw(KSTNFile::Writer& writer) const {
    writeRawPhoto(writer);
    writer.endRecord();
}

void KRWindowPhoto::putRawDescendants(const KRWriter& writer) const {
    KRPhoto::putRawDescendants(writer);
    for (const KRPtrBase& phase : writer.children(ptr_, OrdinaryChildren))
        KRPhaseOverride(phase).putRawTree(writer);
}

void KRWindowPhoto::xmlData(XMLWriter& writer) const {
    WriteFields(writer, photoFields, data_);
    // Empty names are left out, and getXML stores an absent one as empty, so "this document" and
    // "this window" survive the round trip.
    if (!documentName().empty()) writer.fileAttribute(L"DocumentName", documentName(), 0);
    if (!windowName().empty()) writer.attribute(L"WindowName", windowName());
    xmlOutline(writer);
    WriteView(writer, LoadView(data_, ViewAt));
}

std::unique_ptr<KRXMLRec> KRWindowPhoto::childElement(KSTNLoader& loader, const XMLR::Element& element) {
    if (element.tagName() != L"View") return KRPhoto::childElement(loader, element);
    return XMLR::ReadView([this](const ViewDefinition& view) { setView(view); });
}

void KRWindowPhoto::getXML(const XMLR::Element& element) {
    ReadFields(element, photoFields, data_);
    std::wstring document, window;
    element.optionalFileAttribute(L"DocumentName", document, 0);
    element.optionalAttribute(L"WindowName", window);
    setDocumentName(document);
    setWindowName(window);
}

}  // namespace Zuv
