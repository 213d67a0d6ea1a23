/*
 * Tests pictures that are captured from a document: the reflection in its floor, and clones of its
 * surfaces. The room is coloured by a function of the world place alone, so a pixel's green tells
 * how high the place it shows lies. The tests work out by geometry which place a pixel ought to
 * show, and compare the height of that place with the colour that was painted or cloned. The
 * fixture builds the room anew for each camera and then paints on an empty layer, so that what a
 * stroke added can be told from the room.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <optional>

#include "tvlmain/testing/flatcutout.h"
#include "tvlmain/testing/testroom.h"
#include "tvlmain/texture/capturetexture.h"
#include "tvlmain/texture/tests/texturestrokes.h"

namespace {

// Each surface has a colour, and on the walls its places tell their height.
RgbaPixel colourOf(const Zuv::Point<3>& p) {
    // One step of green is 20 units of height: a place at 2000 has 100, and from 5100 up it stays
    // at 255.
    const auto height = std::uint8_t(std::clamp(p.z / 20, 0.0, 255.0));
    if (std::abs(p.z) < 20) return {0, 0, 0, 255};
    // The wall along x has y near 0 and gets the blue; the one along y gets the red. The other of
    // the two channels is 0, which tells walls from white or black.
    return std::abs(p.x) < std::abs(p.y) ? RgbaPixel{250, height, 0, 255} : RgbaPixel{0, height, 250, 255};
}

class Capturing : public TextureTools {
protected:
    // The colours come from the depth that is already in the document, so the room has to be made
    // before they are filled in. Pixels without depth stay clear.
    void makeRoom(const RoomCamera& camera) {
        if (document.width() != 0) document.reset();
        MakeRoom(document, camera);
        fill(document.baseColour, [&](int x, int y) {
            const std::uint32_t depth = document.baseDepthAt(x, y);
            return depth == NoDepth ? RgbaPixel{} : colourOf(document.pixelToWorld(x, y, depth));
        });
        useEmptyLayer();
    }
    std::optional<Zuv::Point<3>> seenAt(int x, int y) {
        const std::uint32_t depth = document.baseDepthAt(x, y);
        if (depth == NoDepth) return {};
        return document.pixelToWorld(x, y, depth);
    }
    // Climbs from near the lower border to the first pixel within one unit of the floor's height,
    // then goes 10 pixels on, away from the border. In a cube map the column is half the height,
    // not the middle of the whole width.
    PixelPoint somewhereOnFloor() {
        const int x = document.isCubeMap() ? document.height() / 2 : document.width() / 2;
        for (int y = document.height() - 5; y > 0; --y)
            if (const auto place = seenAt(x, y); place && std::abs(place->z) < 1) return {x, y - 10};
        return {};
    }
    // The place that a mirror on the floor shows there, if the picture has it well inside.
    std::optional<Zuv::Point<3>> reflectedAt(int x, int y) {
        const auto projection = document.projection();
        const auto place = seenAt(x, y);
        if (!place || std::abs(place->z) > 1) return {};
        const Zuv::Point<3> floor = *place;
        // Of unit length, so that way is a distance in the world. A level mirror only turns the
        // vertical part of the ray round.
        Zuv::Vector<3> ray = projection->viewingRay(x, y).unit();
        ray.z = -ray.z;
        double way = INFINITY;
        // The walls are the planes x = 0 and y = 0. From x = -1000 a ray with an x of 0.5 meets
        // its wall after 2000. Walls behind the ray give negative ways, and those within 100 are
        // left out too.
        for (const double toWall : {-floor.x / ray.x, -floor.y / ray.y})
            if (toWall > 100) way = std::min(way, toWall);
        const Zuv::Point<3> there = floor + ray * way;
        // Written with a negation so that it also refuses a way that is not a number. Places lower
        // than 100 are too near the edge between wall and floor to count.
        if (!(way < 1e6) || there.z < 100) return {};
        const Zuv::Point<3> pixel = projection->worldToPixel(there);
        const int px = int(std::lround(pixel.x)), py = int(std::lround(pixel.y));
        if (!document.tiles.contains(px - 3, py - 3) || !document.tiles.contains(px + 3, py + 3)) return {};
        const auto shown = seenAt(px, py);
        // The picture has to show that same place: another surface at the pixel would mean that
        // the wall is hidden from the camera there.
        return shown && shown->distance(there) < 100 ? std::optional(there) : std::nullopt;
    }
    static TextureSettings mirror(float uneven) {
        TextureSettings settings;
        settings.type = TextureSettings::Captured;
        settings.captureDist = uneven;
        return settings;
    }
    // The pixel picks the mirror's plane and is also where the stroke begins. The capture is taken
    // before the stroke changes the document.
    void paintReflection(PixelPoint at, float uneven, float strength = 1) {
        const TextureSettings settings = mirror(uneven);
        SetCurrentTextureTool(
            MakeTextureTool(settings, {.captured = CaptureTexture(document, at, settings)}));
        paint(Zuv::MakeHandle<CoverAll>(strength), {{at.x, at.y}});
    }
};

}  // namespace

// Where a ray that the floor throws back meets a wall in sight, the floor shows its colour: all over, also
// with ripples.
TEST_F(Capturing, FloorShowsTheWallsAboveIt) {
    for (const RoomCamera& camera :
         {RoomCamera{CameraKind::Perspective, 200, 160}, RoomCamera{CameraKind::Parallel, 200, 160},
          RoomCamera{CameraKind::CubeMap, 0, 120}})
        for (const float uneven : {0.0f, 0.125f}) {
            SCOPED_TRACE(testing::Message() << int(camera.kind) << ' ' << uneven);
            makeRoom(camera);
            paintReflection(somewhereOnFloor(), uneven);
            int seen = 0, holes = 0, wrong = 0, onWalls = 0;
            for (int y = 1; y < document.height() - 1; ++y)
                for (int x = 1; x < document.width() - 1; ++x) {
                    const auto place = seenAt(x, y);
                    if (!place) continue;
                    // Walls aren't part of the mirror, so the stroke must leave them clear
                    // although it covers everything.
                    if (place->z > 100) onWalls += painted(x, y).alpha > 128;
                    if (std::abs(place->z) > 1 || !reflectedAt(x, y)) continue;
                    ++seen;
                    const RgbaPixel is = painted(x, y);
                    holes += is.alpha == 0;
                    // What is seen there, or a little beside.
                    int lowest = 255, highest = 0;
                    // Ripples shift what is seen, so the range of allowed heights is taken from
                    // farther around. A neighbour that reflects no known place counts with the
                    // pixel's own green and doesn't widen the range.
                    const int around = uneven > 0 ? 6 : 2;
                    for (const auto& [dx, dy] : {PixelPoint{0, 0}, {1, 0}, {-1, 0}, {0, 1}, {0, -1}}) {
                        const auto near = reflectedAt(x + dx * around, y + dy * around);
                        const int height = near ? colourOf(*near).green : is.green;
                        lowest = std::min(lowest, height);
                        highest = std::max(highest, height);
                    }
                    // Two steps of green allow for 40 units of height beyond the range.
                    wrong += is.green < lowest - 2 || is.green > highest + 2;
                }
            // Makes sure that the counts below rest on enough pixels.
            EXPECT_GT(seen, 1000);
            EXPECT_EQ(holes, 0);
            EXPECT_EQ(onWalls, 0);
            EXPECT_LT(wrong, seen / 100);
        }
}

TEST_F(Capturing, FloorShowsCutoutsBeforeWhatIsBehindThem) {
    // A card that stands before the walls, above the floor, and one that hangs on a wall.
    for (const double before : {0.25, 0.0}) {
        makeRoom({CameraKind::Perspective, 400, 320});
        const PixelPoint floor = somewhereOnFloor();
        PixelPoint middle{floor.x, floor.y - 110};
        while (before == 0 && seenAt(middle.x, middle.y)->z < 200) --middle.y;
        // The pixel now lies on a wall: for the hanging card the loop above has climbed until the
        // place is at least 200 high, clear of the floor.
        const std::uint32_t wall = document.baseDepthAt(middle.x, middle.y);
        const auto cutouts = Zuv::MakeHandle<Cutouts>();
        document.floatingCutouts = cutouts;
        // Smaller depths are nearer: with 0.25, a wall at 4000 puts the card at 3000. With 0 the
        // card has the very depth of the wall and must still win over it.
        const std::uint32_t card = wall - std::uint32_t(wall * before);
        const int half = before > 0 ? 20 : 3;
        const Zuv::IntExtent area({middle.x - half, middle.y - half}, {middle.x + half, middle.y + half});
        cutouts->all.insert(Zuv::MakeHandle<FlatCutout>(
            1, Zuv::MakeHandle<FlatData>(document, area, RgbPixel{255, 255, 255}, card, std::uint16_t(1))));
        paintReflection(floor, 0);

        Zuv::Point<3> place = document.pixelToWorld(middle.x, middle.y, card);
        ASSERT_GT(place.z, 100);
        // The mirror image in the floor, which is at height 0, lies as far below it. Where that
        // point projects to, the floor must show the middle of the card.
        place.z = -place.z;
        const Zuv::Point<3> image = document.projection()->worldToPixel(place);
        const int x = int(std::lround(image.x)), y = int(std::lround(image.y));
        ASSERT_TRUE(document.tiles.contains(x, y));
        EXPECT_EQ(painted(x, y), (RgbaPixel{255, 255, 255, 255})) << before;
        // Red and blue differ on both walls but are equal in white, so this shows that the card's
        // image ends before 40 pixels.
        EXPECT_NE(painted(x + 40, y).blue, painted(x + 40, y).red) << "a wall beside it";
    }
}

// What the wall shows lies straight and upright in the clone, whichever corners are picked.
TEST_F(Capturing, ClonedWallIsSeenFromStraightAhead) {
    for (const CameraKind kind : {CameraKind::Perspective, CameraKind::Parallel, CameraKind::CubeMap}) {
        SCOPED_TRACE(int(kind));
        makeRoom({kind, 400, 320});
        const auto pixelOf = [&](double x, double z) {
            // The wall along x is the plane y = 0.
            const Zuv::Point<3> pixel = document.projection()->worldToPixel({x, 0, z});
            return PixelPoint{int(std::lround(pixel.x)), int(std::lround(pixel.y))};
        };
        // On the wall that runs along x, which lies at an angle.
        const PixelPoint upperLeft = pixelOf(-2600, 2000), lowerRight = pixelOf(-1000, 800),
                         lowerLeft = pixelOf(-2600, 800), upperRight = pixelOf(-1000, 2000);
        // Both directions along one diagonal, and the other diagonal: the clone must come out the
        // same, not flipped.
        for (const auto& [first, second] :
             {std::pair{upperLeft, lowerRight}, {lowerRight, upperLeft}, {lowerLeft, upperRight}}) {
            const auto clone = CloneTexture(document, first, second);
            ASSERT_TRUE(clone);
            const RasterTexture& image = *clone->image;
            // From x = -2600 to -1000 is 1600, and from 2000 down to 800 is 1200.
            EXPECT_NEAR(clone->size, 1600, 40);
            EXPECT_NEAR(double(image.height()) / image.width(), 1200.0 / 1600, 0.03);
            for (int row = 0; row < image.height(); ++row)
                for (int column = 0; column < image.width(); ++column) {
                    const std::size_t i = std::size_t(row) * std::size_t(image.width()) + std::size_t(column);
                    // Row 0 lies at 2000 with a green of 100, and the last rows come near 800 with
                    // 40. A clone that is upside down or skewed would leave the tolerance of 3,
                    // which is 60 units.
                    const double height = 2000 - 1200.0 * row / image.height();
                    ASSERT_NEAR(image.colourPixels()[i].green, height / 20, 3) << column << ' ' << row;
                    ASSERT_EQ(image.alphaPixels()[i], 255);
                }
        }
    }
}

TEST_F(Capturing, ClonesReachAsFarAsTheHorizonAndNoFarther) {
    makeRoom({CameraKind::Perspective, 200, 160});
    const PixelPoint floor = somewhereOnFloor();
    const int column = 30;
    // The first row, going up, where the viewing ray no longer points down to the floor.
    const auto horizon = [&] {
        int y = floor.y;
        while (document.projection()->viewingRay(column, y).z < 0) --y;
        return y;
    }();
    // One row below the horizon the floor is still met, but very far away, so the size of the
    // clone has to be limited. Above the horizon, or without any extent, there is no clone.
    const auto clone = CloneTexture(document, floor, {column, horizon + 1});
    ASSERT_TRUE(clone);
    EXPECT_LE(std::max(clone->image->width(), clone->image->height()), 8192);
    EXPECT_FALSE(CloneTexture(document, floor, {column, horizon - 1}));
    EXPECT_FALSE(CloneTexture(document, floor, floor));
}
