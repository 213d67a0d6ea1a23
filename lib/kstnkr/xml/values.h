#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "kstnkr/records/field.h"
#include "kstnkr/xml/element.h"
#include "kstnkr/xml/krxmlrec.h"
#include "kstnkr/xml/xmlwriter.h"
#include "zuvcore/bulgesegment.h"
#include "zuvcore/colour.h"
#include "zuvcore/drawingcolour.h"
#include "zuvcore/drawinggeometry.h"
#include "zuvcore/linkpath.h"

// Values that stand as elements within those of records. For each there is one that writes it and, in XMLR,
// one that reads it and hands it on at its end. Lengths are written times 10^-4.
namespace Zuv {

inline constexpr int LengthPower = -4;

void WritePoint(XMLWriter& writer, const Point<3>& p, int power = LengthPower);
void WriteVector(XMLWriter& writer, const Vector<3>& v);
void WriteColourRGB(XMLWriter& writer, const Colour& colour);
void WriteDrawingColour(XMLWriter& writer, const DrawingColour& colour);
void WriteAxes(XMLWriter& writer, const ObjectAxes& axes);
void WriteExtent(XMLWriter& writer, const Extent<3>& extent, int power = LengthPower);
void WriteExtent2(XMLWriter& writer, const Extent<2>& extent);
void WritePolyline(XMLWriter& writer, std::span<const LinePoint> points);
// A path of link numbers, one element each: "LayerRef", "LayerLikeRef", "ObjectRef", "PrimitiveRef"
void WriteLinkPath(XMLWriter& writer, const wchar_t* element, std::span<const std::int32_t> numbers);

namespace XMLR {

// An element whose attributes are the fields of a plain struct. It is handed on when the element ends.
template <class T>
class Value final : public KRXMLRec {
public:
    using Done = std::function<void(const T&)>;
    using Valid = bool (*)(const T&);

    Value(const wchar_t* name, std::span<const Field> fields, Done done, Valid isValid = nullptr)
        : name_(name), fields_(fields), done_(std::move(done)), isValid_(isValid) {}

    bool valid() const override { return !isValid_ || isValid_(value_); }
    const wchar_t* xmlName() const override { return name_; }
    void xmlData(XMLWriter&) const override {}
    void getXML(const Element& element) override { ReadFields(element, fields_, BytesOf(value_)); }
    void endElement(KSTNLoader&) override { done_(value_); }

private:
    const wchar_t* name_;
    std::span<const Field> fields_;
    Done done_;
    Valid isValid_;
    T value_{};
};

using Reader = std::unique_ptr<KRXMLRec>;

Reader ReadPoint(std::function<void(const Point<3>&)> done, int power = LengthPower);
Reader ReadVector(std::function<void(const Vector<3>&)> done);
Reader ReadColourRGB(std::function<void(const Colour&)> done);
// For "Colour" and "ColourIndex"; nothing for another element.
Reader ReadDrawingColour(const std::wstring& tag, std::function<void(const DrawingColour&)> done);
Reader ReadAxes(std::function<void(const ObjectAxes&)> done);
Reader ReadExtent(std::function<void(const Extent<3>&)> done, int power = LengthPower);
Reader ReadExtent2(std::function<void(const Extent<2>&)> done);
Reader ReadPolyline(std::function<void(std::span<const LinePoint>)> done);
// All link numbers within an element of that name.
Reader ReadLinkPath(const wchar_t* name, std::function<void(std::span<const std::int32_t>)> done);
// Three points within an element.
Reader ReadPoints(const wchar_t* name, std::size_t count,
                  std::function<void(std::span<const Point<3>>)> done);

// An element that nobody needs, with all within it.
class KRIgnored final : public KRXMLRec {
public:
    explicit KRIgnored(const Element& element) : name_(element.tagName()) {}

    bool valid() const override { return true; }
    const wchar_t* xmlName() const override { return name_.c_str(); }
    void xmlData(XMLWriter&) const override {}
    void getXML(const Element&) override {}
    Reader childElement(KSTNLoader&, const Element& element) override {
        return std::make_unique<KRIgnored>(element);
    }
    void characters(KSTNLoader&, std::wstring_view) override {}
    void endElement(KSTNLoader&) override {}

private:
    std::wstring name_;
};

}  // namespace XMLR
}  // namespace Zuv
