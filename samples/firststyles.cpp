/*
 * Holds a fixed table of ready-made styles and hands it out as a view. A row pairs its texts, a
 * mask of the settings it covers and a sample scene with a function that writes into the live tool
 * panels and, where needed, chooses a tool or an effect. The small helpers above the table do the
 * steps that rows share: fill a panel's record, then switch the feature on. Nothing touches a
 * panel until a caller runs a row's setUp, and a row assigns just what differs from the first
 * start, so the tools must be back in that state before each one. FirstStyles has to be called
 * before rows that load pictures are run, since the folder is kept in a variable that they share.
 */
#include "firststyles.h"

#include "tessavel/tools/brush/setbrush.h"
#include "tessavel/tools/cutout/setcutout.h"
#include "tessavel/tools/edge/setedge.h"
#include "tessavel/tools/fade/setfade.h"
#include "tessavel/tools/filter/setfilter.h"
#include "tessavel/tools/grain/setgrain.h"
#include "tessavel/tools/light/setlight.h"
#include "tessavel/tools/multicutout/setmulticutout.h"
#include "tessavel/tools/multifill/setmultifill.h"
#include "tessavel/tools/painter/setpainter.h"
#include "tessavel/tools/pen/setpen.h"
#include "tessavel/tools/stamp/setstamp.h"
#include "tessavel/tools/texture/settexture.h"
#include "tessavel/tools/toolbox.h"
#include "tessavel/tools/water/setwater.h"
#include "tvlmain/brush/marklist.h"
#include "tvlmain/brush/paint.h"
#include "tvlmain/stages/blendtype.h"
#include "zuvcore/pathtext.h"

namespace {

using Place = FirstStyle::Place;
using Way = FirstStyle::Way;

// What the styles of a category set. Colour and texture are left to the user, unless the style is about the
// one or would be spoilt by the other. What is for the whole picture depends on nothing that was used before.
constexpr std::uint32_t Marks = ToolField | EffectField | GrainField | BlendField,
                        ColouredMarks = Marks | ColourField | TextureField,
                        Effects = ToolField | EffectField | TextureField | BlendField,
                        Fills = ToolField | MatteField | EffectField | BlendField,
                        WholePicture = Fills | TextureField | GrainField | FogField,
                        Lights = (WholePicture & ~EffectField) | ColourField;

// These three return references into the live panels, so a row's assignments take effect on the
// panel's own settings. They choose no tool: the rows for painters and pens call ChooseTool
// themselves, while those for brushes rely on the tool of the first start.
BrushSettings& brush() { return BrushPanel()->settings.brush; }
PainterSettings& painter() { return PainterPanel()->settings.painter; }
PenSettings& pen() { return PenPanel()->settings.pen; }

// The record is replaced as a whole. Fields that a row doesn't name take the defaults of
// GrainSettings, not what the panel held before, so two grain styles can't mix.
void grain(const GrainSettings& settings) {
    GrainPanel()->settings.grain = settings;
    EnableGrain();
}
// Replaces the whole record as grain() does, then switches texture on. The rows that use it choose
// neither tool nor effect, so that the texture goes with whatever the user paints with.
void texture(const TextureSettings& settings) {
    TexturePanel()->settings.texture = settings;
    EnableTexture();
}
// Chooses the effect but no tool. A row that needs a certain tool for its filter must set the
// panel's mode itself, as the first step of the old photograph does.
void filter(const FilterSettings& settings) {
    FilterPanel()->settings.filter = settings;
    ChooseEffect(EffectType::Filter);
}
// Sets the fade too, even when the caller names just a blend type: blend(BlendType::Screen) puts
// it back to 100. A SetFade placed before this call is therefore lost.
void blend(BlendType type, int opacity = 100) {
    SetBlendMode(int(type));
    SetFade(opacity);
}

// The setUp functions are plain function pointers and can't carry a folder of their own, so they
// find it here. It is read when a style is set up, not when the table is made.
std::filesystem::path pictures;  // that cutouts and stamps take

// Joined anew at each call, so a folder given later to FirstStyles holds for the rows from then
// on.
std::wstring pictureFile(const char* name) { return Zuv::TextFromPath(pictures / name); }

// Sets up an image cutout and returns the panel's image settings, so that a row can change one
// more thing in the same expression: the picture on a wall clears frontal, the plant leaves it as
// it is. The reference points into the panel and isn't a copy.
CutoutSettings& cutout(const char* name, double height) {
    CSetCutout& settings = CutoutPanel()->settings;
    const auto picture = Zuv::MakeHandle<RasterImport>(ImportPurpose::Cutout);
    // When the file can't be loaded, the panel keeps the source it had, while height, hook and
    // tool are still set below. The style then works with the earlier picture instead of stopping
    // the setup.
    if (picture->load(pictureFile(name)))
        settings.installSource(picture->path(), {picture->makeTexture(TextureKind::Single), {}},
                               picture->info());
    settings.setSize(height);
    // Both cutout rows come through here, so the painting on the wall gets the bottom hook as well
    // as the plant on the floor.
    settings.setHookType(int(HookType::Bottom));
    ChooseTool(ToolMode::Cutout);
    // False stands for images and true for text. It has to agree with the settings returned below,
    // or the row would change the kind that isn't in use.
    SetCutoutKind(false);
    return settings.imageSettings;
}
// The counterpart of cutout() for text. The thickness is written even when the row leaves it out,
// so flat letters get 0 and don't keep the 60 of the solid ones.
CutoutSettings& lettering(const wchar_t* text, double height, double thickness = 0) {
    ChooseTool(ToolMode::Cutout);
    SetCutoutKind(true);
    CSetCutout& settings = CutoutPanel()->settings;
    settings.setText(text);
    settings.textSettings.frontal = false;
    settings.setSize(height);
    settings.setThickness(thickness);
    return settings.textSettings;
}
// Copies of this style, on a line or in a grid.
MultiCutoutSettings& many(const wchar_t* style, MultiCutoutSettings::Mode mode) {
    // The copies are found by library, category and style name, not by a pointer to the row. The
    // name given must equal that of a row in CutoutStyles: if "Plant" is renamed in the table, the
    // calls with L"Plant" must change with it. The returned reference lets rows set the repeats
    // after the tool has been chosen.
    MultiCutoutSettings& settings = MultiCutoutPanel()->settings.record;
    settings.source = MultiCutoutSettings::Library;
    settings.library = FirstLibraryName;
    settings.category = CutoutStyles;
    settings.style = style;
    settings.mode = mode;
    ChooseTool(ToolMode::MultiCutout);
    return settings;
}
// The list of marks is replaced by this single one, so marks from an earlier stamp don't stay in
// the mix. Other settings of the stamp brush are left alone, and a row may set them afterwards.
void stamp(const char* name, int size) {
    MultiMarkSettings mark;
    LoadMarkImage(mark, pictureFile(name), false);
    mark.size = size;
    StampPanel()->settings.brush.marks = {mark};
    ChooseTool(ToolMode::Stamp);
}
// Screen lightens and doesn't darken: a channel of 100 lit with 100 gives 255 - 155 · 155 / 255,
// about 161. A black light would change nothing. As blend() gets no opacity, the light works at
// 100.
void light(const LightParameters& lamp, RgbPixel colour) {
    LightPanel()->settings.light = lamp;
    SetRecolourColour(colour);
    blend(BlendType::Screen);
    ChooseTool(ToolMode::Light);
}
// Replaces the whole record. The two rows differ mainly in pigment: with 0 the colours of the
// picture are moved about without any of the user's, with 35 some of it is mixed in.
void water(const WaterSettings& settings) {
    WaterPanel()->settings.water = settings;
    ChooseEffect(EffectType::Water);
}

// The array is constexpr, so each setUp must be a lambda without captures that turns into a
// function pointer. The mask in the fourth place has to match what the function sets: a row that
// chooses a colour needs ColourField, as the mist adds it to WholePicture. Category and name are
// also keys by which other rows find a style, so they are more than labels.
constexpr FirstStyle styles[] = {
    // ---- Brushes
    {L"Brushes", L"Airbrush", L"Soft and light: goes darker where you stay.", Marks,
     [] {
         // Fade is set directly and not through blend(), as the blend mode is to stay that of the
         // first start.
         brush().size = 44;
         SetFade(35);
     },
     Place::Wall, Way::Stroke},
    {L"Brushes", L"Round brush", L"Even paint with a firm edge.", Marks,
     [] {
         brush().size = 26;
         brush().hardness = 85;
     },
     Place::Wall, Way::Stroke},
    {L"Brushes", L"Bristles", L"A worn brush that leaves streaks.", Marks,
     [] {
         brush().type = BristleBrush;
         brush().size = 50;
         brush().bristles = 220;
     },
     Place::Wall, Way::Stroke},
    {L"Brushes", L"Broad nib", L"Thick and thin, as a pen for fine writing.", Marks,
     [] {
         // A long rectangle held at a fixed 40 degrees: strokes along its length come out thin,
         // strokes across it thick. With so hard an edge the marks must lie very close, or the
         // corners would show as steps. Compare the spacing of 0.35 for the confetti, where
         // separate squares are wanted.
         brush().type = RectangularBrush;
         brush().size = 30;
         brush().aspect = 0.2;
         brush().angle = Zuv::Angle::fromDegrees(40);
         brush().hardness = 95;
         brush().spacing = 0.03;
     },
     Place::Wall, Way::Stroke},
    {L"Brushes", L"Marker", L"Darkens what is under it, and lets it show through.", Marks,
     [] {
         brush().size = 20;
         brush().hardness = 95;
         // Multiply can't make a channel lighter than what is under it: 200 over 100 gives 200 ·
         // 100 / 255, about 78. The opacity of 75 lets a quarter of the ground through unchanged.
         blend(BlendType::Multiply, 75);
     },
     Place::Painting, Way::Stroke},
    {L"Brushes", L"Chalk", L"Breaks up on a rough ground.", Marks,
     [] {
         brush().size = 36;
         brush().hardness = 70;
         grain({.bias = 0.45f, .scale = 3, .fractality = 0.6f});
     },
     Place::Wall, Way::Stroke},
    {L"Brushes", L"On surfaces", L"Lies flat on floors and walls, smaller where they are farther away.",
     Marks,
     [] {
         // This brush is measured in modelSize, on the surface, where the other rows set size.
         // That is why it shrinks with distance.
         brush().type = RoundBrush3d;
         brush().modelSize = 120;
         brush().hardness = 80;
     },
     Place::Floor, Way::Stroke},
    {L"Brushes", L"Confetti", L"Scattered squares in all colours.", ColouredMarks,
     [] {
         // The row sets no colour, yet its mask has ColourField, so the colour of the first start
         // belongs to the style. The squares differ by turning its hue, and a grey has no hue to
         // turn: with a grey kept by the user they would all look alike.
         BrushSettings& b = brush();
         b.type = RectangularBrush;
         b.size = 11;
         b.hardness = 100;
         b.spacing = 0.35;
         // The spreads and the twist below belong to the dynamics, so the rows that set them
         // switch this on as well.
         b.useDynamics = true;
         b.spreadPercent = 320;
         b.twist = 180;
         b.sizeSpread = 40;
         b.colourSpread = 255;
         b.colourSpreadType = int(JitterMode::Hue);
     },
     Place::Wall, Way::Stroke},

    // ---- Painters
    {L"Painters", L"Grass", L"Blades in many greens.", ColouredMarks,
     [] {
         // The spread of 34 is in lightness, so the blades stay near the hue of the green set
         // below and vary from light to dark. The colour is part of the style for that reason.
         PainterSettings& p = painter();
         p.length = 34;
         p.start = 4;
         p.end = 1;
         p.angle = -90;
         p.hook = 0;
         p.wobble = 15;
         p.useDynamics = true;
         p.spreadPercent = 90;
         p.twist = 25;
         p.colourSpread = 34;
         p.colourSpreadType = int(JitterMode::Lightness);
         SetRecolourColour({86, 140, 48});
         ChooseTool(ToolMode::Painter);
     },
     Place::Floor, Way::Cover},
    {L"Painters", L"Leaves", L"Foliage for trees and hedges.", ColouredMarks,
     [] {
         PainterSettings& p = painter();
         p.length = 15;
         p.start = 9;
         p.end = 2;
         p.useDynamics = true;
         p.spreadPercent = 200;
         p.twist = 180;
         p.colourSpread = 36;
         p.colourSpreadType = int(JitterMode::Lightness);
         SetRecolourColour({70, 120, 50});
         ChooseTool(ToolMode::Painter);
     },
     Place::Wall, Way::Cover},
    {L"Painters", L"Dabs of the picture",
     L"Paints the picture over with short strokes in its own colours. Then click Reset to paint with yours.",
     ColouredMarks,
     [] {
         PainterSettings& p = painter();
         p.length = 20;
         p.start = 9;
         p.end = 7;
         p.angle = 35;
         p.useDynamics = true;
         p.spreadPercent = 120;
         p.twist = 20;
         p.colourSpread = 24;
         // With an amount of 0 the strokes take their colour from the picture, which is what the
         // style is about. The other painters set a recolour colour instead.
         SetRecolourAmount(0);
         ChooseTool(ToolMode::Painter);
     },
     Place::Painting, Way::Cover},

    // ---- Pens
    {L"Pens", L"Fine line", L"Each drag draws one straight line.", Marks,
     [] {
         pen().polyline = false;
         pen().thickness = 2;
         ChooseTool(ToolMode::Pen);
     },
     Place::Wall, Way::Lines},
    {L"Pens", L"Thick line", L"For posts, frames and borders.", Marks,
     [] {
         pen().polyline = false;
         pen().thickness = 9;
         ChooseTool(ToolMode::Pen);
     },
     Place::Wall, Way::Lines},
    {L"Pens", L"Line in the room", L"Runs along the surfaces, thinner where they are farther away.", Marks,
     [] {
         pen().polyline = false;
         // Once the line lies in the room its breadth is given by width, not by thickness as in
         // the two rows above.
         pen().threed = true;
         pen().width = 50;
         ChooseTool(ToolMode::Pen);
     },
     Place::Floor, Way::Lines},

    // ---- Fills
    {L"Fills", L"Paint a wall", L"One click covers a surface, and keeps its light and shade.", Fills,
     [] {
         // With both locks the fill stays on one plane and on one material, so it stops at the
         // edge of the wall and at things of another material on it. The next row drops PlaneLock,
         // so that it goes round corners to wherever the material is the same.
         SetLocks(PlaneLock | MaterialLock);
         blend(BlendType::Tint, 80);
         ChooseTool(ToolMode::Fill);
     },
     Place::Room, Way::Click},
    {L"Fills", L"Cover a material", L"One click covers all that is made of the same.", Fills,
     [] {
         SetLocks(MaterialLock);
         ChooseTool(ToolMode::Fill);
     },
     Place::Painting, Way::Click},
    {L"Fills", L"Mist", L"One click has the room vanish in the distance. Then click Fade to switch it off.",
     WholePicture | ColourField,
     [] {
         // The colour set here is that of the mist, a near white, so the mask must include
         // ColourField. Without it the room would fade into whatever colour was in use.
         SetRecolourColour({232, 236, 240});
         FogPanel()->settings.fog.none = 1500;
         FogPanel()->settings.fog.full = 6500;
         ToggleFog(0, true);
         ChooseTool(ToolMode::Fill);
     },
     Place::Room, Way::Click},

    // ---- Stamps
    {L"Stamps", L"Leaves", L"Scatters leaves in many greens.", ColouredMarks,
     [] {
         stamp("leaf.png", 26);
         // The stamp has a brush record of its own, apart from the one that brush() returns. The
         // dynamics have to go here to act on the leaves.
         BrushSettings& b = StampPanel()->settings.brush;
         b.useDynamics = true;
         b.spreadPercent = 120;
         b.twist = 180;
         b.sizeSpread = 30;
         b.colourSpread = 40;
         b.colourSpreadType = int(JitterMode::Lightness);
         SetRecolourColour({86, 140, 48});
     },
     Place::Wall, Way::Stroke},

    // ---- Cutouts
    {CutoutStyles, L"Plant", L"Stands on the floor, as large as its place asks for.", ToolField,
     [] { cutout("plant.png", 420); }, Place::Floor, Way::Put},
    {CutoutStyles, L"Picture on a wall", L"Hangs flat on the wall that you click.", ToolField,
     [] { cutout("painting.png", 450).frontal = false; }, Place::Wall, Way::Put},
    {CutoutStyles, L"Row of plants", L"Drag from the last plant to the first.", ToolField,
     [] { many(L"Plant", MultiCutoutSettings::Line).repeatX = 4; }, Place::Floor, Way::Drag},
    {CutoutStyles, L"Scattered plants", L"Drag over the floor: they stand here and there in between.",
     ToolField,
     [] {
         // Three each way makes nine plants. With random they don't stand in strict rows, which is
         // the difference from the row style above besides the grid.
         MultiCutoutSettings& plants = many(L"Plant", MultiCutoutSettings::Grid);
         plants.repeatX = plants.repeatY = 3;
         plants.random = true;
     },
     Place::Floor, Way::Drag},

    // ---- Texts
    {L"Texts", L"On a surface", L"Lies on the surface that you click. Write your own words in the toolbar.",
     ToolField, [] { lettering(L"Hello", 260); }, Place::Wall, Way::Put},
    {L"Texts", L"Solid letters", L"Letters with a thickness, as over a shop.", ToolField,
     [] { lettering(L"Open", 260, 60); }, Place::Wall, Way::Put},

    // ---- Lights
    {L"Lights", L"Lamp", L"Lights the surfaces around the place that you click.", Lights,
     [] {
         // A lamp lying in the surface would shine along it and not onto it, so its centre is set
         // off by 300 from the clicked place. The range of 900 is three times that, so the light
         // reaches well past the spot in front of it.
         light({.dirMode = LightParameters::Point,
                .centrePickOffset = 300,
                .fixedRange = true,
                .dirRange = 900},
               {255, 214, 140});
     },
     Place::Wall, Way::Click},
    {L"Lights", L"Sunlight", L"Lights all surfaces that face the sun.", Lights,
     [] {
         // Light from one direction has no place and no reach, so offset and range are left at
         // their defaults.
         light({.dirMode = LightParameters::Directional}, {255, 196, 110});
     },
     Place::Room, Way::Click},

    // ---- Water
    {L"Water", L"Smear", L"Drags colours along, as a finger does.", Effects,
     [] { water({.smear = 95, .pigment = 0}); }, Place::Painting, Way::Cover},
    {L"Water", L"Wet paint", L"Mixes your colour with those of the picture.", Effects,
     [] { water({.smear = 80, .pigment = 35}); }, Place::Painting, Way::Cover},

    // ---- Multiple fill
    {StepsOfOldPhotograph, L"1 Black and white", L"Takes the colours away.", WholePicture,
     [] {
         // Ties the filter to the fill tool, so that one click changes the whole picture. It is
         // set before filter() chooses the effect. The style of the same name under Effects uses
         // the same filter without this line, as it is meant for strokes.
         FilterPanel()->settings.mode.set(ToolMode::Fill);
         filter({.kind = FilterSettings::Hue, .saturation = -100});
     },
     Place::Room, Way::Click},
    {StepsOfOldPhotograph, L"2 Brown", L"Tints what is there.", WholePicture | ColourField,
     [] {
         // Meant to follow the step above. Tint at 70 leaves part of what lies under it, and that
         // is grey by then; on a picture still in colour the old hues would show through the
         // brown.
         SetRecolourColour({150, 105, 60});
         blend(BlendType::Tint, 70);
         ChooseTool(ToolMode::Fill);
     },
     Place::Room, Way::Click},
    {L"Multiple fill tool", L"Old photograph",
     L"One click does all steps of a category, one after the other.", ToolField,
     [] {
         // Refers to the steps by category, so a style added to that category becomes a step as
         // well. This row stands in a category of its own: among the steps it would call itself.
         MultiFillPanel()->settings.fill = {.library = FirstLibraryName, .category = StepsOfOldPhotograph};
         ChooseTool(ToolMode::MultiFill);
     },
     Place::Room, Way::Click},

    // ---- Effects
    {L"Effects", L"Soft focus", L"Blurs what you paint over.", Effects,
     [] { filter({.kind = FilterSettings::Smooth, .range = 6}); }, Place::Plant, Way::Cover},
    {L"Effects", L"Sharpen", L"Brings details out.", Effects,
     [] { filter({.kind = FilterSettings::Sharpen, .sharpness = 1}); }, Place::Plant, Way::Cover},
    {L"Effects", L"Oil painting", L"Gathers colours into patches.", Effects,
     [] { filter({.kind = FilterSettings::Majority, .kernel = 5}); }, Place::Plant, Way::Cover},
    {L"Effects", L"Black and white", L"Takes the colours away.", Effects,
     [] { filter({.kind = FilterSettings::Hue, .saturation = -100}); }, Place::Painting, Way::Cover},
    {L"Effects", L"Brighter", L"Lightens what you paint over.", Effects,
     [] { filter({.kind = FilterSettings::Brightness, .contrast = 15, .brightness = 35}); }, Place::Plant,
     Way::Cover},
    {L"Effects", L"Newsprint", L"Black dots on white.", Effects,
     [] { filter({.kind = FilterSettings::Halftone, .halfType = FilterSettings::Clustered}); },
     Place::Painting, Way::Cover},
    {L"Effects", L"Hatching", L"Ink lines that follow the surfaces.", Effects,
     [] {
         filter(
             {.kind = FilterSettings::Halftone, .halfType = FilterSettings::LineScreen, .crosshatch = true});
     },
     Place::Plant, Way::Cover},
    {L"Effects", L"Poster", L"Few flat colours.", Effects,
     [] {
         filter({.kind = FilterSettings::Posterise,
                 .posteriseType = FilterSettings::PaletteOfSize,
                 .paletteSize = 7});
     },
     Place::Painting, Way::Cover},
    {L"Effects", L"Outlines", L"Draws lines where things end.", Effects | ColourField,
     [] {
         // The lines are drawn in the recolour colour, so the style brings its own near black and
         // adds ColourField to the mask.
         SetRecolourColour({30, 30, 34});
         EdgePanel()->settings.edge.lineWidth = 2;
         EdgePanel()->settings.edge.order = 0.2f;
         ChooseEffect(EffectType::Edge);
     },
     Place::Plant, Way::Cover},

    {L"Effects", L"Soft eraser", L"Brings back what was there before you painted.", Effects & ~TextureField,
     [] {
         // Restoring goes on with the ordinary brush, hence its size. The mask leaves out
         // TextureField, so taking the eraser doesn't disturb the texture that the user has set.
         brush().size = 50;
         ChooseEffect(EffectType::Restore);
     },
     Place::Wall, Way::None},
    {L"Effects", L"Extend a surface",
     L"Carries the surface on which a stroke begins over what lies behind it.", Effects,
     [] { ChooseEffect(EffectType::Construct); }, Place::Wall, Way::None},

    // ---- Textures
    {L"Textures", L"Clouds", L"Soft patches of light and dark.", TextureField,
     [] { texture({.type = TextureSettings::Noise, .scale = 30, .complexity = 0.4f}); }, Place::Wall,
     Way::Cover},
    {L"Textures", L"Stone", L"Fine and rough.", TextureField,
     [] { texture({.type = TextureSettings::Noise, .scale = 6, .complexity = 0.9f}); }, Place::Floor,
     Way::Cover},
    {L"Textures", L"Layers", L"Bands, as in rock and wood.", TextureField,
     [] { texture({.type = TextureSettings::PlaneNoise, .scale = 20, .frequency = 3, .amplitude = 1.5f}); },
     Place::Wall, Way::Cover},

    // ---- Grains
    {L"Paper", L"Smooth", L"Fine drawing paper.", GrainField,
     [] { grain({.bias = 0.75f, .scale = 2, .fractality = 1}); }, Place::Wall, Way::Stroke},
    {L"Paper", L"Rough", L"Paper for watercolours.", GrainField,
     [] { grain({.bias = 0.5f, .scale = 4, .fractality = 0.6f}); }, Place::Wall, Way::Stroke},
    {L"Paper", L"Handmade", L"Paint leaves its hollows free.", GrainField,
     [] { grain({.bias = 0.6f, .scale = 10, .fractality = 0.4f}); }, Place::Wall, Way::Stroke},
    {L"Walls", L"Plaster", L"Paint catches on it in patches.", GrainField,
     [] { grain({.bias = 0.65f, .scale = 24, .fractality = 0.5f}); }, Place::Wall, Way::Cover},
    {L"Walls", L"Weathered", L"Old paint that has come off.", GrainField,
     [] { grain({.invert = true, .bias = 0.45f, .scale = 40, .fractality = 0.3f}); }, Place::Wall,
     Way::Cover},
    {L"The picture", L"Light places", L"Paints where the picture is light.", GrainField,
     [] { grain({.type = GrainSettings::Rgb}); }, Place::Plant, Way::Cover},
    {L"The picture", L"Dark places", L"Paints where the picture is dark.", GrainField,
     [] { grain({.type = GrainSettings::Rgb, .invert = true}); }, Place::Plant, Way::Cover},
};

}  // namespace

// The view points to a static array, so it stays valid for the whole run and the caller owns
// nothing. The folder is copied; a second call changes it for views handed out earlier too, as all
// of them share the same rows.
std::span<const FirstStyle> FirstStyles(const std::filesystem::path& itsPictures) {
    pictures = itsPictures;
    return styles;
}
