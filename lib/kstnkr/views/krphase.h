#pragma once

#include "kstnkr/records/krdmsrec.h"
#include "zuvcore/uuid.h"

namespace Zuv {

// How a window shows one layer: whether at all, and with which styles.
class KRPhase final : public KRDMSRec {
public:
    static constexpr RecordTest Test{PhaseRecord, 0};

    enum State : std::uint16_t { Invisible, Visible, Hittable, Editable, NoState = 0xFFFF };
    // Only ordinary ones are written out.
    enum Kind : std::int32_t { Ordinary = 1, Created = 2, Transient = 3 };

    KRPhase();
    explicit KRPhase(const KRPtrBase& record);

    bool valid() const override;
    State state() const { return State(data_.get<std::uint16_t>(StateAt)); }
    void setState(State state) { data_.put(StateAt, state); }
    Kind phaseKind() const { return Kind(data_.get<std::int32_t>(KindAt)); }
    std::int32_t layer() const { return data_.get<std::int32_t>(LayerAt); }
    void setLayer(LayLinkNum layer) { data_.put(LayerAt, layer.pod()); }
    DrawingColour colour() const { return LoadColour(data_, ColourAt); }
    void setColour(const DrawingColour& colour) { StoreColour(data_, ColourAt, colour); }
    Uuid identifier() const { return Uuid(data_.get<Uuid::Bytes>(IdentifierAt)); }

    KRPtrBase createRecord(const KRPtrBase& window);  // not an ordinary one
    KRPtrBase createCopy(const KRPtrBase& window);    // with an identifier of its own
    KRPtrBase recreateImp(const KRPtrBase& window) override;
    void recreateDescendants(KSTNLoader& loader, const KRPtrBase& source) override;
    void preEraseDescendants() override;

    void putRaw(KSTNFile::Writer& writer) const override;
    void putRawTree(const KRWriter& writer) const override;
    void putRawDescendants(const KRWriter& writer) const override;

    void xmlData(XMLWriter& writer) const override;
    void getXML(const XMLR::Element& element) override;
    std::unique_ptr<KRXMLRec> childElement(KSTNLoader& loader, const XMLR::Element& element) override;

private:
    enum : std::size_t { StateAt = 66, ColourAt = 68, KindAt = 104, LayerAt = 108, IdentifierAt = 628 };

    KRPtrBase inclusionList() const;  // that says to what the phase applies, if there is one
};

// Changes some settings of a phase for the photo of a window.
class KRPhaseOverride final : public KRDMSRec {
public:
    static constexpr RecordTest Test{PhaseOverrideRecord, 0};

    KRPhaseOverride() : KRDMSRec(Image(68, PhaseOverrideRecord)) {}
    explicit KRPhaseOverride(const KRPtrBase& record);

    bool valid() const override { return !phase().isNull(); }
    Uuid phase() const { return Uuid(data_.get<Uuid::Bytes>(8)); }
    void setPhase(const Uuid& phase) { data_.put(8, phase.bytes()); }
    void setColour(const DrawingColour& colour);

    void putRaw(KSTNFile::Writer& writer) const override;

    void xmlData(XMLWriter& writer) const override;
    void getXML(const XMLR::Element& element) override;
    std::unique_ptr<KRXMLRec> childElement(KSTNLoader& loader, const XMLR::Element& element) override;
};

}  // namespace Zuv
