/*
 * Keeps an attribute as a fixed header in data_ and its values as plain bytes in values_, which
 * are joined into one image for storing. Adding values changes only this copy; putmem and
 * recreateImp write it and then update the dependants of the link targets. Those lists name the
 * owning object, not the attribute, so a target is given up only when no other link of that owner
 * still needs it. Links without an address go by the paths in their LinkAnnotation.
 */
#include "kstnkr/attributes/krattribute.h"

#include <algorithm>
#include <iterator>
#include <stdexcept>

#include "kstnkr/attributes/dependants.h"
#include "kstnkr/records/krprim.h"
#include "kstnkr/records/ownership.h"
#include "kstnkr/xml/loader.h"
#include "zuvcore/textwalk.h"
#include "zuvcore/widestring.h"

namespace Zuv {
namespace {

bool isText(KRAttribute::Type type) { return type == KRAttribute::Text || type == KRAttribute::URL; }

// The letter says what the attribute hangs below.
wchar_t letterOf(Quark mnemonic) { return mnemonic ? mnemonic.text()[0] : L'\0'; }

// The record that has the values: that itself, or what it shows of another document.
DMS2::RecordAccess valuesOf(const KRPtrBase& attribute) {
    DMS2::RecordAccess access = attribute.read();
    // Zero in byte 6 means that the values are here. Otherwise the word at 8 is the number of the
    // other document and the one at 12 the address there. Only this one step is taken.
    if (!access.image().get<std::uint8_t>(6)) return access;
    const KRPtrBase source(ConstKSTNDocument::ofNumber(access.image().get<std::uint32_t>(8)),
                           access.image().get<DMS2::Address>(12));
    return source.read();
}

}  // namespace

// Texts are counted in characters of four bytes, including the closing zero. Whatever is appended
// must have just the size given here, since stored values are found again by count times size.
std::size_t KRAttribute::bytesPerValue(Type type) {
    static constexpr std::uint8_t sizes[] = {4, 2, 8, 4, 4, 8, 8, 8, 8, 4, sizeof(LinkEntry)};
    if (type > Link) throw ZuvError(L"Unknown attribute type");
    return sizes[type];
}

KRAttribute::KRAttribute(const Handle<const ConstKSTNDocument>& document, Quark mnemonic, Type type)
    : KRDMSRec(Image(HeaderSize, AttributeRecord), {document, 0}) {
    data_.put(TypeAt, type);
    StoreName(data_, MnemonicAt, mnemonic);
}

KRAttribute::KRAttribute(const KRPtrBase& record) : KRDMSRec(Image(), record) {
    // Asked of the record itself, because the header copied below may come from the source, whose
    // own mark says nothing about this one.
    const bool shown = IsReadonlyAttribute(record);
    const DMS2::RecordAccess access = valuesOf(record);
    const Image& stored = access.image();
    data_ = Image(stored.bytes(0, HeaderSize));
    data_.put(ReadonlyAt, std::uint8_t{shown});
    if (attType() > Link) return;
    // count() and attType() read data_, so the header has to be in place before this.
    const auto values = stored.bytes(HeaderSize, count() * bytesPerValue(attType()));
    values_.assign(values.begin(), values.end());
}

bool KRAttribute::valid() const {
    return FileLayer::current().isValidMnemonic(mnemonic() ? mnemonic().text() : L"");
}

// ---- Values

std::size_t KRAttribute::size() const { return isText(attType()) ? 1 : count(); }

template <class T>
T KRAttribute::value(std::size_t i) const {
    // T must be the type that the values were appended with, as the offset is counted in its size.
    if (i >= count()) throw ZuvError(L"Attribute list index out of range");
    return LoadValue<T>(values_, i * sizeof(T));
}

// Bytes and count grow together, which keeps values_ at count() times the size of a value. The
// total size in the header isn't touched; storedImage sets it.
template <class T>
void KRAttribute::append(const T& value) {
    const auto bytes = std::as_bytes(std::span(&value, 1));
    values_.insert(values_.end(), bytes.begin(), bytes.end());
    data_.put(CountAt, count() + 1);
}

std::uint16_t KRAttribute::word(std::size_t i) const {
    if (attType() != Words) throw ZuvError(L"Not a word attribute");
    return value<std::uint16_t>(i);
}

std::int32_t KRAttribute::integer(std::size_t i) const {
    if (attType() != Integer) throw ZuvError(L"Not an integer attribute");
    return value<std::int32_t>(i);
}

// Integers are refused here, so a caller has to ask integer() for them.
double KRAttribute::doubleValue(std::size_t i) const {
    if (i >= count()) throw ZuvError(L"Attribute list index out of range");
    switch (attType()) {
        case Single:
            return value<float>(i);
        case Double:
        case Length:
        case Area:
        case Volume:
        case Date:
            return value<double>(i);
        default:
            throw ZuvError(L"Attribute is not double valued");
    }
}

AttributeLink KRAttribute::link(std::size_t i) const {
    if (attType() != Link) throw ZuvError(L"Not a link attribute");
    return {value<LinkEntry>(i), ptr_.document()};
}

// Count 0 means that no text was ever set, while an empty one that was set has count 1 for its
// zero. Both read as empty.
std::wstring KRAttribute::text() const {
    if (!isText(attType()) || count() == 0) return {};
    return LoadText(values_, 0, count());
}

// Lines are numbered from 0. Past the last one the answer is empty, which a caller can't tell from
// an empty line.
std::wstring KRAttribute::line(std::size_t n) const {
    const std::wstring text = this->text();
    using Lines = LineIterator<std::wstring::const_iterator>;
    const Lines end(text.end());
    for (Lines line(text.begin(), text.end()); line != end; ++line)
        if (n-- == 0) return *line;
    return {};
}

// Replaces the old text. "abc" is stored as four characters, the zero included, in 16 bytes; the
// answer is 3.
std::size_t KRAttribute::setText(std::wstring_view text) {
    if (!isText(attType())) throw ZuvError(L"Not a text attribute");
    const std::wstring kept = TrimLineEnd(text);
    const auto bytes = std::as_bytes(std::span(kept.c_str(), kept.size() + 1));
    values_.assign(bytes.begin(), bytes.end());
    data_.put(CountAt, Narrowed<std::uint32_t>(kept.size() + 1));
    return kept.size();
}

void KRAttribute::addWord(std::uint16_t value) {
    if (attType() != Words) throw ZuvError(L"Not a word attribute");
    append(value);
}

void KRAttribute::addInteger(std::int32_t value) {
    if (attType() != Integer) throw ZuvError(L"Not an integer attribute");
    append(value);
}

void KRAttribute::addReal(double value) {
    // Narrowed first, since a Single takes four bytes and a double would put all later values in
    // the wrong place.
    if (attType() == Single) return append(static_cast<float>(value));
    if (attType() != Double && !(attType() >= Length && attType() <= Date))
        throw ZuvError(L"Attribute is not double valued");
    append(value);
}

void KRAttribute::addLink(const AttributeLink& link) {
    if (attType() != Link) throw ZuvError(L"Not a link attribute");
    if (link.document != ptr_.document()) throw ZuvError(L"Illegal cross-document link attribute");
    // Only the LinkEntry part is stored; the document is left off, and link() puts it back.
    append<LinkEntry>(link);
}

// ---- Links

std::set<KRPtrBase> KRAttribute::linkTargets() const {
    std::set<KRPtrBase> targets;
    if (attType() != Link) return targets;
    for (std::size_t i = 0; i < count(); ++i)
        if (const KRPtrBase target = link(i).dependsOn()) targets.insert(target);
    return targets;
}

// The object or assembly that is entered as dependant: for a primitive's attribute the object
// around the primitive. Attributes of layers, classes and windows have no owner, and neither has
// one without a record, so their links enter no lists.
KRPtrBase KRAttribute::linkOwner() const {
    if (attType() != Link || !ptr_) return {};
    const KRPtrBase parent = ptr_.parent();
    switch (letterOf(mnemonic())) {
        case L'L':
        case L'O':
        case L'W':
            return {};
        case L'P':
            return CheckRecord(parent, KRPrim::Test).parent();
        default:
            return CheckRecord(parent, {0, ObjectLikeBit});
    }
}

// What the owner depends on through its other links, and those of its primitives.
std::set<KRPtrBase> KRAttribute::targetsOfOthers(const KRPtrBase& owner) const {
    std::set<KRPtrBase> targets;
    const auto add = [&](const KRPtrBase& record) {
        // This attribute is passed over, or its own links would make each of its targets look
        // still needed.
        for (const KRPtrBase& attribute : record.children(AttributeChildren))
            if (attribute != ptr_) targets.merge(KRAttribute(attribute).linkTargets());
    };
    add(owner);
    // An object answers for the links of its primitives as well; an assembly only for those of its
    // own attributes.
    if (owner.isA(ObjectBit))
        for (const KRPtrBase& prim : owner.children(OrdinaryChildren)) add(prim);
    return targets;
}

namespace {

std::set<KRPtrBase> without(const std::set<KRPtrBase>& all, const std::set<KRPtrBase>& some) {
    std::set<KRPtrBase> rest;
    // Both sets are sorted alike, as set_difference requires, and the result comes in order, so
    // the end is the right hint.
    std::ranges::set_difference(all, some, std::inserter(rest, rest.end()));
    return rest;
}

}  // namespace

// ---- Storing

bool IsReadonlyAttribute(const KRPtrBase& attribute) {
    return attribute.read().image().get<std::uint8_t>(6) != 0;
}

KRPtrBase findAttribute(const KRPtrBase& parent, Quark mnemonic) {
    // A shown attribute is compared by the name in its source record.
    for (const KRPtrBase& attribute : parent.children(AttributeChildren))
        if (LoadName(valuesOf(attribute).image(), 16) == mnemonic) return attribute;
    return {};
}

void CheckAttributesWritable(const KRPtrBase& record) {
    // These take attributes without being asked whether they are read-only. Of the others, only
    // primitives and object-likes that aren't read-only pass.
    switch (record.type()) {
        case WindowRecord:
        case LayerRecord:
        case OcdRecord:
        case InstanceObjectRecord:
        case InstanceAssemblyRecord:
            return;
    }
    if (!record.isA(RecordClass(PrimitiveBit | ObjectLikeBit)) || krNewRecord(record)->isReadonly())
        throw ReadonlyRecord();
}

// The first letter of the name must fit the parent. Any letter not listed, and a missing name too,
// stands for an object or assembly.
void KRAttribute::checkSuitable(const KRPtrBase& parent) const {
    const auto suits = [&] {
        switch (letterOf(mnemonic())) {
            case L'L':
                return parent.isA(LayerRecord);
            case L'O':
                return parent.isA(OcdRecord);
            case L'P':
                return parent.isA(PrimitiveBit);
            case L'W':
                return parent.isA(WindowRecord) || parent.isA(WindowPhotoRecord);
            default:
                return parent.isA(ObjectLikeBit);
        }
    };
    if (!suits()) throw ZuvError(L"Unsuitable parent for attribute applicability");
}

Image KRAttribute::storedImage() const {
    if (attType() > Link) throw ZuvError(L"Unknown attribute type");
    Image image = data_;
    image.resize(HeaderSize + values_.size());
    // The first word is the size of the whole record: the header and, for three integers, 12 bytes
    // more.
    image.put(0, static_cast<std::uint32_t>(image.size()));
    std::ranges::copy(values_, image.bytes().begin() + HeaderSize);
    return image;
}

void KRAttribute::putmem() {
    const KRPtrBase owner = linkOwner();
    std::set<KRPtrBase> before;
    // Read from the record before putData overwrites it, as the old targets can't be found
    // afterwards.
    if (owner) before = KRAttribute(ptr_).linkTargets();
    // From now on the values stand in this record, even if they were shown from another document
    // before.
    data_.put(ReadonlyAt, std::uint8_t{0});
    const Image image = storedImage();
    data_ = Image(image.bytes(0, HeaderSize));
    ptr_.putData(image);
    if (!owner) return;
    const std::set<KRPtrBase> after = linkTargets();
    // From targets A and B to B and C: C gets the owner, B is left alone, and A loses it unless
    // another link of the owner leads there.
    addDependantToAll(without(after, before), owner);
    removeDependantFromAll(without(without(before, after), targetsOfOthers(owner)), owner);
}

KRPtrBase KRAttribute::recreateImp(const KRPtrBase& parent) {
    CheckRecord(parent, KRAttributable::Test);
    CheckAttributesWritable(parent);
    checkSuitable(parent);
    Handle<DMS2::Annotation> paths;
    // createChild makes a new record, to which the paths of unresolved links have to be carried
    // over. In another document the addresses are of no use either, so all links are turned into
    // paths.
    if (attType() == Link && ptr_.document() != parent.document())
        paths = releaseLinks();
    else if (attType() == Link && ptr_)
        paths = ptr_.annotation(LinkAnnotation::Key());
    data_.put(ReadonlyAt, std::uint8_t{0});
    const Image image = storedImage();
    data_ = Image(image.bytes(0, HeaderSize));
    ptr_ = parent.createChild(AttributeChildren, 0, image);
    if (paths) ptr_.addAnnotation(paths);
    // Only now does ptr_ have the new parent from which the owner is found. Nothing is to be
    // removed, as the new record had no links before.
    if (const KRPtrBase owner = linkOwner()) addDependantToAll(linkTargets(), owner);
    return ptr_;
}

KRPtrBase KRAttribute::recreate(KSTNLoader& loader, const KRPtrBase& parent) {
    // Asked first, because ptr_ is the new record afterwards.
    const bool leavesDocument = ptr_.document() != parent.document();
    KRDMSRec::recreate(loader, parent);
    if (leavesDocument && attType() == Link) loader.unresolvedLinks.push_back(ptr_);
    return ptr_;
}

// Addresses mean nothing in another document: the links keep the paths of their targets, as those that were
// just read. Links whose target has gone are left out.
Handle<DMS2::Annotation> KRAttribute::releaseLinks() {
    const auto annotation = MakeHandle<LinkAnnotation>();
    std::vector<LinkEntry> links;
    // The paths are taken while values_ and the addresses are still there. If the second of three
    // links is gone, the third moves to place 1 in both lists, so link and path still match.
    for (const std::size_t i : linksToWrite()) {
        annotation->paths.push_back(pathOf(i));
        links.push_back(link(i));
        // A link to a layer or below with target 0 is what pathOf takes for unresolved.
        links.back().target = 0;
    }
    values_.clear();
    data_.put(CountAt, std::uint32_t{0});
    for (const LinkEntry& link : links) append(link);
    return annotation;
}

// Puts this attribute's values in place of those of another stored record. putmem then compares
// with the links that were in that record, so its old targets are let go.
void KRAttribute::moveTo(const KRPtrBase& record) {
    if (record != ptr_) {
        CheckAttributesWritable(record.parent());
        ptr_ = record;
    }
    putmem();
}

void KRAttribute::preEraseImp() {
    // Has to run while the record still has its parent and links. Targets that the owner reaches
    // by another link keep it.
    if (const KRPtrBase owner = linkOwner())
        removeDependantFromAll(without(linkTargets(), targetsOfOthers(owner)), owner);
}

// ---- Raw form

void KRAttribute::putRaw(KSTNFile::Writer& writer) const {
    if (attType() == Link) return putRawLinks(writer);
    if (count() == 0) return;
    const std::size_t bytes = count() * bytesPerValue(attType());
    const wchar_t letter = letterOf(mnemonic());
    // 200 doubles make 1600 bytes and still go in the small form, 201 don't. A small record holds
    // at most 800 values, so its count fits 16 bits.
    const bool many = bytes > 1600;
    // The later lines win: a primitive's length gets 'o' instead of 'n', and a URL gets 'p'
    // whatever it hangs below.
    std::uint16_t tag = attType() <= Length ? 'n' : 'o';
    if (letter == L'P') tag = 'o';
    if (letter == L'W' || attType() == URL) tag = 'p';
    writer.beginRecord(many ? 'q' : tag);
    writer.put(attType());
    if (many)
        writer.put(count());
    else
        writer.put(static_cast<std::uint16_t>(count()));
    writer.writeData(mnemonic());
    writer.optionalMark();
    putValues(writer);
    writer.endRecord();
}

void KRAttribute::putValues(KSTNFile::Writer& writer) const {
    if (attType() == Link) throw ZuvError(L"A link attribute cannot be saved here");
    if (isText(attType())) return writer.writeText(text());
    writer.write(values_.data(), values_.size());
}

// Expects the type to be set already; it decides how the bytes are read.
void KRAttribute::getValues(KSTNFile::Reader& reader, std::uint32_t count) {
    if (attType() == Link) throw ZuvError(L"A link attribute cannot be read here");
    values_.clear();
    data_.put(CountAt, std::uint32_t{0});
    if (attType() > Link) {
        reader.reportCorruption();
        // The type is changed first, since setText refuses anything but a text.
        data_.put(TypeAt, Text);
        setText(L"Corrupt");
    } else if (isText(attType())) {
        const std::wstring text = reader.readText(~std::size_t{0});
        // The count serves only to tell an empty text from none at all: with count 0 and nothing
        // read, the attribute stays without a value.
        if (count > 0 || !text.empty()) setText(text);
    } else {
        const std::size_t size = bytesPerValue(attType());
        // Enough for every type that gets here, as links, the only larger values, are refused
        // above.
        std::byte one[8];
        // Stops at the count or where the data ends, and counts what was really read: 3 if 5 were
        // announced and 3 are there.
        while (this->count() < count && reader.readOptional(one, size)) {
            values_.insert(values_.end(), one, one + size);
            data_.put(CountAt, this->count() + 1);
        }
    }
    data_.put(0, static_cast<std::uint32_t>(HeaderSize + values_.size()));
}

// Links whose target has gone are left out.
std::vector<std::size_t> KRAttribute::linksToWrite() const {
    std::vector<std::size_t> result;
    for (std::size_t i = 0; i < count(); ++i) {
        const AttributeLink link = this->link(i);
        // Free links have no target to lose, and those with target 0 still have their path.
        // Positions are returned, not links, because pathOf needs the place in the full list.
        if (!link.is(LayerLink) || link.target == 0 || KRPtrBase(link.document, link.target).exists())
            result.push_back(i);
    }
    return result;
}

PriLinkPath KRAttribute::pathOf(std::size_t i) const {
    const AttributeLink link = this->link(i);
    // With an address the path is worked out anew from the target's present place. Only unresolved
    // links use the kept path, which is found by the same position.
    if (!link.is(LayerLink) || link.target != 0) return link.targetPath();
    const Handle<DMS2::Annotation> annotation = ptr_ ? ptr_.annotation(LinkAnnotation::Key()) : nullptr;
    const auto* paths = dynamic_cast<const LinkAnnotation*>(annotation.get());
    if (!paths || i >= paths->paths.size()) throw ZuvError(L"Should still have annotation if unresolved");
    return paths->paths[i];
}

void KRAttribute::putRawLinks(KSTNFile::Writer& writer) const {
    const std::vector<std::size_t> links = linksToWrite();
    if (links.empty()) return;
    writer.beginRecord('q');
    writer.put(attType());
    // The number of links that are left, which may be less than count(). It must agree with the
    // loops below.
    writer.put(static_cast<std::uint32_t>(links.size()));
    writer.writeData(mnemonic());
    writer.optionalMark();
    // Stored by columns: the geometry of all links, then all points, paths, indices, distances and
    // levels. Each loop goes over the same positions, so the n-th entries of all columns belong to
    // one link.
    for (const std::size_t i : links) writer.put(std::uint64_t{link(i).geometry});
    for (const std::size_t i : links) writer.put(link(i).point);
    for (const std::size_t i : links) writer.writeData(pathOf(i));
    for (const std::size_t i : links) writer.put(std::uint64_t{link(i).index});
    for (const std::size_t i : links) writer.put(link(i).distance);
    for (const std::size_t i : links) writer.put(link(i).levels);
    writer.endRecord();
}

}  // namespace Zuv
