#include <gtest/gtest.h>

#include <numbers>

#include "dwg/dwghandler.h"
#include "dwg/exploding/splinecurve.h"
#include "zuvcore/errors.h"

using namespace Zuv;

TEST(DWGHandler, ReadsPlotStyles) {
    const auto table = DWGHandler::loadPlotStyleTable(std::filesystem::path(TEST_DATA) / "thin.stb");
    ASSERT_EQ(table->styles.size(), 2u);
    const auto &normal = table->styles.at(L"Normal"), &thin = table->styles.at(L"Thin");
    EXPECT_EQ(normal.lineType, L"");
    EXPECT_EQ(normal.lineWeight, -1);
    EXPECT_EQ(normal.colour, DrawingColour());
    EXPECT_EQ(thin.lineType, L"Dashed");
    EXPECT_EQ(thin.fillStyle, L"HorizontalBars");
    EXPECT_EQ(thin.lineWeight, 0.09);
    EXPECT_EQ(thin.screening, 50);
    EXPECT_TRUE(thin.grayscale);
    EXPECT_EQ(thin.colour, DrawingColour::fromRGBA(0xFFC86432));
    EXPECT_FALSE(DWGHandler::loadPlotStyleTable({}));
    EXPECT_THROW(DWGHandler::loadPlotStyleTable(std::filesystem::path(TEST_DATA) / "r12.dxf"), ZuvError);
}

// Weights make a quarter of a circle exact.
TEST(SplineCurve, FollowsItsControlPoints) {
    const double weight = std::numbers::sqrt2 / 2;
    const SplineCurve quarter(2, {0, 0, 0, 1, 1, 1}, {1, weight, 1}, {{1, 0, 0}, {1, 1, 0}, {0, 1, 0}});
    for (const Point<3>& p : quarter.points(5)) EXPECT_NEAR(ToVector(p).length(), 1, 1e-12);
    EXPECT_EQ(quarter.points(5).back(), (Point<3>{0, 1, 0}));
}

TEST(SplineCurve, GoesThroughAllPointsWithoutACorner) {
    const std::vector<Point<3>> places{{0, 0, 0}, {2, 0, 0}, {2, 0, 0}, {2, 3, 1}, {0, 1, 5}};
    const SplineCurve curve = SplineCurve::through(places);
    double parameter = 0;
    for (std::size_t i = 1; i < places.size(); ++i) {
        parameter += places[i].distance(places[i - 1]);
        EXPECT_LT(curve.at(parameter).distance(places[i]), 1e-12);
        if (i + 1 == places.size()) break;
        constexpr double little = 1e-5;
        const Vector<3> before = curve.at(parameter) - curve.at(parameter - little),
                        after = curve.at(parameter + little) - curve.at(parameter);
        EXPECT_LT((after - before).length(), 1e-3 * little);
    }
}
