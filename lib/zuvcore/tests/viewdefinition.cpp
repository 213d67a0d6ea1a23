/*
 * Checks the view definition, its packed record and its raw form. A view is packed into a record,
 * and the record is then unpacked, tested for validity or written as bytes. Some tests change a
 * record after packing to see what those steps make of it. Others check how windows and view
 * angles are brought into range.
 */
#include "zuvcore/viewdefinition.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <vector>

using namespace Zuv;

constexpr double Pi = std::numbers::pi;

TEST(ViewDefinition, TheDefaultViewLooksStraightDown) {
    const ViewDefinition view;
    EXPECT_LT((ViewDirection(0, Pi / 2) - Vector<3>{0, 0, -1}).length(), 1e-12);
    EXPECT_LT(view.eyePoint().distance({0, 0, 1e7}), 1e-6);
    EXPECT_EQ(view.verticalSense(), -1);
    ViewDefinition turned;
    turned.setProjection(ViewDefinition::Perspective);
    turned.rotation = 0.25;
    turned.roll = 0.5;
    // Looking straight down, rotation and roll turn about the same axis and add up; at elevation 0
    // below, the roll alone counts.
    EXPECT_NEAR(turned.rotationAngle().radians(), 0.75, 1e-12);
    turned.elevation = 0;
    EXPECT_NEAR(turned.rotationAngle().radians(), 0.5, 1e-12);
}

TEST(ViewDefinition, RecordsKeepSixSectionPlanes) {
    ViewDefinition view;
    view.setViewAngles(1.5);
    for (int i = 0; i < 8; ++i)
        view.sectionPlanes.emplace_back(Vector<3>{0, 0, 1}, Point<3>{7, 7, double(i)});
    ViewRecord record = PackViewDefinition(view);
    const ViewDefinition back = UnpackViewDefinition(record);
    ASSERT_EQ(back.sectionPlanes.size(), 6u);
    // The plane went in with the point (7, 7, 5) and comes back with the one nearest to the
    // origin, so callers cannot rely on getting their own point back.
    EXPECT_EQ(back.sectionPlanes[5].point(), (Point<3>{0, 0, 5}));
    EXPECT_EQ(back.secondAngle, 1.5);

    record.planeCount = 4000000000;  // from a damaged file
    EXPECT_EQ(UnpackViewDefinition(record).sectionPlanes.size(), 6u);
    EXPECT_FALSE(WindowPhotoIsValid(record));
}

TEST(ViewDefinition, WindowsFitIntoTheRangeOfCoordinates) {
    ViewDefinition view;
    // The x values come in falling order and 0.2 apart; the window is widened to 1 about their
    // middle, 5.
    EXPECT_TRUE(FitViewWindow(view, {5.1, 0}, {4.9, 9}));
    EXPECT_NEAR(view.window.min.x, 4.5, 1e-12);
    EXPECT_NEAR(view.window.max.x, 5.5, 1e-12);
    // False tells that something was cut off, yet the window is still set to what fits.
    EXPECT_FALSE(FitViewWindow(view, {-1e15, 0}, {9, 9}));
    EXPECT_EQ(view.window, (Extent<2>({-5e14, 0}, {9, 9})));

    view.setProjection(ViewDefinition::Perspective);
    view.viewAngle = Pi / 2;
    EXPECT_TRUE(FitViewWindow(view, {-1e15, 0}, {1e15, 5e14}));  // twice the range: twice the tangent
    EXPECT_EQ(view.window, (Extent<2>({-5e14, 0}, {5e14, 2.5e14})));
    // The window was halved, so the tangent of half the angle is doubled, from tan(pi / 4) = 1 to
    // 2. Nothing is cut off, hence the true above.
    EXPECT_NEAR(view.viewAngle, 2 * std::atan(2), 1e-12);
    EXPECT_FALSE(FitViewWindow(view, {-INFINITY, NAN}, {INFINITY, 1}));
    EXPECT_TRUE(view.window.isInside(Extent<2>({-5.01e14, -5.01e14}, {5.01e14, 5.01e14})));

    EXPECT_EQ(ClampViewAngle(0), Pi / 3);
    // A tenth of a degree below a half turn, whereas an angle of 0 is replaced by 60 degrees.
    EXPECT_EQ(ClampViewAngle(Pi), Pi - Pi / 1800);
}

TEST(ViewDefinition, PhotosNeedSoundNumbers) {
    ViewRecord record = PackViewDefinition({});
    EXPECT_TRUE(WindowPhotoIsValid(record));
    // Edges of 10, 10 and 9 make no cube; with a third edge of zero the record is accepted below.
    record.sectionCube.edges = {Vector<3>{10, 0, 0}, {0, 10, 0}, {0, 0, 9}};
    EXPECT_FALSE(WindowPhotoIsValid(record));
    record.sectionCube.edges[2] = {};
    EXPECT_TRUE(WindowPhotoIsValid(record));
    record.bearing = NAN;
    EXPECT_FALSE(WindowPhotoIsValid(record));
}

TEST(ViewDefinition, RawFormEndsWithTheNameItNeeds) {
    std::vector<unsigned char> bytes;
    const RawBytes append = [&](const void* data, std::size_t size) {
        const auto* from = static_cast<const unsigned char*>(data);
        bytes.insert(bytes.end(), from, from + size);
    };
    ViewRecord record = PackViewDefinition({});
    WriteViewHeaderRaw(record, append);
    EXPECT_EQ(bytes.size(), 2u + 17 * 8);
    EXPECT_EQ(bytes[0] | bytes[1] << 8, 0x1000 | 0x0800 | 0x0080 | 0x40 | 15);
    bytes.clear();
    EXPECT_FALSE(WriteViewRaw(record, append));
    EXPECT_EQ(bytes.size(), 4u + 3 * 8);

    record.clipKind = 2;
    record.mirrored = true;
    record.sectionLinestyle = Quark();
    bytes.clear();
    EXPECT_EQ(WriteViewRaw(record, append), Quark(L"DEFAULT"));
    // The last two bytes, low byte first, hold the length of the returned name, 7 for DEFAULT.
    EXPECT_EQ(bytes.back() << 8 | bytes[bytes.size() - 2], 7);
}
