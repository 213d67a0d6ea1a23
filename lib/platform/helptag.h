#pragma once

#include <functional>
#include <string>

#include "platform/menu.h"
#include "platform/view.h"

namespace Platform {

// What a small yellow tag says when the mouse rests on something; the long form while the user holds the
// Command key.
struct HelpContent {
    std::wstring text, extended;
    // The text ends with the key that the menus have for this command, as it is when the tag shows.
    Code keyOf = 0;

    bool empty() const { return text.empty() && extended.empty(); }
    friend bool operator==(const HelpContent&, const HelpContent&) = default;
};

// Empty content means no tag, which is no error.
Status setHelp(View view, const HelpContent& help);
Status getHelp(View view, HelpContent& help);
// For a view that shows many things: asked when the mouse rests at a point of it. The tag goes when the mouse
// leaves the rectangle, at first the whole view.
Status setHelp(View view, std::function<HelpContent(Point where, Rect& about)> helpAt);
Status setHelp(MenuItem item, const HelpContent& help);

// Shows a tag below the rectangle of the workspace, left edges aligned, until it is hidden or another is
// shown.
void showHelpTag(const Rect& beside, const std::wstring& text);
void hideHelpTag();

}  // namespace Platform
