#pragma once

#include "tvlmain/programpart.h"

// The handles of a texture that lies in the picture. While they show, undo takes back what they have changed.
class TextureHandles : public ProgramPart<TextureHandles> {
public:
    virtual bool areShown() { return false; }
    virtual bool canUndo() { return false; }
    virtual void undo() {}
    // The next stroke will be made with something else. The one that they belong to must stay as it is.
    virtual void toolsChange() {}
};
