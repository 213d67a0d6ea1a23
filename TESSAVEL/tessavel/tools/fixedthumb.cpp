/*
 * Draws the icon of the current tool or effect on white. The icon is looked up while drawing and
 * kept until the toolbox shows another tool or effect.
 */
#include "tessavel/tools/fixedthumb.h"

#include "platform/context.h"
#include "platform/eventkinds.h"
#include "tvlmain/styles/stylethumb.h"
#include "tvlmain/toolboxstate.h"

using namespace Platform;

FixedThumb::FixedThumb(Object made) : ZuvHIObject(made) {
    const EventKind kinds[] = {Events::ControlDraw};
    addEventTypes(kinds);
}

bool FixedThumb::isFor(ToolMode tool, EffectType effect) {
    if (effect != EffectType::Paint) return true;
    // A tool that isn't in the table counts like one without an icon.
    const ToolRow* row = FindTool(tool);
    return row && row->icon;
}

Status FixedThumb::handleEvent(HandlerCall&, const Event& event) {
    Context* context = event.valueOr(Params::DrawContext, nullptr);
    if (!context) return EventNotHandled;
    const ToolboxState& toolbox = Toolbox();
    // If no icon was found, the lookup is tried again at the next drawing.
    if (!icon || toolbox.toolMode != tool || toolbox.effectType != effect) {
        tool = toolbox.toolMode;
        effect = toolbox.effectType;
        ThumbInfo info;
        auto thumb = effect == EffectType::Paint ? ToolIcon(tool, info) : EffectIcon(effect, info);
        // Stands in when the tool or effect has no thumbnail of its own.
        if (!thumb) thumb = DefaultStyleThumb(info);
        icon = thumb ? thumb->image() : Image();
    }
    const Rect bounds = view().bounds();
    context->setFillColour(Colour(1, 1, 1));
    context->fillRect(bounds);
    if (icon) context->drawImage(bounds, icon);
    return NoError;
}
