/*
 * Leads the reading of a drawing from opening the file to the finished model. The handler opened
 * in read() calls back for layers, layouts and entities; these callbacks find the layer and
 * material that apply, count steps for progress and limits, and gather faces in one surface. When
 * model space has been read, that surface is joined up, smoothed and handed to the model at the
 * drawing's scale. What can't be read is counted, and the counts are complete once read() returns.
 */
#include "dwg/reader/zuvtarvedwgreader.h"

#include <algorithm>
#include <cmath>
#include <new>
#include <numbers>

#include "dwg/database/classes.h"
#include "dwg/readmodeldwg.h"
#include "zuvcore/drawinggeometry.h"

// The way through the drawing, and its layers and materials. How entities become surfaces is in surfaces.cpp,
// outlines.cpp and polylines.cpp.
namespace Zuv {
namespace {

constexpr double Scale = 0.0001;                 // a unit of the solids, in the drawing's units
constexpr std::uint64_t MostSteps = 50'000'000;  // entities, each as often as it is placed

constexpr auto TooManyObjects = L"Blocks with too many objects";

constexpr double PartOfReading = 0.3, PartOfEntities = 0.6;  // the rest is for the end

// Chords for a full circle. Three would make each half of it straight, and a column a flat board.
unsigned segmentsFor(double angle) {
    // A hundred chords turn by 0.0628 each, just within this limit. Angles of zero also end here,
    // before the division. Above it, 0.5 gives 12.57, so 13 chords.
    if (angle < 0.063) return 100;
    return unsigned(std::clamp(std::round(2 * std::numbers::pi / angle), 4.0, 32.0));
}

}  // namespace

// circleSegments is worked out from smoothingAngle, which must therefore stay declared before it
// in the class.
ZuvTarveDWGReader::ZuvTarveDWGReader(const std::filesystem::path& itsFile, Reporter& itsReporter, bool facets,
                                     Angle smoothing, bool drawingUnits)
    : file(itsFile),
      reporter(itsReporter),
      smoothingAngle(smoothing.radians()),
      circleSegments(segmentsFor(smoothingAngle)),
      facetLoops(facets),
      useDrawingUnits(drawingUnits),
      drawing(DWGHandler::create(this, false)),
      transform(NonUniformTransform<3>::makeScaling(1 / Scale, 1 / Scale, 1 / Scale)) {}

Handle<SmoothModel> ZuvTarveDWGReader::read() {
    std::wstring error;
    if (!drawing->openDrawing(file, error)) throw BadFile(0, error, file);
    // This assignment has to come before readDrawing, as otherEntity adds to the same count.
    leftOut_.damaged = drawing->damagedRecords();
    if (!drawing->readDrawing(*this)) throw BadFile(0, L"Contents that can’t be used", file);
    // A drawing without surfaces is accepted as an empty model, unless solids or other programs'
    // objects were left out of it.
    if (model->statistics().triangles == 0 && leftOut_.solids + leftOut_.ofOtherPrograms > 0)
        throw BadFile(0, L"No surfaces but those of solids and other programs’ objects, which can’t be read,",
                      file);
    model->finishModel();
    return model;
}

// ---- Progress

void ZuvTarveDWGReader::report(double part) {
    done = part;
    reporter.report(0, 0, done);
}

void ZuvTarveDWGReader::setProgressLimit(int limit) {
    meterLimit = limit;
    meterCount = 0;
}

void ZuvTarveDWGReader::meterProgress() {
    ++meterCount;
    // With a limit of 200, the 50th call reports 0.3 * 50 / 200 = 0.075. Without a limit the
    // progress stays at 0.
    report(meterLimit > 0 ? PartOfReading * meterCount / meterLimit : 0);
}

void ZuvTarveDWGReader::stopProgress() { report(PartOfReading); }

// Meant to be asked before the copies are made. The product is taken in doubles, where large
// counts can't wrap round: a million copies of 12 triangles ask for 2.4 GB. The memory figure
// dates from the reader's construction, so what has been used since is not taken off.
void ZuvTarveDWGReader::checkRepeats(std::size_t trianglesOfEach) const {
    constexpr double bytesOfTriangle = 200;  // at least
    if (repeats > double(MostSteps)) throw BadFile(0, TooManyObjects, file);
    const double room = double(memory.available - MemoryToLeave(memory));
    if (repeats * double(trianglesOfEach) * bytesOfTriangle > room) throw std::bad_alloc();
}

void ZuvTarveDWGReader::countStep() {
    if (++steps > MostSteps) throw BadFile(0, TooManyObjects, file);
    // Reporting at each step would cost too much for small entities, so only every 256th does. The
    // max keeps an empty model space from dividing by zero.
    if (steps % 256 == 0)
        report(PartOfReading +
               PartOfEntities * double(entitiesDone) / double(std::max<std::size_t>(entities, 1)));
}

void ZuvTarveDWGReader::entityStep() {
    // Only entities of model space itself move the progress, since entities holds their number
    // alone. Those inside blocks still count towards MostSteps.
    if (blockDepth == 0) ++entitiesDone;
    countStep();
}

void ZuvTarveDWGReader::otherEntity(const char* className) {
    const std::string_view name = className;
    const DbEntity* entity = drawing->currentEntity();
    // The layer belongs to the current entity, so it decides only if that entity is of the class
    // reported.
    if (entity && entity->className == name && isHidden(CurrentLayer())) return;
    const bool isSolid =
        name == "AcDb3dSolid" || name == "AcDbBody" || name == "AcDbRegion" || name.ends_with("Surface");
    if (isSolid)
        ++leftOut_.solids;
    else if (name == "AcDbProxyEntity" || name == "AcDbEntity")
        ++leftOut_.ofOtherPrograms;
    else if (IsConverted(className))
        ++leftOut_.damaged;
}

// ---- Layers and materials

bool ZuvTarveDWGReader::layer(const Layer& layer) {
    // A negative colour index marks a layer that is switched off.
    layers[layer.key] = {layer.name, layer.material, layer.hidden || layer.colourIndex < 0};
    return true;
}

// What lies on layer 0 of a block lies on that of the reference.
const AutoLay& ZuvTarveDWGReader::CurrentLayer() {
    std::wstring plotStyle, material;
    const std::wstring key = drawing->layerInfo(plotStyle, material);
    const auto found = layers.find(key);
    // An unknown layer is entered as hidden under its key. Adding to a std::map leaves references
    // to its other entries valid, so insertLayer and the results of earlier calls still hold.
    if (found == layers.end()) return layers[key] = {key, material, true};
    return insertLayer && found->second.name == L"0" ? *insertLayer : found->second;
}

// The entity's own material comes first, then that of the entity it is a part of, then the
// layer's, and last the layer's name. ByBlock takes the innermost reference's: a part with
// ByLayer, within an entity with ByBlock, within a reference with Brick, gets Brick.
std::wstring ZuvTarveDWGReader::ResolveMaterial(const AutoLay& layer) const {
    std::wstring own = drawing->materialName();
    if (own == L"ByLayer" && !wholeMaterials.empty()) own = wholeMaterials.back();
    if (!own.empty() && own != L"ByLayer")
        return own == L"ByBlock" && !blockMaterials.empty() ? blockMaterials.back() : own;
    return layer.material.empty() || layer.material == L"Global" ? layer.name : layer.material;
}

void ZuvTarveDWGReader::pushMaterial(const std::wstring& name) {
    // ByLayer takes over the entry around it, so ResolveMaterial need look only at the last one.
    // Each push needs its popMaterial, which doesn't check for an empty list.
    wholeMaterials.push_back(name == L"ByLayer" && !wholeMaterials.empty() ? wholeMaterials.back() : name);
}

ZuvTarveDWGReader::Placed ZuvTarveDWGReader::placed(double thickness, const Vector<3>& normal) {
    return {Quark(ResolveMaterial(CurrentLayer())), thickness, transform.preMultiply(normal * thickness)};
}

ZuvTarveDWGReader::Placed ZuvTarveDWGReader::placed() {
    double thickness = 0;
    drawing->thickness(thickness);
    return placed(thickness, drawing->normal());
}

void ZuvTarveDWGReader::checkRange(const Point<3>& ofModel) {
    if (!InCoordinateRange(ofModel)) throw DWGException("it is too far away");
}

Point<3> ZuvTarveDWGReader::modelPoint(const Point<3>& p, const AffineTransform<3>& by) const {
    const Point<3> result = by.preMultiply(p);
    // The range holds for the transformed point, as a block can place a near point far away.
    checkRange(result);
    return result;
}

// ---- Layouts

bool ZuvTarveDWGReader::layout(const DWGHandler::BlockContext& block, const Layout& layout) {
    if (!layout.isModel) return true;
    // This must be set before readBlock, because countStep divides by it.
    entities = block.entityCount();
    const bool read = drawing->readBlock(*this, block);
    flushFaces();
    return read;
}

// ---- The end

void ZuvTarveDWGReader::flushFaces() {
    // Surface and locator are renewed together, since the locator's points belong to the old
    // surface. Without faces both are kept, so they still match.
    if (surface->faceCount() == 0) return;
    FlushSurface(*surface);
    surface = KSTNSurface::create();
    locator.clear();
}

void ZuvTarveDWGReader::FlushSurface(KSTNSurface& finished) {
    // Lets long work on the surface report progress without moving it on.
    finished.clump().checkpoint = [this] { report(done); };
    finished.consolidate();
    // The loop below relies on the partners found here. An edge without one has no second face to
    // compare with and is passed over.
    finished.pairEdges();
    // Edges that the drawing hides stay smooth, whatever their angle.
    for (const Clump::Face& face : finished.faces())
        for (const Clump::Loop& loop : face.loops())
            for (Clump::Edge& edge : loop.edges()) {
                if (!edge.partner || edge.isSmooth()) continue;
                const Vector<3>& a = face.plane().normal();
                const Vector<3>& b = edge.partnerFace()->plane().normal();
                // The atan2 gives the angle between the normals, and stays exact for small angles,
                // where an arc cosine would not. Normals (0, 0, 1) and (0, 0.5, 0.866) give 0.524,
                // which is 30 degrees.
                if (std::atan2(a.cross(b).length(), dot(a, b)) < smoothingAngle) edge.setSmooth(true);
            }
    // Scale brings the lengths back from the surface's units to those of the drawing.
    model->addClump(finished.clump(), false, {}, Scale, TextureHelper());
}

Handle<SmoothModel> ReadModelDwg(const std::filesystem::path& file, Reporter& reporter, Angle smoothing,
                                 bool facetLoops, bool useDrawingUnits, LeftOut* leftOut) {
    ZuvTarveDWGReader reader(file, reporter, facetLoops, smoothing, useDrawingUnits);
    const Handle<SmoothModel> model = reader.read();
    // leftOut may be null. If read() throws, it is not written to.
    if (leftOut) *leftOut = reader.leftOut();
    return model;
}

}  // namespace Zuv
