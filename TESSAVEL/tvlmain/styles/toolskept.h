#pragma once

#include "tvlmain/styles/stylelib.h"

// The toolbox and all tools as they are now, for as long as others are loaded; then they come back. Of
// several that nest, the outermost counts.
class ToolsKept {
public:
    ToolsKept();
    ~ToolsKept();
    ToolsKept(const ToolsKept&) = delete;
    ToolsKept& operator=(const ToolsKept&) = delete;

private:
    Zuv::Handle<StyleLib> library_;
    Zuv::Handle<TsvStyle> style_;
};

// Saves them into the style without the pictures that would show it.
void SaveToolsWithoutPictures(TsvStyle& style);
