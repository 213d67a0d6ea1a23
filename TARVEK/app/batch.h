#pragma once

#include <filesystem>
#include <string>

#include "tarvek/view/scene.h"

class CTarvekDoc;

// What the command line asks for:
//
//     tarvek [-quit] [-shadows] [-smooth] [MODEL [VIEW [WIDTH HEIGHT [OUTPUT]]]]
//
// VIEW is one that the model names. OUTPUT is a depth image of it.
struct BatchRequest {
    std::filesystem::path model, output;
    std::wstring viewName;
    PictureSize size{0, 0};  // 0 when none is given
    bool quits = false, shadows = false, smooth = false;

    // Nothing when there are words that make no sense: then the program starts as usual. With -quit it ends.
    static BatchRequest read(int argc, const char* const* argv);

    bool rendersUnseen() const { return quits && !model.empty() && !output.empty(); }
    // Than that the model opens.
    bool asksForMore() const {
        return !viewName.empty() || !output.empty() || size.width > 0 || quits || shadows || smooth;
    }
};

// Shows the model as asked. False when that failed, which the user hears.
bool ApplyBatch(const BatchRequest& request, CTarvekDoc& document);

// All of it without a window, beside a viewer that may be running. Errors go to the standard error output.
// The program's exit code.
int RenderUnseen(const BatchRequest& request);
