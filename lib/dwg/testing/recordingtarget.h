/*
 * Turns the calls that a drawing's reader or an entity's dumper makes on a target into plain text,
 * so that a test can compare them with one expected string. A recorded operation hands its name
 * and chosen arguments to note, which formats them through put, adds a line to calls and answers
 * whether the operation may go on. Tests set the public fields before the reading starts and look
 * at calls afterwards. The text grows until somebody clears it, so a target used twice holds both
 * runs.
 */
#pragma once

#include <sstream>

#include "dwg/dwgtarget.h"
#include "zuvcore/widestring.h"

namespace Zuv::Testing {

// Writes down what it gets, one call a line: "line (0 0 0) (2 0 0)".
class RecordingTarget : public DWGTarget {
public:
    // Each line ends in a newline, the last one too, so expected strings need it as well.
    std::string calls;
    // Has to equal the name that is passed to note, as "polyline2d"; while it is empty nothing is
    // refused. The refused call is still written down.
    std::string refused;  // the operation that answers false
    // Is the answer of readPaperSpace, so it has to be set before the drawing is read.
    bool wantsPaper = false;
    Handle<DWGHandler> drawing;  // null: the dumpers then have nobody to tell about their entity

    // Passwords and progress leave no trace in calls, so expected texts don't depend on how often
    // progress is told.
    std::wstring password() override { return {}; }
    bool reportsProgress() override { return false; }
    void startProgress(const std::wstring&) override {}
    void stopProgress() override {}
    void meterProgress() override {}
    void setProgressLimit(int) override {}

    bool line(const Point<3>& start, const Point<3>& end) override { return note("line", start, end); }
    bool arc(const Point<3>& centre, double radius, double from, double to) override {
        return note("arc", centre, radius, from, to);
    }
    bool circle(const Point<3>& centre, double radius, const Vector<3>& normal) override {
        return note("circle", centre, radius, normal);
    }
    bool ellipse(const Point<3>& centre, const Vector<3>& major, const Vector<3>& normal, double ratio,
                 double from, double to) override {
        return note("ellipse", centre, major, normal, ratio, from, to);
    }
    bool point(const Point<3>& position, double angle) override { return note("point", position, angle); }
    bool polyline2d(double from, double to, bool closed, double elevation) override {
        return note("polyline2d", from, to, closed, elevation);
    }
    bool polyline2dVertex(const Point<3>& position, double bulge, double from, double to) override {
        return note("polyline2dVertex", position, bulge, from, to);
    }
    bool polyline3d(bool closed) override { return note("polyline3d", closed); }
    bool polyline3dVertex(const Point<3>& position) override { return note("polyline3dVertex", position); }
    // Vertices, bulges and widths come out as three lists, and an empty one as []. A pair of
    // widths is written as 2/2.
    bool lightweightPolyline(const LightweightPolyline& p) override {
        return note("lightweightPolyline", p.constantWidth, p.elevation, p.thickness, p.vertices, p.bulges,
                    p.widths, p.closed, p.normal);
    }
    bool sequenceEnd() override { return note("sequenceEnd"); }
    bool polygonMesh(int m, int n, bool closedM, bool closedN) override {
        return note("polygonMesh", m, n, closedM, closedN);
    }
    bool polyfaceMesh(int vertices, int faces) override { return note("polyfaceMesh", vertices, faces); }
    bool meshVertex(const Point<3>& position) override { return note("meshVertex", position); }
    bool polyfaceFace(std::span<const int> vertices) override { return note("polyfaceFace", vertices); }
    bool subDMesh(const std::vector<Point<3>>& vertices, const std::vector<int>& faces) override {
        return note("subDMesh", vertices, faces);
    }
    bool face(const std::array<Point<3>, 4>& corners, const std::array<bool, 4>& visible) override {
        return note("face", corners, visible);
    }
    bool solid(const std::array<Point<3>, 4>& corners) override { return note("solid", corners); }
    bool blockReference(const BlockReference& r) override {
        return note("blockReference", r.columns, r.rows, r.columnSpacing, r.rowSpacing, r.position,
                    r.rotation, r.scaleX, r.scaleY, r.scaleZ);
    }
    bool blockEnd() override { return note("blockEnd"); }
    // The tag may be null, and a std::wstring can't be made from a null pointer, so an empty text
    // takes its place.
    bool text(const Text& t) override {
        return note("text", t.position, t.text, t.generation, t.tag ? t.tag : L"", t.isReplacement);
    }
    // Sets tag and text before it calls note, so the caller has them even when the operation is
    // refused. The line shows the definition's own tag and text, not the given ones.
    bool attributeDefinition(const AttributeDefinition& d, std::wstring& tag, std::wstring& text) override {
        tag = givenTag;
        text = givenText;
        return note("attributeDefinition", d.tag, d.flags, d.prompt, d.text, d.hasLines);
    }
    bool mtext(const MText& t) override { return note("mtext", t.contents, t.location); }
    bool dimension() override { return note("dimension"); }
    bool linearDimension(const LinearDimension& d) override {
        return note("linearDimension", d.aligned, d.text);
    }
    // The second point is not written, so no test that compares calls can notice a change in it.
    bool radialDimension(const Point<3>& chord, const Point<3>&, const Point<3>& centre,
                         const std::wstring& text) override {
        return note("radialDimension", chord, centre, text);
    }
    bool leader(const DrawingColour& colour, const std::vector<Point<3>>& vertices, bool hasArrow) override {
        return note("leader", colour.index(), vertices, hasArrow);
    }
    // Writes one line for the whole and one for each vertex. The answers of note are dropped, so
    // refusing this operation has no effect.
    bool mline(DWGHandler::ObjectIdHolder, const std::wstring& style, int most, bool closed,
               const std::vector<MlineVertex>& vertices) override {
        note("mline", style, most, closed);
        for (const MlineVertex& vertex : vertices) note("mlineVertex", vertex.position, vertex.parameters);
        return true;
    }
    bool hatch() override { return note("hatch"); }
    bool rasterImage() override { return note("rasterImage"); }
    bool wipeout(const Point<3>& origin, const Vector<3>& u, const Vector<3>& v,
                 const std::vector<Point<2>>& clip) override {
        return note("wipeout", origin, u, v, clip);
    }
    // The name goes back unchanged, and as there is no bool to answer with, this can't be refused.
    std::wstring imageFileName(const std::wstring& file) override {
        note("imageFileName", file);
        return file;
    }
    bool ole2Frame(std::span<const std::byte>, const std::array<Point<3>, 4>&) override {
        return note("ole2Frame");
    }
    // A plane goes ahead of a box if both are there, and its line has forced alone after the
    // normal, while that of a box has isBoundary ahead of forced. With neither, the line is the
    // bare name.
    bool section(const Section& s) override {
        if (s.plane) return note("section", s.plane->point(), s.plane->normal(), s.forced);
        return s.box ? note("section", s.box->origin, s.box->edges, s.isBoundary, s.forced) : note("section");
    }
    bool viewport(const Viewport& v) override { return note("viewport", v.number, v.frozenLayers); }
    // From here to otherEntity the operations return nothing, so naming one of them in refused
    // changes nothing.
    void proxyEntity(bool begins) override { note("proxyEntity", begins); }
    void setDecomposing(bool isSpline) override { note("setDecomposing", isSpline); }
    void pushMaterial(const std::wstring& name) override { note("pushMaterial", name); }
    void popMaterial() override { note("popMaterial"); }
    // The std::string picks the form without quotes in put. A bare const char* would end up in the
    // branch for lists, which can't go over a pointer.
    void otherEntity(const char* className) override { note("otherEntity", std::string(className)); }

    bool layer(const Layer& l) override {
        return note("layer", l.name, l.linetype, l.material, l.colourIndex, l.hidden, l.locked, l.notPlotted,
                    l.plotStyle);
    }
    bool textStyle(const TextStyle& s) override { return note("textStyle", s.name, s.typeface, s.font); }
    // All styles share the index 0, and the question itself is not written down.
    int textStyleIndex(const std::wstring&) override { return 0; }
    bool activeViewport(const View& v) override { return note("activeViewport", v.height, v.width); }
    bool namedView(const View&, const std::wstring& name, const std::wstring& itsLayout, bool) override {
        return note("namedView", name, itsLayout);
    }
    bool light(bool on, int kind, double intensity, const DrawingColour&, const Vector<3>& direction,
               bool shadows) override {
        return note("light", on, kind, intensity, direction, shadows);
    }
    bool sun(const Sun& s) override { return note("sun", s.julianDay, s.milliseconds); }
    // Gives the number of entities but does not read the block, so the entities of a layout stay
    // out of calls unless a derived class overrides this and calls readBlock.
    bool layout(const DWGHandler::BlockContext& block, const Layout& l) override {
        return note("layout", l.name, l.isModel, l.isCurrent, block.entityCount());
    }
    Handle<DWGHandler> handler() override { return drawing; }
    bool beginDrawing() override { return note("beginDrawing"); }
    void modelSpace(const DWGHandler::BlockContext&) override { note("modelSpace"); }
    std::wstring setSpaceName(const std::wstring& name) override { return name; }
    bool readPaperSpace() override { return wantsPaper; }
    void entityStep() override {}
    void hyperlinks(const std::vector<HyperLinkInfo>&) override {}

    // While givenText is empty, the dumper of attribute definitions makes no call of text
    // afterwards.
    std::wstring givenTag, givenText;  // for attribute definitions

private:
    // Builds the line in a stream of its own, so no formatting is carried from one call to the
    // next. The fold puts a space ahead of each value, which leaves a call without values as its
    // bare name.
    template <class... Values>
    bool note(const char* name, const Values&... values) {
        std::ostringstream out;
        out << name;
        ((out << ' ', put(out, values)), ...);
        calls += out.str() + '\n';
        // Compares contents, not pointers, since refused is a std::string.
        return refused != name;
    }
    // Picks the form by type, and the order of the branches matters: strings are ranges too, so
    // both kinds must be caught before the branch for lists. Pairs, places and lists call put
    // again for their parts, which makes [(0 0) (4 1)] of a list of points.
    template <class Value>
    static void put(std::ostream& out, const Value& value) {
        // Remains of rounding such as -1e-17 become 0, and a negative zero loses its sign. The
        // plus turns bool and character types into numbers, so true is 1. Other fractions get the
        // stream's usual six digits, so smaller differences don't show.
        if constexpr (std::is_arithmetic_v<Value>)
            out << (std::is_floating_point_v<Value> && std::abs(double(value)) < 1e-12 ? 0 : +value);
        else if constexpr (std::is_convertible_v<Value, std::wstring>)
            out << '"' << WideToUtf8(std::wstring(value)) << '"';
        else if constexpr (std::is_same_v<Value, std::string>)
            out << value;
        else if constexpr (requires { value.first; })
            put(out, value.first), out << '/', put(out, value.second);
        else if constexpr (requires { value.x; })
            putPlace(out, value);
        else {
            // The separator is empty ahead of the first element and a space from then on, so [5 -6
            // 7] has no space at its ends.
            out << '[';
            for (const char* between = ""; const auto& one : value)
                out << between, put(out, one), between = " ";
            out << ']';
        }
    }
    // Writes z only where the type has one, so (4 1) and (4 1 0) also tell apart places with two
    // and three coordinates.
    template <class Place>
    static void putPlace(std::ostream& out, const Place& p) {
        out << '(';
        put(out, p.x);
        out << ' ';
        put(out, p.y);
        if constexpr (requires { p.z; }) out << ' ', put(out, p.z);
        out << ')';
    }
};

}  // namespace Zuv::Testing
