/*
 * Writes drawing records as XML, reads them into a second document and compares the two. makeLayer
 * builds a layer from values that easily suffer in text, xmlOf writes it, readLayer loads the
 * string below another document's root, and expectSame walks both trees side by side. Other tests
 * feed in hand-written XML with attributes left out, loops out of order or impossible values, and
 * damaged copies of a sound drawing. The fixture keeps a permissive file layer installed while a
 * test runs.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>

#include "kstnkr/attributes/krattribute.h"
#include "kstnkr/clumps/writesolid.h"
#include "kstnkr/lines/extrusion.h"
#include "kstnkr/lines/krphoto.h"
#include "kstnkr/records/krlayer.h"
#include "kstnkr/records/krobjectlike.h"
#include "kstnkr/records/krtext.h"
#include "kstnkr/testing/memorydocument.h"
#include "kstnkr/testing/xmlfile.h"
#include "kstnkr/views/krphase.h"
#include "kstnkr/views/krsavedview.h"
#include "kstnkr/xml/values.h"
#include "zuvcore/random.h"

using namespace Zuv;

namespace {

// Accepts any mnemonic and any definition text, so a read that fails in these tests was not
// refused by the file layer.
struct WorkingFileLayer final : FileLayer {
    void flag_bod_modified(const KRDMSRec&) const override {}
    bool isValidMnemonic(const std::wstring&) const override { return true; }
    bool isValidDefinitionText(const std::wstring&) const override { return true; }
};

// One of everything that can hang below a layer.
KRPtrBase makeLayer(const MemoryDocument& document) {
    KRBody body;
    body.setName(L"W\u00E4nde & 'M\u00F6bel'");
    body.setLayLinkNum(LayLinkNum(-2147483647));
    const KRPtrBase layer = body.recreateImp(document.root());
    const KRPtrBase ocd = KROcd(L"wall:brick").recreateImp(layer);
    KRPlainAssembly assembly;
    assembly.setLinkNumber(ObjLinkNum(5));
    assembly.recreateImp(ocd);

    KRPlainObject made;
    made.setLinkNumber(ObjLinkNum(7));
    made.setLightstyle(Quark(L"lamp"));
    // Lengths are written times 10^-4, so 1e-300 goes out as 1e-304, still a normal double that
    // can come back with its full precision.
    made.setAxes({{1e-300, 12345.6789, -1e14}, {0.1, 0.2, 0.3}, -2});
    const KRPtrBase object = made.recreateImp(ocd);

    KRLine line;
    line.addPoint({0.1, 0.2, 0.3});
    // The normal is neither of unit length nor at right angles to the chord, so the stored bulge
    // and tilt aren't round numbers that would hide a loss.
    line.addSegment({{0.1, 0.2, 0.3}, 0.7, {0.1, 0.2, 0.9}, {1000.0 / 3, 2000.0 / 7, 11}});
    line.addPoint({5e14, -5e14, 1 / 3.0});
    line.setColour(DrawingColour::fromRGBA(0x80FF4321));
    line.setEndMark(false);
    line.recreateWithLinkNumber(object);

    KRText text;
    text.setDefinitionText(L"<p style=\"a &amp; b\">A &lt; B<span/>\u00E9</p>");
    text.setJustification(5);
    text.setColour(DrawingColour::fromIndex(200));
    text.recreateWithLinkNumber(object);

    const auto place = [](KRPhoto& photo) {
        // Both photos get the same 300 by 400 rectangle. The three corners are the origin and the
        // ends of two sides, while the outline names its first point again to close.
        photo.setCorners({{0, 0, 0}, {300, 0, 0}, {0, 400, 0}});
        for (const Point<3>& p : {Point<3>{0, 0, 0}, {300, 0, 0}, {300, 400, 0}, {0, 400, 0}, {0, 0, 0}})
            photo.addPoint(p);
    };
    KRRasterPhoto raster;
    // XML turns a bare line break in an attribute into a space, so this name comes back only if
    // the break and the quote are escaped.
    raster.setFileName(L"a\nb\"c.png");
    place(raster);
    raster.recreateWithLinkNumber(object);

    KRWindowPhoto photo;
    photo.setWindowName(L"North");
    ViewDefinition view;
    view.projection = 5;
    view.target = {1, 2, 3.3};
    view.window = {{-10, -20}, {30, 40.5}};
    view.clipKind = 2;
    view.sectionCube = {{1, 2, 3}, {Vector<3>{10, 0, 0}, Vector<3>{0, 20, 0}, Vector<3>{0, 0, 30}}};
    view.setViewAngles(0.5);
    view.inclusionList = Quark(L"NOT wall:brick\r\n**\r\n");
    photo.setView(view);
    place(photo);
    photo.recreateWithLinkNumber(object);
    KRPhaseOverride phase;
    phase.setPhase(Uuid::generate());
    phase.setColour(DrawingColour::fromIndex(3));
    // The override hangs below the photo rather than the object, so the photo has to be stored
    // first.
    phase.recreateImp(photo.krPtr());

    KRLine outline;
    // A bulge of 1 is a half circle, here of radius 1000, and the next point closes it along the
    // diameter. Swept 500.25 upwards it gives a clump with both curved and flat sides.
    outline.addSegment({{1000, 0, 0}, 1, {0, 0, 1}, {-1000, 0, 0}});
    outline.addPoint({1000, 0, 0});
    const ExtrudeDisplace up({0, 0, 500.25});
    ExtrusionList sweep(Extrudable(outline, 24, false, 0.01), up, Quark(L"steel"));
    sweep.extrude(up, false);
    KRClump clump;
    WriteKRClump(sweep.surface()->clump(), clump);
    // The same clump goes in twice, as WriteKRClump left it and with its flag cleared, so the flag
    // has to travel by itself and can't be worked out from the edges.
    clump.recreateWithLinkNumber(object);
    clump.setClosed(false);  // whatever its edges say
    clump.recreateWithLinkNumber(object);

    const auto attribute = [&](const wchar_t* name, KRAttribute::Type type, auto fill) {
        KRAttribute result(&document, Quark(name), type);
        fill(result);
        result.recreateImp(object);
    };
    attribute(L"Note", KRAttribute::Text, [](KRAttribute& a) { a.setText(L"one\r\ntwo <&> \"three\""); });
    attribute(L"Address", KRAttribute::URL, [](KRAttribute& a) { a.setText(L"http://a.b/?c=d&e=f"); });
    // The two ends of the 16 bit range; the integer below is the lowest that 32 bits hold.
    attribute(L"Codes", KRAttribute::Words, [](KRAttribute& a) { a.addWord(0), a.addWord(65535); });
    attribute(L"Count", KRAttribute::Integer, [](KRAttribute& a) { a.addInteger(-2147483648); });
    // Four attributes share one name and one set of numbers and differ only in their type, so a
    // mix-up of types shows in the comparison.
    for (const auto type : {KRAttribute::Double, KRAttribute::Length, KRAttribute::Area, KRAttribute::Volume})
        attribute(L"Size", type, [](KRAttribute& a) {
            for (const double value : {0.0, 0.1, 1e-300, 1.7e300, 12345.678901234567, -1 / 3.0})
                a.addReal(value);
        });
    return layer;
}

std::string xmlOf(const KRPtrBase& record) {
    MemoryXMLWriter writer(krNewRecord(record)->xmlName());
    WriteRecordTree(writer, record);
    return writer.utf8();
}

// The layer is fetched from list 2 of the root, not handed back by the reader, so the document
// should hold no layer beforehand. The loader ends with this call, and whatever still waits in it
// goes too.
KRPtrBase readLayer(const std::string& xml, const MemoryDocument& document) {
    KSTNLoader loader;
    const auto reader = ReadRecord(std::make_unique<KRBody>(), document.root());
    ReadXML(xml, *reader, loader);
    return document.root().firstChild(2);
}

// Everything but addresses, which the store gives.
void expectSame(const KRPtrBase& a, const KRPtrBase& b) {
    // Works on copies of the images, so that the parent address, which differs between documents,
    // can be set to zero in both. ASSERT leaves only this call: after a wrong type or count, the
    // callers further up still compare the remaining siblings.
    Image x = a.read().image(), y = b.read().image();
    ASSERT_EQ(x.type(), y.type());
    if (a.isA(ObjectLikeBit)) {
        x.put(ObjectLikeAt::Parent, 0);
        y.put(ObjectLikeAt::Parent, 0);
    }
    // If one image is a prefix of the other, this is the length of the shorter one.
    const auto difference = std::ranges::mismatch(x.bytes(), y.bytes()).in1 - x.bytes().begin();
    EXPECT_TRUE(x == y) << "type " << x.type() << " differs at byte " << difference;
    for (const int list : {0, 1, 2, 3, 4}) {
        const auto first = a.children(list), second = b.children(list);
        ASSERT_EQ(first.size(), second.size()) << "below type " << x.type();
        for (std::size_t i = 0; i < first.size(); ++i) expectSame(first[i], second[i]);
    }
}

// Members go in reverse order: the documents first, then what install returned, and the file layer
// last, so it outlives its installation. Another order would break that.
struct DrawingXML : testing::Test {
    WorkingFileLayer files;
    std::shared_ptr<void> installed = FileLayer::install(files);
    Handle<MemoryDocument> document = MakeHandle<MemoryDocument>(), copy = MakeHandle<MemoryDocument>();
};

}  // namespace

TEST_F(DrawingXML, ComesBackToTheLastBit) {
    const KRPtrBase layer = makeLayer(*document);
    const std::string xml = xmlOf(layer);
    const KRPtrBase again = readLayer(xml, *copy);
    expectSame(again, layer);
    // The images can agree while the writer depends on something outside them, so the copy is
    // written once more and must give the same text.
    EXPECT_EQ(xmlOf(again), xml);
}

TEST_F(DrawingXML, KeepsLinksByTheirPaths) {
    const KRPtrBase layer = makeLayer(*document);
    // The assembly was stored first below the OCD, so the object is the second child; the line was
    // the first thing stored below the object.
    const KRPtrBase object = layer.firstChild(0).children(0)[1], line = object.firstChild(0);
    KRAttribute links(document, Quark(L"Beside"), KRAttribute::Link);
    const auto add = [&](std::uint32_t geometry, const KRPtrBase& target, std::uint32_t index,
                         double distance) {
        LinkEntry entry;
        entry.geometry = geometry;
        entry.target = target.address();
        entry.index = index;
        entry.distance = distance;
        entry.point = {1, 2, 3};
        links.addLink({entry, document});
    };
    add(0x4000303C, line, 1, 12.5);      // LineSegmentPosition
    add(JustificationLink, line, 8, 0);  // with its point
    add(LayerLink, layer, 0, 0);
    links.recreateImp(object);

    // The address of the target in the first document means nothing in the copy, so the object is
    // found again by its place and the links by the attribute's name.
    const KRPtrBase read = readLayer(xmlOf(layer), *copy).firstChild(0).children(0)[1];
    const KRAttribute again(findAttribute(read, Quark(L"Beside")));
    ASSERT_EQ(again.size(), 3u);
    EXPECT_EQ(again.link(0).index, 1u);
    EXPECT_EQ(again.link(0).distance, 12.5);
    EXPECT_EQ(again.link(1).index, 8u);
    EXPECT_TRUE(again.link(1).is(HasPoint));
    EXPECT_EQ(again.link(0).target, 0u);  // until somebody looks for it
    // What the link points to is kept as a path beside the record. It must equal the path of the
    // original line, although the two lie in different documents.
    const auto annotation = again.krPtr().annotation(LinkAnnotation::Key());
    EXPECT_EQ(dynamic_cast<LinkAnnotation&>(*annotation).paths[0], KRLine(line).linkPath());
    // The first target is still zero here, so equal text shows that writing doesn't need the
    // addresses to be looked up first.
    EXPECT_EQ(xmlOf(again.krPtr()), xmlOf(links.krPtr()));
}

TEST_F(DrawingXML, TakesWhatIsMissingAsItsDefault) {
    // The empty Point is the origin, the triangle has its other corners on the two axes, and the
    // BulgeAxis has no A. The Unknown element holds a Point that must not end up in the line.
    const std::string xml =
        "<Layer Name='a' LinkNumber='1' HighestObjectLinkNumber='0'><OCD Name='b:'><PlainObject>"
        "<ClumpPrimitive><Point/><Point X='10'/><Point Y='10'/>"
        "<Face><Loop><Edge StartPoint='0'/><Edge StartPoint='1'/><Edge StartPoint='2'/></Loop></Face>"
        "</ClumpPrimitive>"
        "<LinePrimitive Mirrored='false' Linestyle='thin' StartMark='true' EndMark='true'>"
        "<Polyline><Point/><BulgeAxis B='1' Z='1'/><Point "
        "X='1'/></Polyline><Unknown><Point/></Unknown></LinePrimitive>"
        "</PlainObject></OCD></Layer>";
    const KRPtrBase object = readLayer(xml, *copy).firstChild(0).firstChild(0);
    const KRClump clump(object.firstChild(0));
    EXPECT_TRUE(clump.valid());
    // Written times 10^-4, so X='10' is 100000.
    EXPECT_EQ(clump.points()[1], (Point<3>{1e5, 0, 0}));
    const KRLine line(object.children(0)[1]);
    EXPECT_EQ(line.lastPoint(), (Point<3>{1e4, 0, 0}));
    // The chord runs from 0 to 10000 along x. B='1' makes a half circle, so its middle lies 5000
    // from the chord, and with the axis along z that is on the side of negative y.
    EXPECT_EQ(line.segment(0).arcMidPoint(), (Point<3>{5000, -5000, 0}));
    EXPECT_EQ(KRPlainObject(object).scale(), 1);
}

// A hole comes before its outline, and another face after it.
TEST_F(DrawingXML, SortsTheLoopsOfAFace) {
    // The first loop is a square from 4 to 6 on both axes, inside the second from 0 to 10; the
    // third stands apart from 20 to 30. Points are numbered through, so the loops start at 0, 4
    // and 8.
    std::string points, loops;
    int number = 0;
    for (const auto& [left, size] : {std::pair{4, 2}, {0, 10}, {20, 10}}) {
        const int top = left == 4 ? 4 : 0;
        loops += "<Loop>";
        for (const std::pair<int, int>& corner : {std::pair{0, 0}, {1, 0}, {1, 1}, {0, 1}}) {
            auto [x, y] = corner;
            // Swapping x and y visits the corners clockwise, where the outlines go
            // counterclockwise.
            if (left == 4) std::swap(x, y);  // the other way round
            points += "<Point X='" + std::to_string(left + x * size) + "' Y='" +
                      std::to_string(top + y * size) + "'/>";
            loops += "<Edge StartPoint='" + std::to_string(number++) + "'/>";
        }
        loops += "</Loop>";
    }
    const KRPtrBase object =
        readLayer(
            "<Layer Name='a' LinkNumber='1' HighestObjectLinkNumber='0'><OCD Name='b:'><PlainObject>"
            "<ClumpPrimitive>" +
                points + "<Face>" + loops + "</Face></ClumpPrimitive></PlainObject></OCD></Layer>",
            *copy)
            .firstChild(0)
            .firstChild(0);
    const Handle<KSTNSurface> surface = SurfaceOfKRClump(KRClump(object.firstChild(0)));
    surface->triangulate();
    double area = 0;
    for (const auto& face : surface->faces()) area += face.areaVector().length();
    // The square with the hole has 8 corners and gives 8 triangles, the other square 2. The area
    // is 100 - 4 + 100 = 196 in written units, each 10^4 long, hence 196e8.
    EXPECT_EQ(surface->faceCount(), 10u);
    EXPECT_NEAR(area, 196e8, 1);
}

TEST_F(DrawingXML, RefusesWhatCantBe) {
    // In order: a missing name, a number beyond 32 bits, a word that is no truth value, a loop
    // without edges, edges that start at points that aren't there, and a colour index above 256.
    const char* const inLayer[] = {
        "<OCD/>",
        "<OCD Name='b:'><PlainObject LinkNumber='99999999999'/></OCD>",
        "<OCD Name='b:'><PlainObject><LinePrimitive Mirrored='maybe'/></PlainObject></OCD>",
        "<OCD "
        "Name='b:'><PlainObject><ClumpPrimitive><Face><Loop/></Face></ClumpPrimitive></PlainObject></OCD>",
        "<OCD Name='b:'><PlainObject><ClumpPrimitive><Face><Loop><Edge StartPoint='0'/><Edge StartPoint='7'/>"
        "</Loop></Face></ClumpPrimitive></PlainObject></OCD>",
        "<OCD Name='b:'><PlainObject><TextPrimitive Mirrored='false' Point='false'><ColourIndex I='257'/>"
        "</TextPrimitive></PlainObject></OCD>",
    };
    for (const char* part : inLayer) {
        const std::string xml =
            std::string("<Layer Name='a' LinkNumber='1' HighestObjectLinkNumber='0'>") + part + "</Layer>";
        // A refused read may already have stored some records, so the next case starts with a new
        // document.
        EXPECT_THROW(readLayer(xml, *MakeHandle<MemoryDocument>()), ZuvError) << part;
    }
}

TEST_F(DrawingXML, SurvivesDamage) {
    const std::string sound = xmlOf(makeLayer(*document));
    // The fixed seed repeats the same sequence of choices on the next run.
    RandomGenerator random(5);
    int errors = 0;
    for (int i = 0; i < 300; ++i) {
        std::string damaged = sound;
        // Numbers change, elements go: what is still XML tests the readers.
        for (int k = 0; k < 3; ++k) {
            // The search starts anywhere and takes the next digit; past the last digit nothing
            // changes. The new character may be the same digit again, so a round makes up to three
            // changes.
            const std::size_t at = damaged.find_first_of("0123456789", random.next() % damaged.size());
            if (at != damaged.npos) damaged[at] = "0123456789-.Ee"[random.next() % 14];
        }
        try {
            const auto into = MakeHandle<MemoryDocument>();
            // What is accepted must also be writable, so the result is written and thrown away. An
            // exception of another kind than the two below fails the test.
            xmlOf(readLayer(damaged, *into));
        } catch (const ZuvError&) {
            ++errors;
        } catch (const std::runtime_error&) {
            ++errors;
        }
    }
    // More than one in ten must be refused, or the damage hardly reaches what the readers check.
    EXPECT_GT(errors, 30);
}

TEST(XMLValue, AnEmptyElementStandsForAnUnplacedObject) {
    MemoryXMLWriter writer(L"x");
    // Whatever the writer puts out at its start is skipped, so only the values are compared.
    const std::size_t head = writer.text.size();
    WriteAxes(writer, {});
    // Position 0 and scale 1 are defaults and stay out; the turn of 0.5 about y appears with its
    // sign changed.
    WriteAxes(writer, {{}, {0, 0.5, 0}, 1});
    WriteExtent(writer, {});
    // The top byte is alpha: 0x80 is 128, and 128 / 255 gives the long number below. Green and
    // blue are zero but still written.
    WriteDrawingColour(writer, DrawingColour::fromRGBA(0x80FF0000));
    EXPECT_EQ(writer.text.substr(head),
              L"\r\n<Axes/>\r\n<Axes RY=\"-5E-1\"/>\r\n<Extent Degenerate=\"true\"/>"
              L"\r\n<Colour R=\"1\" G=\"0\" B=\"0\" A=\"5.0196078431372548E-1\"/>");
}
