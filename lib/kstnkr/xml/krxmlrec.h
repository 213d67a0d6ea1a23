#pragma once

#include <memory>
#include <string_view>

namespace Zuv {

class KSTNLoader;
class XMLWriter;
namespace XMLR {
class Element;
}

// What can stand as an element in a drawing's XML form: a record, or a value within one.
//
// Reading an element calls getXML, childElement for each element within, characters for its text, and
// endElement. Those that a class doesn't define throw NotImplemented with their own name.
class KRXMLRec {
public:
    virtual ~KRXMLRec() = default;

    virtual bool valid() const = 0;
    virtual const wchar_t* xmlName() const = 0;
    virtual void xmlData(XMLWriter& writer) const = 0;  // attributes, then children

    virtual void getXML(const XMLR::Element& element) = 0;  // the attributes
    // What reads the child; nothing for one that isn't known here. It may refer to this object.
    virtual std::unique_ptr<KRXMLRec> childElement(KSTNLoader& loader, const XMLR::Element& element);
    virtual void characters(KSTNLoader& loader, std::wstring_view text);  // may come in pieces
    virtual void endElement(KSTNLoader& loader);
    virtual void xmlDetails(XMLWriter& writer) const;
};

// Holds another one while it is read, and passes everything on to it.
class KRXMLRecDecorator : public KRXMLRec {
public:
    virtual KRXMLRec& krXMLRec() = 0;

    bool valid() const override { return held().valid(); }
    const wchar_t* xmlName() const override { return held().xmlName(); }
    void xmlData(XMLWriter& writer) const override { held().xmlData(writer); }
    void getXML(const XMLR::Element& element) override { krXMLRec().getXML(element); }
    std::unique_ptr<KRXMLRec> childElement(KSTNLoader& loader, const XMLR::Element& element) override {
        return krXMLRec().childElement(loader, element);
    }
    void characters(KSTNLoader& loader, std::wstring_view text) override {
        krXMLRec().characters(loader, text);
    }
    void endElement(KSTNLoader& loader) override { krXMLRec().endElement(loader); }
    void xmlDetails(XMLWriter& writer) const override { held().xmlDetails(writer); }

private:
    const KRXMLRec& held() const { return const_cast<KRXMLRecDecorator*>(this)->krXMLRec(); }
};

}  // namespace Zuv
