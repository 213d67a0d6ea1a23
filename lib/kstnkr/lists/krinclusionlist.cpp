/*
 * Keeps an inclusion list as text inside a record and moves it between that record, a file and
 * XML. Text that is set or comes from an XML element goes through InclusionList, which checks it
 * and gives it one spelling; text from a file record is checked but keeps its own. In XML a line
 * becomes an element, its prefixes turned into the tag and an attribute, and reading puts them
 * back in front. The element readers pass finished text to a callback, so they serve this record
 * and other holders alike.
 */
#include "kstnkr/lists/krinclusionlist.h"

#include "kstnkr/lists/inclusionlist.h"
#include "kstnkr/xml/element.h"
#include "kstnkr/xml/xmlwriter.h"
#include "zuvcore/textwalk.h"

namespace Zuv {
namespace {

// Where the text begins, in bytes. The default image of 12 bytes leaves four after it, enough for
// a terminator of that size.
constexpr std::size_t TextAt = 8;
// Must match what InclusionList::text() writes, down to the space at the end.
constexpr std::wstring_view Ignored = L"\"ignore\" ", Not = L"NOT ";

// Cuts a beginning off, if it is there.
bool cut(std::wstring_view& line, std::wstring_view beginning) {
    if (!line.starts_with(beginning)) return false;
    line.remove_prefix(beginning.size());
    return true;
}

}  // namespace

std::wstring KRInclusionList::listText() const {
    return LoadText(data_, TextAt, (data_.size() - TextAt) / sizeof(wchar_t));
}

void KRInclusionList::setStored(std::wstring_view text) {
    // One character more for the terminator: with four bytes each, 3 characters take 8 + 4 * 4 =
    // 24 bytes.
    data_ = Image(TextAt + (text.size() + 1) * sizeof(wchar_t), InclusionListRecord);
    StoreText(data_, TextAt, text.size() + 1, text);
}

// Parsing comes first, so a faulty text throws and leaves the record as it was. The length is
// tested later, in putmem() and recreateImp().
void KRInclusionList::setText(std::wstring_view source) { setStored(InclusionList::create(source)->text()); }

// A text that is cut off could show what it was to hide.
void KRInclusionList::checkLength() const {
    if (!valid()) throw ZuvError(L"Inclusion list is too long");
}

void KRInclusionList::putmem() {
    checkLength();
    KRDMSRec::putmem();
}

KRPtrBase KRInclusionList::recreateImp(const KRPtrBase& phase) {
    checkLength();
    return KRDMSRec::recreateImp(phase);
}

void KRInclusionList::putRaw(KSTNFile::Writer& writer) const {
    writer.beginRecord(InclusionListRecord);
    writer.writeText(listText());
    writer.endRecord();
}

void KRInclusionList::readText(KSTNFile::Reader& reader) {
    reader.beginRecord();
    std::wstring text = reader.readText(Longest + 1);
    try {
        // The result is dropped: this only finds out whether the text can be read.
        InclusionList::create(text);
    } catch (const std::exception&) {
        reader.reportCorruption();
        text.clear();
    }
    setStored(text);
    reader.endRecord();
}

// ---- XML

void WriteInclusions(XMLWriter& writer, const std::wstring& text) {
    using Lines = LineIterator<std::wstring::const_iterator>;
    const Lines end(text.end());
    for (Lines each(text.begin(), text.end()); each != end; ++each) {
        // A copy that outlasts the views cut from it below.
        const std::wstring whole = *each;
        std::wstring_view line = whole;
        if (line.empty()) continue;
        // The cuts follow the order of the prefixes: "ignore" NOT wall:* (1 < 2) becomes an
        // Exclusion with wall:* (1 < 2) as its Objects and Active false. A prefix in another
        // spelling, such as "not", stays in Objects.
        const bool ignored = cut(line, Ignored), excludes = cut(line, Not);
        const XMLWriter::Element entry(writer, excludes ? L"Exclusion" : L"Inclusion");
        writer.attribute(L"Objects", line);
        if (ignored) writer.boolAttribute(L"Active", false);
    }
}

namespace {

class Inclusion final : public KRXMLRec {
public:
    Inclusion(bool excludes, std::function<void(const std::wstring&)> done)
        : excludes_(excludes), done_(std::move(done)) {}

    bool valid() const override { return true; }
    const wchar_t* xmlName() const override { return excludes_ ? L"Exclusion" : L"Inclusion"; }
    void xmlData(XMLWriter&) const override {}
    void getXML(const XMLR::Element& element) override {
        element.require(L"Objects", element.optionalAttribute(L"Objects", objects_));
        element.optionalAttribute(L"Active", active_);
    }
    void endElement(KSTNLoader&) override {
        // Objects can hold a condition too. The printed line ends with a line break, so the
        // receivers can simply join lines.
        std::wstring line = InclusionList::create(objects_)->text();
        if (line.empty()) return;  // what is put before it would fall to the next one
        if (excludes_) line.insert(0, Not);
        // Put in last so that it stands first, before NOT.
        if (!active_) line.insert(0, Ignored);
        done_(line);
    }

private:
    bool excludes_, active_ = true;
    std::wstring objects_;
    std::function<void(const std::wstring&)> done_;
};

class List final : public KRXMLRec {
public:
    explicit List(std::function<void(const std::wstring&)> done) : done_(std::move(done)) {}

    bool valid() const override { return true; }
    const wchar_t* xmlName() const override { return L"InclusionList"; }
    void xmlData(XMLWriter&) const override {}
    void getXML(const XMLR::Element&) override {}
    std::unique_ptr<KRXMLRec> childElement(KSTNLoader&, const XMLR::Element& element) override {
        // The child keeps a pointer to this list, which must therefore outlive it.
        return ReadInclusion(element.tagName(), [this](const std::wstring& line) { text_ += line; });
    }
    void endElement(KSTNLoader&) override { done_(text_); }

private:
    std::function<void(const std::wstring&)> done_;
    std::wstring text_;
};

}  // namespace

std::unique_ptr<KRXMLRec> ReadInclusion(const std::wstring& tag,
                                        std::function<void(const std::wstring&)> done) {
    // Null tells the caller that the tag is neither of the two.
    if (tag != L"Inclusion" && tag != L"Exclusion") return nullptr;
    return std::make_unique<Inclusion>(tag == L"Exclusion", std::move(done));
}

std::unique_ptr<KRXMLRec> ReadInclusionList(std::function<void(const std::wstring&)> done) {
    return std::make_unique<List>(std::move(done));
}

void KRInclusionList::xmlData(XMLWriter& writer) const { WriteInclusions(writer, listText()); }

std::unique_ptr<KRXMLRec> KRInclusionList::childElement(KSTNLoader&, const XMLR::Element& element) {
    // The line is already checked and printed, so it is appended without another parse.
    return ReadInclusion(element.tagName(),
                         [this](const std::wstring& line) { setStored(listText() + line); });
}

}  // namespace Zuv
