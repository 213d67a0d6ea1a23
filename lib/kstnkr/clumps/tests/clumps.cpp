/*
 * Checks the packed stream on its own, then whole clumps on their way through surface, store, raw
 * form and reflection. The models come from halfCylinder, turned into records by clumpOf, or are
 * single triangles built by hand where a number has to be wrong. Documents in memory take the
 * place of stored drawings. Most comparisons go through expectSameModel, which covers points,
 * materials and stream, so a round trip must also restore the width and flags of the stream. The
 * last test feeds damaged bytes to both ways of reading.
 */
#include <gtest/gtest.h>

#include <numbers>

#include "kstnkr/clumps/clumpcursor.h"
#include "kstnkr/clumps/writesolid.h"
#include "kstnkr/lines/extrusion.h"
#include "kstnkr/records/ownership.h"
#include "kstnkr/testing/memorydocument.h"
#include "kstnkr/testing/rawfile.h"
#include "zuvcore/random.h"

using namespace Zuv;

namespace {

// Half a round box: smooth at its arc, sharp at its corners, with a hole through both ends.
Handle<KSTNSurface> halfCylinder(unsigned chords = 24) {
    // The outline starts and ends at x = 1000: an arc over to x = -1000, then a straight line
    // back. It is raised by 500.
    KRLine outline;
    outline.addSegment({{1000, 0, 0}, 1, {0, 0, 1}, {-1000, 0, 0}});
    outline.addPoint({1000, 0, 0});
    const Extrudable profile(outline, chords, false, 0.01);
    const ExtrudeDisplace up({0, 0, 500});
    ExtrusionList sweep(profile, up, Quark(L"steel"));
    sweep.extrude(up, false);
    return sweep.surface();
}

KRClump clumpOf(const Handle<KSTNSurface>& surface) {
    KRClump clump;
    WriteKRClump(surface->clump(), clump);
    return clump;
}

Image plainObject() {
    Image object(144, PlainObjectRecord);
    // The extent starts out empty, so that ComesBackFromTheStore can see the object take on the
    // extent of its clump.
    ExtentState().store(object, ObjectLikeAt::Extent);
    object.put(ObjectLikeAt::Axes + 48, 1.0);
    return object;
}

// The fixed image with its styles and flags is not compared here.
void expectSameModel(const KRClump& a, const KRClump& b) {
    EXPECT_EQ(a.points(), b.points());
    EXPECT_EQ(a.materials(), b.materials());
    EXPECT_EQ(a.stream(), b.stream());
}

}  // namespace

TEST(ClumpStream, StoresPairsInAsFewBytesAsTheyNeed) {
    // Tag and extras share a number: twice the tag, plus one if extras follow. It is written seven
    // bits to a byte, lowest first, with the top bit set on all but the last. So 100 becomes 200,
    // which is 0x48 + 1 * 128 and gives C8 01. The largest tag doubled needs 33 bits and therefore
    // five bytes.
    const struct {
        std::uint32_t tag;
        std::uint8_t extras;
        std::vector<std::uint8_t> bytes;
    } cases[] = {{5, 0, {0x0A}},
                 {5, 3, {0x0B, 0x03}},
                 {100, 0, {0xC8, 0x01}},
                 {0, 255, {0x01, 0xFF, 0x01}},
                 {0xFFFFFFFF, 0, {0xFE, 0xFF, 0xFF, 0xFF, 0x1F}}};
    for (const auto& c : cases) {
        ClumpStream stream;
        stream.begin(ClumpStream::Variable);
        stream.appendFace({.loops = 1, .tag = c.tag, .extras = c.extras});
        // The pair ends the header of a face, so from byte 11 to the end there is nothing else.
        EXPECT_EQ(std::vector(stream.bytes().begin() + 11, stream.bytes().end()), c.bytes);
        ClumpFace face;
        EXPECT_EQ(stream.readFace(ClumpStream::FirstFace, face), stream.size());
        EXPECT_EQ(face.tag, c.tag);
        EXPECT_EQ(face.extras, c.extras);
        EXPECT_EQ(face.loops, 1u);
    }
}

TEST(ClumpStream, IsAsWideAsItsNumbers) {
    // The cases lie on both sides of each step. There is no width of three: 65536 goes straight to
    // four bytes.
    const struct {
        std::uint64_t largest;
        int width;
        std::size_t vertex;
    } cases[] = {{255, 1, 4}, {256, 2, 6}, {65535, 2, 6}, {65536, 4, 12}};
    for (const auto& c : cases) {
        ClumpStream stream;
        stream.begin(ClumpStream::narrowest(c.largest));
        EXPECT_EQ(stream.width(), c.width);
        const std::size_t before = stream.size();
        const auto largest = static_cast<std::uint32_t>(c.largest);
        stream.appendVertex({largest, 0, 5});
        EXPECT_EQ(stream.size() - before, c.vertex);
        ClumpVertex vertex;
        EXPECT_EQ(stream.readVertex(before, vertex), stream.size());
        EXPECT_EQ(vertex.point, largest);
        EXPECT_EQ(vertex.flags, 5);
    }
    ClumpStream narrow;
    narrow.begin(ClumpStream::One);
    // 256 must be refused, since cut down to one byte it would read back as 0.
    EXPECT_THROW(narrow.appendNumber(256), ZuvError);
    EXPECT_EQ(ClumpStream().width(), ClumpStream::None);
}

TEST(KRClump, HoldsTheSolidThatWasWritten) {
    const Handle<KSTNSurface> solid = halfCylinder();
    const KRClump clump = clumpOf(solid);
    EXPECT_TRUE(clump.valid());
    EXPECT_TRUE(clump.isClosed());
    EXPECT_EQ(clump.faceCount(), solid->faceCount());
    EXPECT_EQ(clump.extent(), solid->extent());

    const Handle<KSTNSurface> again = SurfaceOfKRClump(clump);
    EXPECT_TRUE(again->clump().closed);
    EXPECT_EQ(again->matstyle(), Quark(L"steel"));
    // The volume depends on every face and its direction, so a lost or turned face would show.
    EXPECT_DOUBLE_EQ(again->clump().massProperties().volume, solid->clump().massProperties().volume);
    expectSameModel(clumpOf(again), clump);  // with its smooth edges, tags and partners
}

TEST(KRClump, IsInvalidWhereItsNumbersNameNothing) {
    const KRClump sound = clumpOf(halfCylinder());
    KRClump other = sound;
    other.setLinestyle(Quark(L"a:b"));
    EXPECT_FALSE(other.valid());
    // A new clump has no faces, and that alone makes it invalid.
    EXPECT_FALSE(KRClump().valid());

    // The points lie on a parabola and so never in one line. Only the second edge gets a partner,
    // and each call below but the first spoils a single number.
    const auto oneTriangle = [](std::uint32_t lastPoint, std::uint32_t partner, std::uint16_t material) {
        KRClump clump;
        clump.beginBuild(3, 3, 1);
        for (double x : {0, 10, 20}) clump.addPoint({x, x * x, 0});
        clump.materialIndex(Quark(L"wood"));
        clump.beginFace(1, material, 0, {});
        clump.addLoop(std::vector<ClumpVertex>{{0, 0}, {1, partner}, {lastPoint, 0}});
        return clump.valid();
    };
    EXPECT_TRUE(oneTriangle(2, 0, 0));
    EXPECT_FALSE(oneTriangle(3, 0, 0));
    // Edge 2 names edge 1, which names nobody back.
    EXPECT_FALSE(oneTriangle(2, 1, 0));
    EXPECT_FALSE(oneTriangle(2, 2, 0));  // itself
    // There are three edges, so isConsistent() must refuse this before valid() looks up edge 9.
    EXPECT_FALSE(oneTriangle(2, 9, 0));
    // One material was added, so 0 is the only number that exists.
    EXPECT_FALSE(oneTriangle(2, 0, 1));
}

TEST(KRClump, TurnsItsFacesWhenItIsMirrored) {
    const KRClump clump = clumpOf(halfCylinder());
    const auto mirror = UniformTransform<3>::makeReflection(Plane({1, 0, 0}, {5, 0, 0}));
    KRClump mirrored = clump;
    mirrored.transform(mirror);
    EXPECT_TRUE(mirrored.isMirrored());
    EXPECT_TRUE(mirrored.valid());
    EXPECT_NEAR(SurfaceOfKRClump(mirrored)->clump().massProperties().volume,
                SurfaceOfKRClump(clump)->clump().massProperties().volume, 1);  // still outwards
    mirrored.transform(mirror);
    EXPECT_FALSE(mirrored.isMirrored());
    // Two reflections put each edge back in its old place, as a loop keeps its first point. The
    // steps of the faces match too, because transform only marks them as stale and leaves the
    // bytes alone.
    EXPECT_EQ(mirrored.stream(), clump.stream());
}

TEST(KRClump, ComesBackFromTheStore) {
    const auto document = MakeHandle<MemoryDocument>();
    const KRPtrBase object = document->add(document->root(), 0, plainObject());
    KRClump clump = clumpOf(halfCylinder(16000));  // points and faces need several records
    clump.setColour(DrawingColour::fromRGBA(0x80FF0000));
    const KRPtrBase record = clump.recreateWithLinkNumber(object);
    EXPECT_EQ(record.read().image().size(), 104u);
    EXPECT_GT(record.children(3).size(), 1u);
    EXPECT_EQ(record.children(2).front().read().image().type(), 141);

    KRClump stored(record);
    EXPECT_EQ(stored.data(), clump.data());
    expectSameModel(stored, clump);
    EXPECT_EQ(stored.linkNumber(), PriLinkNum(1));
    EXPECT_EQ(ExtentState::load(object.read().image(), ObjectLikeAt::Extent).extent(), clump.extent());

    // The same record is now overwritten with a far smaller model. It announces two loops, so
    // after the first one putmem must throw, and it does so before anything is stored.
    stored.beginBuild(3, 3, 1);
    for (double x : {0, 10, 20}) stored.addPoint({x, x * x, 0});
    stored.beginFace(2, stored.materialIndex(Quark(L"wood")), 0, {});
    stored.addLoop(std::vector<ClumpVertex>{{0}, {1}, {2}});
    EXPECT_THROW(stored.putmem(), std::runtime_error);  // a loop is missing
    stored.addLoop(std::vector<ClumpVertex>{{0}, {2}, {1}});
    stored.putmem();
    // The stream took several records before; those no longer needed must be gone.
    EXPECT_EQ(record.children(3).size(), 1u);
    expectSameModel(KRClump(record), stored);

    Image marked = record.read().image();
    // Sets BeingWritten, 16, in the flags at 76, as a writer that stopped halfway would leave
    // them.
    marked.put<std::uint16_t>(76, 16);
    record.putData(marked);
    EXPECT_THROW(KRClump{record}, DMSChanged);
}

TEST(KRClump, ShowsOneOfAnotherDocumentWhereItsObjectStands) {
    const auto source = MakeHandle<MemoryDocument>(), document = MakeHandle<MemoryDocument>();
    const KRPtrBase original =
        clumpOf(halfCylinder()).recreateImp(source->add(source->root(), 0, plainObject()));
    Image placed = plainObject();
    // The first number of the axes is x, so the object stands 10000 along it.
    placed.put(ObjectLikeAt::Axes, 10000.0);
    Image alias = original.read().image();
    // An alias is made from the image of the original: a mark at 60, the number of the other
    // document at 64 and the address of the record there at 68.
    alias.put<std::uint8_t>(60, 1);
    alias.put(64, source->number());
    alias.put(68, original.address());
    const KRPtrBase record = document->add(document->add(document->root(), 0, placed), 0, alias);
    KRClump shown(record);
    EXPECT_TRUE(shown.isReadonly());
    EXPECT_EQ(shown.points()[0].x, KRClump(original).points()[0].x + 10000);
    EXPECT_THROW(shown.putmem(), ReadonlyRecord);
    // Not only writing but also erasing is refused.
    EXPECT_THROW(record.erase(), ReadonlyRecord);

    // No document here has this number, so the source can't be found and loading must fail.
    alias.put<std::uint32_t>(64, 0x7FFFFFFF);
    record.putData(alias);
    EXPECT_THROW(KRClump{record}, ZuvError);
}

TEST(KRClump, ComesBackFromTheRawForm) {
    const KRClump clump = clumpOf(halfCylinder(100));
    MemoryWriter writer;
    clump.putRaw(writer);
    MemoryReader reader(writer.bytes);
    // putRaw writes the start of the record itself, but getRaw expects the reader to be past it.
    reader.beginRecord();
    KRClump read;
    read.getRaw(reader, true);
    // The streams are equal only if getRaw goes back from variable numbers to the width that the
    // build chose.
    expectSameModel(read, clump);
    EXPECT_TRUE(read.valid());
}

// Whatever the bytes say: an error or an invalid clump, at most.
TEST(KRClump, SurvivesDamagedBytes) {
    const auto document = MakeHandle<MemoryDocument>();
    const KRPtrBase record =
        clumpOf(halfCylinder(40)).recreateImp(document->add(document->root(), 0, plainObject()));
    MemoryWriter writer;
    KRClump(record).putRaw(writer);
    const KRPtrBase stream = record.firstChild(3);
    const Image fixed = record.read().image(), bytes = stream.read().image();
    // A fixed seed gives the same damage on every run, so a failure can be repeated.
    RandomGenerator random(7);
    int invalid = 0;
    for (int i = 0; i < 3000; ++i) {
        const auto damage = [&](auto bytesToDamage, std::size_t first) {
            for (int k = 0; k < 3; ++k)
                bytesToDamage[first + random.next() % (bytesToDamage.size() - first)] =
                    std::byte(random.next());
        };
        // Fresh copies each time, so that damage doesn't pile up from round to round.
        Image badFixed = fixed, badBytes = bytes;
        // The fixed image is spoilt in odd rounds only; in even ones its counts are right and the
        // stream alone is wrong. The first 60 and 6 bytes are left as they are.
        if (i % 2) damage(badFixed.bytes(), 60);
        damage(badBytes.bytes(), 6);
        record.putData(badFixed);
        stream.putData(badBytes);
        auto raw = writer.bytes;
        damage(std::span(raw), 0);
        try {
            KRClump clump(record);
            invalid += !clump.valid();
            // Called even when valid() said no: both this and transform have to cope with numbers
            // that name nothing.
            SurfaceOfKRClump(clump);
            clump.transform(UniformTransform<3>::makeReflection(Plane()));
        } catch (const ZuvError&) {
            ++invalid;
        }
        MemoryReader reader(raw);
        KRClump clump;
        try {
            // Strict and lenient reading take turns. Either an error or a clump will do, so
            // nothing is counted here.
            clump.getRaw(reader, i % 2);
        } catch (const ZuvError&) {
        }
    }
    // Guards the test itself: if the damage hardly ever hit anything, the rounds would prove
    // little.
    EXPECT_GT(invalid, 1000);
}
