/*
 * Checks the planes and frames that are worked out from a document's depth codes. The base picture
 * is filled with the depths of a known plane, so what is found at a pixel can be compared with the
 * plane that went in. The tests then disturb single pixels, compare whole rows with single
 * queries, and ask where there is no depth. The last ones try cameras with an empty depth range or
 * with values that aren't usable numbers.
 */
#include <gtest/gtest.h>

#include "tvlmain/cutout/floatingcutout.h"
#include "tvlmain/document/surfacequeries.h"
#include "tvlmain/testing/testdocument.h"
#include "zuvvumo/testing/testframe.h"
#include "zuvvumo/worldplane.h"

using Zuv::Plane;
using Zuv::Vector;

namespace {

// A document whose camera looks at one plane of the world, which ends where its material does.
class SeenPlane : public TestDocument {
public:
    // The camera and the picture plane have to be set before the world plane is built, because
    // that computes its depths from this document. With farDepth at 1001 the range is the 1000
    // that the tolerance test reckons with.
    SeenPlane(CameraKind kind, int width, int height, const Plane& world) {
        createNew(BlankParams(width, height));
        ProjectionParams params = TestCamera(kind);
        params.farDepth = 1001;
        setProjectionParams(params);
        computePicturePlane();
        const WorldPlane seen(world, *this, 0);
        TileHandle holder;
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x) {
                std::uint32_t code = NoDepth;
                // Sets the code again on failure, so that nothing depthAt may have left in it gets
                // into the picture.
                if (!seen.depthAt(code, x, y)) code = NoDepth;
                *baseDepth->pixelForWrite(x, y, holder) = code;
            }
    }
    void setDepth(int x, int y, std::uint32_t code) {
        TileHandle holder;
        *baseDepth->pixelForWrite(x, y, holder) = code;
    }
    void setMaterial(int x, int y, std::uint16_t id) {
        TileHandle holder;
        *baseMaterial->pixelForWrite(x, y, holder) = id;
    }
};

// A wall behind the camera's view direction, slightly turned and tilted.
const Plane Wall({0.3, -1, 0.2}, {10, 60, 30});

// The angle between two planes in radians, whichever way their normals face. Rounding can bring
// the product slightly above 1, where acos would give NaN, hence the limit.
double Turned(const Plane& plane, const Plane& expected) {
    return std::acos(std::min(1.0, std::abs(dot(plane.normal(), expected.normal()))));
}

}  // namespace

TEST(Surface, IsFoundUnderEveryPixel) {
    const struct {
        CameraKind kind;
        int width, height;
    } cases[] = {
        {CameraKind::Perspective, 20, 12}, {CameraKind::Parallel, 20, 12}, {CameraKind::CubeMap, 96, 16}};
    for (const auto& c : cases) {
        SeenPlane document(c.kind, c.width, c.height, Wall);
        // A side of 0 means that no pixel has been seen yet. The first one sets it to 1 or -1, and
        // the rest have to agree.
        int seen = 0, side = 0;
        for (int y = 0; y < c.height; ++y)
            for (int x = 0; x < c.width; ++x) {
                if (document.baseDepthAt(x, y) == NoDepth) continue;
                ++seen;
                SCOPED_TRACE(testing::Message() << int(c.kind) << ": " << x << ", " << y);
                const Plane fitted = document.fittedPlaneAt(x, y, true),
                            refined = document.surfacePlaneAt(x, y, nullptr, true);
                ASSERT_LT(Turned(fitted, Wall), 1e-3);
                ASSERT_LT(Turned(refined, Wall), 1e-3);
                ASSERT_NEAR(Wall.distance(refined.point()), 0, 1e-3);
                // All face the same way.
                const int thisSide = dot(fitted.normal(), Wall.normal()) > 0 ? 1 : -1;
                ASSERT_EQ(thisSide, side ? side : thisSide);
                ASSERT_GT(dot(refined.normal(), fitted.normal()), 0);
                side = thisSide;
            }
        // At least a quarter of the pixels must show the wall, or the loop could pass by skipping
        // nearly all of them: more than 60 of 240, for instance.
        EXPECT_GT(seen, c.width * c.height / 4);
    }
}

TEST(Surface, NeighboursOfAnotherSurfaceDontCount) {
    SeenPlane document(CameraKind::Parallel, 20, 12, Wall);
    // Depths more than half the range apart: no 32-bit difference may wrap.
    document.setDepth(4, 5, 100);
    // Ten codes off is still the same surface. The plane has to go through this moved pixel, the
    // centre and the one below, while the left and upper neighbours are left out.
    document.setDepth(6, 5, document.baseDepthAt(5, 5) + 10);
    document.setDepth(5, 4, NoDepth);
    const auto fitted = document.fittedPlaneAt(5, 5, true);
    const auto here = document.pixelToWorld(5, 5, document.baseDepthAt(5, 5));
    const auto right = document.pixelToWorld(6, 5, document.baseDepthAt(6, 5));
    const auto lower = document.pixelToWorld(5, 6, document.baseDepthAt(5, 6));
    for (const auto& point : {here, right, lower}) EXPECT_NEAR(fitted.distance(point), 0, 1e-6);

    // A pixel alone with its material keeps the plane through its neighbours.
    document.setMaterial(15, 5, 3);
    EXPECT_EQ(document.surfacePlaneAt(15, 5, nullptr, true).normal(),
              document.fittedPlaneAt(15, 5, true).normal());
}

TEST(Surface, IsTheSameForARowAsForEachOfItsPixels) {
    for (const CameraKind kind : {CameraKind::Perspective, CameraKind::CubeMap}) {
        // 840 by 140 is six faces of 140, so the size suits a cube map too. The normals are
        // compared exactly, since a row that is computed at once must not differ from its single
        // pixels even by rounding.
        SeenPlane document(kind, 840, 140, Wall);
        for (int y = 0; y < document.height(); ++y) {
            std::vector<Plane> row(std::size_t(document.width()));
            FittedPlanesWhenStrokeBegan(document, 0, y, row);
            for (int x = 0; x < document.width(); ++x)
                ASSERT_EQ(row[std::size_t(x)].normal(), FittedPlaneWhenStrokeBegan(document, x, y).normal())
                    << int(kind) << ": " << x << ", " << y;
        }
    }
}

TEST(Surface, ThereIsAPlaneWithoutDepth) {
    for (const CameraKind kind : {CameraKind::Perspective, CameraKind::CubeMap}) {
        SeenPlane document(kind, 96, 16, Wall);
        document.setDepth(8, 3, NoDepth);
        bool noDepth = false;
        const Plane plane = document.surfacePlaneAt(8, 3, &noDepth, true);
        EXPECT_TRUE(noDepth);
        EXPECT_NEAR(plane.distance(document.pixelToWorld(8, 3, NoDepth)), 0, 1e-3);
        // The flag is still true from the call before, so this also shows that a pixel with depth
        // clears it.
        document.surfacePlaneAt(9, 3, &noDepth, true);
        EXPECT_FALSE(noDepth);
    }
    TestDocument unmade;
    // Without a picture there is no camera to compute with, and the answer is the origin.
    EXPECT_EQ(unmade.pixelToWorld(3, 4, 5), Zuv::Point<3>());
}

TEST(Surface, FramesLieAsAsked) {
    const Plane floor({0, 0, 1}, {0, 0, 0}), wall({0, -1, 0}, {10, 60, 30});
    const auto frameOn = [](const Plane& surface, const SurfaceFrameOptions& options,
                            bool keepVInSurface = false) {
        SeenPlane document(CameraKind::Perspective, 20, 12, surface);
        // Drops the layer made with the document, so that preparing for editing makes one from the
        // depths of the surface.
        document.layers.clear();
        document.prepareForEditing();  // the layer takes the new depths
        return document.surfaceFrameAt({10, 11}, options, keepVInSurface, nullptr);
    };
    const SurfaceFrame onFloor = frameOn(floor, {.level = true});
    EXPECT_NEAR(std::abs(onFloor.normal.z), 1, 1e-6);
    const SurfaceFrame onWall = frameOn(wall, {.level = true});
    EXPECT_NEAR(std::abs(onWall.u.x), 1, 1e-6);
    // On an upright wall v points straight down, and u runs level along it.
    EXPECT_EQ(onWall.v, (Vector<3>{0, 0, -1}));
    EXPECT_NEAR(onWall.origin.y, 60, 1e-3);

    const SurfaceFrame fixed = frameOn(wall, {.fixedAxes = true, .normalAsV = true});
    EXPECT_EQ(fixed.u, (Vector<3>{1, 0, 0}));
    // With normalAsV, v stands out from the floor. Asking to keep v in the surface overrides that,
    // and v becomes perpendicular to the normal.
    const SurfaceFrame standing = frameOn(floor, {.normalAsV = true}),
                       lying = frameOn(floor, {.normalAsV = true}, true);
    EXPECT_EQ(standing.v, standing.normal);
    EXPECT_NEAR(dot(lying.v, lying.normal), 0, 1e-9);
    for (const SurfaceFrame& frame : {onFloor, onWall, standing, lying})
        EXPECT_NEAR((frame.w - frame.u.cross(frame.v)).length(), 0, 1e-9);
}

TEST(Surface, DepthToleranceGrowsWithThePixels) {
    // The expected tolerance is a twentieth of a pixel's diagonal, in depth codes: 0.05 * 0.02 *
    // 1.414 is about 0.00141, which makes about 6074 codes.
    SeenPlane document(CameraKind::Parallel, 101, 101, Wall);
    // A pixel is 0.02 wide and high; a depth code is 1000 / 4294967294.
    EXPECT_NEAR(document.computeDepthTolerance(), 0.05 * 0.02 * std::sqrt(2) * 4294967294 / 1000, 1);
    // Leaves a depth range of zero, by which a code's length can't be divided. The call just has
    // to return; its result isn't checked.
    document.camera.farDepth = document.camera.nearDepth;
    document.setProjectionParams(document.camera);
    document.computeDepthTolerance();
}

// Cameras come from files, and may hold anything.
TEST(Surface, CamerasThatArentNumbersDoNoHarm) {
    for (const CameraKind kind :
         {CameraKind::Perspective, CameraKind::Parallel, CameraKind::CubeMap, CameraKind(77)})
        for (const double value : {std::nan(""), HUGE_VAL, 0.0}) {
            // The document is made with a usable camera and gets the bad values afterwards, as the
            // depths couldn't be computed otherwise.
            SeenPlane document(kind, 96, 16, Wall);
            ProjectionParams params = document.camera;
            params.eye.x = params.windowMinimum.x = params.farDepth = value;
            params.viewDirection = {value, value, value};
            document.setProjectionParams(params);
            document.computePicturePlane();
            document.layers.clear();
            document.prepareForEditing();
            // Two opposite corners and a pixel between them. The results may be anything, so
            // nothing is compared.
            for (const PixelPoint p : {PixelPoint{0, 0}, {95, 15}, {40, 8}}) {
                document.surfacePlaneAt(p.x, p.y);
                document.surfaceFrameAt(p, {.level = true}, false, nullptr);
            }
            // Adding 6 and 1 turns 96 by 16 into 102 by 17, which is six square faces again, so a
            // cube map can accept it as well.
            EXPECT_EQ(document.extendCanvas(0, 6, 0, 1), 0);
        }
}
