/*
 * Passes block references, viewports, lights, pictures, wipeouts and hatches on to the target.
 * Each dumper names its entity to the handler first, because the target may ask the handler about
 * it during the call that follows. Images and hatches rely on that wholly: their calls carry no
 * data.
 */
#include "dwg/dumpers/dumpers.h"
#include "dwg/dwgtarget.h"

// Blocks, windows, lights and pictures.
namespace Zuv {
namespace {

DWGTarget::BlockReference placed(const DbBlockReference& reference) {
    return {.position = reference.position,
            .rotation = reference.rotation,
            .scaleX = reference.scaleX,
            .scaleY = reference.scaleY,
            .scaleZ = reference.scaleZ};
}

}  // namespace

bool Dump(const DbBlockReference& reference, DWGTarget& target) {
    BeginEntity(reference, target);
    return target.blockReference(placed(reference));
}

bool Dump(const DbMInsertBlock& reference, DWGTarget& target) {
    BeginEntity(reference, target);
    // A plain reference keeps the default of one column and one row, so both kinds reach the
    // target through the same call.
    DWGTarget::BlockReference grid = placed(reference);
    grid.columns = reference.columns;
    grid.rows = reference.rows;
    grid.columnSpacing = reference.columnSpacing;
    grid.rowSpacing = reference.rowSpacing;
    return target.blockReference(grid);
}

bool Dump(const DbViewport& viewport, DWGTarget& target) {
    BeginEntity(viewport, target);
    constexpr int off = 0x20000;
    // A window that is off or has no positive number counts as done, not as failed. Of the status
    // the target sees just the low eight bits.
    if ((viewport.status & off) || viewport.number <= 0) return true;
    std::vector<std::wstring> frozenLayers;
    for (const ObjectId layer : viewport.frozenLayers) frozenLayers.push_back(HandleText(layer));
    return target.viewport({viewport.target, viewport.direction, viewport.twist, viewport.viewHeight,
                            viewport.centre, viewport.lens, viewport.width, viewport.height,
                            viewport.position, viewport.number, viewport.status & 0xFF, viewport.renderMode,
                            frozenLayers, HandleText(viewport.clipEntity)});
}

bool Dump(const DbLight& light, DWGTarget& target) {
    BeginEntity(light, target);
    // The direction runs from the lamp to what it lights and keeps its length: from (0, 0, 10) to
    // the origin it is (0, 0, -10).
    return target.light(light.on, light.kind, light.intensity,
                        ToDrawingColour(light.light, false, DrawingColour::fromRGBA(0xFFFFFFFF)),
                        light.target - light.position, light.castsShadows);
}

bool Dump(const DbRasterImage& image, DWGTarget& target) {
    BeginEntity(image, target);
    return target.rasterImage();
}

bool Dump(const DbWipeout& wipeout, DWGTarget& target) {
    BeginEntity(wipeout, target);
    // Scaled by the size, the vectors span the whole picture: u = (0.5, 0, 0) and a width of 200
    // give an edge of 100.
    return target.wipeout(wipeout.origin, wipeout.u * wipeout.size.x, wipeout.v * wipeout.size.y,
                          wipeout.clip);
}

bool Dump(const DbHatch& hatch, DWGTarget& target) {
    BeginEntity(hatch, target);
    return target.hatch();
}

}  // namespace Zuv
