/*
 * Turns the model space of a drawing into a smooth model. Entities are read one after another,
 * looked up in a table of kinds and handed to the method for their kind; a block reference sets a
 * new transform and draws the block's entities the same way, so blocks nest by recursion.
 * Transform, layer and material of the reference are shared state that the converters read, and
 * they are put back when a reference ends. Faces gather in one surface, which is smoothed and
 * added to the model at the end. Damage to one entity is counted and passed over, while errors of
 * the whole file end the reading.
 */
#include "dwg/zuvtarvedwgreader.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "dwg/readmodeldwg.h"
#include "zuvcore/drawinggeometry.h"
#include "zuvcore/errors.h"
#include "zuvtarve/errors.h"

// The way through the drawing: layers, materials, and blocks in their places. How entities become surfaces is
// in entities.cpp and polylines.cpp.
namespace Zuv {
namespace {

constexpr double Scale = 0.0001;  // a unit of the solids, in the drawing's units
constexpr int DeepestBlock = 18;
constexpr std::uint64_t MostSteps = 50'000'000;  // entities, each as often as it is placed

// Chords for a full circle.
unsigned segmentsFor(double angle) {
    // Small angles, zero among them, are dealt with first, so nothing is divided by zero. An angle
    // of 30 degrees gives 12 chords, and one of 180 would give 2 but is raised to 3, the fewest
    // that enclose an area.
    if (angle < 0.063) return 100;
    return unsigned(std::clamp(std::round(2 * std::numbers::pi / angle), 3.0, 32.0));
}

}  // namespace

// A kind without a method is known to be a solid that can't be converted; it is only counted, so
// that the user can be told. Both ARC and CIRCLE go to arc, and SOLID and TRACE share solid.
const ZuvTarveDWGReader::Kind ZuvTarveDWGReader::kinds[] = {
    {"3DFACE", &ZuvTarveDWGReader::face},
    {"SOLID", &ZuvTarveDWGReader::solid},
    {"TRACE", &ZuvTarveDWGReader::solid},
    {"LINE", &ZuvTarveDWGReader::line},
    {"ARC", &ZuvTarveDWGReader::arc},
    {"CIRCLE", &ZuvTarveDWGReader::arc},
    {"ELLIPSE", &ZuvTarveDWGReader::ellipse},
    {"LWPOLYLINE", &ZuvTarveDWGReader::lightweightPolyline},
    {"POLYLINE", &ZuvTarveDWGReader::polyline},
    {"MESH", &ZuvTarveDWGReader::subDMesh},
    {"INSERT", &ZuvTarveDWGReader::blockReference},
    {"3DSOLID", nullptr},
    {"BODY", nullptr},
    {"REGION", nullptr},
    {"SURFACE", nullptr},
    {"EXTRUDEDSURFACE", nullptr},
    {"LOFTEDSURFACE", nullptr},
    {"PLANESURFACE", nullptr},
    {"REVOLVEDSURFACE", nullptr},
    {"SWEPTSURFACE", nullptr},
};

// The transform starts with 1 / Scale, so a length of 1 in the drawing becomes 10000 units in the
// solids. circleSegments is computed from the member smoothingAngle, which therefore has to be
// declared before it in the class.
ZuvTarveDWGReader::ZuvTarveDWGReader(const std::filesystem::path& file, Reporter& itsReporter, bool facets,
                                     Angle smoothing)
    : drawing(file, itsReporter),
      reporter(itsReporter),
      smoothingAngle(smoothing.radians()),
      circleSegments(segmentsFor(smoothingAngle)),
      facetLoops(facets),
      transform(NonUniformTransform<3>::makeScaling(1 / Scale, 1 / Scale, 1 / Scale)) {}

// The last faces are still in the surface when the entities end, so they must be flushed before
// the triangles are counted. A drawing with nothing but unknown solids is an error, because an
// empty model would look like a success.
Handle<SmoothModel> ZuvTarveDWGReader::read() {
    drawEntities(drawing.modelSpace());
    flushFaces();
    if (model->statistics().triangles == 0 && leftOut_.solids > 0)
        throw BadFile(1, L"could not read - %ls", L"its solids are of a kind that isn’t known here",
                      drawing.file());
    model->views = drawing.views();
    model->finishModel();
    return model;
}

void ZuvTarveDWGReader::report() { reporter.report(0, 0, done); }

// Counts entities and the cells of grids alike, so that even large grids of empty blocks reach the
// limit. Progress is reported at every 256th step, which is also where a user can stop the
// reading.
void ZuvTarveDWGReader::countStep() {
    if (++steps > MostSteps)
        throw BadFile(1, L"could not read - %ls", std::wstring(L"its blocks hold too many entities"),
                      drawing.file());
    if (steps % 256 == 0) report();
}

void ZuvTarveDWGReader::drawEntities(std::string_view entities) {
    DxfGroups groups(entities);
    DxfRecord record;
    while (record.read(groups)) {
        // Only the outermost level moves the progress, from 0.3 to 0.9; halfway through the text
        // it is 0.6. Within a block, start counts from the beginning of the block's own text and
        // would make the progress jump.
        if (blockDepth == 0) done = 0.3 + 0.6 * record.start / entities.size();
        countStep();
        // Kinds that aren't in the table, such as TEXT, are passed over here, but have already
        // counted as a step.
        const Kind* kind = std::ranges::find(kinds, record.kind, &Kind::name);
        if (kind == std::end(kinds)) continue;
        // Each entity is caught by itself, also within blocks, so a bad one costs only itself. One
        // in a block that is placed three times counts as damaged three times.
        try {
            // This is asked before anything is converted or counted, so solids on paper or made
            // invisible don't appear among what was left out.
            const bool onPaper = record.integer(67) == 1, invisible = record.integer(60) == 1;
            if (onPaper || invisible || (blockDepth == 0 && CurrentLayer(record).hidden)) continue;
            if (kind->convert)
                (this->*kind->convert)(record, groups);
            else
                ++leftOut_.solids;
        } catch (const BadRecord&) {
            ++leftOut_.damaged;
        } catch (const GeometryError&) {
            ++leftOut_.damaged;
        }
    }
}

// ---- Layers and materials

// What lies on layer 0 of a block lies on that of the reference.
const AutoLay& ZuvTarveDWGReader::CurrentLayer(const DxfRecord& record) {
    const AutoLay& layer = drawing.layer(record.text(8));
    return insertLayer && layer.name == L"0" ? *insertLayer : layer;
}

// The entity's own material wins. ByBlock takes that of the innermost reference, if there is one;
// ByLayer or none leads to the layer's material, and a layer without one, or with Global, gives
// its name instead.
std::wstring ZuvTarveDWGReader::ResolveMaterial(const DxfRecord& record) {
    const std::wstring own = drawing.materialName(record.text(347));
    if (!own.empty() && own != L"ByLayer")
        return own == L"ByBlock" && !blockMaterials.empty() ? blockMaterials.back() : own;
    const AutoLay& layer = CurrentLayer(record);
    return layer.material.empty() || layer.material == L"Global" ? layer.name : layer.material;
}

ZuvTarveDWGReader::Entity ZuvTarveDWGReader::entity(const DxfRecord& record) {
    const Vector<3> normal = record.normal();
    const double thickness = record.number(39);
    // Entities with a normal have coordinates in axes of their own. These are turned into the
    // drawing's axes first and placed by the current transform after that. The normal itself is
    // already in the drawing's axes, so the thickness along it needs only the transform.
    NonUniformTransform<3> toModel = EntityAxes(normal);
    toModel.postMultiply(transform);
    return {Quark(ResolveMaterial(record)), toModel, thickness, transform.preMultiply(normal * thickness)};
}

Point<3> ZuvTarveDWGReader::modelPoint(const Point<3>& p, const AffineTransform<3>& by) const {
    const Point<3> result = by.preMultiply(p);
    // Checked after the transform, since the scales of nested blocks can push a sensible point out
    // of range. The exception ends this entity alone, as drawEntities catches it.
    if (!InCoordinateRange(result)) throw BadRecord();
    return result;
}

// ---- Blocks

void ZuvTarveDWGReader::blockReference(const DxfRecord& record, DxfGroups&) {
    // A block may hold itself, directly or through others, so the recursion is cut off here
    // without counting any damage.
    if (blockDepth >= DeepestBlock) return;
    const DrawingBlock* block = drawing.findBlock(record.text(2));
    if (!block) throw BadRecord();
    // Unlike a missing block, which costs one reference, a block kept in another drawing ends the
    // whole reading, with the name of that drawing in the message.
    if (!block->otherDrawing.empty())
        throw BadFile(1, L"could not read - %ls",
                      L"parts of it are in another drawing, " + block->otherDrawing, drawing.file());

    double x = record.number(41, 1), y = record.number(42, 1), z = record.number(43, 1);
    const auto none = [](double scale) { return std::abs(scale) < 1e-17; };
    // A scale of zero would flatten the block, so it is replaced by one of the others: 0, 2, 0
    // becomes 2, 2, 2, and three zeros become 1, 1, 1. The order matters, as y and z rely on an x
    // that is already mended.
    if (none(x)) x = none(y) ? 1 : y;
    if (none(y)) y = x;
    if (none(z)) z = x;
    const Angle turn = Angle::fromDegrees(std::fmod(record.number(50), 360));
    const auto rotation = UniformTransform<3>::makeRotation(turn, {0, 0, 1});
    // Zero or negative counts still place the block once.
    const int columns = std::max(record.integer(70, 1), 1), rows = std::max(record.integer(71, 1), 1);
    const Vector<3> across{record.number(44), 0, 0}, up{0, record.number(45), 0};
    const Vector<3> position = ToVector(record.point(10));
    const NonUniformTransform<3> axes = EntityAxes(record.normal());

    // Everything is as before when a cell ends, however it ends.
    struct Placing {
        explicit Placing(ZuvTarveDWGReader& itsReader)
            : reader(itsReader), transform(reader.transform), layer(reader.insertLayer) {
            ++reader.blockDepth;
        }
        ~Placing() {
            --reader.blockDepth;
            reader.blockMaterials.pop_back();
            reader.transform = transform;
            reader.insertLayer = layer;
        }
        ZuvTarveDWGReader& reader;
        const NonUniformTransform<3> transform;
        const AutoLay* const layer;
    };
    // Layer and material are found before the reference takes effect, so one that is itself
    // ByBlock gets the material of the block around it. The push has to come right before Placing,
    // whose destructor pops it.
    const AutoLay& layer = CurrentLayer(record);
    blockMaterials.push_back(ResolveMaterial(record));
    const Placing placing(*this);
    if (blockDepth == 1) insertLayer = &layer;
    for (int column = 0; column < columns; ++column)
        for (int row = 0; row < rows; ++row) {
            countStep();
            // The spacing of the grid turns with the reference but isn't scaled: cells 10 apart
            // stay so when the block is doubled.
            const Vector<3> cell = rotation.preMultiply(across * column + up * row);
            // The order is fixed: base to the origin, scale, turn, move into place, the axes of
            // the reference, and last the transform from outside. Each cell begins afresh from the
            // saved outer transform, so nothing adds up from one cell to the next.
            transform = NonUniformTransform<3>(UniformTransform<3>::makeTranslation(-ToVector(block->base)));
            transform.postMultiply(NonUniformTransform<3>::makeScaling(x, y, z));
            transform.postMultiply(rotation);
            transform.postMultiply(UniformTransform<3>::makeTranslation(position + cell));
            transform.postMultiply(axes);
            transform.postMultiply(placing.transform);
            drawEntities(block->entities);
        }
}

// ---- Surfaces

void ZuvTarveDWGReader::flushFaces() {
    // An empty surface is left alone. Otherwise a new one takes its place and the locator is
    // emptied with it, so that nothing found there carries over.
    if (surface->faceCount() == 0) return;
    FlushSurface(*surface);
    surface = KSTNSurface::create();
    locator.clear();
}

void ZuvTarveDWGReader::FlushSurface(KSTNSurface& finished) {
    finished.clump().checkpoint = [this] { report(); };
    finished.consolidate();
    // Pairing must come before the loop, which needs the face on the other side of each edge.
    finished.pairEdges();
    // Edges that the drawing hides stay smooth, whatever their angle.
    for (const Clump::Face& face : finished.faces())
        for (const Clump::Loop& loop : face.loops())
            for (Clump::Edge& edge : loop.edges()) {
                if (!edge.partner || edge.isSmooth()) continue;
                const Vector<3>& a = face.plane().normal();
                const Vector<3>& b = edge.partnerFace()->plane().normal();
                // The arc tangent gives the angle between the normals without their having to be
                // of length 1, and stays exact for small angles. With 30 degrees, the sides of a
                // column of 20, which meet at 18, become smooth, while the edge to its top at 90
                // stays sharp. An angle of 0 smooths nothing.
                if (std::atan2(a.cross(b).length(), dot(a, b)) < smoothingAngle) edge.setSmooth(true);
            }
    // Scale takes the units of the solids back to those of the drawing.
    model->addClump(finished.clump(), false, {}, Scale, TextureHelper());
}

// Errors of the drawing library become BadFile here, with the file's name, so callers have one
// kind to expect. What was left out is handed over only if it is asked for and the reading
// succeeded; after an exception leftOut is unchanged.
Handle<SmoothModel> ReadModelDwg(const std::filesystem::path& file, Reporter& reporter, Angle smoothing,
                                 bool facetLoops, LeftOut* leftOut) {
    try {
        ZuvTarveDWGReader reader(file, reporter, facetLoops, smoothing);
        const Handle<SmoothModel> model = reader.read();
        if (leftOut) *leftOut = reader.leftOut();
        return model;
    } catch (const DrawingError& error) {
        throw BadFile(1, L"could not read - %ls", error.wideWhat(), file);
    }
}

}  // namespace Zuv
