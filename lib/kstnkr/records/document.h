#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "kstnkr/records/filelayer.h"
#include "kstnkr/records/recordtable.h"
#include "kstnkr/xml/xmlwriter.h"
#include "zuvcore/handle.h"
#include "zuvcore/linkpath.h"

namespace Zuv {

class KRPtrBase;
namespace YellowShriek {
class Warning;
}

// A document's store, held for as long as it is used: records below records, in lists that are numbered.
// Whoever changes it, or asks it for children, needn't test whether the record exists.
class DMS : public Handlable {
public:
    using Address = DMS2::Address;

    virtual const DMS2::RecordTable& storeTable() const = 0;
    virtual std::uint16_t recordType(Address record) const = 0;
    virtual Address firstChild(Address record, int list) const = 0;
    virtual Address nextSibling(Address record) const = 0;
    virtual Address parent(Address record) const = 0;
    virtual bool hasChildren(Address record, int list) const = 0;
    virtual bool isMarked(Address record, int list) const = 0;  // an assembly that is to be written out

    virtual Address createChild(Address parent, int list, int placement, const Image& image) = 0;
    virtual void finishNewRecord(Address record) = 0;
    // Replaces the record; or, when the image is shorter than it says itself, only the front of it.
    virtual void putData(Address record, std::span<const std::byte> image) = 0;
    virtual void moveChild(Address to, int list, Address child) = 0;
    virtual void erase(Address record) = 0;
    virtual void setAnnotation(Address record, const Handle<DMS2::Annotation>& annotation) = 0;
};

// One of the parallel strokes that a linestyle draws a line with.
struct LinestyleStroke {
    enum Kind : std::uint8_t { Scaled, Fixed, NotDrawn };  // scaled with the object that the line belongs to

    double offset = 0;  // to the left of the line
    Kind kind = Scaled;
    bool onlyClosed = false;  // only on closed lines
};

// What records ask of the document that they belong to. There is none in these programs; whoever needs one
// derives it. What isn't defined there does nothing.
class ConstKSTNDocument : public Handlable {
public:
    virtual Handle<const DMS> readStore() const = 0;
    virtual Handle<DMS> writeStore() const = 0;

    // Records name another document by a number of 4 bytes, which holds as long as the document lives.
    std::uint32_t number() const { return number_; }
    static Handle<const ConstKSTNDocument> ofNumber(std::uint32_t number);  // ZuvError for one that is gone

    // Rises when what the extents of records depend on has changed.
    virtual std::uint32_t extentEpoch() const { return 0; }
    virtual const std::vector<LinestyleStroke>* linestyle(Quark) const { return nullptr; }

    // Stands for another one: names are mapped, nothing is noted.
    virtual bool isMapped() const { return false; }
    // Of another file, for a kind of use (MissingPrimAliasWarning::Kind). One that it doesn't know goes to
    // `alias`.
    virtual std::wstring mapName(int /*kind*/, const std::wstring& name, std::wstring& /*alias*/) const {
        return name;
    }
    // Of the program that has this document. None when it isn't open; a ZuvError when it can't be opened.
    virtual Handle<const ConstKSTNDocument> findDocument(const std::wstring&) const { NotHere(L""); }
    virtual Handle<const ConstKSTNDocument> openDocument(const std::wstring&) const { NotHere(L""); }
    virtual std::wstring projectTitle() const { NotHere(L"KRProject::abbreviatedTitle"); }
    virtual bool hasObjectstyle(Quark) const { return true; }
    // Nothing when there is no schema of that name.
    virtual std::optional<bool> schemaAppliesTo(Quark, const KRPtrBase& /*layer*/) const { return {}; }

    // Pictures that are kept for saved views.
    virtual Handle<Thumbnail> savedViewThumbnail(DMS2::Address) const { return {}; }
    virtual void keepSavedViewThumbnail(DMS2::Address, const Handle<Thumbnail>&) const {}
    virtual void keepAnnotation(DMS2::Address, const Handle<DMS2::Annotation>&) const {}

    // What it is told.
    virtual void reportError(const std::wstring&) const { NotHere(L""); }
    virtual void warn(const Handle<YellowShriek::Warning>&) const {}
    virtual void recordErased(const KRPtrBase&) const {}  // just before
    virtual void noteErasure() const {}
    virtual void layerAdded(LayLinkNum) const {}
    virtual void layerErased(LayLinkNum) const {}
    virtual void windowErased(DMS2::Address) const {}
    virtual void savedViewAdded(DMS2::Address) const {}
    virtual void savedViewChanged(DMS2::Address) const {}
    virtual void savedViewErased(DMS2::Address) const {}

protected:
    ConstKSTNDocument();
    ~ConstKSTNDocument() override;

private:
    const std::uint32_t number_;
};

}  // namespace Zuv
