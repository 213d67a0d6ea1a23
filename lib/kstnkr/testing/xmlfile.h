/*
 * Turns records into XML text in memory and feeds XML text back into record readers. On the way
 * out WriteRecordTree walks the children of a record and nests an element for each record it can
 * make. On the way in ReadXML parses the text with libxml2, and ReadElement goes down the tree,
 * wrapping each node in a ParsedElement that turns attributes into checked values. Wrong values
 * end in a ZuvError that names the element and the attribute.
 */
#pragma once

#include <libxml/parser.h>

#include <cerrno>
#include <cstdlib>
#include <memory>
#include <string>

#include "kstnkr/records/krdmsrec.h"
#include "kstnkr/xml/element.h"
#include "kstnkr/xml/krxmlrec.h"
#include "kstnkr/xml/loader.h"
#include "kstnkr/xml/xmlwriter.h"
#include "zuvcore/errors.h"
#include "zuvcore/widestring.h"

// The XML form of a drawing in memory, and a reader that hands its elements to the records.
namespace Zuv {

class MemoryXMLWriter final : public XMLWriter {
public:
    explicit MemoryXMLWriter(const std::wstring& root) {
        // The DOCTYPE declares the entity that stands for a null name. Without it the parser
        // couldn't resolve the reference, and optionalAttribute for a Quark would have no
        // NullEntityText to compare with.
        text = L"<?xml version=\"1.0\" encoding=\"UTF-8\"?>\r\n<!DOCTYPE " + root + L" [<!ENTITY " +
               NullEntity + L" \"" + NullEntityText + L"\">]>";
    }
    std::string utf8() const { return WideToUtf8(text); }

    std::wstring text;

private:
    void write(std::wstring_view more) override { text += more; }
    void writeEscaped(std::wstring_view more, bool) override { text += EscapedXML(more); }
};

// Only refers to the node, so it must not outlive the parsed document.
class ParsedElement final : public XMLR::Element {
public:
    explicit ParsedElement(const xmlNode& node) : node_(node) {}

    std::wstring tagName() const override {
        const std::string prefix = node_.ns && node_.ns->prefix ? text(node_.ns->prefix) + ":" : "";
        return Utf8ToWide(prefix + text(node_.name));
    }
    void throwNoAttribute(const wchar_t* name) const override {
        throw ZuvError(tagName() + L" has no " + name);
    }
    bool optionalAttribute(const wchar_t* name, std::wstring& value) const override {
        // xmlGetProp returns a copy that the caller has to release with xmlFree. A null result
        // means that the attribute is missing, which differs from an empty one.
        const std::unique_ptr<xmlChar, decltype(xmlFree)> found(
            xmlGetProp(&node_, reinterpret_cast<const xmlChar*>(WideToUtf8(name).c_str())), xmlFree);
        if (found) value = Utf8ToWide(text(found.get()));
        return found != nullptr;
    }
    bool optionalAttribute(const wchar_t* name, Quark& value) const override {
        std::wstring text;
        if (!optionalAttribute(name, text)) return false;
        value = text == NullEntityText ? Quark() : Quark(text);
        return true;
    }
    bool optionalAttribute(const wchar_t* name, bool& value) const override {
        std::wstring text;
        if (!optionalAttribute(name, text)) return false;
        if (text != L"true" && text != L"false") bad(name);
        value = text == L"true";
        return true;
    }
    // The exponent moves in the text: a multiplication would change last bits.
    bool optionalAttribute(const wchar_t* name, double& value, int power) const override {
        std::wstring text;
        if (!optionalAttribute(name, text)) return false;
        std::string number = WideToUtf8(text);
        const std::size_t mark = number.find_first_of("eE");
        // INF and NaN contain an n and take no exponent, so they go to strtod as they are.
        if (power != 0 && number.find_first_of("nN") == number.npos) {
            const long exponent =
                mark == number.npos ? 0 : std::strtol(number.c_str() + mark + 1, nullptr, 10);
            number = number.substr(0, mark) + "E" + std::to_string(exponent - power);
        }
        char* end = nullptr;
        value = std::strtod(number.c_str(), &end);
        // Refuses text without a number as well as anything left over behind one.
        if (end == number.c_str() || *end != '\0') bad(name);
        return true;
    }
    bool optionalSigned(const wchar_t* name, std::int32_t& value, std::int32_t lowest,
                        std::int32_t highest) const override {
        return integer(name, value, lowest, highest);
    }
    bool optionalUnsigned(const wchar_t* name, std::uint32_t& value, std::uint32_t lowest,
                          std::uint32_t highest) const override {
        return integer(name, value, lowest, highest);
    }
    bool optionalEnum(const wchar_t* name, EnumTable words, std::int32_t& code) const override {
        std::wstring text;
        if (!optionalAttribute(name, text)) return false;
        const auto found = CodeOf(words, text);
        if (!found) bad(name);
        code = *found;
        return true;
    }
    bool optionalFileAttribute(const wchar_t* name, std::wstring& path, int) const override {
        return optionalAttribute(name, path);
    }

private:
    static std::string text(const xmlChar* bytes) { return reinterpret_cast<const char*>(bytes); }
    [[noreturn]] void bad(const wchar_t* name) const {
        throw ZuvError(tagName() + L" has a wrong value for " + name);
    }
    template <class T>
    bool integer(const wchar_t* name, T& value, T lowest, T highest) const {
        std::wstring text;
        if (!optionalAttribute(name, text)) return false;
        // wcstoll reports overflow through errno but never clears it, so an older error would
        // otherwise count as this one's.
        errno = 0;
        wchar_t* end = nullptr;
        const long long number = std::wcstoll(text.c_str(), &end, 10);
        // The comparison is made in long long, before the cast. "-1" for an unsigned attribute is
        // therefore still below its lowest value and can't turn into 4294967295.
        if (end == text.c_str() || *end != L'\0' || errno || number < lowest || number > highest) bad(name);
        value = static_cast<T>(number);
        return true;
    }

    const xmlNode& node_;
};

// Hands an element with all within it to its reader. What nobody wants is passed over.
inline void ReadElement(const xmlNode& node, KRXMLRec& reader, KSTNLoader& loader) {
    reader.getXML(ParsedElement(node));
    for (const xmlNode* child = node.children; child; child = child->next) {
        if (child->type == XML_ELEMENT_NODE) {
            // A null reader skips the child together with everything inside it.
            if (const auto inner = reader.childElement(loader, ParsedElement(*child)))
                ReadElement(*child, *inner, loader);
        } else if (child->type == XML_TEXT_NODE && !xmlIsBlankNode(child)) {
            reader.characters(loader, Utf8ToWide(reinterpret_cast<const char*>(child->content)));
        }
    }
    if (!reader.valid()) throw ZuvError(std::wstring(reader.xmlName()) + L" isn't valid");
    reader.endElement(loader);
}

// ZuvError for what isn't XML.
inline void ReadXML(const std::string& xml, KRXMLRec& root, KSTNLoader& loader) {
    // NOENT has entities replaced by their text, NONET forbids fetching over the network, and the
    // last two keep the parser from printing messages, since the caller gets an exception instead.
    constexpr int options = XML_PARSE_NOENT | XML_PARSE_NONET | XML_PARSE_NOERROR | XML_PARSE_NOWARNING;
    const std::unique_ptr<xmlDoc, decltype(&xmlFreeDoc)> document(
        xmlReadMemory(xml.data(), static_cast<int>(xml.size()), nullptr, nullptr, options), xmlFreeDoc);
    // The document is null when parsing fails. Otherwise it owns the nodes until this function
    // returns, so no reader may keep a pointer to one.
    const xmlNode* const node = document ? xmlDocGetRootElement(document.get()) : nullptr;
    if (!node) throw ZuvError(L"No XML");
    ReadElement(*node, root, loader);
}

// Writes a record with all records below it, but for the lists that only the store needs.
inline void WriteRecordTree(XMLWriter& writer, const KRPtrBase& pointer) {
    const std::unique_ptr<KRDMSRec> record = krNewRecord(pointer);
    if (!record) return;  // part of a longer array
    // Its destructor writes the end tag, so the children written below land inside this element.
    const XMLWriter::Element element(writer, record->xmlName());
    record->xmlData(writer);
    for (const int list : {AttributeChildren, OrdinaryChildren})
        for (const KRPtrBase& child : pointer.children(list)) WriteRecordTree(writer, child);
}

}  // namespace Zuv
