/*
 * Checks how RasterData reads a picture and looks up texels. The tests write or find a picture,
 * build a RasterData or an ImageTexture from it, and compare single texels through At, which
 * copies them to bytes so that the byte order of a 32-bit number doesn't matter.
 */
#include "zuvtarve/texture.h"

#include <gtest/gtest.h>

#include <array>
#include <cstring>
#include <limits>

#include "platform/files.h"
#include "platform/imagefile.h"
#include "zuvtarve/imagetexture.h"

using namespace Zuv;

namespace {

using Bytes = std::array<std::uint8_t, 4>;

Bytes At(const RasterData& raster, double u, double v) {
    Bytes bytes;
    const std::uint32_t texel = raster.texelAt({u, v});
    std::memcpy(bytes.data(), &texel, 4);
    return bytes;
}

}  // namespace

TEST(RasterData, RepeatsAnImageWithItsLowestRowAtZero) {
    using Platform::Image;
    using Platform::operator""_code;
    // The upper row comes first: a b over c d. The cover of 128 in a shows that alpha isn't
    // multiplied in, which would bring 200 down to about 100.
    const Bytes a{200, 10, 20, 128}, b{1, 2, 3, 255}, c{4, 5, 6, 255}, d{7, 8, 9, 255};
    std::vector<std::uint8_t> pixels;
    for (const Bytes& pixel : {a, b, c, d}) pixels.insert(pixels.end(), pixel.begin(), pixel.end());
    const auto file = std::filesystem::temp_directory_path() / "texture.png";
    Platform::ImageExporter exporter("PNGf"_code, file);
    ASSERT_EQ(exporter.write(Image::owning(pixels, {2, 2, Platform::PixelForm::Rgba})), 0);
    const RasterData raster(file);
    std::filesystem::remove(file);

    ASSERT_EQ(raster.width(), 2);
    // On two by two texels u = -0.25 wraps to 0.75, which is column 1, and v = 0.99 lies in row 1,
    // the upper one.
    const struct {
        double u, v;
        Bytes texel;
    } cases[] = {
        {0, 0.99, a}, {0.5, 0.5, b}, {0, 0, c},       {0.75, 0.25, d},
        {1, 1, c},    {-0.25, 0, d}, {-1e-20, -1, c},  // so near below a whole number that it rounds to it
        {7.5, -3, d},
    };
    for (const auto& k : cases) EXPECT_EQ(At(raster, k.u, k.v), k.texel) << k.u << " " << k.v;
    // Infinity less its own floor is not a number either, so both find no row.
    for (const double nowhere : {std::numeric_limits<double>::infinity(), std::nan("")})
        EXPECT_EQ(raster.texelAt({0, nowhere}), 0u);
}

// Its numbers are those of a space with stronger colours than the screen's.
TEST(RasterData, HasTheColoursThatThePictureWasMadeWith) {
    const auto file = std::filesystem::path(TEST_DATA) / "../../platform/tests/orange-display-p3.png";
    std::string contents;
    ASSERT_EQ(Platform::readFile(file, contents), Platform::NoError);
    const Handle<ImageTexture> inModel = ImageTexture::load(contents), besideIt = ImageTexture::load(file);
    ASSERT_TRUE(inModel && besideIt);
    // Both ways of loading, from bytes in memory and from a path, have to convert the colours.
    for (const auto& texture : {inModel, besideIt}) {
        const Bytes texel = At(*texture->raster(), 0.5, 0.5);
        for (const auto& [at, value] : {std::pair(0, 230), {1, 90}, {2, 60}})
            EXPECT_NEAR(texel[std::size_t(at)], value, 2) << at;
    }
}

TEST(RasterData, IsEmptyWhenThereIsNoPicture) {
    const RasterData raster("/nowhere/texture.png");
    EXPECT_TRUE(raster.isEmpty());
    EXPECT_EQ(raster.texelAt({0, 0}), 0u);
}
