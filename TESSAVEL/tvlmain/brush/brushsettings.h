#pragma once

#include <string>
#include <vector>

#include "tvlmain/brush/markdynamics.h"
#include "tvlmain/brush/multimarksettings.h"
#include "tvlmain/texture/rastertexture.h"
#include "zuvcore/geometry.h"
#include "zuvcore/handle.h"

// The flat kinds are sized in pixels; those from RoundBrush3d on in millimetres, and lie on the surfaces in
// the picture.
enum BrushKind : int {
    RoundBrush,
    RectangularBrush,
    ImageBrush,
    MultiImageBrush,
    BristleBrush,
    RoundBrush3d,
    RectangularBrush3d,
    ImageBrush3d,
    MultiImageBrush3d
};
constexpr bool IsSurfaceBrush(int kind) { return kind >= RoundBrush3d; }
constexpr bool IsImageBrush(int kind) { return kind == ImageBrush || kind == ImageBrush3d; }
constexpr bool IsMultiImageBrush(int kind) { return kind == MultiImageBrush || kind == MultiImageBrush3d; }

constexpr bool IsRectangularBrush(int kind) { return kind == RectangularBrush || kind == RectangularBrush3d; }

constexpr double LeastModelSize = 0.001, LargestModelSize = 999999986991104.0;  // in millimetres
constexpr double LeastMarkScale = 0.01, LargestMarkScale = 10;
constexpr double NarrowestMark = 0.01;  // its aspect

// All that a brush is: what the brush panel and the stamp panel edit and store.
struct BrushSettings : MarkDynamics {
    int type = RoundBrush;

    int size = 40;              // diameter, side or, for an image, diagonal: in pixels
    double sizeDocPercent = 0;  // the size in percent of the document's width; 0: size counts
    double modelSize = 1000;    // the size of the surface kinds, in millimetres

    bool spaced = false;      // marks lie apart by spacing,
    double spacing = 0.25;    // in sizes of the mark
    bool continuous = false;  // marks lie on every pixel of the way. Neither: where the mouse was seen.
    bool follows = false;     // flat images turn with the stroke

    int constraintType = 0;  // a Constraint::Type, for as long as Shift is held
    Zuv::Vector<3> constraintAxis{0, 0, 1};
    bool vertical = false;  // surface kinds stand upright

    Zuv::Angle angle;
    double aspect = 1;  // of marks that aren't images

    enum Profile : int { Soft, Plateau, InvertedSoft, ProfileCount };
    int profileType = Soft;
    int hardness = 0;  // 0 to 100
    bool rect2Way = true;
    bool ramp = false;

    std::wstring filename;
    Zuv::Handle<RasterTexture> image;
    bool isUnread = false;        // the file, until the brush lays it
    double hookX = 0, hookY = 0;  // the image's pixel that lies on the stroke
    double rasterAspect = 1;

    std::vector<MultiMarkSettings> marks;
    double multiScale = 1;  // of all of them

    int bristles = 500;
    float bristlesPercent = 0;  // of the mark's area, from which the panel reckons bristles; 0: none

    // The same with every value in its range: style files may hold anything.
    BrushSettings withinLimits() const;
};

// What a new user paints with: marks lie close enough for a closed line, however quick the mouse is.
inline BrushSettings FirstBrush() {
    BrushSettings brush;
    brush.spaced = true;
    brush.spacing = 0.1;
    return brush;
}
