/*
 * Draws the outline of a shape while it is being dragged. At each drawing, draw builds the figure
 * anew from the kept place to the mouse, then outlines it and, if there is one, its hole. Figures
 * in the world go out as 3D lines or curves, those on the picture as pixels counted from the start
 * of the drag. Both ways read the same two tables of corners and curve points, which the figure
 * turns into places.
 */
#include "tvlmain/shape/shapepc.h"

#include <array>
#include <span>
#include <vector>

#include "platform/input.h"
#include "tvlmain/document/document.h"
#include "tvlmain/program.h"
#include "zuvcore/rounding.h"

namespace {

// In parts of the sides.
constexpr Zuv::Point<2> rectangle[] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}, {0, 0}};
// Four curves, each from the middle of one side to that of the next, with two points between that bend it.
constexpr Zuv::Point<2> ellipse[] = {{1, 0.5},   {1, 0.775}, {0.775, 1}, {0.5, 1},   {0.225, 1},
                                     {0, 0.775}, {0, 0.5},   {0, 0.225}, {0.225, 0}, {0.5, 0},
                                     {0.775, 0}, {1, 0.225}, {1, 0.5}};

void drawInWorld(Platform::Context& context, const ShapeFigure& figure, VumoViewBase& view) {
    const auto at = [&](const Zuv::Point<2>& part) { return figure.at(part.x, part.y); };
    if (figure.kind == ShapeSettings::Rectangle) {
        for (std::size_t i = 0; i + 1 < std::size(rectangle); ++i)
            view.drawLine3d(context, at(rectangle[i]), at(rectangle[i + 1]));
        return;
    }
    // Neighbouring curves share an end, so the step is 3 for four points: the 13 points give
    // curves that start at 0, 3, 6 and 9.
    for (std::size_t i = 0; i + 3 < std::size(ellipse); i += 3)
        view.drawBezier3d(context,
                          {at(ellipse[i]), at(ellipse[i + 1]), at(ellipse[i + 2]), at(ellipse[i + 3])});
}

void drawOnPicture(Platform::Context& context, const ShapeFigure& figure, PixelPoint start,
                   VumoViewBase& view) {
    const bool isRectangle = figure.kind == ShapeSettings::Rectangle;
    // Its sides run between pixels: the outline shows the last ones inside.
    const auto inside = [](double part) { return 0.5 + (part - 0.5) * (1 - 1e-6); };
    std::vector<PixelPoint> points;
    for (const Zuv::Point<2>& part : isRectangle ? std::span<const Zuv::Point<2>>(rectangle) : ellipse) {
        const Zuv::Point<3> at = figure.at(inside(part.x), inside(part.y));
        // The points are offsets from start, which the view is handed beside them.
        points.push_back({Zuv::RoundToPixel(at.x - start.x), Zuv::RoundToPixel(at.y - start.y)});
    }
    if (isRectangle)
        view.drawPolylines(context, start, {points});
    else
        view.drawBezierChain(context, start, points);
}

}  // namespace

ShapePC::ShapePC(const VumoDocument& document, const ShapePlace& itsPlace, const ShapeSettings& itsSettings)
    : document_(document.serialNumber), place_(itsPlace), settings_(itsSettings) {}

void ShapePC::draw(Platform::Context& context, PixelPoint mouse, VumoViewBase& view) {
    if (view.document().serialNumber != document_) return;
    // Read at each drawing, so that the outline follows Shift as it is pressed or let go.
    const bool hasEqualSides = Platform::currentModifiers() & (Platform::ShiftKey | Platform::RightShiftKey);
    const ShapeFigure figure = place_.figureTo(mouse, settings_, hasEqualSides);
    for (const auto& outline : {std::optional(figure), figure.hole()}) {
        if (!outline) continue;
        if (outline->isInWorld)
            drawInWorld(context, *outline, view);
        else
            drawOnPicture(context, *outline, place_.start(), view);
    }
}
