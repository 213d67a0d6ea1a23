/*
 * Loads, transforms and stores a text record as a fixed 188-byte image of fields with the
 * marked-up string beside it. Storing appends the characters to a copy of the image and puts those
 * past 30000 into overflow blocks below the record; loading joins them again. The block's size
 * comes from outside through setBlockSize. The reference points and the extent depend on it, so a
 * change of text, character style or scale makes both unknown until it is set again.
 */
#include "kstnkr/records/krtext.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "kstnkr/records/field.h"
#include "kstnkr/records/ownership.h"
#include "kstnkr/records/packedarray.h"
#include "kstnkr/records/recordname.h"
#include "kstnkr/records/stylenames.h"
#include "kstnkr/xml/values.h"

namespace Zuv {
namespace {

// Writer and reader must split at the same place: if this were lowered to 20000, a stored text of
// 25000 would be sought in overflow blocks for its last 5000 and fail to load.
constexpr std::size_t CharactersPerRecord = 30000;
using Overflow = DMSArrayVector<wchar_t, 2, 71>;

// The offsets repeat KRText's private ones and must change with them: 89 is FlagsAt, and in the
// next table 80 is LinestyleAt and 88 is JustificationAt.
constexpr Field textFields[] = {
    {L"LinkNumber", 64, Field::Int32, Field::Optional},
    {.name = L"Mirrored", .at = 89, .kind = Field::Flag, .bits = 8},
    {.name = L"Point", .at = 89, .kind = Field::Flag, .bits = 4},
};
constexpr Field styleFields[] = {
    {L"Linestyle", 80, Field::Name, Field::IfSet},
    {L"Justification", 88, Field::UInt8, Field::Always, textJustificationNames},
    {L"Direction", 164, Field::Int32, Field::Always, textDirectionNames},
    {L"WrapAt", 148, Field::Double, Field::IfSet, {}, LengthPower},
};

}  // namespace

KRText::KRText() : KRPrim(Image(Size, TextRecord)) { clear(); }

void KRText::clear() {
    text_.clear();
    data_ = Image(Size, TextRecord);
    ExtentState unknown;
    unknown.setUnknown();
    unknown.store(data_, ExtentAt);
    data_.put(FlagsAt, std::uint8_t{0x80});
    data_.put(AxesAt, ObjectAxes());
    data_.put(YFactorAt, 1.0f);
    StoreName(data_, CharstyleAt, Styles().defaultCharstyle);
}

bool KRText::valid() const {
    const Quark style = charstyle();
    if (!isValidColour() || !style || !krValidName(style.text()) || justification() > 8) return false;
    // A size of 0 by 0 is accepted only while it counts as unknown.
    const bool isFlat = data_.get<double>(BlockWidthAt) == 0 && data_.get<double>(BlockHeightAt) == 0;
    if (isFlat && isBlockSizeKnown()) return false;
    return FileLayer::current().isValidDefinitionText(text_);
}

void KRText::setDefinitionText(std::wstring text) {
    text_ = std::move(text);
    forgetBlockSize();
}

void KRText::setCharstyle(Quark style) {
    StoreName(data_, CharstyleAt, style);
    forgetBlockSize();
}

// Clears just the SizeKnown bit: the old width and height stay in the image, but calculateIncs
// refuses to use them. The extent was worked out from them, so it goes too.
void KRText::forgetBlockSize() {
    data_.put(BlockFlagsAt, static_cast<std::uint8_t>(blockFlags() & ~SizeKnown));
    markExtentUnknown();
}

void KRText::setBlockSize(double width, double height) {
    data_.put(BlockWidthAt, width);
    data_.put(BlockHeightAt, height);
    data_.put(BlockFlagsAt, static_cast<std::uint8_t>(blockFlags() | SizeKnown));
    markExtentUnknown();
}

// ---- Geometry

void KRText::setAxes(const ObjectAxes& axes) {
    const ObjectAxes before = this->axes();
    data_.put(AxesAt, axes);
    // A new scale changes the size of the characters and so of the block. A move or a turn leaves
    // that size right and costs only the extent.
    if (!(axes.scale == before.scale))
        forgetBlockSize();
    else if (axes.angles != before.angles || axes.origin != before.origin)
        markExtentUnknown();
}

KRText::ReferencePoints KRText::calculateIncs() const {
    if (!isBlockSizeKnown()) NotHere(L"KRText::calculateIncs");
    const ObjectAxes at = axes();
    const Matrix<3> turn = AnglesToMatrix(at.angles);
    const double width = data_.get<double>(BlockWidthAt), height = data_.get<double>(BlockHeightAt);
    // The point that the justification names gets the offset 0 and so lies on the origin. For a
    // block of 10 by 4 with justification 5, column 2 and row 1, point 0 is at (-10, -2) and point
    // 8 at (0, 2) before the turn.
    const int column = justification() % 3, row = justification() / 3;
    ReferencePoints points;
    for (int i = 0; i < 9; ++i) {
        const double x = (i % 3 - column) * width / 2, y = (i / 3 - row) * height / 2;
        points[i] = at.origin + Vector<3>{turn[0][0] * x + turn[0][1] * y, turn[1][0] * x + turn[1][1] * y,
                                          turn[2][0] * x + turn[2][1] * y};
    }
    return points;
}

ExtentState KRText::extentFromPoints() const {
    ExtentState state;
    if (blockFlags() & NotExact || !isBlockSizeKnown()) {
        state.setUnknown();
        return state;
    }
    Extent<3> extent;
    for (const Point<3>& p : calculateIncs()) extent |= p;
    state = extent;
    // Such an extent is stamped with the document's present epoch; a text without a document has
    // none to take.
    if (blockFlags() & ForThisEpoch && ptr_.document())
        state.setValidity(ExtentState::FirstEpoch + ptr_.document()->extentEpoch());
    return state;
}

// Gives 1 if all points are in front of the plane or on it, -1 if all are behind, 0 if it passes
// between them and -2 for an empty extent.
int KRText::sideOfPlane(const Plane& plane) const {
    const Extent<3> extent = this->extent();
    if (extent.isEmpty()) return -2;
    const auto sideOf = [&](int count, auto point) {
        int inFront = 0;
        for (int i = 0; i < count; ++i) inFront += plane.distance(point(i)) >= 0;
        return inFront == count ? 1 : inFront == 0 ? -1 : 0;
    };
    const int side = sideOf(Extent<3>::Corners, [&](int i) { return extent.corner(i); });
    // The extent's box can reach beyond a turned block, so a box that is cut proves little. The
    // nine points then decide; without a size, the 0 stands.
    if (side != 0 || !isBlockSizeKnown()) return side;
    const ReferencePoints points = calculateIncs();
    return sideOf(9, [&](int i) { return points[i]; });
}

void KRText::transformEvenly(const AffineTransform<3>& transform, double scale) {
    ObjectAxes at = axes();
    const Matrix<3> turn = AnglesToMatrix(at.angles);
    Matrix<3> turned;
    for (int axis = 0; axis < 3; ++axis) {
        Vector<3> direction =
            transform.preMultiply(Vector<3>{turn[0][axis], turn[1][axis], turn[2][axis]}).unit();
        // Angles can express a turn but no mirroring. Reversing the text's x axis leaves a proper
        // turn, and the reflection goes into the justification and the Mirrored flag below.
        if (axis == 0 && transform.isReflection()) direction = -direction;
        for (int k = 0; k < 3; ++k) turned[k][axis] = direction[k];
    }
    if (transform.isReflection()) {
        const std::uint8_t old = justification();
        // Swaps the left and right columns within the row: 3 becomes 5, 5 becomes 3 and 4 stays.
        // With x reversed, the block would otherwise lie on the other side of its anchor.
        setJustification(static_cast<std::uint8_t>(old / 3 * 3 + 2 - old % 3));
        data_.put(FlagsAt, static_cast<std::uint8_t>(data_.get<std::uint8_t>(FlagsAt) ^ Mirrored));
    }
    if (const auto angles = MatrixToAngles(turned)) at.angles = *angles;
    at.origin = transform.preMultiply(at.origin);
    at.scale *= std::abs(scale);
    data_.put(AxesAt, at);
    forgetBlockSize();
}

namespace {

// Of a block by its corners: along its lines, up its side, and out of it.
struct Frame {
    // Takes the bottom left, bottom right and top left corners. x and up must be declared ahead of
    // width and height, because normalise makes them unit vectors in place and gives their former
    // length. slant is the sine of the angle between them: 1 for a rectangle, near 0 when the
    // block has collapsed to a line.
    Frame(const KRText::ReferencePoints& points)
        : x(points[2] - points[0]), up(points[6] - points[0]), width(x.normalise()), height(up.normalise()) {
        slant = x.cross(up).length();
        z = x.cross(up).unit();
        y = z.cross(x);
    }

    Vector<3> x, up;
    double width, height, slant;
    Vector<3> y, z;
};

}  // namespace

// A text stays as it is written: of any other transform it takes the place, the turn and the size.
void KRText::transform(const AffineTransform<3>& transform) {
    if (const auto* uniform = dynamic_cast<const UniformTransform<3>*>(&transform))
        return transformEvenly(transform, uniform->scale());

    // Everything below is measured against the old block, so a transform that isn't uniform needs
    // a known size. The points must be taken now, as transformEvenly forgets that size.
    const ReferencePoints points = calculateIncs();
    ReferencePoints images;
    std::ranges::transform(points, images.begin(),
                           [&](const Point<3>& p) { return transform.preMultiply(p); });
    const Frame before(points), after(images);
    if (after.width < 1 || after.height < 1 || after.slant < 0.1) return;  // nothing is left to be read

    const double scale = after.width / before.width;
    AffineComponents<3> parts;
    for (int axis = 0; axis < 3; ++axis) {
        // Carries the old frame onto the new one. Both are right-handed, so even a mirroring comes
        // out here as a turn.
        const Vector<3> image =
            scale * (before.x[axis] * after.x + before.y[axis] * after.y + before.z[axis] * after.z);
        for (int k = 0; k < 3; ++k) parts.matrix[axis][k] = image[k];
    }
    const Point<3> anchor = points[justification() % 9];
    // Whatever still separates the turned and scaled anchor from its true image becomes the
    // translation, so the anchor lands where the given transform puts it.
    parts.translation =
        images[justification() % 9] - UniformTransform<3>::fromComponents(parts).preMultiply(anchor);
    transformEvenly(UniformTransform<3>::fromComponents(parts), scale);

    // Height that the scale doesn't account for goes into the factor, measured square to the line.
    // A block of 10 by 4 stretched to 20 by 4 has scale 2, and a factor of 1 becomes 1 * (4 * 1 /
    // 4) / 2 = 0.5.
    const double factor = data_.get<float>(YFactorAt) * (after.height * after.slant / before.height) / scale;
    data_.put(YFactorAt, factor > 0 ? static_cast<float>(factor) : 1.0f);
}

// ---- Storing

KRText::KRText(const KRPtrBase& record) : KRPrim(Image(), record) {
    const Image own = ReadImage(record, Size);
    const bool alias = isAlias(own);
    const KRPtrBase source = alias ? aliasSource(own) : record;
    const DMS2::RecordAccess access = source.read();
    const Image& stored = access.image();
    data_ = Image(stored.bytes(0, Size));

    // For a count of 30010, inside is 30000 and the overflow must hold at least 10 more. Surplus
    // characters there are ignored; too few are an error, not a shortened text.
    const std::size_t count = data_.get<std::uint32_t>(CountAt),
                      inside = std::min(count, CharactersPerRecord);
    Overflow rest;
    if (count > inside) rest.getmem(source);
    if (count - inside > rest.size()) throw std::runtime_error("KRText: Out of data - Zero runLength");
    text_.resize(inside);
    std::ranges::copy(stored.bytes(Size, inside * sizeof(wchar_t)),
                      std::as_writable_bytes(std::span(text_)).begin());
    text_.append(rest.begin(), rest.begin() + static_cast<std::ptrdiff_t>(count - inside));

    if (!alias) return;
    const KRPtrBase object = record.parent();
    // The source's text is brought into place by the transform of the alias's owner. Marking it
    // read-only makes putmem refuse to store this transformed copy.
    if (object.exists()) KRText::transform(ownerTransform(object));
    data_.put(ReadonlyAt, std::uint8_t{1});
    // Has to follow the transform, which marks the extent unknown.
    ExtentState::load(own, ExtentAt).store(data_, ExtentAt);
}

// CountAt gets the length of the whole text, but the first field only the bytes in this record:
// with characters of two bytes, a text of 3 gives 188 + 6 = 194. The extent is updated first
// because the image is copied from data_.
Image KRText::storedImage() {
    updateExtent();
    data_.put(CountAt, Narrowed<std::uint32_t>(text_.size()));
    const auto characters =
        std::as_bytes(std::span(text_).first(std::min(text_.size(), CharactersPerRecord)));
    data_.put(0, static_cast<std::uint32_t>(Size + characters.size()));
    Image image = data_;
    image.resize(Size + characters.size());
    std::ranges::copy(characters, image.bytes().begin() + Size);
    return image;
}

void KRText::storeOverflow(const KRPtrBase& record) const {
    if (text_.size() > CharactersPerRecord)
        Overflow(text_.begin() + CharactersPerRecord, text_.end()).doPutCreate(record);
    else
        for (const KRPtrBase& block : record.children(2)) block.eraseFromStore();
}

void KRText::putmem() {
    if (isReadonly()) throw ReadonlyRecord();
    // Read before putData overwrites it, since extentChanged is given the former extent.
    const ExtentState before = ExtentState::load(ptr_.read().image(), ExtentAt);
    ptr_.putData(storedImage());
    storeOverflow(ptr_);
    extentChanged(before);
}

KRPtrBase KRText::recreateImp(const KRPtrBase& object) {
    CheckRecord(object, {PlainObjectRecord, 0});
    // A copy of an alias is a text in its own right and may be written again.
    data_.put(ReadonlyAt, std::uint8_t{0});
    const RecordKind& kind = *FindRecordKind(type());
    ptr_ = object.createChild(kind.list, kind.placement, storedImage());
    // The overflow hangs below the record, which therefore has to be created first.
    storeOverflow(ptr_);
    extentChanged(ExtentState());
    return ptr_;
}

KRPtrBase KRText::recreate(KSTNLoader& loader, const KRPtrBase& object) {
    forgetBlockSize();
    return KRPrim::recreate(loader, object);
}

// ---- XML

namespace {

// Collects an element's content as it is written, with all that stands within it.
class AnyContent final : public KRXMLRec {
public:
    AnyContent(const XMLR::Element& element, std::wstring& markup)
        : name_(element.tagName()), markup_(markup) {}

    bool valid() const override { return true; }
    const wchar_t* xmlName() const override { return name_.c_str(); }
    void xmlData(XMLWriter&) const override {}
    void getXML(const XMLR::Element& element) override {
        // The start tag stays open until it is known whether content follows. Only the two
        // attributes named here are kept.
        markup_ += L"<" + name_;
        for (const wchar_t* attribute : {L"style", L"kstn:fn"}) {
            std::wstring value;
            if (element.optionalAttribute(attribute, value))
                markup_ += L" " + std::wstring(attribute) + L"=\"" + EscapedXML(value) + L"\"";
        }
    }
    std::unique_ptr<KRXMLRec> childElement(KSTNLoader&, const XMLR::Element& element) override {
        // Closes this element's start tag before the child's getXML adds its own to the same
        // string.
        beginContent();
        return std::make_unique<AnyContent>(element, markup_);
    }
    void characters(KSTNLoader&, std::wstring_view text) override {
        beginContent();
        markup_ += EscapedXML(text);
    }
    void endElement(KSTNLoader&) override { markup_ += isEmpty_ ? L"/>" : L"</" + name_ + L">"; }

private:
    void beginContent() {
        if (isEmpty_) markup_ += L">";
        isEmpty_ = false;
    }

    std::wstring name_;
    std::wstring& markup_;
    bool isEmpty_ = true;
};

class DefinitionText final : public KRXMLRec {
public:
    explicit DefinitionText(KRText& text) : text_(text) {}

    bool valid() const override { return true; }
    const wchar_t* xmlName() const override { return L"DefinitionText"; }
    void xmlData(XMLWriter&) const override {}
    void getXML(const XMLR::Element&) override {}
    std::unique_ptr<KRXMLRec> childElement(KSTNLoader&, const XMLR::Element& element) override {
        return std::make_unique<AnyContent>(element, markup_);
    }
    void characters(KSTNLoader&, std::wstring_view text) override { markup_ += EscapedXML(text); }
    // The text is replaced once, when the markup is complete, and its block size is forgotten with
    // that.
    void endElement(KSTNLoader&) override { text_.setDefinitionText(std::move(markup_)); }

private:
    KRText& text_;
    std::wstring markup_;
};

}  // namespace

void KRText::xmlData(XMLWriter& writer) const {
    WriteFields(writer, textFields, data_);
    writer.doubleAttribute(L"YFactor", data_.get<float>(YFactorAt));
    // Left out when it is the default, which getXML puts in for an absent attribute.
    if (charstyle() != Styles().defaultCharstyle) writer.quarkAttribute(L"Charstyle", charstyle());
    WriteFields(writer, styleFields, data_);
    xmlExtentAndColour(writer);
    WriteAxes(writer, axes());
    if (text_.empty()) return;
    const XMLWriter::Element definition(writer, L"DefinitionText");
    // The text is markup already; escaping it here would turn its tags into plain characters.
    writer.rawText(text_);
}

void KRText::getXML(const XMLR::Element& element) {
    ReadFields(element, textFields, data_);
    double factor = 1;
    element.optionalAttribute(L"YFactor", factor, 0);
    data_.put(YFactorAt, static_cast<float>(factor));
    Quark style = Styles().defaultCharstyle;
    element.optionalAttribute(L"Charstyle", style);
    setCharstyle(style);
    ReadFields(element, styleFields, data_);
}

std::unique_ptr<KRXMLRec> KRText::childElement(KSTNLoader& loader, const XMLR::Element& element) {
    const std::wstring tag = element.tagName();
    // The reader calls setAxes through this text, which must therefore outlive it.
    if (tag == L"Axes") return XMLR::ReadAxes([this](const ObjectAxes& axes) { setAxes(axes); });
    if (tag == L"DefinitionText") return std::make_unique<DefinitionText>(*this);
    if (tag == L"ExpandedText") return std::make_unique<XMLR::KRIgnored>(element);
    return KRPrim::childElement(loader, element);
}

}  // namespace Zuv
