/*
 * Turns boxes and balls into meshes of flat faces, whose corner numbers are places in the list of
 * points plus one. A ball becomes rings of points between two poles.
 */
#include "meshes.h"

#include <cmath>
#include <numbers>

namespace SampleRoom {

Mesh MeshOf(const Box& box) {
    Mesh mesh;
    for (int i = 0; i < 8; ++i) mesh.points.push_back(box.extent.corner(i));
    // Tied to the order of Extent's corner(i): 1, 3, 4, 2 are i = 0, 2, 3, 1, those without bit 4.
    mesh.faces = {{1, 3, 4, 2}, {5, 6, 8, 7}, {1, 2, 6, 5}, {3, 7, 8, 4}, {1, 5, 7, 3}, {2, 4, 8, 6}};
    return mesh;
}

// Its corners lie as far outside the ball as the middles of its sides lie inside.
Mesh MeshOf(const Ball& ball) {
    constexpr int around = 24, up = 12;
    const double step = std::numbers::pi / up, middle = std::pow(std::cos(step / 2), 2);
    // With steps of 15 degrees middle is 0.983, so the radius grows by about 0.9%.
    const double radius = ball.radius / ((1 + middle) / 2);
    Mesh mesh;
    mesh.points.push_back(ball.centre - Vector<3>{0, 0, radius});
    for (int j = 1; j < up; ++j)
        for (int i = 0; i < around; ++i) {
            const double turn = i * step, rise = j * step - std::numbers::pi / 2;
            mesh.points.push_back(ball.centre + Vector<3>{std::cos(turn) * std::cos(rise),
                                                          std::sin(turn) * std::cos(rise), std::sin(rise)} *
                                                    radius);
        }
    mesh.points.push_back(ball.centre + Vector<3>{0, 0, radius});
    const int top = int(mesh.points.size());
    for (int i = 0; i < around; ++i) {
        // Point 1 is the lower pole, so ring 0 starts at 2. The remainder closes the ring: place
        // 24 is place 0 again.
        const auto at = [&](int ring, int place) { return 2 + ring * around + place % around; };
        mesh.faces.push_back({1, at(0, i + 1), at(0, i)});
        for (int j = 0; j + 2 < up; ++j)
            mesh.faces.push_back({at(j, i), at(j, i + 1), at(j + 1, i + 1), at(j + 1, i)});
        mesh.faces.push_back({top, at(up - 2, i), at(up - 2, i + 1)});
    }
    return mesh;
}

}  // namespace SampleRoom
