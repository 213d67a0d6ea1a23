/*
 * Checks a window together with what belongs to it: its environment, a saved view in list 2 and a
 * phase in list 0. The fixture builds all of this anew in a memory document for each test. The
 * tests then send it through XML, a copy or the raw form and compare record images byte by byte
 * where they can. Copies go into a second document, so source and result can't be mixed up.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <typeinfo>

#include "kstnkr/testing/memorydocument.h"
#include "kstnkr/testing/rawfile.h"
#include "kstnkr/testing/xmlfile.h"
#include "kstnkr/views/krdrawing.h"
#include "kstnkr/views/krphase.h"
#include "kstnkr/views/krsavedview.h"

using namespace Zuv;

namespace {

struct UnitsLayer final : FileLayer {
    std::span<const DrawingUnit> unitTable() const override {
        // Static, because the returned span only points to the table and is used after the call
        // has ended.
        static constexpr DrawingUnit units[] = {{L"Metres"}, {L"Feet"}};
        return units;
    }
};

struct Window : testing::Test {
    Window() {
        KRDrawing window;
        window.setName(L"South & west");
        window.setPaper({210, 297, 10, 11, 12, 13.5});
        window.setAxes({{1, 2, 3}, {0.25, -0.5, 1}, 2});
        // The window has to be stored before the children below, which take its record as their
        // parent.
        record = window.recreateImp(document->root());
        const auto environment = MakeHandle<KRDrawingEnvironment>(document.get());
        environment->skyLight.setName(Quark(L"sky"));
        environment->skyLight.find(Quark(L"intensity"))->set(0.7);
        environment->postProcess.setName(Quark(L"tone linear ceiling"));
        window.setEnvironment(environment, 0.25, 0.75);
        // The environment was set after the record was made, so the window is stored a second
        // time.
        window.putmem();
        // An empty view is enough here; the constructor picks the name itself.
        KRSavedView(record, {}).recreateImp(record);
        KRPhase phase;
        phase.setLayer(LayLinkNum(3));
        phase.setState(KRPhase::Editable);
        phase.setColour(DrawingColour::fromIndex(3));
        phase.recreateImp(record);
    }

    // The order of these members matters: they are destroyed from the last to the first, so the
    // layer outlives both its installation and the document.
    UnitsLayer layer;
    std::shared_ptr<void> installed = FileLayer::install(layer);
    Handle<MemoryDocument> document = MakeHandle<MemoryDocument>();
    KRPtrBase record;
};

// The post process is compared by name only and the sun light by attributes only; a difference
// elsewhere goes unnoticed.
void expectSameShaders(const KRDrawingEnvironment& a, const KRDrawingEnvironment& b) {
    EXPECT_EQ(a.skyLight.name, b.skyLight.name);
    EXPECT_EQ(a.skyLight.attributes, b.skyLight.attributes);
    EXPECT_EQ(a.sunLight.attributes, b.sunLight.attributes);
    EXPECT_EQ(a.postProcess.name, b.postProcess.name);
}

}  // namespace

TEST_F(Window, KeepsItsEnvironmentBesideItsRecord) {
    const KRDrawing window(record);
    EXPECT_TRUE(window.valid());
    EXPECT_EQ(window.name(), L"South & west");
    EXPECT_EQ(window.environment()->skyLight.find(Quark(L"intensity"))->number(), 0.7);
    // This record goes into the document directly, with no environment set for it, and opening it
    // as a window has to fail.
    const KRPtrBase bare = document->add(document->root(), 0, Image(4928, WindowRecord));
    EXPECT_THROW(KRDrawing{bare}, std::bad_cast);
}

TEST_F(Window, ComesBackFromXml) {
    MemoryXMLWriter writer(L"Window");
    {
        // The inner block closes this element before the text is read below.
        const XMLWriter::Element element(writer, L"Window");
        KRDrawing(record).xmlData(writer);
        // Saved views are written before phases, and both are looked up again by the same list
        // numbers.
        for (const int list : {2, 0})
            for (const KRPtrBase& child : record.children(list)) WriteRecordTree(writer, child);
    }
    const auto other = MakeHandle<MemoryDocument>();
    KSTNLoader loader;
    ReadXML(writer.utf8(), *ReadRecord(std::make_unique<KRDrawing>(), other->root()), loader);
    const KRPtrBase read = other->root().firstChild(0);
    EXPECT_TRUE(read.read().image() == record.read().image());
    expectSameShaders(*KRDrawing(read).environment(), *KRDrawing(record).environment());
    for (const int list : {2, 0})
        EXPECT_TRUE(read.firstChild(list).read().image() == record.firstChild(list).read().image());

    std::string wrong = writer.utf8();
    // The unit table of the fixture has no such unit, so reading must end in an error instead of
    // taking some other unit.
    wrong.replace(wrong.find("Metres"), 6, "Cubits");
    EXPECT_THROW(ReadXML(wrong, *ReadRecord(std::make_unique<KRDrawing>(), other->root()), loader),
                 KSTNFile::AppError);
}

TEST_F(Window, WritesOnlyAnIdentifierThatIsOne) {
    constexpr std::size_t identifierAt = 4632;
    // A lower-case identifier is written in capitals; one of zeros and an unreadable one give no
    // attribute at all.
    const struct {
        const wchar_t *stored, *written;
    } cases[] = {
        {L"0a1b2c3d-0000-4000-8000-00000000000f", L"GUID=\"0A1B2C3D-0000-4000-8000-00000000000F\""},
        {L"00000000-0000-0000-0000-000000000000", L""},
        {L"damaged", L""},
    };
    for (const auto& c : cases) {
        Image image = record.read().image();
        StoreText(image, identifierAt, 37, c.stored);
        record.putData(image);
        MemoryXMLWriter writer(L"Window");
        KRDrawing(record).xmlData(writer);
        // When the attribute is absent, find returns npos, for which substr would throw. The
        // text's size gives an empty string instead. The 43 characters are 6 for the name, equals
        // sign and quote, 36 for the identifier and 1 for the closing quote.
        const std::size_t at = std::min(writer.text.find(L"GUID="), writer.text.size());
        EXPECT_EQ(writer.text.substr(at, 43), c.written);
    }
}

TEST_F(Window, IsCopiedAndErasedWithAllBelowIt) {
    const auto other = MakeHandle<MemoryDocument>();
    KSTNLoader loader;
    const KRPtrBase copy = krNewRecord(record)->recreate(loader, other->root());
    EXPECT_TRUE(copy.read().image() == record.read().image());
    // Equal counts show that the children came along, and the zero after erasing shows that they
    // went with the window.
    EXPECT_EQ(other->store->recordCount(), document->store->recordCount());
    expectSameShaders(*KRDrawing(copy).environment(), *KRDrawing(record).environment());
    copy.erase();
    EXPECT_EQ(other->store->recordCount(), 0u);
    EXPECT_TRUE(record.exists());
}

TEST_F(Window, WritesItsRawForm) {
    MemoryWriter file;
    KRDrawing(record).putRaw(file);
    // The children aren't part of this form: one record is written though the window has two below
    // it.
    EXPECT_EQ(file.records, 1);
    MemoryReader reader(file.bytes);
    reader.beginRecord();
    EXPECT_EQ(reader.readText(1024), L"South & west");
}
