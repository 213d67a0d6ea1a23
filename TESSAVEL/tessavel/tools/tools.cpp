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

template <class Panel>
std::unique_ptr<CToolUI> New() {
    return std::make_unique<Panel>();
}

// In the order in which they are made.
constexpr PanelRow panels[] = {
    {PanelIndex::Brush, ToolMode::Brush, New<SetBrush>},
    {PanelIndex::Stamp, ToolMode::Stamp, New<SetStamp>},
    {PanelIndex::Pen, ToolMode::Pen, New<SetPen>},
    {PanelIndex::Fill, ToolMode::Fill, New<SetFill>},
    {PanelIndex::MultiFill, ToolMode::MultiFill, New<SetMultiFill>},
    {PanelIndex::Cutout, ToolMode::Cutout, New<SetCutout>},
    {PanelIndex::Painter, ToolMode::Painter, New<SetPainter>},
    {PanelIndex::Light, ToolMode::Light, New<SetLight>},
    {PanelIndex::MultiCutout, ToolMode::MultiCutout, New<SetMultiCutout>},
    {PanelIndex::Matte, ToolMode::None, New<SetMatte>},
    {PanelIndex::Paint, ToolMode::None, New<SetPaint>},
    {PanelIndex::Edge, ToolMode::None, New<SetEdge>},
    {PanelIndex::Construct, ToolMode::None, New<SetConstruct>},
    {PanelIndex::Restore, ToolMode::None, New<SetRestore>},
    {PanelIndex::Filter, ToolMode::None, New<SetFilter>},
    {PanelIndex::Water, ToolMode::None, New<SetWater>},
    {PanelIndex::Fog, ToolMode::None, New<SetFog>},
    {PanelIndex::Grain, ToolMode::None, New<SetGrain>},
    {PanelIndex::Texture, ToolMode::None, New<SetTexture>},
};

}  // namespace

std::span<const PanelRow> PanelRows() { return panels; }
