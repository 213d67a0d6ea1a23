/*
 * Stores phases and the overrides that change a phase's settings elsewhere, each as a fixed image
 * whose layout the field tables describe. Checks, XML and the raw form all work on that image,
 * while the colour goes through functions of its own and is a child element in XML. A phase's kind
 * decides about the raw form: only ordinary phases are written. An override names its phase by
 * identifier and keeps a byte for each setting that tells whether it counts.
 */
#include "kstnkr/views/krphase.h"

#include "kstnkr/records/field.h"
#include "kstnkr/records/recordname.h"
#include "kstnkr/xml/values.h"

namespace Zuv {
namespace {

constexpr Field phaseFields[] = {
    {L"Layer", 108, Field::Int32},
    {L"State", 66, Field::UInt16, Field::Always, phaseStateNames},
    {.name = L"Label", .at = 116, .kind = Field::Text, .presence = Field::Optional, .room = 128},
    {L"Linestyle", 76, Field::Name, Field::IfSet},
    {L"Charstyle", 80, Field::Name, Field::IfSet},
    {L"Material", 84, Field::Name, Field::IfSet},
    {.name = L"RespectStyleColours", .at = 88, .kind = Field::Flag, .missing = 1},
    {.name = L"ScreenOnly", .at = 100, .kind = Field::Flag},
    {.name = L"Fading", .at = 92, .kind = Field::Double, .missing = 1},
    {L"GUID", 628, Field::Identifier, Field::Optional},
    {.name = L"RespectPrimitiveColours", .at = 89, .kind = Field::Flag, .missing = 1},
};
// The offsets of Linestyle, Charstyle and Material in the table above; the two have to agree.
constexpr std::size_t StyleNamesAt[] = {76, 80, 84}, LimitedAt = 644;

// Bytes 58 to 65 say which settings count, one byte each. Byte 59 belongs to the colour, which has
// no row here because it isn't an attribute.
constexpr Field overrideFields[] = {
    {L"PhaseGUID", 8, Field::Identifier},
    {.name = L"State", .at = 52, .kind = Field::UInt16, .words = phaseOverrideStateNames, .setAt = 63},
    {.name = L"Linestyle", .at = 40, .kind = Field::Name, .setAt = 60},
    {.name = L"Charstyle", .at = 44, .kind = Field::Name, .setAt = 61},
    {.name = L"Material", .at = 48, .kind = Field::Name, .setAt = 62},
    {.name = L"RespectStyleColours", .at = 56, .kind = Field::Flag, .setAt = 64},
    {.name = L"Fading", .at = 24, .kind = Field::Double, .setAt = 58},
    {.name = L"RespectPrimitiveColours", .at = 57, .kind = Field::Flag, .setAt = 65},
};
constexpr std::size_t OverrideColourAt = 32, OverrideColourSetAt = 59;

}  // namespace

KRPhase::KRPhase() : KRDMSRec(Image(648, PhaseRecord)) {
    FreshFields(phaseFields, data_);
    data_.put(KindAt, Ordinary);
}

KRPhase::KRPhase(const KRPtrBase& record) : KRDMSRec(ReadImage(record, 648), record) {}

bool KRPhase::valid() const {
    // NoState passes although it lies beyond Editable, because createRecord and recreateImp turn
    // it into Invisible before storing.
    if (state() > Editable && state() != NoState) return false;
    // An RGB colour is always accepted, an index only from 1 to 256.
    if (!colour().isRGB() && (colour().isZeroIndex() || colour().index() > 256)) return false;
    if (data_.get<std::uint16_t>(LimitedAt) > 1024) return false;
    // No name at all is fine; only a name that is there has to be well formed.
    for (const std::size_t at : StyleNamesAt)
        if (const Quark style = LoadName(data_, at); style && !krValidName(style.text())) return false;
    if (phaseKind() == Transient)
        return false;  // what it would need exists only in the program it comes from
    return layer() != 0 && (phaseKind() == Ordinary || phaseKind() == Created);
}

KRPtrBase KRPhase::createRecord(const KRPtrBase& window) {
    if (state() == NoState) setState(Invisible);
    data_.put(KindAt, Created);
    // Calls the base class directly, since this class's recreateImp would turn the kind back into
    // Ordinary.
    return KRDMSRec::recreateImp(window);
}

KRPtrBase KRPhase::createCopy(const KRPtrBase& window) {
    // Overrides refer to a phase by its identifier, so a copy needs a new one to be told from its
    // source. It has to be in the image before the record is made.
    data_.put(IdentifierAt, Uuid::generate().bytes());
    return recreateImp(window);
}

KRPtrBase KRPhase::recreateImp(const KRPtrBase& window) {
    if (state() == NoState) setState(Invisible);
    data_.put(KindAt, Ordinary);
    return KRDMSRec::recreateImp(window);
}

// Only the first child is looked at, here and when copying; null means that the phase has no list.
KRPtrBase KRPhase::inclusionList() const { return ptr_.firstChild(OrdinaryChildren); }

void KRPhase::recreateDescendants(KSTNLoader& loader, const KRPtrBase& source) {
    CheckRecord(source, Test);
    if (!source) return;
    if (const KRPtrBase list = source.firstChild(OrdinaryChildren)) krNewRecord(list)->recreate(loader, ptr_);
}

void KRPhase::preEraseDescendants() {
    if (const KRPtrBase list = inclusionList()) list.erase();
}

// State and colour are all that the raw form holds of a phase; layer, label and styles go only
// into XML.
void KRPhase::putRaw(KSTNFile::Writer& writer) const {
    writer.beginRecord(PhaseRecord);
    writer.put(state());
    writer.writeColour(colour());
    writer.endRecord();
}

void KRPhase::putRawTree(const KRWriter& writer) const {
    // For another kind nothing is written, so its inclusion list stays out too.
    if (phaseKind() == Ordinary) KRDMSRec::putRawTree(writer);
}

void KRPhase::putRawDescendants(const KRWriter& writer) const {
    if (const KRPtrBase list = inclusionList()) krNewRecord(list)->putRawTree(writer);
}

void KRPhase::xmlData(XMLWriter& writer) const {
    WriteFields(writer, phaseFields, data_);
    WriteDrawingColour(writer, colour());
}

std::unique_ptr<KRXMLRec> KRPhase::childElement(KSTNLoader& loader, const XMLR::Element& element) {
    auto reader =
        XMLR::ReadDrawingColour(element.tagName(), [this](const DrawingColour& c) { setColour(c); });
    // A null reader means that the tag isn't a colour, and the base class gets its turn. The move
    // is needed because the conditional would otherwise copy a unique_ptr.
    return reader ? std::move(reader) : KRDMSRec::childElement(loader, element);
}

void KRPhase::getXML(const XMLR::Element& element) {
    data_.put(KindAt, Ordinary);
    ReadFields(element, phaseFields, data_);
}

// ---- Overrides

KRPhaseOverride::KRPhaseOverride(const KRPtrBase& record) : KRDMSRec(ReadImage(record, 68), record) {}

// Marks the colour as set as well; without that byte neither putRaw nor xmlData would write it.
void KRPhaseOverride::setColour(const DrawingColour& colour) {
    StoreColour(data_, OverrideColourAt, colour);
    data_.put(OverrideColourSetAt, std::uint8_t{1});
}

void KRPhaseOverride::putRaw(KSTNFile::Writer& writer) const {
    writer.beginRecord(PhaseOverrideRecord);
    writer.writeText(phase().toString());
    // A byte that says whether the setting counts, then the setting.
    const auto put = [&](std::size_t at, std::size_t size, std::size_t setAt) {
        const auto isSet = data_.get<std::uint8_t>(setAt);
        writer.put(isSet);
        if (isSet) writer.write(data_.bytes(at, size).data(), size);
    };
    const auto putName = [&](std::size_t at, std::size_t setAt) {
        const auto isSet = data_.get<std::uint8_t>(setAt);
        writer.put(isSet);
        // A name is loaded and handed over as a Quark, so the writer decides on its form; the
        // bytes in the image aren't copied.
        if (isSet) writer.writeData(LoadName(data_, at));
    };
    // This sequence is the file format and differs from the order of the offsets.
    put(52, 2, 63);
    put(OverrideColourAt, 8, OverrideColourSetAt);
    putName(40, 60);
    putName(44, 61);
    putName(48, 62);
    put(56, 1, 64);
    put(24, 8, 58);
    put(57, 1, 65);
    writer.endRecord();
}

void KRPhaseOverride::xmlData(XMLWriter& writer) const {
    WriteFields(writer, overrideFields, data_);
    if (data_.get<std::uint8_t>(OverrideColourSetAt))
        WriteDrawingColour(writer, LoadColour(data_, OverrideColourAt));
}

std::unique_ptr<KRXMLRec> KRPhaseOverride::childElement(KSTNLoader& loader, const XMLR::Element& element) {
    auto reader =
        XMLR::ReadDrawingColour(element.tagName(), [this](const DrawingColour& c) { setColour(c); });
    return reader ? std::move(reader) : KRDMSRec::childElement(loader, element);
}

void KRPhaseOverride::getXML(const XMLR::Element& element) {
    // Starting from a new image drops settings from earlier data that the element doesn't mention.
    // It must happen before childElement sets a colour, which would be lost otherwise; ReadElement
    // keeps to that order.
    data_ = Image(68, PhaseOverrideRecord);
    ReadFields(element, overrideFields, data_);
}

}  // namespace Zuv
