/*
 * Lists the settings panels, each with its place, the tool or effect it belongs to and a function
 * that makes it. The table is constant and holds functions rather than panels, so nothing is built
 * until CreateToolPanels calls them row by row. Matte, Fog, Grain and Texture have neither tool
 * nor effect and are found by their index alone.
 */
#include "tessavel/tools/tools.h"

#include "tessavel/tools/brush/setbrush.h"
#include "tessavel/tools/construct/setconstruct.h"
#include "tessavel/tools/cutout/setcutout.h"
#include "tessavel/tools/edge/setedge.h"
#include "tessavel/tools/fade/setfade.h"
#include "tessavel/tools/fill/setfill.h"
#include "tessavel/tools/filter/setfilter.h"
#include "tessavel/tools/grain/setgrain.h"
#include "tessavel/tools/light/setlight.h"
#include "tessavel/tools/matte/setmatte.h"
#include "tessavel/tools/multicutout/setmulticutout.h"
#include "tessavel/tools/multifill/setmultifill.h"
#include "tessavel/tools/paint/setpaint.h"
#include "tessavel/tools/painter/setpainter.h"
#include "tessavel/tools/pen/setpen.h"
#include "tessavel/tools/restore/setrestore.h"
#include "tessavel/tools/stamp/setstamp.h"
#include "tessavel/tools/texture/settexture.h"
#include "tessavel/tools/water/setwater.h"

namespace {

// Gives each panel class a plain function with the same signature, which a constant table can
// hold; a constructor's address can't be taken.
template <class Panel>
std::unique_ptr<CToolUI> New() {
    return std::make_unique<Panel>();
}

// In the order in which they are made.
constexpr PanelRow panels[] = {
    {PanelIndex::Brush, ToolMode::Brush, EffectType::None, New<SetBrush>},
    {PanelIndex::Stamp, ToolMode::Stamp, EffectType::None, New<SetStamp>},
    {PanelIndex::Pen, ToolMode::Pen, EffectType::None, New<SetPen>},
    {PanelIndex::Fill, ToolMode::Fill, EffectType::None, New<SetFill>},
    {PanelIndex::MultiFill, ToolMode::MultiFill, EffectType::None, New<SetMultiFill>},
    {PanelIndex::Cutout, ToolMode::Cutout, EffectType::None, New<SetCutout>},
    {PanelIndex::Painter, ToolMode::Painter, EffectType::None, New<SetPainter>},
    {PanelIndex::Light, ToolMode::Light, EffectType::None, New<SetLight>},
    {PanelIndex::MultiCutout, ToolMode::MultiCutout, EffectType::None, New<SetMultiCutout>},
    {PanelIndex::Matte, ToolMode::None, EffectType::None, New<SetMatte>},
    {PanelIndex::Paint, ToolMode::None, EffectType::Paint, New<SetPaint>},
    {PanelIndex::Edge, ToolMode::None, EffectType::Edge, New<SetEdge>},
    {PanelIndex::Construct, ToolMode::None, EffectType::Construct, New<SetConstruct>},
    {PanelIndex::Restore, ToolMode::None, EffectType::Restore, New<SetRestore>},
    {PanelIndex::Filter, ToolMode::None, EffectType::Filter, New<SetFilter>},
    {PanelIndex::Water, ToolMode::None, EffectType::Water, New<SetWater>},
    {PanelIndex::Fog, ToolMode::None, EffectType::None, New<SetFog>},
    {PanelIndex::Grain, ToolMode::None, EffectType::None, New<SetGrain>},
    {PanelIndex::Texture, ToolMode::None, EffectType::None, New<SetTexture>},
};

}  // namespace

// A row's position is not its PanelIndex: Brush is row 0 but has index 11, so go by row.index. The
// registry takes its number of slots from this span, so each PanelIndex needs exactly one row.
// There are 19 of both; with one row fewer, MultiCutout at index 18 would lie beyond the last
// slot.
std::span<const PanelRow> PanelRows() { return panels; }
