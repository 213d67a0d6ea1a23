/*
 * Writes a view as a View element and reads one back. Tables that tie attribute names to byte
 * offsets serve both directions, so an entry changed there changes reading and writing alike. On
 * reading, the attributes fill the settings first, child elements then add window, clipping and
 * inclusion list, and the end of the element fits the window and hands the result to the callback.
 * Windows of spatial perspectives are scaled down on writing and up again on reading.
 */
#include "kstnkr/views/xmlview.h"

#include <cmath>
#include <cstddef>

#include "kstnkr/lists/krinclusionlist.h"
#include "kstnkr/xml/values.h"

namespace Zuv {
namespace {

// Offsets count from the start of ViewSettings, so the tables must be used with the bytes of that
// base, not of the larger object around it.
#define AT(member) static_cast<std::uint32_t>(offsetof(ViewSettings, member))

// The target's three coordinates are doubles, hence the steps of 8. The four Show flags are bits
// of one value: shownParts 5 is 4 + 1 and means ShowSelections and ShowLinestyles.
constexpr Field settingFields[] = {
    {L"Focus", AT(distance), Field::Double, Field::Always, {}, LengthPower},
    {L"Round", AT(bearing), Field::Double},
    {L"Wheel", AT(elevation), Field::Double},
    {L"LookX", AT(target) + 0, Field::Double, Field::Always, {}, LengthPower},
    {L"LookY", AT(target) + 8, Field::Double, Field::Always, {}, LengthPower},
    {L"LookZ", AT(target) + 16, Field::Double, Field::Always, {}, LengthPower},
    {L"Angle", AT(viewAngle), Field::Double},
    {L"Rotation", AT(rotation), Field::Double},
    {L"Roll", AT(roll), Field::Double},
    {.name = L"ShowLinestyles", .at = AT(shownParts), .kind = Field::Flag, .bits = 1},
    {.name = L"ShowText", .at = AT(shownParts), .kind = Field::Flag, .bits = 2},
    {.name = L"ShowSelections", .at = AT(shownParts), .kind = Field::Flag, .bits = 4},
    {.name = L"ShowPhoto", .at = AT(shownParts), .kind = Field::Flag, .bits = 8},
    {L"BlackAndWhite", AT(blackAndWhite), Field::Flag},
};
// After the type of the view, which two of its values make.
constexpr Field furtherFields[] = {
    {L"Projection", AT(projection), Field::Int32, Field::Always, viewProjectionNames, 0, 103},
    {L"Lines", AT(lines), Field::Int32, Field::Always, viewLinesNames},
    {L"Mirrored", AT(mirrored), Field::Flag, Field::Optional},
    {L"SmoothFade", AT(smoothFade), Field::Int32, Field::Always, viewSmoothFadeNames},
    {L"ExpandView", AT(expandView), Field::Flag},
    {L"IntersectionLines", AT(intersectionLines), Field::Flag},
    {L"SimplifyLights", AT(simplifyLights), Field::Flag},
    {L"CloseSectionedSolids", AT(closeSectionedSolids), Field::Flag},
    {L"SectionLinestyle", AT(sectionLinestyle), Field::QuarkValue, Field::IfSet},
    {L"SectionMatstyle", AT(sectionMatstyle), Field::QuarkValue, Field::IfSet},
    {L"DrawingStyle", AT(drawingStyle), Field::QuarkValue, Field::IfSet},
};
#undef AT

// The order of the members is fixed by the plain offsets below: the point fills bytes 0 to 23 and
// the normal 24 to 47.
struct SectionPlane {
    Point<3> point;
    Vector<3> normal;
};
constexpr Field planeFields[] = {
    {L"PointX", 0, Field::Double, Field::Always, {}, LengthPower},
    {L"PointY", 8, Field::Double, Field::Always, {}, LengthPower},
    {L"PointZ", 16, Field::Double, Field::Always, {}, LengthPower},
    {L"NormalX", 24, Field::Double},
    {L"NormalY", 32, Field::Double},
    {L"NormalZ", 40, Field::Double},
};

// Places count doubles, not bytes: DX_Y has place 4 and so offset 32, the second coordinate after
// the three of the base and the first of DX.
constexpr Field cubeField(const wchar_t* name, std::uint32_t place) {
    return {name, place * 8, Field::Double, Field::Always, {}, LengthPower};
}
constexpr Field cubeFields[] = {
    cubeField(L"BaseX", 0), cubeField(L"BaseY", 1), cubeField(L"BaseZ", 2), cubeField(L"DX_X", 3),
    cubeField(L"DX_Y", 4),  cubeField(L"DX_Z", 5),  cubeField(L"DY_X", 6),  cubeField(L"DY_Y", 7),
    cubeField(L"DY_Z", 8),  cubeField(L"DZ_X", 9),  cubeField(L"DZ_Y", 10), cubeField(L"DZ_Z", 11),
};

enum ViewType { Flat = 0, PrintLayout = 1, Spatial = 2 };

// A parallel view never counts, whatever its projection. Otherwise 101 does and 100 doesn't.
bool isSpatialPerspective(const ViewSettings& view) { return !view.parallel && view.projection > 100; }

constexpr double PerspectiveScale = 5e10;  // windows of these are written so much smaller

// An edge without a length means that there is no cube.
bool isSoundCube(const SectionCube& cube) {
    // One such edge is enough for the cube to be accepted without the check below.
    for (const Vector<3>& edge : cube.edges)
        if (edge.length() == 0) return true;
    return SectionCubeIsValid(cube);
}

// Gathers a view over several calls, and its owner sees nothing of it before endElement.
class View final : public KRXMLRec {
public:
    explicit View(std::function<void(const ViewDefinition&)> done) : done_(std::move(done)) {}

    bool valid() const override { return true; }
    const wchar_t* xmlName() const override { return L"View"; }
    void xmlData(XMLWriter&) const override {}
    void getXML(const XMLR::Element& element) override;
    std::unique_ptr<KRXMLRec> childElement(KSTNLoader& loader, const XMLR::Element& element) override;
    void endElement(KSTNLoader&) override;

private:
    std::function<void(const ViewDefinition&)> done_;
    ViewDefinition view_;
    // Kept as it was read; only endElement scales it.
    Extent<2> window_{{}, {}};
};

void View::getXML(const XMLR::Element& element) {
    ViewSettings& settings = view_;
    // Must come first, since the next line works on the angle that this has read.
    ReadFields(element, settingFields, BytesOf(settings));
    // An angle of 0 is kept as it is and not clamped.
    view_.setViewAngles(view_.viewAngle == 0 ? 0 : ClampViewAngle(view_.viewAngle));
    // Stands if the attribute is absent, which gives a view that is neither parallel nor
    // unrotated.
    std::int32_t type = Spatial;
    element.optionalEnum(L"ViewType", viewTypeNames, type);
    // The type splits into two flags: Flat is parallel only, PrintLayout is parallel and
    // unrotated, Spatial is neither.
    view_.parallel = type != Spatial;
    view_.unrotated = type == PrintLayout;
    // Read after the type, so that an attribute of its own has the last word on this flag.
    element.optionalAttribute(L"PrintLayout", view_.unrotated);
    ReadFields(element, furtherFields, BytesOf(settings));
}

std::unique_ptr<KRXMLRec> View::childElement(KSTNLoader&, const XMLR::Element& element) {
    const std::wstring tag = element.tagName();
    if (tag == L"Extent2") return XMLR::ReadExtent2([this](const Extent<2>& window) { window_ = window; });
    if (tag == L"SectionPlane")
        return std::make_unique<XMLR::Value<SectionPlane>>(
            L"SectionPlane", planeFields,
            [this](const SectionPlane& plane) {
                // Planes add up over several elements. If planes and a cube both occur, the kind
                // that was read last decides.
                view_.clipKind = 1;
                // Plane takes the normal first, the other way round than SectionPlane holds them.
                view_.sectionPlanes.emplace_back(plane.normal, plane.point);
            },
            [](const SectionPlane& plane) { return dot(plane.normal, plane.normal) > 0; });
    if (tag == L"SectionCube")
        return std::make_unique<XMLR::Value<SectionCube>>(
            L"SectionCube", cubeFields,
            [this](const SectionCube& cube) {
                view_.clipKind = 2;
                view_.sectionCube = cube;
            },
            isSoundCube);
    if (tag == L"InclusionList")
        return ReadInclusionList([this](const std::wstring& text) { view_.inclusionList = Quark(text); });
    return nullptr;
}

void View::endElement(KSTNLoader&) {
    // Undoes the division in WriteView. The projection and the parallel flag are known by now from
    // the attributes.
    const double scale = isSpatialPerspective(view_) ? PerspectiveScale : 1;
    // An empty window goes on as two zero corners, which no scale changes.
    const Extent<2> window = window_.isEmpty() ? Extent<2>({}, {}) : window_;
    FitViewWindow(view_, {window.min.x * scale, window.min.y * scale},
                  {window.max.x * scale, window.max.y * scale});
    // Comes last, when the settings, clipping and window are all in place.
    done_(view_);
}

}  // namespace

// All attributes have to be written before the first child element, because they belong to the
// start tag.
void WriteView(XMLWriter& writer, const ViewRecord& view) {
    const XMLWriter::Element element(writer, L"View");
    const ViewSettings& settings = view;
    WriteFields(writer, settingFields, BytesOf(settings));
    writer.enumAttribute(L"ViewType",
                         !view.parallel   ? Spatial
                         : view.unrotated ? PrintLayout
                                          : Flat,
                         viewTypeNames);
    WriteFields(writer, furtherFields, BytesOf(settings));

    // A copy, as the scaling must not touch the record's own window.
    Extent<2> window = view.window;
    if (isSpatialPerspective(view)) {
        const auto half = [](double angle) { return angle > 0 ? angle / 2 : 30.0; };
        // Equal angles cancel out and leave 1 / 5e10: a corner at 1 is written as 2e-11, and
        // reading multiplies it by 5e10 to get 1 again.
        const double scale =
            std::tan(half(view.secondAngle)) / (std::tan(half(view.viewAngle)) * PerspectiveScale);
        window = {{window.min.x * scale, window.min.y * scale}, {window.max.x * scale, window.max.y * scale}};
    }
    WriteExtent2(writer, window);
    if (view.clipKind == 1)
        for (const Plane& plane : view.sectionPlanes()) {
            const XMLWriter::Element section(writer, L"SectionPlane");
            // The plane is put into a SectionPlane first, because the offsets of planeFields fit
            // only that layout.
            WriteFields(writer, planeFields, BytesOf(SectionPlane{plane.point(), plane.normal()}));
        }
    if (view.clipKind == 2) {
        const XMLWriter::Element section(writer, L"SectionCube");
        WriteFields(writer, cubeFields, BytesOf(view.sectionCube));
    }
    // Without a list the element is left out altogether.
    if (view.inclusionList) {
        const XMLWriter::Element list(writer, L"InclusionList");
        WriteInclusions(writer, view.inclusionList.text());
    }
}

namespace XMLR {

// Callers get only the base class; the result reaches them through the callback alone.
std::unique_ptr<KRXMLRec> ReadView(std::function<void(const ViewDefinition&)> done) {
    return std::make_unique<View>(std::move(done));
}

}  // namespace XMLR
}  // namespace Zuv
