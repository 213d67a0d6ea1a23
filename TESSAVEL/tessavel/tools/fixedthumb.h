#pragma once

#include "platform/image.h"
#include "toolkit/zuvhiobject.h"
#include "tvlmain/tools.h"

// A view with the icon of the tool or effect in use, beside the controls of its toolbar.
class FixedThumb : public ZuvHIObject {
public:
    static constexpr const char* ClassId = "tessavel.toolthumb";
    explicit FixedThumb(Platform::Object made);

    // Tools without an icon of their own show what they paint elsewhere.
    static bool isFor(ToolMode tool, EffectType effect);

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;

    ToolMode tool = ToolMode::None;
    EffectType effect = EffectType::None;
    Platform::Image icon;
};
