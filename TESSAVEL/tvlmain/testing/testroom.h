#pragma once

#include <algorithm>
#include <cmath>

#include "tvlmain/testing/testdocument.h"
#include "zuvcore/angle.h"
#include "zuvcore/units.h"
#include "zuvvumo/tilebitmapaccess.h"
#include "zuvvumo/worldplane.h"

// What the room is seen through.
struct RoomCamera {
    CameraKind kind = CameraKind::Perspective;
    int width = 640, height = 480;  // a cube map takes 6 faces of that height
    double farDepth = 20000;
    double turned = 0;  // degrees to the left
};

// Makes the document a white picture of a corner in a room: a floor at z = 0 and two walls, at x = 0 and y =
// 0, seen from (-3, -4, 1.7) metres. World units are millimetres.
inline void MakeRoom(VumoDocument& document, const RoomCamera& room) {
    const bool cubeMap = room.kind == CameraKind::CubeMap;
    const int width = cubeMap ? 6 * room.height : room.width, height = room.height;
    document.createNew(
        BlankParams(width, height, cubeMap ? NewDocumentParams::CubeMap : NewDocumentParams::Plan));

    ProjectionParams camera = document.camera;
    camera.kind = room.kind;
    camera.eye = {-3000, -4000, 1700};
    const Zuv::Angle turned = Zuv::Angle::fromDegrees(room.turned);
    camera.viewDirection = Zuv::Vector<3>{3 * turned.cos() - 4 * turned.sin(),
                                          4 * turned.cos() + 3 * turned.sin(), cubeMap ? 0 : -1.0}
                               .unit();
    camera.viewXAxis = camera.viewDirection.cross({0, 0, 1}).unit();
    camera.viewYAxis = camera.viewXAxis.cross(camera.viewDirection);
    // Wide enough to see floor and walls; a parallel camera looks at 6 metres.
    const double half = room.kind == CameraKind::Parallel ? 3000 : 0.8, up = half * height / width;
    camera.windowMinimum = cubeMap ? Zuv::Point<3>{-1, 1, 1} : Zuv::Point<3>{-half, up, 1};
    camera.windowMaximum = cubeMap ? Zuv::Point<3>{1, -1, 1} : Zuv::Point<3>{half, -up, 1};
    camera.projectionDirection = {0, 0, 1};
    camera.nearDepth = 100;
    camera.farDepth = room.farDepth;
    camera.lengthUnit = Zuv::Millimetre;
    document.setProjectionParams(camera);
    document.computePicturePlane();

    const WorldPlane planes[] = {{Zuv::Plane({0, 0, 1}, {0, 0, 0}), document, 0},
                                 {Zuv::Plane({1, 0, 0}, {0, 0, 0}), document, 0},
                                 {Zuv::Plane({0, 1, 0}, {0, 0, 0}), document, 0}};
    TileBitmapAccess<std::uint32_t> depths(document.baseDepth);
    TileBitmapAccess<RgbaPixel> colours(document.baseColour);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            std::uint32_t nearest = NoDepth;
            for (const WorldPlane& plane : planes)
                if (std::uint32_t depth; plane.depthAt(depth, x, y)) nearest = std::min(nearest, depth);
            depths.write(x, y, nearest);
            colours.write(x, y, {255, 255, 255, 255});
        }
    document.layers.clear();
    document.prepareForEditing();
}
