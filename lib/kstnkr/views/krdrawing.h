#pragma once

#include <string>

#include "kstnkr/records/krdmsrec.h"
#include "kstnkr/shaders/shader.h"
#include "zuvcore/drawinggeometry.h"

namespace Zuv {

// What surrounds a window's model when it is rendered. It hangs on the window's record, and isn't changed
// there.
class KRDrawingEnvironment final : public DMS2::Annotation {
public:
    explicit KRDrawingEnvironment(const ConstKSTNDocument* document);  // "none" everywhere

    std::int32_t key() const override { return Key(); }
    static std::int32_t Key();

    SHADER background, foreground, environmentMap, sunLight, skyLight, toneMap, postProcess;
};

// A window onto a drawing: its name, units and paper. Phases, attributes and saved views hang below it.
class KRDrawing final : public KRDMSRec {
public:
    static constexpr RecordTest Test{WindowRecord, 0};

    struct Paper {
        double width = 0, height = 0, left = 0, right = 0, top = 0, bottom = 0;  // the last four are margins
    };

    KRDrawing();
    explicit KRDrawing(const KRPtrBase& record);  // std::bad_cast for one without an environment

    bool valid() const override;  // no shader is without a name
    std::wstring name() const;
    void setName(std::wstring_view name);
    bool hasPaper() const;
    void setPaper(const Paper& paper);
    void setAxes(const ObjectAxes& axes);
    const Handle<KRDrawingEnvironment>& environment() const { return environment_; }
    void setEnvironment(const Handle<KRDrawingEnvironment>& environment, double brightness, double midlevel);
    double renderBrightness() const;
    double renderMidlevel() const;

    KRPtrBase recreateImp(const KRPtrBase& parent) override;
    void recreateDescendants(KSTNLoader& loader, const KRPtrBase& source) override;
    void preEraseImp() override;
    void preEraseDescendants() override;

    void putRaw(KSTNFile::Writer& writer) const override;  // with its first saved view
    void putRawDescendants(const KRWriter& writer) const override;

    void xmlData(XMLWriter& writer) const override;
    void getXML(const XMLR::Element& element) override;
    std::unique_ptr<KRXMLRec> childElement(KSTNLoader& loader, const XMLR::Element& element) override;

private:
    Handle<KRDrawingEnvironment> environment_;
};

}  // namespace Zuv
