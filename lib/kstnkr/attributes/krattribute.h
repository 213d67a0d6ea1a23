#pragma once

#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "kstnkr/attributes/attributelink.h"
#include "kstnkr/records/krdmsrec.h"

namespace Zuv {

// A named list of values that hangs below a record. The first letter of the name says below which: L a layer,
// O a class of objects, P a primitive, W a window or its photo, any other an object or assembly.
class KRAttribute final : public KRDMSRec {
public:
    static constexpr RecordTest Test{AttributeRecord, 0};

    enum Type : std::uint16_t {
        Text,
        Words,
        Double,
        Single,
        Integer,
        Length,
        Area,
        Volume,
        Date,
        URL,
        Link,
        NoType = 0xBFBF,
    };

    KRAttribute() : KRAttribute({}, {}, NoType) {}
    KRAttribute(const Handle<const ConstKSTNDocument>& document, Quark mnemonic, Type type);
    explicit KRAttribute(const KRPtrBase& record);

    Quark mnemonic() const { return LoadName(data_, MnemonicAt); }
    Type attType() const { return Type(data_.get<std::uint16_t>(TypeAt)); }
    std::size_t size() const;  // a text counts as one value
    bool valid() const override;
    bool isReadonly() const override { return data_.get<std::uint8_t>(ReadonlyAt) != 0; }
    static std::size_t bytesPerValue(Type type);  // ZuvError for none

    // ---- Values. Another type than the attribute's, or an index past the end, is a ZuvError.
    std::uint16_t word(std::size_t i) const;
    std::int32_t integer(std::size_t i) const;
    double doubleValue(std::size_t i) const;  // of all real types
    AttributeLink link(std::size_t i) const;
    std::wstring text() const;               // also of a URL
    std::wstring line(std::size_t n) const;  // empty when there is no such line

    std::size_t setText(std::wstring_view text);  // without line ends at its end; answers its length
    void addWord(std::uint16_t value);
    void addInteger(std::int32_t value);
    void addReal(double value);
    void addLink(const AttributeLink& link);

    // ---- Links. Who carries the attribute is told to what they point to.
    std::set<KRPtrBase> linkTargets() const;
    KRPtrBase linkOwner() const;  // none for those of layers, classes and windows

    // ---- Storing. A copy of another document's attribute becomes one of this document, and its links wait
    // for their targets.
    void putmem() override;
    KRPtrBase recreateImp(const KRPtrBase& parent) override;
    KRPtrBase recreate(KSTNLoader& loader, const KRPtrBase& parent) override;
    void moveTo(const KRPtrBase& record);  // its values go there
    void preEraseImp() override;
    void endElement(KSTNLoader& loader) override;

    void putRaw(KSTNFile::Writer& writer) const override;
    void putValues(KSTNFile::Writer& writer) const;
    void getValues(KSTNFile::Reader& reader, std::uint32_t count);

    void xmlData(XMLWriter& writer) const override;
    void getXML(const XMLR::Element& element) override;
    std::unique_ptr<KRXMLRec> childElement(KSTNLoader& loader, const XMLR::Element& element) override;

private:
    enum : std::size_t { ReadonlyAt = 6, TypeAt = 8, CountAt = 12, MnemonicAt = 16, HeaderSize = 20 };

    std::uint32_t count() const { return data_.get<std::uint32_t>(CountAt); }
    template <class T>
    T value(std::size_t i) const;
    template <class T>
    void append(const T& value);
    Image storedImage() const;
    void checkSuitable(const KRPtrBase& parent) const;
    Handle<DMS2::Annotation> releaseLinks();
    std::set<KRPtrBase> targetsOfOthers(const KRPtrBase& owner) const;
    std::vector<std::size_t> linksToWrite() const;
    PriLinkPath pathOf(std::size_t i) const;
    void xmlLink(XMLWriter& writer, std::size_t i) const;
    void putRawLinks(KSTNFile::Writer& writer) const;

    std::vector<std::byte> values_;
};

// Of a stored one: whether it shows that of another document.
bool IsReadonlyAttribute(const KRPtrBase& attribute);
KRPtrBase findAttribute(const KRPtrBase& parent, Quark mnemonic);  // none when there isn't one

// Throws ReadonlyRecord unless attributes may be changed below the record.
void CheckAttributesWritable(const KRPtrBase& record);

}  // namespace Zuv
