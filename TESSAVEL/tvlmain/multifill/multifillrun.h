#pragma once

#include "tvlmain/multifill/multifillstyles.h"
#include "zuvvumo/strokepoint.h"

class ToolsKept;
class VumoDocument;
class VumoViewBase;

// Does what the styles of the list say, at the point. Tools, undo buffer and views are as before when it
// ends, however it does.
class MultiFillRun {
public:
    MultiFillRun(VumoDocument& itsDocument, VumoViewBase& itsView, const StrokePoint& at)
        : document(itsDocument), view(itsView), point(at) {}

    // False when the user has ended it.
    bool apply(const MultiFillList& list, bool suspendsDrawing);

private:
    bool applyAll(const MultiFillList& list, const ToolsKept& tools);
    void apply(TsvStyle& style, const ToolsKept& tools);
    void paint(TsvStyle& style);
    void replay(const std::vector<StrokeRecord>& strokes);
    bool goesOn(int left);

    VumoDocument& document;
    VumoViewBase& view;
    const StrokePoint point;
    bool leftOut = false;  // styles whose tool the program doesn't have
};

// The document operation that a command style stands for (multifillcommands.cpp).
void DoStyleCommand(const TsvStyle& style, VumoDocument& document, PixelPoint at);
