/*
 * Builds, orders and words the warnings about a drawing, and translates the names in photos, which
 * is where missing aliases are noticed. A warning notes the place of its record when it is made,
 * since the record may go later; isResolved looks at the record and the document afresh. The
 * mapping functions return the translated name in any case and add a warning to the photo's
 * document when the lookup fills in an alias.
 */
#include "kstnkr/records/loadwarning.h"

#include "kstnkr/records/krlayer.h"
#include "kstnkr/records/texts.h"

namespace Zuv {
namespace YellowShriek {

Warning::Warning(const KRPtrBase& record) : record_(record), isOfPrimitive_(record.isA(PrimitiveBit)) {
    // A primitive is located through the object that holds it, any other record through itself.
    // From there the way leads up to the ocd and its layer; a name stays empty where the parent is
    // missing, deleted or of another kind.
    const KRPtrBase objectLike = isOfPrimitive_ ? record.parent() : record, ocd = objectLike.parent();
    if (ocd.exists() && ocd.isA(OcdRecord)) ocdName_ = KROcd(ocd).name();
    if (const KRPtrBase layer = ocd ? ocd.parent() : KRPtrBase(); layer.exists() && layer.isA(LayerRecord))
        layerName_ = KRBody(layer).name();
    path_ = {objLinkPathOf(objectLike), isOfPrimitive_ ? KRPrim::aliasLinkNum(record) : PriLinkNum(0)};
}

std::strong_ordering Warning::compare(const Warning& other) const {
    // The rank of the class outweighs the address: a BrokenPhotoDocWarning, rank 1, comes before a
    // MissingObjectStyleWarning, rank 4, wherever their records lie. Documents aren't compared, so
    // the order suits warnings of a single one.
    if (const auto classes = order() <=> other.order(); classes != 0) return classes;
    if (const auto records = record_.address() <=> other.record_.address(); records != 0) return records;
    return path_ <=> other.path_;
}

void Warning::writeXml(XMLWriter& writer, const ConstKSTNDocument& document) const {
    const XMLWriter::Element warning(writer, L"Warning");
    {
        const XMLWriter::Element type(writer, L"WarningType");
        writer.text(typeWord());
    }
    const XMLWriter::Element params(writer, L"Params");
    // The strings carry no names, so a reader can tell them only by position. A broken photo gives
    // seven: title, layer, object, primitive, document, window and reason. A missing object style
    // has no primitive and gives four.
    std::vector<std::wstring> texts{document.projectTitle(), path_.layer.toString(),
                                    std::to_wstring(path_.object.pod())};
    if (isOfPrimitive_) texts.push_back(std::to_wstring(path_.primitive.pod()));
    for (const std::wstring& text : ownTexts()) texts.push_back(text);
    for (const std::wstring& text : texts) {
        const XMLWriter::Element string(writer, L"string");
        writer.text(text);
    }
}

BrokenPhotoWarning::BrokenPhotoWarning(const KRWindowPhoto& photo, const std::wstring& reason)
    : Warning(photo.krPtr()), document_(photo.documentName()), window_(photo.windowName()), reason_(reason) {}

bool BrokenPhotoWarning::isResolved(const ConstKSTNDocument&) const {
    // A record that is gone, or is no photo any more, leaves nothing to complain of. Otherwise it
    // is read again, so a repair made since the warning counts.
    if (!record_.exists() || !record_.isA(PhotoBit)) return true;
    return !krNewRecordOf<KRPhoto>(record_)->isBroken();
}

std::wstring BrokenPhotoDocWarning::text() const {
    return FormatWideString(DrawingText(321), window_, document_, reason_);
}
std::wstring BrokenPhotoDocWarning::detailText() const {
    return text() + L" " + FileLayer::current().getDirectory(document_);
}

std::wstring BrokenPhotoWndWarning::text() const {
    if (document_.empty())
        return reason_.empty() ? FormatWideString(DrawingText(286), window_)
                               : FormatWideString(DrawingText(345), window_, reason_);
    // Without the flag the reason is left out of the text even if there is one; ownTexts still
    // gives it.
    if (!flag_) return FormatWideString(DrawingText(356), window_, document_);
    return reason_.empty() ? FormatWideString(DrawingText(285), window_, document_)
                           : FormatWideString(DrawingText(355), window_, document_, reason_);
}
std::wstring BrokenPhotoWndWarning::detailText() const {
    // Without a document there is no directory to add.
    if (document_.empty()) return FormatWideString(DrawingText(315), window_);
    return text() + L" " + FileLayer::current().getDirectory(document_);
}

MissingPrimAliasWarning::MissingPrimAliasWarning(const KRPrim& prim, const std::wstring& alias, Kind kind)
    : Warning(prim.krPtr()), alias_(alias), kind_(kind) {}

std::wstring MissingPrimAliasWarning::text() const { return DrawingText(45); }

bool MissingPrimAliasWarning::isResolved(const ConstKSTNDocument& document) const {
    if (!record_.exists() || !record_.isA(PhotoBit)) return true;
    // Filled by the lookups below. If it is still empty at the end, the warning counts as
    // resolved, also when the photo shows no document in which to look.
    std::wstring alias;
    if (record_.isA(RasterPhotoRecord)) {
        document.mapName(kind_, KRRasterPhoto(record_).fileName(), alias);
    } else {
        const KRWindowPhoto photo(record_);
        if (photo.windowName().empty()) return true;
        if (const auto shown = photo.document()) shown->mapName(WindowName, photo.windowName(), alias);
    }
    return alias.empty();
}

MissingObjectStyleWarning::MissingObjectStyleWarning(const KRObjectLike& objectLike)
    : Warning(objectLike.krPtr()), style_(objectLike.objectstyle()) {}

std::wstring MissingObjectStyleWarning::text() const {
    return FormatWideString(DrawingText(351), style_.text());
}

bool MissingObjectStyleWarning::isResolved(const ConstKSTNDocument& document) const {
    if (!record_.exists() || !record_.isA(ObjectBit)) return true;
    // Resolved in two ways: the object has been given another style, or the document has since
    // gained the missing one.
    return krNewRecordOf<KRObjectLike>(record_)->objectstyle() != style_ || document.hasObjectstyle(style_);
}

}  // namespace YellowShriek

namespace {

using YellowShriek::MissingPrimAliasWarning;

// An empty alias means that there is nothing to report. The photo must belong to a document, which
// is used without a check.
void warnOf(const KRPrim& photo, const std::wstring& alias, MissingPrimAliasWarning::Kind kind) {
    if (!alias.empty())
        photo.krPtr().document()->warn(MakeHandle<MissingPrimAliasWarning>(photo, alias, kind));
}

std::wstring mapped(const KRPrim& photo, const std::wstring& name, MissingPrimAliasWarning::Kind kind) {
    std::wstring alias;
    const std::wstring result = photo.krPtr().document()->mapName(kind, name, alias);
    warnOf(photo, alias, kind);
    return result;
}

}  // namespace

std::wstring mapPhotoFileName(const KRPrim& photo, const std::wstring& name) {
    return mapped(photo, name, MissingPrimAliasWarning::FileName);
}
std::wstring mapPhotoDocumentName(const KRPrim& photo, const std::wstring& name) {
    return mapped(photo, name, MissingPrimAliasWarning::DocumentName);
}
std::wstring mapWindowFileName(const KRPrim& photo, const std::wstring& name) {
    std::wstring alias;
    const std::wstring result = windowFileName(*photo.krPtr().document(), name, alias);
    warnOf(photo, alias, MissingPrimAliasWarning::WindowName);
    return result;
}

std::wstring windowFileName(const ConstKSTNDocument& document, const std::wstring& name,
                            std::wstring& alias) {
    // An unmapped document keeps the name, cut to 1024 characters and without an extension. The
    // alias isn't touched, so mapWindowFileName, which passes an empty one, gives no warning.
    if (!document.isMapped()) return name.substr(0, 1024);
    const std::wstring result = document.mapName(MissingPrimAliasWarning::WindowName, name, alias);
    return FileLayer::current().analyzeFileType(result + L".wnd") ? result : result + L".wnd";
}

}  // namespace Zuv
