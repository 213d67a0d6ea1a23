/*
 * Draws the content of a block once for each cell of a reference's grid. blockReference opens the
 * block and lets a Placing save the reader's state; then, cell by cell, it sets the transform and
 * has the block read into the same reader. References may be nested, so what they change is kept
 * per level and put back when the level ends.
 */
#include <cmath>

#include "dwg/entityaxes.h"
#include "dwg/reader/zuvtarvedwgreader.h"

// Models know no references: what they name is drawn anew in each place.
namespace Zuv {
namespace {

constexpr int DeepestBlock = 18;

// A scale of 0 is none: the others hold for it.
NonUniformTransform<3> scaling(double x, double y, double z) {
    // The order matters, as y and z fall back on an x that is already settled: 0, 2, 0 becomes 2,
    // 2, 2, and 0, 0, 5 becomes 1, 1, 5.
    const auto none = [](double scale) { return std::abs(scale) < 1e-17; };
    if (none(x)) x = none(y) ? 1 : y;
    if (none(y)) y = x;
    if (none(z)) z = x;
    return NonUniformTransform<3>::makeScaling(x, y, z);
}

// From the block to where a cell of the reference's grid lies.
NonUniformTransform<3> placement(const DWGTarget::BlockReference& reference, int column, int row,
                                 const Point<3>& base, const Vector<3>& normal) {
    const auto rotation =
        UniformTransform<3>::makeRotation(Angle::fromRadians(reference.rotation), {0, 0, 1});
    const Vector<3> cell{column * reference.columnSpacing, row * reference.rowSpacing, 0};
    NonUniformTransform<3> result(UniformTransform<3>::makeTranslation(-ToVector(base)));
    result.postMultiply(scaling(reference.scaleX, reference.scaleY, reference.scaleZ));
    // The cell is added after the scaling, so that spacings aren't scaled, and before the
    // rotation, so that the grid turns with the reference. With a spacing of 500 and a scale of 3,
    // column 2 lies 1000 away, not 3000.
    result.postMultiply(UniformTransform<3>::makeTranslation(cell));
    result.postMultiply(rotation);
    result.postMultiply(UniformTransform<3>::makeTranslation(ToVector(reference.position)));
    result.postMultiply(EntityAxes(normal));
    return result;
}

}  // namespace

// Everything is as before when a block ends, however it ends.
struct ZuvTarveDWGReader::Placing {
    Placing(ZuvTarveDWGReader& itsReader, const AutoLay& ofReference)
        : reader(itsReader),
          transform(reader.transform),
          layer(reader.insertLayer),
          repeats(reader.repeats),
          decomposing(reader.decomposing) {
        reader.blockMaterials.push_back(reader.ResolveMaterial(ofReference));
        reader.decomposing = false;
        // Only the outermost reference sets the layer; those nested in it leave it alone.
        if (reader.blockDepth++ == 0) reader.insertLayer = &ofReference;
    }
    ~Placing() {
        --reader.blockDepth;
        reader.blockMaterials.pop_back();
        reader.transform = transform;
        reader.insertLayer = layer;
        reader.repeats = repeats;
        reader.decomposing = decomposing;
    }
    ZuvTarveDWGReader& reader;
    const NonUniformTransform<3> transform;
    const AutoLay* const layer;
    const double repeats;
    const bool decomposing;
};

bool ZuvTarveDWGReader::blockReference(const BlockReference& reference) {
    const AutoLay& layer = CurrentLayer();
    // The limit also ends a block that contains itself, which would otherwise never stop.
    if (blockDepth >= DeepestBlock || isHidden(layer)) return true;
    const DWGHandler::BlockContext block = drawing->openBlockContext(drawing->blockOf());
    if (!block) return false;
    if (const std::wstring other = block.xrefPath(); !other.empty())
        throw BadFile(0, L"References to another drawing, “" + other + L"”, which isn’t read with it,", file);

    const Vector<3> normal = drawing->normal();
    const Placing placing(*this, layer);
    // Multiplies what the references around it have set: 10 by 10 cells within 5 repeats make 500.
    repeats *= double(reference.columns) * reference.rows;
    checkRepeats(0);
    const std::size_t before = model->statistics().triangles;
    bool read = true;
    for (int column = 0; column < reference.columns; ++column)
        for (int row = 0; row < reference.rows; ++row) {
            countStep();
            transform = placement(reference, column, row, block.origin(), normal);
            // Starts from the saved transform for each cell, or the placements would add up.
            transform.postMultiply(placing.transform);
            read = drawing->readBlock(*this, block);
            flushFaces();
            // The first cell tells what all of them will take.
            if (column == 0 && row == 0) checkRepeats(model->statistics().triangles - before);
        }
    return read;
}

}  // namespace Zuv
