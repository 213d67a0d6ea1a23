/*
 * Keeps a named view of a window in one record image of fixed size, while its picture lives beside
 * the record in a thumbnail handle that the document finds by address. Name and view are unpacked
 * from the image at every call, so the image is their one source. Within a window a name may occur
 * once: the paths that store a record look for a clash before they write, then tell the document.
 * When read from XML, the name comes as an attribute, and the view and picture follow through
 * callbacks of child elements.
 */
#include "kstnkr/views/krsavedview.h"

#include <set>
#include <stdexcept>

#include "kstnkr/records/recordname.h"
#include "kstnkr/records/stylenames.h"
#include "kstnkr/records/texts.h"
#include "kstnkr/views/viewimage.h"
#include "kstnkr/views/xmlview.h"
#include "kstnkr/xml/element.h"

namespace Zuv {
namespace {

// The packed view takes 540 bytes from 8 on and so ends at 548, exactly where the name begins. A
// change to ViewSize would have to move NameAt and Size too.
constexpr std::size_t ViewAt = 8, NameAt = 548, NameRoom = 257, Size = 1576;
constexpr int SavedViews = 2;  // the window's list

}  // namespace

KRSavedView::KRSavedView() : KRDMSRec(Image(Size, SavedViewRecord)) { setView({}); }

// The delegated constructor has made the image, so the view and then the name can be put into it.
KRSavedView::KRSavedView(const KRPtrBase& window, const ViewDefinition& view) : KRSavedView() {
    setView(view);
    // Gathered once, so that trying many numbers doesn't read all the records again each time.
    std::set<std::wstring> taken;
    for (const KRPtrBase& other : window.children(SavedViews)) taken.insert(KRSavedView(other).name());
    // The text has a place for a number; if it hasn't, the number follows it.
    const std::wstring format = DrawingText(296).substr(0, 200);  // room for the number
    // Two numbers that give the same text show that the format ignores them. Without this test the
    // loop below could try the same taken name forever.
    const bool hasPlace = FormatWideString(format, 1) != FormatWideString(format, 2);
    // Compares the name as the image holds it, after any cut, not the text that was built. If the
    // names for 1 and 2 are taken, the loop ends with 3.
    for (int n = 1; name().empty() || taken.contains(name()); ++n)
        setName(hasPlace ? FormatWideString(format, n) : format + L" " + std::to_wstring(n));
}

KRSavedView::KRSavedView(const KRPtrBase& record)
    : KRDMSRec(ReadImage(record, Size), record),
      thumbnail_(record.document()->savedViewThumbnail(record.address())) {}

bool KRSavedView::valid() const { return krValidName(name()); }
std::wstring KRSavedView::name() const { return LoadText(data_, NameAt, NameRoom); }
void KRSavedView::setName(std::wstring_view name) { StoreText(data_, NameAt, NameRoom, name); }
ViewDefinition KRSavedView::view() const { return UnpackViewDefinition(LoadView(data_, ViewAt)); }
void KRSavedView::setView(const ViewDefinition& view) { StoreView(data_, ViewAt, PackViewDefinition(view)); }

KRPtrBase findSavedView(const KRPtrBase& window, std::wstring_view name) {
    for (const KRPtrBase& record : window.children(SavedViews))
        if (KRSavedView(record).name() == name) return record;
    return {};
}

void KRSavedView::checkName(const KRPtrBase& window) const {
    const KRPtrBase other = findSavedView(window, name());
    // The record itself may be found under its name, which is no clash when it is stored again.
    if (other && other != ptr_) throw std::logic_error("clashing saved view name");
}

void KRSavedView::putmem() {
    // Comes before the write, so a clash leaves the stored record as it was.
    checkName(ptr_.parent());
    KRDMSRec::putmem();
    ptr_.document()->savedViewChanged(ptr_.address());
    // The picture shows the view as it was before the change. The handle itself stays, only its
    // content goes.
    if (thumbnail_) thumbnail_->clear();
}

KRPtrBase KRSavedView::recreateImp(const KRPtrBase& window) {
    CheckRecord(window, {WindowRecord, 0});
    // Here any record found is a clash, even the one this was read from, so a copy within the same
    // window needs another name first.
    if (findSavedView(window, name())) throw std::logic_error("clashing saved view name");
    KRDMSRec::recreateImp(window);
    // Until here the handle is still that of the source. Sharing it would let a change of one view
    // clear the picture of the other. The base call has to come first, because the copy is kept
    // under the new address.
    if (thumbnail_) {  // the new view has a picture of its own
        std::unique_ptr<DIBitmap> copy;
        if (thumbnail_->bitmap()) copy = FileLayer::current().newBitmap(thumbnail_->bitmap()->fileData());
        thumbnail_ = MakeHandle<Thumbnail>(std::move(copy));
        ptr_.document()->keepSavedViewThumbnail(ptr_.address(), thumbnail_);
    }
    ptr_.document()->savedViewAdded(ptr_.address());
    return ptr_;
}

void KRSavedView::preEraseImp() { ptr_.document()->savedViewErased(ptr_.address()); }

// The order is the format: name, view header, view, then the picture as mark, 32-bit size and
// bytes. Without a picture not even the mark is written.
void KRSavedView::putRaw(KSTNFile::Writer& writer) const {
    const ViewRecord view = LoadView(data_, ViewAt);
    const RawBytes write = [&](const void* data, std::size_t size) { writer.write(data, size); };
    writer.beginRecord(SavedViewRecord);
    writer.writeText(name());
    WriteViewHeaderRaw(view, write);
    if (const auto last = WriteViewRaw(view, write)) writer.writeData(*last);
    if (thumbnail_ && thumbnail_->bitmap()) {
        const auto picture = thumbnail_->bitmap()->fileData();
        writer.optionalMark();
        writer.put(static_cast<std::uint32_t>(picture.size()));
        writer.write(picture.data(), picture.size());
    }
    writer.endRecord();
}

// ---- XML

void KRSavedView::xmlData(XMLWriter& writer) const {
    writer.attribute(L"Name", name());
    WriteView(writer, LoadView(data_, ViewAt));
    if (!thumbnail_ || !thumbnail_->bitmap()) return;
    // The element stays open until the end of the method, so the data lands inside it.
    const XMLWriter::Element image(writer, L"Image");
    writer.quarkAttribute(L"Format", Styles().bmpFormat);
    writer.base64(thumbnail_->bitmap()->fileData());
}

void KRSavedView::getXML(const XMLR::Element& element) {
    std::wstring name;
    element.require(L"Name", element.optionalAttribute(L"Name", name));
    setName(name);
}

namespace {

class XMLImage final : public KRXMLRec {
public:
    // The callback gets the finished bitmap once, when the element ends.
    explicit XMLImage(std::function<void(std::unique_ptr<DIBitmap>)> done) : done_(std::move(done)) {}

    bool valid() const override { return format_ == Styles().bmpFormat; }
    const wchar_t* xmlName() const override { return L"Image"; }
    void xmlData(XMLWriter&) const override {}
    void getXML(const XMLR::Element& element) override {
        element.require(L"Format", element.optionalAttribute(L"Format", format_));
    }
    void characters(KSTNLoader&, std::wstring_view text) override { text_ += text; }
    // Decoded only now, because the text may come in pieces and a piece may break off within a
    // group of four base64 characters.
    void endElement(KSTNLoader&) override { done_(FileLayer::current().newBitmap(FromBase64(text_))); }

private:
    std::function<void(std::unique_ptr<DIBitmap>)> done_;
    Quark format_;
    std::wstring text_;
};

}  // namespace

std::unique_ptr<KRXMLRec> KRSavedView::childElement(KSTNLoader& loader, const XMLR::Element& element) {
    const std::wstring tag = element.tagName();
    if (tag == L"View") return XMLR::ReadView([this](const ViewDefinition& view) { setView(view); });
    if (tag != L"Image") return KRDMSRec::childElement(loader, element);
    // Uses the record's document and address when the element ends, so ptr_ must be set by then.
    return std::make_unique<XMLImage>([this](std::unique_ptr<DIBitmap> bitmap) {
        thumbnail_ = MakeHandle<Thumbnail>(std::move(bitmap));
        ptr_.document()->keepSavedViewThumbnail(ptr_.address(), thumbnail_);
    });
}

}  // namespace Zuv
