#pragma once

#include <string>

class TsvStyle;

// Each fills a new, empty style with a tool that uses the file, with the tool's other settings as they are at
// first. The tools are left holding the style (see ToolsKept). False when the file can't be read: the style
// is of no use then. Sizes are in millimetres.

// mapping: the place of the texture's mode in its list; measure: 0 for the width, 1 for the height.
bool MakeTextureStyle(TsvStyle& style, const std::wstring& path, int mapping, int measure, double size);

struct CutoutStyleOptions {
    enum Orientation : int { FacesViewer, OnSurface };
    int orientation = FacesViewer;
    bool vertical = true;
    // Of what the size is: CutoutSettings::Measure. Files that tell their own size keep it.
    int pictureMeasure = 0;
    double pictureSize = 1000;
    int modelMeasure = 3;
    double modelSize = 1;
};
bool MakeCutoutStyle(TsvStyle& style, const std::wstring& path, const CutoutStyleOptions& options);

bool MakeBrushStyle(TsvStyle& style, const std::wstring& path);
bool MakeGrainStyle(TsvStyle& style, const std::wstring& path);
