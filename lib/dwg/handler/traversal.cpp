/*
 * Walks through the open drawing and hands it to a target: first the tables, then the layouts, and
 * then the model and paper space as far as they are still due. Entities go through dump, which
 * finds a dumper for each and reports those that can't be converted. visitedBlocks is shared with
 * the contexts of the spaces and keeps a block that a layout has shown from coming again. A false
 * answer to a layer, a text style, the sun or a layout ends the import, while one to a view just
 * cuts the views short.
 */
#include "dwg/database/classes.h"
#include "dwg/database/database.h"
#include "dwg/dumpers/dumpers.h"
#include "dwg/dwghandler.h"
#include "dwg/dwgtarget.h"

// The way through a drawing: tables, layouts, entities.
namespace Zuv {

// visitedBlocks is emptied by openDrawing and not here, so a second call passes over the blocks
// already shown.
bool DWGHandler::readDrawing(DWGTarget& to) {
    // The tables come before the layouts, so that the target knows layers and text styles by the
    // time entities refer to them.
    if (!to.beginDrawing() || !readTables(to) || !readLayouts(to)) return false;
    if (const BlockContext space = modelSpaceContext()) {  // unless a layout has shown it
        to.modelSpace(space);
        const std::wstring before = to.setSpaceName(space.layoutName());
        const bool read = readBlock(to, space);
        // The former name is put back before the result is looked at, so that it returns after a
        // failure too.
        to.setSpaceName(before);
        visitedBlocks.insert(space.block->id);
        if (!read) return false;
    }
    if (!to.readPaperSpace()) return true;
    const BlockContext paper = paperSpaceContext();
    // An empty context means that the paper space has been shown, which is no failure; readBlock
    // would answer false to it.
    return !paper || readBlock(to, paper);
}

bool DWGHandler::readBlock(DWGTarget& to, const BlockContext& context) {
    if (!context) return false;
    for (const auto& entity : context.block->entities) {
        // Comes before the test, so invisible entities count as steps too.
        to.entityStep();
        if (entity->invisible) continue;
        // The links go ahead of the entity, so the target has them when the dumper delivers it.
        to.hyperlinks(entity->hyperlinks);
        dump(*entity, to);
    }
    return true;
}

// An entity that can't be converted is left out. What ends the whole import passes.
void DWGHandler::dump(const DbEntity& entity, DWGTarget& to) const {
    try {
        // A dumper that answers false ends in the same place as one that throws one of these two:
        // the target hears the class name.
        if (DumperOf(entity, separateDimensions)(entity, to)) return;
    } catch (const DWGException&) {
    } catch (const GeometryError&) {
    }
    to.otherEntity(entity.className);
}

// ---- Tables

bool DWGHandler::readTables(DWGTarget& to) {
    if (!readLayers(to) || !readTextStyles(to)) return false;
    // Gives no result, so a target that refuses a view still gets the sun and the layouts.
    readViews(to);
    return readSun(to);
}

namespace {

std::wstring plotStyleOf(const DbLayer& layer, const DrawingDatabase& drawing) {
    // With named styles the layer refers to one, and the name is empty if it isn't found.
    // Otherwise the name follows from the colour: index 7 gives Color_7.
    if (!drawing.header.colourPlotStyles) {
        const auto* style = drawing.find<DbPlotStyleName>(layer.plotStyle);
        return style ? style->name : std::wstring();
    }
    if (layer.colour.index == DbColour::ByBlock) return L"ByBlock";
    if (layer.colour.index >= DbColour::ByLayer) return L"ByLayer";
    return L"Color_" + std::to_wstring(layer.colour.index);
}

// The values go by position, so their order has to match the fields of DWGTarget::View.
DWGTarget::View viewOf(const DbView& view) {
    return {view.target, view.direction, view.frontClip, view.backClip,   view.centre,
            view.lens,   view.height,    view.width,     view.renderMode, view.perspective};
}

}  // namespace

bool DWGHandler::readLayers(DWGTarget& to) const {
    for (const auto& layer : database->layers) {
        const auto* linetype = database->find<DbLinetype>(layer->linetype);
        const auto* material = database->find<DbMaterial>(layer->material);
        // A layer that is off passes its index negated, so 7 becomes -7, while a frozen one is
        // marked as hidden. Its colour isn't resolved by block or layer, since it is itself what
        // entities by layer refer to. Defpoints is never plotted, whatever its own mark says.
        const bool read =
            to.layer({.name = layer->name,
                      .key = HandleText(layer->id),
                      .linetype = linetype ? linetype->name : L"",
                      .material = material ? material->name : L"",
                      .lineWeight = layer->lineWeight,
                      .colour = ToDrawingColour(layer->colour, false, {}),
                      .colourIndex = layer->off ? -layer->colour.index : layer->colour.index,
                      .hidden = layer->frozen,
                      .locked = layer->locked,
                      .notPlotted = !layer->plotted || EqualIgnoringCase(layer->name, L"Defpoints"),
                      .fromOtherDrawing = layer->fromOtherDrawing,
                      .plotStyle = plotStyleOf(*layer, *database)});
        if (!read) return false;
    }
    return true;
}

bool DWGHandler::readTextStyles(DWGTarget& to) const {
    for (const auto& style : database->textStyles) {
        if (style->isShapeFile || style->fromOtherDrawing) continue;
        // Typeface and font go together: a font of 0 empties the typeface, and an empty typeface
        // sets the font to 0.
        const std::wstring typeface = style->font == 0 ? std::wstring() : style->typeface;
        const std::uint32_t font = typeface.empty() ? 0 : style->font;
        if (!to.textStyle({style->vertical, style->name, HandleText(style->id), typeface, style->height,
                           style->widthFactor, font}))
            return false;
    }
    return true;
}

void DWGHandler::readViews(DWGTarget& to) {
    // Several windows bear this name when the screen is divided, so the loop goes on until the
    // target wants no more.
    for (const auto& window : database->windows)
        if (EqualIgnoringCase(window->name, L"*ACTIVE") && !to.activeViewport(viewOf(*window))) break;
    for (const auto& view : database->views) {
        if (!to.namedView(viewOf(*view), view->name, view->ofPaper ? L"" : L"Model", view->ofPaper)) return;
        // By now the view has been delivered, so a section that can't be converted doesn't take it
        // along.
        if (const auto* section = database->find<DbSection>(view->liveSection)) try {
                DumpSection(*section, to, true);
            } catch (const DWGException&) {
            }
    }
}

// That of the window that is in use.
bool DWGHandler::readSun(DWGTarget& to) const {
    const DbHeader& header = database->header;
    ObjectId id = 0;
    // With tileMode the model space is in use, and its active window names the sun. Otherwise it
    // is the first viewport of the paper space that has one.
    if (header.tileMode) {
        if (const auto* window = database->windows.find(L"*ACTIVE")) id = window->sun;
    } else {
        for (const auto& entity : database->paperSpace().entities)
            if (const auto* window = dynamic_cast<const DbViewport*>(entity.get()); window && id == 0)
                id = window->sun;
    }
    const auto* sun = database->find<DbSun>(id);
    // A drawing without a sun counts as read, and the target isn't called. The place on earth and
    // the time zone come from the header, not from the sun.
    return !sun || to.sun({.on = sun->on,
                           .intensity = sun->intensity,
                           .colour = ToDrawingColour(sun->colour, false, DrawingColour::fromRGBA(0xFFFFFFFF)),
                           .julianDay = sun->julianDay,
                           .milliseconds = sun->milliseconds,
                           .timeZone = header.timeZone,
                           .daylightSaving = sun->daylightSaving,
                           .latitude = header.latitude,
                           .longitude = header.longitude,
                           .north = header.north,
                           .castsShadows = sun->castsShadows});
}

// ---- Layouts

namespace {

DWGTarget::Layout layoutOf(const DbLayout& layout, const DrawingDatabase& drawing) {
    DWGTarget::Layout result;
    result.name = layout.name;
    const auto [left, bottom, right, top] = layout.margins;
    // One row for each quarter turn, in the order that the target expects. Left 1, bottom 2, right
    // 3 and top 4 give {4, 2, 1, 3} without a turn and {1, 3, 2, 4} after one. The mask below
    // keeps the row between 0 and 3.
    const std::array<double, 4> margins[] = {{top, bottom, left, right},
                                             {left, right, bottom, top},
                                             {bottom, top, right, left},
                                             {right, left, top, bottom}};
    result.margins = margins[layout.rotation & 3];
    result.paperWidth = layout.paperWidth;
    result.paperHeight = layout.paperHeight;
    Point<2> origin = layout.plotOrigin;
    // An odd number of quarter turns lays the sheet on its side, so width and height change
    // places, and the parts of the origin with them.
    if (layout.rotation & 1) {
        std::swap(result.paperWidth, result.paperHeight);
        std::swap(origin.x, origin.y);
    }
    // A denominator of 0 would leave no usable scale, so 1 is taken.
    const double own = layout.scaleDenominator != 0 ? layout.scaleNumerator / layout.scaleDenominator : 1;
    result.scale = layout.usesStandardScale ? layout.standardScale : own;
    // Needs the final scale, so it comes after it. The image origin is added after the swap above
    // and isn't swapped itself.
    result.origin = origin + ToVector(layout.imageOrigin) * result.scale;
    // Other types, such as 0, fall through to the limits. A view is passed on by its name and sets
    // no area.
    enum PlotType { Extents = 1, View = 3, Window = 4 };
    if (layout.plotType == View)
        result.plotView = layout.plotView;
    else if (layout.plotType == Window)
        result.plotArea = layout.window;
    else if (layout.plotType == Extents)
        result.plotArea = {Point<2>{layout.extents[0].x, layout.extents[0].y},
                           Point<2>{layout.extents[1].x, layout.extents[1].y}};
    else
        result.plotArea = layout.limits;
    result.isModel = layout.block == drawing.modelSpace().id;
    // With tileMode the model layout is the current one, otherwise the layout whose block is the
    // paper space of the database.
    result.isCurrent = drawing.header.tileMode ? result.isModel : layout.block == drawing.paperSpace().id;
    result.plotUnits = layout.plotUnits;
    result.pageSetup = layout.pageSetup;
    result.centred = layout.centred;
    return result;
}

}  // namespace

bool DWGHandler::readLayouts(DWGTarget& to) {
    for (const DbLayout* layout : database->layouts()) {
        const auto* block = database->find<DbBlock>(layout->block);
        // Skips a layout whose block isn't found, and a second layout for the same block.
        if (!block || visitedBlocks.contains(block->id)) continue;
        // The layout of the model space goes through even when the target wants no paper space.
        if (block != &database->modelSpace() && !to.readPaperSpace()) continue;
        // Marked before the target is called, so the block counts as shown while it handles the
        // layout, and modelSpaceContext is already empty then if this is the model space.
        visitedBlocks.insert(block->id);
        if (!to.layout({*database, *block}, layoutOf(*layout, *database))) return false;
    }
    return true;
}

}  // namespace Zuv
