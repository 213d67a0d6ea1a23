/*
 * Paints the pictures of the help pages by working the real tools on a sample room. For each row
 * of the table the tools are reset, a part of the room is taken, and the row's function sets up
 * panels and plays strokes or clicks, after which the result is saved under the page's number.
 * Within a row the order counts: write the panel settings, apply them through use(), then paint.
 * The two file paths are shared variables that must be filled before the rows run.
 */
#include "helppictures.h"

#include "firststyles.h"
#include "platform/testing/driver.h"
#include "roompainter.h"
#include "tessavel/tools/brush/setbrush.h"
#include "tessavel/tools/construct/setconstruct.h"
#include "tessavel/tools/cutout/setcutout.h"
#include "tessavel/tools/edge/setedge.h"
#include "tessavel/tools/filter/setfilter.h"
#include "tessavel/tools/light/setlight.h"
#include "tessavel/tools/multicutout/setmulticutout.h"
#include "tessavel/tools/multifill/setmultifill.h"
#include "tessavel/tools/painter/setpainter.h"
#include "tessavel/tools/pen/setpen.h"
#include "tessavel/tools/stamp/setstamp.h"
#include "tessavel/tools/toolbox.h"
#include "tessavel/tools/toolpanels.h"
#include "tessavel/tools/water/setwater.h"
#include "tvlmain/brush/marklist.h"
#include "tvlmain/stages/blendtype.h"
#include "zuvcore/pathtext.h"

namespace {

constexpr int Width = 236, Height = 132;

// The page number is also the file name, so it must be unique in the table: a second row with the
// same number would overwrite the first one's picture.
struct HelpPicture {
    int page;
    PixelPoint corner;
    void (*paint)(const RoomPainter& painter);
};

// The paint functions capture nothing, so they get these files from here. MakeHelpPictures fills
// both before its loop.
std::filesystem::path painting, leaf;  // to be placed

// Settings written to a panel before this call are applied by it. Whatever a row changes
// afterwards needs another ApplyToolPanels, as in the rows for cutouts.
void use(ToolMode tool) {
    ChooseTool(tool);
    ApplyToolPanels();
}
void use(EffectType effect) {
    ChooseEffect(effect);
    ApplyToolPanels();
}
// Leaves the left half untouched, so that a picture shows before and after side by side. Positions
// are fractions of the picture, from 0 to 1.
void coverRightHalf(const RoomPainter& painter) {
    RoomPainter::Way way;
    for (int line = 0; line <= 6; ++line)
        for (const double x : {0.55, 0.98}) way.push_back({line % 2 ? 1.53 - x : x, line / 6.0});
    painter.stroke(way);
}

// Taken as top left corners, these need a room of at least 846 by 562 pixels: 610 + 236 for the
// plant and 430 + 132 for the floor.
constexpr PixelPoint Wall{230, 150}, Plant{610, 270}, Sofa{330, 290}, Floor{150, 430};

constexpr HelpPicture pictures[] = {
    {2001, Wall,
     [](const RoomPainter& painter) {
         BrushPanel()->settings.brush.size = 22;
         use(ToolMode::Brush);
         painter.wave();
     }},
    {2008, Wall,
     [](const RoomPainter& painter) {
         PenPanel()->settings.pen.polyline = false;
         PenPanel()->settings.pen.thickness = 4;
         use(ToolMode::Pen);
         // Without polyline each drag is a line of its own, so the triangle takes three, each
         // starting exactly where the last one ended.
         painter.stroke({{0.2, 0.8}, {0.5, 0.2}});
         painter.stroke({{0.5, 0.2}, {0.8, 0.8}});
         painter.stroke({{0.8, 0.8}, {0.2, 0.8}});
     }},
    {2002, Wall,
     [](const RoomPainter& painter) {
         use(ToolMode::Cutout);
         SetCutoutKind(false);
         // The picture comes in as a dropped file, so the cutout tool must already be in use and
         // set to images. Size and position on the wall follow after the drop and are applied once
         // more before the click.
         Platform::Testing::dropFiles({200, 45}, {painting});
         CutoutPanel()->settings.imageSettings.frontal = false;
         CutoutPanel()->settings.setSize(600);
         ApplyToolPanels();
         painter.click({0.5, 0.85});
     }},
    {2017, Floor,
     [](const RoomPainter& painter) {
         MultiCutoutSettings& plants = MultiCutoutPanel()->settings.record;
         plants.source = MultiCutoutSettings::Library;
         plants.library = FirstLibraryName;
         plants.category = CutoutStyles;
         plants.style = L"Plant";
         plants.mode = MultiCutoutSettings::Line;
         plants.repeatX = 4;
         use(ToolMode::MultiCutout);
         painter.stroke({{0.85, 0.9}, {0.15, 0.6}});
     }},
    {2018, Wall,
     [](const RoomPainter& painter) {
         use(ToolMode::Cutout);
         SetCutoutKind(true);
         CutoutPanel()->settings.setText(L"Welcome");
         CutoutPanel()->settings.textSettings.frontal = false;
         CutoutPanel()->settings.setSize(220);
         ApplyToolPanels();
         painter.click({0.5, 0.7});
     }},
    {2003, Sofa,
     [](const RoomPainter& painter) {
         SetLocks(MaterialLock);
         SetBlendMode(int(BlendType::Tint));
         use(ToolMode::Fill);
         painter.click({0.5, 0.6});
     }},
    {2004, Plant,
     [](const RoomPainter& painter) {
         PainterSettings& marks = PainterPanel()->settings.painter;
         marks.length = 18;
         marks.start = 8;
         marks.end = 5;
         marks.angle = 35;
         // The marks keep the picture's own colours, so the orange set for all rows doesn't show
         // here.
         SetRecolourAmount(0);
         use(ToolMode::Painter);
         coverRightHalf(painter);
     }},
    {2012, Plant,
     [](const RoomPainter& painter) {
         FilterPanel()->settings.filter.kind = FilterSettings::Majority;
         FilterPanel()->settings.filter.kernel = 5;
         use(EffectType::Filter);
         coverRightHalf(painter);
     }},
    {2011, Sofa,
     [](const RoomPainter& painter) {
         use(ToolMode::Brush);
         // The sofa is painted over first, as restoring shows nothing on an untouched picture. The
         // wave then brings the room back along its path.
         painter.cover();
         use(EffectType::Restore);
         painter.wave();
     }},
    {2013, Plant,
     [](const RoomPainter& painter) {
         SetRecolourColour({30, 30, 34});
         EdgePanel()->settings.edge.lineWidth = 2;
         use(EffectType::Edge);
         coverRightHalf(painter);
     }},
    {2009, Sofa,
     [](const RoomPainter& painter) {
         MultiFillPanel()->settings.fill = {.library = FirstLibraryName, .category = StepsOfOldPhotograph};
         use(ToolMode::MultiFill);
         painter.click({0.5, 0.5});
     }},
    {2010, Wall,
     [](const RoomPainter& painter) {
         MultiMarkSettings mark;
         LoadMarkImage(mark, Zuv::TextFromPath(leaf), false);
         mark.size = 34;
         BrushSettings& stamp = StampPanel()->settings.brush;
         stamp.marks = {mark};
         stamp.useDynamics = true;
         stamp.twist = 180;
         stamp.spreadPercent = 60;
         SetRecolourColour({60, 120, 40});
         use(ToolMode::Stamp);
         painter.wave();
     }},
    // The wall is carried over the plant: paint then goes on there.
    {2014, Plant,
     [](const RoomPainter& painter) {
         ConstructPanel()->settings.construct.mode = ConstructSettings::Near;
         use(EffectType::Construct);
         painter.stroke({{0.05, 0.3}, {0.5, 0.3}, {0.95, 0.3}});
         SetLocks(PlaneLock);
         use(ToolMode::Fill);
         // Clicks where the stroke above began, on the wall. The lock keeps the fill to that
         // plane, which now runs on over the plant, so the paint shows how far the wall was
         // carried.
         painter.click({0.05, 0.3});
     }},
    {2015, Sofa,
     [](const RoomPainter& painter) {
         WaterPanel()->settings.water.pigment = 0;
         // The water effect is painted with the ordinary brush, so its size is set there and not
         // in the water panel.
         BrushPanel()->settings.brush.size = 30;
         use(EffectType::Water);
         painter.wave();
     }},
    {2016, Wall,
     [](const RoomPainter& painter) {
         LightPanel()->settings.light = {.dirMode = LightParameters::Point,
                                         .centrePickOffset = 300,
                                         .fixedRange = true,
                                         .dirRange = 1200};
         SetBlendMode(int(BlendType::Screen));
         SetRecolourColour({255, 214, 140});
         use(ToolMode::Light);
         painter.click({0.5, 0.5});
     }},
};

}  // namespace

// The samples path must not end in a separator: parent_path() would then just strip that, and the
// pictures would land inside the samples folder. Folders that are missing are made; existing
// pictures are replaced.
void MakeHelpPictures(VumoView& room, const std::filesystem::path& samples) {
    const auto folder = samples.parent_path() / "TESSAVEL/resources/help/Help Assistant/pictures";
    std::filesystem::create_directories(folder);
    painting = samples / "styles/painting.png";
    leaf = samples / "styles/leaf.png";
    for (const HelpPicture& picture : pictures) {
        // Every row starts from the same state, so rows can be added or moved without changing
        // each other's pictures. The locks are cleared too, as some rows set them, and the common
        // colour comes before paint() so that a row can choose its own.
        ResetAllTools();
        ClearLocks();
        SetRecolourColour({214, 84, 40});
        const RoomPainter painter(room, picture.corner, Width, Height);
        picture.paint(painter);
        painter.savePicture(folder / (std::to_string(picture.page) + ".png"));
    }
}
