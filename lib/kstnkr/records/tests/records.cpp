/*
 * Exercises records, attributes, texts, photos and views against a document in memory. The fixture
 * builds one small drawing, and the tests on it change, erase or copy parts of it and look at the
 * stored bytes, the number of records and the document's error text. Values are mostly written
 * with recreateImp or putmem and then read through a new record object, so that what is checked
 * comes from the store. The last test damages the bytes of records at random.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>

#include "kstnkr/attributes/attrstyle.h"
#include "kstnkr/attributes/dependants.h"
#include "kstnkr/attributes/krattribute.h"
#include "kstnkr/lines/krline.h"
#include "kstnkr/lines/krphoto.h"
#include "kstnkr/records/krlayer.h"
#include "kstnkr/records/krobjectlike.h"
#include "kstnkr/records/krtext.h"
#include "kstnkr/records/loadwarning.h"
#include "kstnkr/records/texts.h"
#include "kstnkr/testing/memorydocument.h"
#include "kstnkr/testing/rawfile.h"
#include "kstnkr/testing/xmlfile.h"
#include "kstnkr/views/krphase.h"
#include "kstnkr/views/krsavedview.h"
#include "kstnkr/xml/loader.h"
#include "zuvcore/random.h"

using namespace Zuv;

namespace {

// Accepts all names and definition texts but an empty mnemonic, so that the tests need no style
// files.
struct WorkingFileLayer final : FileLayer {
    void flag_bod_modified(const KRDMSRec&) const override {}
    bool isValidMnemonic(const std::wstring& name) const override { return !name.empty(); }
    bool isValidDefinitionText(const std::wstring&) const override { return true; }
};

// A layer with an object of two lines, and an assembly in an assembly.
struct Drawing : testing::Test {
    // The OCD is the parent in the store of both assemblies and the object, so its children are
    // outer, inner, object in this order; tests that index them count on it. Nesting comes from
    // place alone. The link numbers 3, 12, 4 and 7 differ, so that a path shows which record each
    // part came from.
    Drawing() {
        KRBody body;
        body.setName(L"Walls");
        body.setLayLinkNum(LayLinkNum(3));
        layer = body.recreateImp(document->root());
        ocd = KROcd(L"wall:brick").recreateImp(layer);
        KRPlainAssembly assembly;
        assembly.setLinkNumber(ObjLinkNum(12));
        outer = assembly.recreateImp(ocd);
        assembly.setLinkNumber(ObjLinkNum(4));
        inner = assembly.recreateImp(ocd);
        place(inner, outer);
        object = addObject(7);
        place(object, inner);
        // Comes after the object is placed, so that the line's extent of 1000 reaches both
        // assemblies.
        line = addLine(object, 1000);
    }

    // Until place is called the object belongs to no assembly, and its parentAssemblyPath is
    // empty.
    KRPtrBase addObject(int number) {
        KRPlainObject plain;
        plain.setLinkNumber(ObjLinkNum(number));
        return plain.recreateImp(ocd);
    }
    static KRPtrBase addLine(const KRPtrBase& owner, double length) {
        KRLine made;
        made.addPoint({0, 0, 0});
        made.addPoint({length, 0, 0});
        return made.recreateWithLinkNumber(owner);
    }
    static void place(const KRPtrBase& record, const KRPtrBase& owner) {
        // Changes only what the record says about its owner; in the store it stays below the OCD.
        const auto objectLike = krNewRecordOf<KRObjectLike>(record);
        objectLike->placeIn(owner);
        objectLike->putmem();
    }
    static double widthOf(const KRPtrBase& record, std::size_t at) {
        // Lines begin at x = 0 here, so the greatest x is the length of the longest one.
        return ExtentState::load(record.read().image(), at).extent().max.x;
    }

    // Members are built in this order and destroyed in reverse: the file layer is installed before
    // the document exists and outlives it. The constructor's body needs both.
    WorkingFileLayer files;
    std::shared_ptr<void> installed = FileLayer::install(files);
    Handle<MemoryDocument> document = MakeHandle<MemoryDocument>();
    KRPtrBase layer, ocd, outer, inner, object, line;
};

}  // namespace

TEST_F(Drawing, NamesRecordsByThePathThatLeadsToThem) {
    EXPECT_EQ(layLinkPathOf(inner).toString(), L"3\\12\\4");
    EXPECT_EQ(KRLine(line).linkPath(), PriLinkPath(objLinkPathOf(object), PriLinkNum(1)));
    EXPECT_EQ(objLinkPathOf(object).object, ObjLinkNum(7));
    EXPECT_EQ(KRPlainObject(object).parentAssemblyPath(), layLinkPathOf(inner));
    // Object 8 was not placed in an assembly, so there is no path to give.
    EXPECT_EQ(KRPlainObject(addObject(8)).parentAssemblyPath(), LayLinkPath());
    EXPECT_TRUE(isWithin(object, outer));
    EXPECT_FALSE(isWithin(outer, inner));
    // Members at any depth count: the object belongs to inner, which belongs to outer.
    EXPECT_EQ(ObjectLikesIn(outer), (std::vector{inner, object}));
    // An owner sorts before its members and nothing before itself; with 0 as argument outer no
    // longer precedes inner.
    EXPECT_TRUE(KRPathLess()(outer, inner));
    EXPECT_FALSE(KRPathLess()(inner, outer));
    EXPECT_FALSE(KRPathLess()(inner, inner));
    EXPECT_FALSE(KRPathLess(0)(outer, inner));

    // From inner the owners are now outer, inner, outer and so on. OwnersOf has three of them when
    // the next, inner, equals the one at place 3 / 2 = 1, and throws. Without that, both calls
    // below would not end.
    place(outer, inner);  // in a circle
    EXPECT_THROW(layLinkPathOf(inner), ZuvError);
    EXPECT_THROW(isWithin(object, layer), ZuvError);
}

TEST_F(Drawing, TellsOwnersHowFarTheirMembersReach) {
    // The longer line changes the extent of the object from 1000 to 5000, and that change is what
    // lets it go on to inner and outer. The first line keeps its own extent.
    addLine(object, 5000);
    for (const KRPtrBase& owner : {object, inner, outer})
        EXPECT_EQ(widthOf(owner, ObjectLikeAt::Extent), 5000);
    EXPECT_EQ(KRPrim::extentState(line, true).extent().max.x, 1000);
    // The layer began without knowing its extent.
    EXPECT_EQ(KRBody(layer).cachedExtent().validity(), ExtentState::Unknown);
}

TEST_F(Drawing, ErasesALayerWithAllThatBelongsToIt) {
    layer.erase();
    // No record is left, so the assemblies and the object went too, though they belong to the
    // layer by way of the OCD.
    EXPECT_EQ(document->store->recordCount(), 0u);
    EXPECT_EQ(document->erasedLayers, std::vector{LayLinkNum(3)});
    EXPECT_EQ(document->errors, L"");
    const auto& erased = document->erased;  // members before what holds them
    // If inner were missing from the list, find would give its end and the comparison would fail.
    EXPECT_LT(std::ranges::find(erased, inner.address()), std::ranges::find(erased, outer.address()));
}

TEST_F(Drawing, IsCopiedWithAllThatHangsBelow) {
    KRAttribute height(document, Quark(L"Height"), KRAttribute::Length);
    height.addReal(2500);
    height.recreateImp(object);
    KSTNLoader loader;
    // Counted with the attribute in place, so that doubling means that each record below the
    // layer, attribute included, was copied once.
    const std::size_t before = document->store->recordCount();
    KRBody body(layer);
    const KRPtrBase copy = body.recreate(loader, document->root());
    EXPECT_NE(copy, layer);
    EXPECT_EQ(document->store->recordCount(), 2 * before);
    const KRPtrBase copiedOcd = copy.firstChild(OrdinaryChildren);
    EXPECT_EQ(KROcd(copiedOcd).name(), L"wall:brick");
    // Copies keep the order of the originals: outer, inner, object.
    const KRPtrBase copiedObject = copiedOcd.children(OrdinaryChildren)[2];
    EXPECT_EQ(KRAttribute(findAttribute(copiedObject, Quark(L"Height"))).doubleValue(0), 2500);
    EXPECT_EQ(KRLine(copiedObject.firstChild(OrdinaryChildren)).data(), KRLine(line).data());
}

// Addresses mean nothing there: what refers to other records waits until they are all copied.
TEST_F(Drawing, ComesIntoAnotherDocumentWithoutTouchingItsOwn) {
    KRInstance instance;
    instance.setShown(object);
    // The fourth child of the OCD, and so copies[3] below.
    const KRPtrBase shown = instance.recreateImp(ocd);
    KRAttribute note(document, Quark(L"Note"), KRAttribute::Integer);
    note.addInteger(5);
    note.recreateImp(shown);
    KRAttribute link(document, Quark(L"Beside"), KRAttribute::Link);
    // Its link is stored while it exists and it is erased afterwards, which leaves the attribute
    // with one target that is gone and one that is there.
    const KRPtrBase gone = addObject(50);
    for (const KRPtrBase& target : {gone, object}) {
        LinkEntry entry;
        entry.geometry = ObjectLink;
        entry.target = target.address();
        link.addLink({entry, document});
    }
    link.recreateImp(shown);
    gone.erase();
    KRText text;
    text.setBlockSize(100, 50);
    // The object's second primitive, behind the line, and so child 1 of its copy.
    text.recreateWithLinkNumber(object);

    const auto other = MakeHandle<MemoryDocument>();
    KROcd(L"a:").recreateImp(KRBody().recreateImp(other->root()));  // so that addresses differ
    KSTNLoader loader;
    KRBody body(layer);
    const std::vector<KRPtrBase> copies =
        body.recreate(loader, other->root()).firstChild(OrdinaryChildren).children(OrdinaryChildren);
    // The source keeps both attributes of the instance: they were copied, not moved.
    EXPECT_EQ(shown.children(AttributeChildren).size(), 2u);
    ASSERT_EQ(copies.size(), 4u);
    EXPECT_EQ(KRAttribute(findAttribute(copies[3], Quark(L"Note"))).integer(0), 5);
    const KRPtrBase copiedLink = findAttribute(copies[3], Quark(L"Beside"));
    // The entry for the erased object is dropped. The other has no address yet, so its target is
    // 0; an annotation holds the path to object 7 instead, and the loader lists the attribute as
    // unresolved.
    ASSERT_EQ(KRAttribute(copiedLink).size(), 1u);
    EXPECT_EQ(KRAttribute(copiedLink).link(0).target, 0u);
    EXPECT_EQ(loader.unresolvedLinks, std::vector{copiedLink});
    const auto annotation = copiedLink.annotation(LinkAnnotation::Key());
    EXPECT_EQ(dynamic_cast<LinkAnnotation&>(*annotation).paths[0].object, ObjLinkNum(7));
    // The size that was set on the original isn't taken over; the copy counts as unmeasured.
    EXPECT_FALSE(KRText(copies[2].children(OrdinaryChildren)[1]).isBlockSizeKnown());
    // A record can't be moved below one of another document.
    EXPECT_THROW(copies[3].moveChild(AttributeChildren, findAttribute(shown, Quark(L"Note"))), ZuvError);

    const LayLinkPath outerPath = LayLinkPath(LayLinkNum(3)).child(ObjLinkNum(12)),
                      innerPath = outerPath.child(ObjLinkNum(4));
    // Inner waits for outer, and the object for inner, each under the path of the assembly that it
    // belongs to. Outer and the instance stand directly on the layer and don't wait.
    const std::multimap<LayLinkPath, KRPtrBase> waiting{{outerPath, copies[1]}, {innerPath, copies[2]}};
    EXPECT_EQ(loader.waitingForParent, waiting);
    // The loader also files the new address of each copied assembly looked up here under its path,
    // with 0 for the object and the primitive number.
    EXPECT_EQ(loader.links().at({innerPath, ObjLinkNum(0), PriLinkNum(0)}), copies[1].address());
}

TEST_F(Drawing, AnInstanceTakesItsMembersWithIt) {
    KRInstance instance(InstanceAssemblyRecord);
    instance.setShown(outer);
    const KRPtrBase shown = instance.recreateImp(ocd);
    // Includes the instance but not yet the member: adding one and erasing both leaves one less
    // than this.
    const std::size_t before = document->store->recordCount();
    const KRPtrBase member = addObject(60);
    Image image = member.read().image();
    // Writes the instance's address into the member's bytes directly, which makes it belong to the
    // instance without going through placeIn.
    image.put(ObjectLikeAt::Parent, shown.address());
    member.putData(image);
    shown.erase();
    EXPECT_TRUE(member.isDeleted());
    EXPECT_EQ(document->store->recordCount(), before - 1);
    EXPECT_EQ(document->errors, L"");
}

TEST(KROcd, IsValidWithUpToSixWords) {
    const struct {
        const wchar_t* name;
        // A single word needs a colon behind it, two to six must not have one at the end. Spaces
        // may stand within a word but not after a colon, empty words are refused, and so is the *
        // of patterns.
        bool valid;
    } cases[] = {{L"wall:", true},        {L"wall", false},        {L"wall:brick", true},
                 {L"wall:brick:", false}, {L"a:b:c:d:e:f", true},  {L"a:b:c:d:e:f:g", false},
                 {L"two words:", true},   {L"wall: brick", false}, {L"", false},
                 {L":", false},           {L"a::b", false},        {L"a*b:", false}};
    for (const auto& c : cases) EXPECT_EQ(KROcd(c.name).valid(), c.valid) << testing::PrintToString(c.name);
}

TEST_F(Drawing, RefusesWhatDoesntBelongTogether) {
    // The kind table allows a line only below a plain object, and an OCD only below a layer; an
    // object needs an OCD above it.
    EXPECT_THROW(KRLine().recreateImp(layer), std::logic_error);
    EXPECT_THROW(KROcd().recreateImp(ocd), std::logic_error);
    EXPECT_THROW(KRPlainObject().recreateImp(layer), std::logic_error);
    // A typed pointer checks the class of its record: a base class will do, and so will no record
    // at all.
    EXPECT_THROW(KRPtr<KRLine>{object}, std::logic_error);
    EXPECT_NO_THROW(KRPtr<KRObjectLike>{object});
    EXPECT_NO_THROW(KRPtr<KRLine>{KRPtrBase()});
    KRPlainObject corrupt(object);
    // An origin that is no number is noticed when the record is written, not when it is set.
    corrupt.setAxes({{NAN, 0, 0}, {}, 1});
    EXPECT_THROW(corrupt.putmem(), std::runtime_error);
    EXPECT_THROW(KRInstance().setObjectstyle(Quark(L"x")), ReadonlyRecord);
}

TEST_F(Drawing, ShowsTheStyleOfWhatAnInstanceStandsFor) {
    KRPlainObject plain(object);
    plain.setObjectstyle(Quark(L"old"));
    plain.setIsItem(true);
    // The style must be stored before the instance is made, as that reads it from the object's
    // record.
    plain.putmem();
    KRInstance instance;
    instance.setShown(object);
    instance.setLinkNumber(ObjLinkNum(99));
    const KRInstance stored(instance.recreateImp(ocd));
    EXPECT_EQ(stored.objectstyle(), Quark(L"old"));
    // The clone is a plain object with the instance's own number, 99, but with the style and the
    // item flag of what it shows.
    const auto clone = stored.emptyClone();
    EXPECT_EQ(clone->linkNumber(), ObjLinkNum(99));
    EXPECT_EQ(clone->objectstyle(), Quark(L"old"));
    EXPECT_TRUE(static_cast<KRPlainObject&>(*clone).isItem());
}

TEST(KRObjectLike, HasItsMirroredScaleInItsTurn) {
    KRPlainObject object;
    // A negative scale stands for mirroring. scale and placement give its amount, 2, and placement
    // puts the sign into the angles.
    object.setAxes({{1, 2, 3}, {}, -2});
    EXPECT_EQ(object.scale(), 2);
    const ObjectAxes placement = object.placement();
    EXPECT_EQ(placement.scale, 2);
    EXPECT_EQ(placement.origin, (Point<3>{1, 2, 3}));
    const Matrix<3> turn = AnglesToMatrix(placement.angles);
    // The diagonal -1, 1, -1 is half a turn about the y axis.
    for (int i = 0; i < 3; ++i) EXPECT_NEAR(turn[i][i], i == 1 ? 1 : -1, 1e-12);
    // Neither zero nor an excessive scale makes a valid object.
    for (const double scale : {0.0, 1e9}) {
        object.setAxes({{}, {}, scale});
        EXPECT_FALSE(object.valid());
    }
}

// ---- Attributes

TEST_F(Drawing, KeepsTheValuesOfEveryTypeOfAttribute) {
    KRAttribute text(document, Quark(L"Note"), KRAttribute::Text);
    // The line end behind the last line is dropped: 3 + 2 + 3 = 8 characters remain, with the one
    // in the middle kept.
    EXPECT_EQ(text.setText(L"one\r\ntwo\r\n"), 8u);
    const KRAttribute stored(text.recreateImp(object));
    EXPECT_EQ(stored.text(), L"one\r\ntwo");
    EXPECT_EQ(stored.line(1), L"two");
    // A line beyond the last is empty and no error.
    EXPECT_EQ(stored.line(2), L"");
    EXPECT_EQ(stored.size(), 1u);
    // 20 bytes come before the text, then 8 characters and a closing zero of four bytes each.
    EXPECT_EQ(stored.krPtr().read().image().size(), 20u + 9 * 4);

    KRAttribute single(document, Quark(L"Ratio"), KRAttribute::Single);
    single.addReal(0.1);
    // Kept as a float, so what comes back is 0.1 rounded to single precision, not the double 0.1.
    EXPECT_EQ(KRAttribute(single.recreateImp(object)).doubleValue(0), double(0.1f));
    KRAttribute words(document, Quark(L"Codes"), KRAttribute::Words);
    words.addWord(65535);
    // The greatest word comes back positive, so words are unsigned.
    EXPECT_EQ(KRAttribute(words.recreateImp(object)).word(0), 65535);
    // The first is beyond the only value; the next three use the attribute as another type than it
    // was made with.
    EXPECT_THROW(words.word(1), ZuvError);
    EXPECT_THROW(words.integer(0), ZuvError);
    EXPECT_THROW(words.addInteger(1), ZuvError);
    EXPECT_THROW(words.setText(L"long enough to overrun"), ZuvError);
    // An attribute without name and type can't be stored.
    EXPECT_THROW(KRAttribute().recreateImp(object), ZuvError);
}

TEST_F(Drawing, LetsAttributesHangWhereTheirNameSays) {
    const auto create = [&](const wchar_t* name, const KRPtrBase& parent) {
        KRAttribute attribute(document, Quark(name), KRAttribute::Integer);
        attribute.addInteger(1);
        attribute.recreateImp(parent);
    };
    const struct {
        const wchar_t* name;
        KRPtrBase suits, doesnt;
    } cases[] = {{L"LName", layer, object},
                 {L"OName", ocd, layer},
                 {L"PName", line, object},
                 {L"RName", object, line}};
    for (const auto& c : cases) {
        EXPECT_NO_THROW(create(c.name, c.suits));
        EXPECT_THROW(create(c.name, c.doesnt), ZuvError);
        EXPECT_TRUE(findAttribute(c.suits, Quark(c.name)));
    }
}

TEST_F(Drawing, LinksTellTheirTargetsWhoDependsOnThem) {
    const KRPtrBase target = addObject(8);
    const auto linkTo = [&](const wchar_t* name, const KRPtrBase& record) {
        KRAttribute attribute(document, Quark(name), KRAttribute::Link);
        LinkEntry entry;
        entry.geometry = ObjectLink;
        entry.target = record.address();
        attribute.addLink({entry, document});
        return attribute.recreateImp(object);
    };
    const KRPtrBase first = linkTo(L"First", target), second = linkTo(L"Second", target);
    // Reads the list anew each time. A target without such a record counts as having no
    // dependants.
    const auto dependants = [&] {
        const KRPtrBase list = target.firstChild(DependantChildren);
        return list ? KRDependants(list).dependants() : std::vector<KRPtrBase>();
    };
    // What depends is the object that carries the attributes, not the attributes, so two links
    // from it make one entry. It goes only when the last of them is erased.
    EXPECT_EQ(dependants(), std::vector{object});
    first.erase();
    EXPECT_EQ(dependants(), std::vector{object});  // through the second one
    second.erase();
    EXPECT_EQ(dependants(), std::vector<KRPtrBase>());
    EXPECT_EQ(document->errors, L"");
    const auto other = MakeHandle<MemoryDocument>();
    // A link can't be added to an attribute of another document.
    EXPECT_THROW(KRAttribute(document, Quark(L"x"), KRAttribute::Link).addLink({{}, other}), ZuvError);
}

TEST_F(Drawing, FindsTheRecordsThatALinkReaches) {
    const auto link = [&](std::uint32_t geometry, const KRPtrBase& target, std::uint32_t levels = 0) {
        LinkEntry entry;
        entry.geometry = geometry;
        entry.target = target.address();
        entry.levels = levels;
        return AttributeLink{entry, document};
    };
    EXPECT_EQ(link(PrimitiveLink, line).targetObject(), object);
    // levels climbs from the primitive's object through its assemblies: 0 is the object, 1 inner,
    // 2 outer.
    EXPECT_EQ(link(PrimitiveLink, line, 2).targetObject(), outer);
    EXPECT_FALSE(link(PrimitiveLink, line, 3).targetObject());  // the layer
    EXPECT_EQ(link(PrimitiveLink, line).targetLayerLike(), inner);
    EXPECT_EQ(link(PrimitiveLink, line).targetLayer(), layer);
    EXPECT_EQ(link(LayerLink, layer).targetLayer(), layer);
    // A link to a layer has a layer as target but nothing for targetLayerLike; with a geometry of
    // 2 even targetLayer finds none, though the address is the layer's.
    EXPECT_FALSE(link(LayerLink, layer).targetLayerLike());
    EXPECT_FALSE(link(2, layer).targetLayer());
    EXPECT_EQ(link(PrimitiveLink, line).targetPath(), KRLine(line).linkPath());
}

TEST(KRAttribute, ChoosesTheRawTagByNameAndSize) {
    const auto tagOf = [](const wchar_t* name, KRAttribute::Type type, std::size_t count) {
        KRAttribute attribute({}, Quark(name), type);
        for (std::size_t i = 0; i < count; ++i)
            type == KRAttribute::Integer ? attribute.addInteger(1) : attribute.addReal(1);
        MemoryWriter writer;
        attribute.putRaw(writer);
        // The dash is this test's own mark for an attribute that wrote nothing, as one without
        // values does.
        return writer.bytes.empty() ? '-' : static_cast<char>(writer.bytes[0]);
    };
    // 200 doubles still fit the first tag, 201 need another.
    EXPECT_EQ(tagOf(L"A", KRAttribute::Double, 200), 'n');
    EXPECT_EQ(tagOf(L"A", KRAttribute::Double, 201), 'q');
    EXPECT_EQ(tagOf(L"P", KRAttribute::Integer, 1), 'o');
    EXPECT_EQ(tagOf(L"W", KRAttribute::Integer, 1), 'p');
    EXPECT_EQ(tagOf(L"A", KRAttribute::Volume, 1), 'o');
    EXPECT_EQ(tagOf(L"A", KRAttribute::Integer, 0), '-');
}

// ---- Texts, photos and views

TEST_F(Drawing, KeepsTextsOfAnyLength) {
    // The record itself holds up to 30000 characters, the rest goes to child records in list 2.
    // The lengths lie on both sides of that border, with an empty text and a long one.
    for (const std::size_t length : {0, 10, 30000, 30001, 90000}) {
        KRText text;
        std::wstring characters(length, L'x');
        // The letters repeat every 26 characters, and 30000 leaves 22 over, so the first one past
        // the border is a w. A part that is lost or out of order shows in the comparison.
        for (std::size_t i = 0; i < length; ++i) characters[i] = static_cast<wchar_t>(L'a' + i % 26);
        text.setDefinitionText(characters);
        text.setBlockSize(100, 50);
        const KRPtrBase record = text.recreateWithLinkNumber(object);
        EXPECT_EQ(record.read().image().size(), 188 + 4 * std::min<std::size_t>(length, 30000));
        KRText stored(record);
        EXPECT_EQ(stored.definitionText(), characters);
        EXPECT_EQ(stored.data(), text.data());
        stored.setDefinitionText(L"short");
        stored.putmem();
        // Shortening must erase the continuation, or it would be read as part of the new text.
        EXPECT_EQ(record.children(2).size(), 0u);
        EXPECT_EQ(KRText(record).definitionText(), L"short");
    }
}

TEST(KRText, MovesAndMirrorsAsOneBlock) {
    KRText text;
    text.setJustification(6);
    text.setBlockSize(100, 50);
    // With justification 6 the block hangs to the right of its origin and below it.
    EXPECT_EQ(text.extentFromPoints().extent(), Extent<3>({0, -50, 0}, {100, 0, 0}));
    text.transform(UniformTransform<3>::makeReflection(Plane({1, 0, 0}, {0, 0, 0})));
    // Reflected at x = 0, the text keeps its origin and reaches from -100 to 0; 6 turns into 8 for
    // that. Setting the block size again must not bring it back to the other side.
    EXPECT_EQ(text.justification(), 8);
    EXPECT_TRUE(text.isMirrored());
    text.setBlockSize(100, 50);
    const Extent<3> mirrored = text.extentFromPoints().extent();
    EXPECT_NEAR(mirrored.min.x, -100, 1e-9);
    EXPECT_NEAR(mirrored.max.x, 0, 1e-9);

    KRText stretched;
    stretched.setBlockSize(100, 50);
    stretched.transform(NonUniformTransform<3>::makeScaling(2, 6, 1));
    // The scale follows x. The float at 156 holds the height in proportion to that: 6 / 2 = 3.
    EXPECT_NEAR(stretched.axes().scale, 2, 1e-12);
    EXPECT_NEAR(stretched.data().get<float>(156), 3, 1e-6);
    KRText unmeasured;
    // There is nothing here to measure characters with, so the extent without a block size is
    // unknown.
    EXPECT_THROW(unmeasured.calculateIncs(), NotImplemented);
    EXPECT_EQ(unmeasured.extentFromPoints().validity(), ExtentState::Unknown);
}

TEST_F(Drawing, TurnsTheViewOfAPhotoWithThePhoto) {
    KRWindowPhoto photo;
    photo.setWindowName(L"North");
    photo.setView({});
    photo.setCorners({{0, 0, 0}, {300, 0, 0}, {0, 200, 0}});
    // The outline is closed: its fifth point repeats the first.
    for (const Point<3>& p : {Point<3>{0, 0, 0}, {300, 0, 0}, {300, 200, 0}, {0, 200, 0}, {0, 0, 0}})
        photo.addPoint(p);
    EXPECT_TRUE(photo.valid());
    const double before = photo.view().rotation;
    const auto quarter =
        UniformTransform<3>::makeRotation(Angle::fromRadians(std::numbers::pi / 2), {0, 0, 1});
    photo.transform(quarter);
    // The direction isn't tested, only the amount; that the inverse turn restores the angle is.
    EXPECT_NEAR(std::abs(photo.view().rotation - before), std::numbers::pi / 2, 1e-9);
    photo.transform(quarter.inverse());
    EXPECT_NEAR(photo.view().rotation, before, 1e-9);

    const KRPtrBase record = photo.recreateWithLinkNumber(object);
    const KRWindowPhoto stored(record);
    EXPECT_EQ(stored.data(), photo.data());
    EXPECT_EQ(stored.windowName(), L"North");
    // Goes into the record at once, although the object is const: the next line reads it through a
    // new one.
    stored.markBroken(L"It is gone.", false, false);
    EXPECT_TRUE(KRWindowPhoto(record).isBroken());
    const YellowShriek::BrokenPhotoWndWarning warning(stored, L"It is gone.", false);
    EXPECT_NE(warning.text().find(L"North"), std::wstring::npos);
    EXPECT_FALSE(warning.isResolved(*document));
    const auto xml = [&] {
        MemoryXMLWriter writer(L"Warnings");
        warning.writeXml(writer, *document);
        return writer.text;
    };
    // Written while the photo exists and compared after it is erased: the warning keeps the text
    // that it needs and doesn't look at the record again.
    const std::wstring whileItStands = xml();
    stored.krPtr().erase();
    EXPECT_TRUE(warning.isResolved(*document));
    EXPECT_EQ(xml(), whileItStands);
}

TEST_F(Drawing, GivesSavedViewsNamesOfTheirOwn) {
    // A bare image of the size and type that the kind table gives for windows is enough as parent.
    const KRPtrBase window = document->add(document->root(), 0, Image(4928, WindowRecord));
    ViewDefinition view;
    view.target = {1, 2, 3};
    view.clipKind = 1;
    view.sectionPlanes = {Plane({0, 0, 1}, {0, 0, 50}), Plane({1, 0, 0}, {9, 0, 0})};
    view.sectionLinestyle = Quark(L"dashed");
    std::vector<KRPtrBase> records;
    for (int i = 0; i < 3; ++i) records.push_back(KRSavedView(window, view).recreateImp(window));
    EXPECT_EQ(KRSavedView(records[2]).name(), L"View 3");
    const ViewDefinition stored = KRSavedView(records[0]).view();
    EXPECT_EQ(stored.target, view.target);
    EXPECT_EQ(stored.sectionLinestyle, view.sectionLinestyle);
    ASSERT_EQ(stored.sectionPlanes.size(), 2u);
    EXPECT_EQ(stored.sectionPlanes[0].offset(), 50);
    records[0].erase();
    // The number is the lowest that is free: erasing the first view frees View 1, though View 3 is
    // still there.
    EXPECT_EQ(KRSavedView(window, view).name(), L"View 1");
    KRSavedView clash(records[1]);
    // A view doesn't clash with its own stored name, only with that of another.
    clash.putmem();
    clash.setName(L"View 3");
    EXPECT_THROW(clash.putmem(), std::logic_error);
}

TEST(KRPhase, IsValidWithALayerAndNamesThatExist) {
    KRPhase phase;
    EXPECT_FALSE(phase.valid());
    phase.setLayer(LayLinkNum(4));
    phase.setColour(DrawingColour::fromIndex(7));
    EXPECT_TRUE(phase.valid());
    phase.setColour(DrawingColour::fromIndex(257));
    EXPECT_FALSE(phase.valid());
    // Makes the colour valid again, so that only the state can be what is refused next.
    phase.setColour(DrawingColour::fromRGBA(1));
    phase.setState(KRPhase::State(4));
    EXPECT_FALSE(phase.valid());
    EXPECT_FALSE(KRPhaseOverride().valid());
}

TEST_F(Drawing, ComputesAttributesThatAreNotStored) {
    struct Length final : Attrstyle::Computation {
        std::optional<double> number(wchar_t, const KRPtrBase& record, const void*) const override {
            // The fixture's line is 1000 long, which gives 2.5.
            return KRLine(record).extent().max.x / 400;
        }
    };
    struct Style final : Attrstyle {
        Style(const wchar_t* name, KRAttribute::Type type)
            : Attrstyle(MakeHandle<Length>()), name_(name), type_(type) {}
        Quark mnemonic() const override { return name_; }
        KRAttribute::Type attType() const override { return type_; }
        Quark name_;
        KRAttribute::Type type_;
    };
    const auto count = computedAttribute(line, nullptr, *MakeHandle<Style>(L"PCount", KRAttribute::Integer));
    EXPECT_EQ(count->integer(0), 3);  // of 2.5
    // The type Words gives no computed attribute, and neither does a name that begins with X. A P
    // name on an object is an error of the caller instead.
    EXPECT_FALSE(computedAttribute(line, nullptr, *MakeHandle<Style>(L"PCount", KRAttribute::Words)));
    EXPECT_FALSE(computedAttribute(line, nullptr, *MakeHandle<Style>(L"XCount", KRAttribute::Integer)));
    EXPECT_THROW(computedAttribute(object, nullptr, *MakeHandle<Style>(L"PCount", KRAttribute::Integer)),
                 std::logic_error);
    EXPECT_THROW(roundToInt(NAN), ZuvError);
    // Halves are rounded away from zero, so 2.5 becomes 3 and -2.5 becomes -3.
    EXPECT_EQ(roundToInt(-2.5), -3);
}

TEST(DrawingText, StandsInErrorsOnceItIsInstalled) {
    InstallDrawingTexts();
    EXPECT_EQ(std::wstring(ReadonlyRecord().wideWhat()), DrawingText(1035));
    // An unknown number gives a text that names it.
    EXPECT_NE(DrawingText(9999).find(L"9999"), std::wstring::npos);
}

// Whatever a record's bytes say: an error at most.
TEST_F(Drawing, SurvivesDamagedRecords) {
    KRText text;
    text.setDefinitionText(L"hello");
    text.recreateWithLinkNumber(object);
    KRWindowPhoto().recreateWithLinkNumber(object);
    KRAttribute note(document, Quark(L"Note"), KRAttribute::Text);
    note.setText(L"a note");
    note.recreateImp(object);
    std::vector<KRPtrBase> records{
        layer, ocd, outer, inner, object, line, object.firstChild(AttributeChildren)};
    for (const KRPtrBase& prim : object.children(OrdinaryChildren)) records.push_back(prim);
    // The seed is fixed, so that a failure comes again in the next run.
    RandomGenerator random(11);
    int errors = 0;
    for (int i = 0; i < 20000; ++i) {
        const KRPtrBase& record = records[random.next() % records.size()];
        const Image sound = record.read().image();
        Image damaged = sound;
        // One in eight gets another length, from 6 bytes to 5 more than it had.
        if (random.next() % 8 == 0) damaged.resize(6 + random.next() % sound.size());
        // The first four bytes hold the length; they are made to agree, so that the damage lies in
        // the contents.
        damaged.put(0, static_cast<std::uint32_t>(damaged.size()));
        // Starts behind the first 6 bytes, or in half of the cases at 60. The limit keeps it
        // inside a short image and the divisor below at 1 or more.
        const std::size_t from = std::min<std::size_t>(damaged.size() - 1, random.next() % 2 ? 6 : 60);
        for (int k = 0; k < 4; ++k)
            damaged.bytes()[from + random.next() % (damaged.size() - from)] = std::byte(random.next());
        record.putData(damaged);
        try {
            const auto copy = krNewRecord(record);
            // No object for the record counts as an error like the others.
            if (!copy) throw ZuvError();
            copy->isReadonly();
            copy->valid();
            if (const auto* prim = dynamic_cast<KRPrim*>(copy.get())) prim->extent();
            if (const auto* objectLike = dynamic_cast<KRObjectLike*>(copy.get())) objectLike->objLinkPath();
        } catch (const ZuvError&) {
            ++errors;
        } catch (const std::runtime_error&) {
            ++errors;
        }
        // Restored each time, so that damage doesn't add up and each round tests one record alone.
        record.putData(sound);
    }
    // Shows that the damage does reach the checks, and isn't merely passed over.
    EXPECT_GT(errors, 1000);
}
