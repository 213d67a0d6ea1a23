/*
 * Reads a solid from XML in one pass and stores it as a record. Points and faces gather in one
 * surface builder, which the face and loop readers use by reference, so the outer reader must
 * outlive them; other child elements go to the record itself. Points have to come before the loops
 * that name them. At the end of the outer element the edges are paired, the model is written into
 * the record, and the attributes kept since the start tag are set on it.
 */
#include "kstnkr/clumps/xmlclump.h"

#include "kstnkr/attributes/krattribute.h"
#include "kstnkr/records/stylenames.h"
#include "kstnkr/xml/values.h"

namespace Zuv::XMLR {
namespace {

class XMLLoop final : public KRXMLRec {
public:
    explicit XMLLoop(SurfaceBuilder& builder) : builder_(builder) {}

    bool valid() const override { return true; }
    const wchar_t* xmlName() const override { return L"Loop"; }
    void xmlData(XMLWriter&) const override {}
    void getXML(const Element&) override {}
    std::unique_ptr<KRXMLRec> childElement(KSTNLoader&, const Element& element) override {
        if (element.tagName() != L"Edge") return nullptr;
        // A finished Edge adds one vertex, so the order of the elements is the order round the
        // loop.
        return std::make_unique<Value<Edge>>(L"Edge", edgeFields, [this](const Edge& edge) {
            const auto flags = static_cast<std::uint8_t>(edge.smooth ? ClumpVertex::Smooth : 0);
            vertices_.push_back({edge.start, edge.adjacent, flags});
        });
    }
    void endElement(KSTNLoader&) override {
        // A loop is built once its vertices are all known. One with a single vertex, for example,
        // is refused by the builder and stops the reading here.
        if (!builder_.addLoop(vertices_))
            throw ZuvError(L"Loop of a solid without points, or with unknown ones");
    }

private:
    // The numbers in edgeFields are byte offsets into this struct: 0 and 4 for the two 32-bit
    // numbers, 8 for the flag. Whoever moves or retypes a member must change them too.
    struct Edge {
        std::uint32_t start = 0, adjacent = 0;
        bool smooth = false;
    };
    static constexpr Field edgeFields[] = {
        {L"StartPoint", 0, Field::UInt32},
        {L"AdjEdge", 4, Field::UInt32, Field::IfSet},
        {L"Smooth", 8, Field::Flag, Field::IfSet},
    };

    SurfaceBuilder& builder_;
    std::vector<ClumpVertex> vertices_;
};

class XMLFace final : public KRXMLRec {
public:
    explicit XMLFace(SurfaceBuilder& builder) : builder_(builder) {}

    bool valid() const override { return true; }
    const wchar_t* xmlName() const override { return L"Face"; }
    void xmlData(XMLWriter&) const override {}
    void getXML(const Element& element) override {
        Quark material;
        std::uint32_t tag = 0;
        element.optionalAttribute(L"FaceMatStyle", material);
        element.optionalUnsigned(L"SurfaceTag", tag);
        // The face has to exist before its loops are read, since the builder adds loops to the
        // last face.
        builder_.addFace(material, tag);
    }
    std::unique_ptr<KRXMLRec> childElement(KSTNLoader&, const Element& element) override {
        return element.tagName() == L"Loop" ? std::make_unique<XMLLoop>(builder_) : nullptr;
    }
    void endElement(KSTNLoader&) override { builder_.endFace(); }

private:
    SurfaceBuilder& builder_;
};

}  // namespace

XMLClump::XMLClump(const KRPtrBase& object) { record_.recreateImp(object).finishNewRecord(); }

void XMLClump::getXML(const Element& element) {
    std::int32_t number = 0;
    element.optionalSigned(L"LinkNumber", number);
    record_.setLinkNumber(PriLinkNum(number));
    element.optionalAttribute(L"Mirrored", mirrored_);
    // The defaults go in first, so that an element without these attributes still gets both
    // styles.
    linestyle_ = Styles().defaultLinestyle;
    matstyle_ = Styles().defaultMatstyle;
    element.optionalAttribute(L"Linestyle", linestyle_);
    element.optionalAttribute(L"Matstyle", matstyle_);
    element.optionalEnum(L"SmoothType", smoothTypeNames, smoothing_);
    // With another kind of smoothing the angle stays 0, and is handed on as 0 at the end.
    if (Clump::Smoothing(smoothing_) == Clump::Smoothing::ByAngle)
        element.optionalAttribute(L"Angle", angle_, 0);
    element.optionalAttribute(L"Solid", solid_);
}

std::unique_ptr<KRXMLRec> XMLClump::childElement(KSTNLoader& loader, const Element& element) {
    const std::wstring tag = element.tagName();
    if (tag == L"Point") return ReadPoint([this](const Point<3>& p) { builder_.addPoint(p); });
    if (tag == L"Face") return std::make_unique<XMLFace>(builder_);
    return record_.childElement(loader, element);
}

void XMLClump::endElement(KSTNLoader&) {
    builder_.surface()->pairEdges();
    WriteKRClump(builder_.surface()->clump(), record_);
    // Set after the model is written, so that these values have the last word over the properties
    // it brings.
    record_.setMirrored(mirrored_);
    record_.setLinestyle(linestyle_);
    record_.setMatstyle(matstyle_);
    record_.setSmoothing(Clump::Smoothing(smoothing_), angle_);
    record_.setClosed(solid_);
    record_.putmem();
}

}  // namespace Zuv::XMLR
