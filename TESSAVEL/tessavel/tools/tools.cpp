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
    {PanelIndex::Brush, New<SetBrush>},
    {PanelIndex::Stamp, New<SetStamp>},
    {PanelIndex::Pen, New<SetPen>},
    {PanelIndex::Fill, New<SetFill>},
    {PanelIndex::MultiFill, New<SetMultiFill>},
    {PanelIndex::Cutout, New<SetCutout>},
    {PanelIndex::Painter, New<SetPainter>},
    {PanelIndex::Light, New<SetLight>},
    {PanelIndex::MultiCutout, New<SetMultiCutout>},
    {PanelIndex::Matte, New<SetMatte>},
    {PanelIndex::Paint, New<SetPaint>},
    {PanelIndex::Edge, New<SetEdge>},
    {PanelIndex::Construct, New<SetConstruct>},
    {PanelIndex::Restore, New<SetRestore>},
    {PanelIndex::Filter, New<SetFilter>},
    {PanelIndex::Water, New<SetWater>},
    {PanelIndex::Fog, New<SetFog>},
    {PanelIndex::Grain, New<SetGrain>},
    {PanelIndex::Texture, New<SetTexture>},
};

}  // namespace

std::span<const PanelRow> PanelRows() { return panels; }
