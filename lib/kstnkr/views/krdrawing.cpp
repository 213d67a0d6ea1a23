/*
 * Keeps a window of a drawing as a fixed image of 4928 bytes plus an environment of seven shaders
 * that hangs on the stored record as an annotation. Plain values are read and written in the image
 * by offset, and field tables carry most of them to and from XML. Storing a window attaches the
 * environment right after the record is made, because opening a record without one fails. The raw
 * form has its own fixed order and takes the window's view from its first saved view.
 */
#include "kstnkr/views/krdrawing.h"

#include <algorithm>
#include <typeinfo>

#include "kstnkr/records/field.h"
#include "kstnkr/shaders/xmlshader.h"
#include "kstnkr/views/krsavedview.h"
#include "kstnkr/views/viewimage.h"
#include "zuvcore/uuid.h"

namespace Zuv {
namespace {

// The parts lie one behind the other. Text takes 4 bytes a character: the name starts at 16 and
// fills 1025 * 4 = 4100 bytes, up to the flags at 4116, and the label fills 128 * 4 = 512 from
// 4120 to 4632. The unit block of 24 bytes ends at 4928, the size of the image. Moving one offset
// moves what follows and makes stored records unreadable.
constexpr std::size_t NameAt = 16, NameRoom = 1025, FlagsAt = 4116, LabelAt = 4120, LabelRoom = 128,
                      GuidAt = 4632, GuidRoom = 37, BrightnessAt = 4780, MidlevelAt = 4788, PaperAt = 4796,
                      HasPaperAt = 4844, AxesAt = 4848, UnitsAt = 4904;
constexpr std::uint16_t RawFlags = 0x10, ErasedSilently = 0x40;
constexpr int SavedViews = 2;

// Apart from the other fields because only reading uses it; xmlData checks the identifier and
// writes it by itself.
constexpr Field identifierField[] = {
    {.name = L"GUID", .at = GuidAt, .kind = Field::Text, .presence = Field::IfSet, .room = GuidRoom}};
constexpr Field fields[] = {
    {.name = L"Label", .at = LabelAt, .kind = Field::Text, .presence = Field::IfSet, .room = LabelRoom},
    {.name = L"Name", .at = NameAt, .kind = Field::Text, .room = NameRoom},
};
// The unit itself, at UnitsAt, isn't here, since XML gives its name and the image holds its index.
constexpr Field unitFields[] = {
    {L"UnitsDp", UnitsAt + 4, Field::UInt32},
    {L"GridX", UnitsAt + 8, Field::Double},
    {L"GridY", UnitsAt + 16, Field::Double},
};
// Offsets within Paper, not within the record, so they have to follow the order of its six
// doubles.
constexpr Field paperFields[] = {
    {L"Width", 0, Field::Double},       {L"Height", 8, Field::Double},
    {L"MarginLeft", 16, Field::Double}, {L"MarginRight", 24, Field::Double},
    {L"MarginTop", 32, Field::Double},  {L"MarginBottom", 40, Field::Double},
};
constexpr Field renderFields[] = {
    {L"RenderBrightness", BrightnessAt, Field::Double},
    {L"RenderMidlevel", MidlevelAt, Field::Double},
};

// Ties each element name to its shader. Checking, writing and reading all go through these rows,
// so a new shader needs one here to be seen by them, and their order is the order in the XML.
constexpr struct {
    const wchar_t* element;
    SHADER KRDrawingEnvironment::*shader;
} shaders[] = {
    {L"Foreground", &KRDrawingEnvironment::foreground},
    {L"Background", &KRDrawingEnvironment::background},
    {L"EnvironmentMap", &KRDrawingEnvironment::environmentMap},
    {L"SunLight", &KRDrawingEnvironment::sunLight},
    {L"SkyLight", &KRDrawingEnvironment::skyLight},
    {L"ToneMap", &KRDrawingEnvironment::toneMap},
    {L"PPToneMap", &KRDrawingEnvironment::postProcess},
};

}  // namespace

KRDrawingEnvironment::KRDrawingEnvironment(const ConstKSTNDocument* document)
    : background(defaultShader(BG_SHADER, document)),
      foreground(defaultShader(FG_SHADER, document)),
      environmentMap(defaultShader(ENV_SHADER, document)),
      sunLight(defaultShader(LIGHT_SHADER, document)),
      skyLight(defaultShader(LIGHT_SHADER, document)),
      toneMap(defaultShader(TONE_SHADER, document)),
      postProcess(defaultShader(POSTPROCESS_SHADER, document)) {}

std::int32_t KRDrawingEnvironment::Key() {
    // Drawn once per run and the same from then on, so the constructor finds what recreateImp
    // attached under this key.
    static const std::int32_t key = NewSerialNumber();
    return key;
}

// A new window has neither a record nor an environment; the latter comes with setEnvironment or,
// failing that, with recreateImp.
KRDrawing::KRDrawing() : KRDMSRec(Image(4928, WindowRecord)) {
    data_.put(8, std::uint32_t{1});
    data_.put(12, std::uint32_t{1});
    data_.put(BrightnessAt, 0.5);
    data_.put(MidlevelAt, 0.5);
    setAxes({});
}

KRDrawing::KRDrawing(const KRPtrBase& record) : KRDMSRec(ReadImage(record, 4928), record) {
    const Handle<DMS2::Annotation> annotation = record.annotation(KRDrawingEnvironment::Key());
    // Gives null both for a missing annotation and for one of another class.
    environment_ = dynamic_cast<KRDrawingEnvironment*>(annotation.get());
    if (!environment_) throw std::bad_cast();
}

bool KRDrawing::valid() const {
    // Without a record or an environment there are no shaders to check yet.
    if (!ptr_ || !environment_) return true;
    return std::ranges::all_of(shaders,
                               [&](const auto& row) { return bool((*environment_.*row.shader).name); });
}

std::wstring KRDrawing::name() const { return LoadText(data_, NameAt, NameRoom); }
void KRDrawing::setName(std::wstring_view name) { StoreText(data_, NameAt, NameRoom, name); }
bool KRDrawing::hasPaper() const { return data_.get<std::uint8_t>(HasPaperAt) != 0; }
void KRDrawing::setPaper(const Paper& paper) {
    data_.put(PaperAt, paper);
    // The paper counts only with this byte set; otherwise neither putRaw nor xmlData writes it.
    data_.put(HasPaperAt, std::uint8_t{1});
}
void KRDrawing::setAxes(const ObjectAxes& axes) { data_.put(AxesAt, axes); }
double KRDrawing::renderBrightness() const { return data_.get<double>(BrightnessAt); }
double KRDrawing::renderMidlevel() const { return data_.get<double>(MidlevelAt); }

void KRDrawing::setEnvironment(const Handle<KRDrawingEnvironment>& environment, double brightness,
                               double midlevel) {
    environment_ = environment;
    data_.put(BrightnessAt, brightness);
    data_.put(MidlevelAt, midlevel);
    // Before there is a record the environment just waits here, and recreateImp attaches it.
    if (ptr_) ptr_.addAnnotation(environment_);
}

// ---- Storing

KRPtrBase KRDrawing::recreateImp(const KRPtrBase& parent) {
    // The base class has to come first, since the annotation needs the record that ptr_ then
    // refers to.
    KRDMSRec::recreateImp(parent);
    if (!environment_) environment_ = MakeHandle<KRDrawingEnvironment>(parent.document().get());
    ptr_.addAnnotation(environment_);
    return ptr_;
}

void KRDrawing::recreateDescendants(KSTNLoader& loader, const KRPtrBase& source) {
    CheckRecord(source, Test);
    if (!source) return;
    // The braces turn the two enumerators into int, because the list must have a single type and
    // SavedViews is an int already.
    for (const int list : {SavedViews, int{AttributeChildren}, int{OrdinaryChildren}})
        for (const KRPtrBase& child : source.children(list)) krNewRecord(child)->recreate(loader, ptr_);
}

void KRDrawing::preEraseImp() {
    // Tested before anything else, so that such a window goes without a word to the document.
    if (data_.get<std::uint16_t>(FlagsAt) & ErasedSilently) return;
    ptr_.document()->windowErased(ptr_.address());
    if (!ptr_.document()->isMapped()) ptr_.document()->noteErasure();
}

void KRDrawing::preEraseDescendants() {
    for (const int list : {SavedViews, int{AttributeChildren}, int{OrdinaryChildren}})
        EraseChildren(ptr_, list);
}

// The order of the writes is the file format. The view comes in two parts, with the label and the
// identifier between them, and without a saved view a default one takes its place.
void KRDrawing::putRaw(KSTNFile::Writer& writer) const {
    const KRPtrBase first = ptr_ ? ptr_.firstChild(SavedViews) : KRPtrBase();
    const ViewRecord view = PackViewDefinition(first ? KRSavedView(first).view() : ViewDefinition());
    const RawBytes write = [&](const void* data, std::size_t size) { writer.write(data, size); };
    const auto copy = [&](std::size_t at, std::size_t size) {
        writer.write(data_.bytes(at, size).data(), size);
    };
    writer.beginRecord(WindowRecord);
    writer.writeText(name());
    // The other flags concern only the store and are masked out. Hence 0x50 is written as 0x10.
    writer.put(static_cast<std::uint16_t>(data_.get<std::uint16_t>(FlagsAt) & RawFlags));
    WriteViewHeaderRaw(view, write);
    writer.writeText(LoadText(data_, LabelAt, LabelRoom));
    writer.writeText(LoadText(data_, GuidAt, GuidRoom));
    if (const auto last = WriteViewRaw(view, write)) writer.writeData(*last);
    writer.optionalMark();
    // Paper is left out altogether when there is none; the mark before it is set either way.
    if (hasPaper()) copy(PaperAt, sizeof(Paper));
    writer.optionalMark();
    // Midlevel goes before brightness, the reverse of their order in the image.
    writer.put(renderMidlevel());
    writer.put(renderBrightness());
    copy(AxesAt, sizeof(ObjectAxes));
    // Unit index and UnitsDp with 4 bytes each, then the two grid doubles: 24 in all.
    copy(UnitsAt, 24);
    writer.endRecord();
}

void KRDrawing::putRawDescendants(const KRWriter& writer) const {
    for (const KRPtrBase& view : ptr_.children(SavedViews)) krNewRecord(view)->putRawTree(writer);
    putRawAttributes(writer);
    // Asks the writer for the phases, not the record as for the saved views, so the writer has a
    // say in which ones go out.
    for (const KRPtrBase& phase : writer.children(ptr_, OrdinaryChildren))
        krNewRecord(phase)->putRawTree(writer);
}

// ---- XML

void KRDrawing::xmlData(XMLWriter& writer) const {
    Uuid id;
    // Text that isn't a valid identifier leaves id null, and then no GUID is written.
    if (const std::wstring text = LoadText(data_, GuidAt, GuidRoom); Uuid::isValidText(text)) id.parse(text);
    if (!id.isNull()) writer.attribute(L"GUID", id.toString());
    WriteFields(writer, fields, data_);
    const auto units = FileLayer::current().unitTable();
    // The index is checked against the table of the current FileLayer before it is used.
    if (const auto unit = data_.get<std::uint32_t>(UnitsAt); unit < units.size())
        writer.attribute(L"Units", units[unit].name);
    WriteFields(writer, unitFields, data_);

    if (hasPaper()) {
        // The block closes this element before the axes are written, so they don't end up inside
        // it.
        const XMLWriter::Element paper(writer, L"Paper");
        WriteFields(writer, paperFields, data_.bytes(PaperAt, sizeof(Paper)));
    }
    WriteAxes(writer, data_.get<ObjectAxes>(AxesAt));
    if (!environment_) return;
    const XMLWriter::Element environment(writer, L"Environment");
    // Attributes belong to the start tag and must be written before the first shader opens an
    // element of its own.
    WriteFields(writer, renderFields, data_);
    for (const auto& [name, shader] : shaders) {
        const XMLWriter::Element element(writer, name);
        WriteShader(writer, *environment_.*shader);
    }
}

void KRDrawing::getXML(const XMLR::Element& element) {
    ReadFields(element, identifierField, data_);
    ReadFields(element, fields, data_);
    ReadFields(element, unitFields, data_);
    std::wstring unit;
    element.require(L"Units", element.optionalAttribute(L"Units", unit));
    const auto units = FileLayer::current().unitTable();
    const auto found = std::ranges::find(units, unit, &DrawingUnit::name);
    if (found == units.end()) throw KSTNFile::AppError(element.tagName(), 54, unit);
    // The position in the table is stored: the third unit gives 2. The table's order therefore
    // matters to existing records.
    data_.put(UnitsAt, static_cast<std::uint32_t>(found - units.begin()));
}

namespace {

// Fills an environment of its own and gives it to the window only in endElement, because one that
// already hangs on a record isn't to be changed. Shaders that the XML doesn't mention keep their
// defaults. It refers to the window, which has to outlive it.
class XMLEnvironment final : public KRXMLRec {
public:
    explicit XMLEnvironment(KRDrawing& window)
        : window_(window), environment_(MakeHandle<KRDrawingEnvironment>(window.krPtr().document().get())) {}

    bool valid() const override { return true; }
    const wchar_t* xmlName() const override { return L"Environment"; }
    void xmlData(XMLWriter&) const override {}
    void getXML(const XMLR::Element& element) override {
        for (const auto& [name, value] :
             {std::pair{L"RenderBrightness", &brightness_}, {L"RenderMidlevel", &midlevel_}})
            element.require(name, element.optionalAttribute(name, *value, 0));
    }
    std::unique_ptr<KRXMLRec> childElement(KSTNLoader&, const XMLR::Element& element) override {
        const std::wstring tag = element.tagName();
        for (const auto& [name, shader] : shaders)
            if (tag == name) return XMLR::ReadShader(tag, *environment_.*shader);
        return nullptr;
    }
    void endElement(KSTNLoader&) override {
        // Presets wait until all shader elements have been read. The post-process shader is left
        // as it was read.
        for (const auto& row : shaders)
            if (row.shader != &KRDrawingEnvironment::postProcess) (*environment_.*row.shader).applyPreset();
        window_.setEnvironment(environment_, brightness_, midlevel_);
    }

private:
    KRDrawing& window_;
    Handle<KRDrawingEnvironment> environment_;
    double brightness_ = 0, midlevel_ = 0;
};

}  // namespace

std::unique_ptr<KRXMLRec> KRDrawing::childElement(KSTNLoader& loader, const XMLR::Element& element) {
    const std::wstring tag = element.tagName();
    // The readers made here call back into this window, so it must live until they are done.
    if (tag == L"Environment") return std::make_unique<XMLEnvironment>(*this);
    if (tag == L"Axes") return XMLR::ReadAxes([this](const ObjectAxes& axes) { setAxes(axes); });
    if (tag != L"Paper") return KRDMSRec::childElement(loader, element);
    return std::make_unique<XMLR::Value<Paper>>(L"Paper", paperFields,
                                                [this](const Paper& paper) { setPaper(paper); });
}

}  // namespace Zuv
