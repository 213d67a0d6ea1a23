/*
 * Tests colour spaces made from ICC profiles: how they compare, how drawing converts between them,
 * and how installed ones are listed. The profiles are built in memory and follow simple rules, red
 * and green swapped or ideal inks, so that the expected numbers can be worked out by hand.
 * Converted pixels get a tolerance, while those that need no conversion must match exactly.
 */
#include "platform/colourspace.h"

#include <gtest/gtest.h>

#include <fstream>

#include "platform/context.h"
#include "platform/folders.h"
#include "platform/testing/profiles.h"

namespace Platform {
namespace {

using Bytes = std::vector<std::uint8_t>;

void expectNear(const Bytes& got, const Bytes& wanted, int tolerance, const char* what) {
    // Another size ends this helper before the loop reads past the shorter one. The test that
    // called it goes on.
    ASSERT_EQ(got.size(), wanted.size()) << what;
    for (std::size_t i = 0; i < got.size(); i++) EXPECT_NEAR(got[i], wanted[i], tolerance) << what << i;
}

ColourSpace swapped() { return *ColourSpace::fromProfile(Testing::swappedRgbProfile()); }
ColourSpace inks() { return *ColourSpace::fromProfile(Testing::cmykProfile()); }

TEST(ColourSpace, SameProfileGivesEqualSpaces) {
    // Both are built anew, but the profile's bytes carry no date and are therefore the same.
    EXPECT_EQ(swapped(), swapped());
    EXPECT_FALSE(swapped() == ColourSpace());
    EXPECT_EQ(swapped().model(), ColourModel::Rgb);
    EXPECT_EQ(inks().model(), ColourModel::Cmyk);
    Bytes damaged = Testing::swappedRgbProfile();
    // This leaves the 128 bytes of the ICC header whole and cuts off part of what follows.
    damaged.resize(200);
    EXPECT_FALSE(ColourSpace::fromProfile(damaged));
    EXPECT_FALSE(ColourSpace::fromProfile({}));
}

TEST(ColourSpace, DrawingConvertsBetweenSpaces) {
    const Bytes red = {255, 0, 0, 255}, green = {0, 255, 0, 255};
    const Image device = Image::owning(red, {.width = 1, .height = 1});
    const Image other = Image::owning(red, {.width = 1, .height = 1}, swapped());

    BitmapContext screen(1, 1, PixelForm::RgbaPremultiplied);
    screen.drawImage({0, 0, 1, 1}, other);
    expectNear(screen.image().pixels(PixelForm::Rgba), green, 2, "to the screen");

    BitmapContext proof(1, 1, PixelForm::RgbaPremultiplied, swapped());
    // The other way round: the screen's red is written as 0, 255, 0 in the swapped space.
    proof.drawImage({0, 0, 1, 1}, device);
    expectNear(proof.image().pixels(PixelForm::Rgba), green, 2, "from the screen");
    // It is opaque and so replaces the green of the step before.
    proof.drawImage({0, 0, 1, 1}, other);
    EXPECT_EQ(proof.image().pixels(PixelForm::Rgba), red) << "within one space numbers stay as they are";
    proof.setFillColour(Colour(1, 0, 0));
    proof.fillRect({0, 0, 1, 1});
    expectNear(proof.image().pixels(PixelForm::Rgba), green, 2, "fill colour");
    EXPECT_EQ(proof.image().colourSpace(), swapped());
}

TEST(ColourSpace, PrintersInksAndBack) {
    BitmapContext sheet(4, 1, PixelForm::Cmyk, inks());
    // Opaque red, a middle grey, and a red that is fully transparent: the last must leave no ink,
    // whatever its colour. The grey of 128 leaves 255 - 128 = 127 for black.
    sheet.drawImage({0, 0, 3, 1}, Image::owning({255, 0, 0, 255, 128, 128, 128, 255, 255, 0, 0, 0},
                                                {.width = 3, .height = 1}));
    sheet.setFillColour(Colour(0, 0, 0));
    sheet.fillRect({3, 0, 1, 1});
    const Image printed = sheet.image();
    const Bytes ink = printed.pixels(PixelForm::Cmyk);
    expectNear({ink.begin(), ink.begin() + 4}, {0, 255, 255, 0}, 12, "red");
    expectNear({ink.begin() + 4, ink.begin() + 8}, {0, 0, 0, 127}, 12, "grey");
    expectNear({ink.begin() + 8, ink.begin() + 12}, {0, 0, 0, 0}, 0, "nothing drawn");
    EXPECT_NEAR(ink[15], 255, 3) << "black";

    BitmapContext screen(4, 1, PixelForm::Rgbx);
    screen.drawImage({0, 0, 4, 1}, printed);
    // The third pixel had no ink and comes back as white paper.
    expectNear(screen.image().pixels(PixelForm::Rgb), {255, 0, 0, 128, 128, 128, 255, 255, 255, 0, 0, 0}, 16,
               "shown again");
}

TEST(ColourSpace, ProofShowsWhatThePrinterCanDo) {
    // A printer without colour: it has black alone.
    const ColourSpace grey = *ColourSpace::fromProfile(Testing::greyPrinterProfile());
    const Image red = Image::owning({255, 0, 0, 255, 255, 0, 0, 0}, {.width = 2, .height = 1});
    BitmapContext screen(2, 1, PixelForm::RgbaPremultiplied);
    screen.drawImage({0, 0, 2, 1}, red.proofed(grey, RenderingIntent::Relative));
    const Bytes shown = screen.image().pixels(PixelForm::Rgba);
    // Without coloured inks red can only become a grey. Which one is left open; the channels just
    // have to be close to each other.
    EXPECT_NEAR(shown[0], shown[1], 8);
    EXPECT_NEAR(shown[0], shown[2], 8);
    EXPECT_EQ(shown[3], 255);
    EXPECT_EQ(shown[7], 0) << "and lets the ground shine through as before";
}

TEST(InstalledProfiles, AreListedInOrderWithoutDamagedOnes) {
    const auto folder = std::filesystem::path(std::getenv("HOME")) / "profiles";
    std::filesystem::create_directories(folder / "a");
    const auto write = [&](const char* name, const Bytes& bytes) {
        std::ofstream(folder / name, std::ios::binary)
            .write(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    };
    // The one written first is expected last, the one in the inner folder must be found too, and
    // the three bytes of b.icc are no profile.
    write("z.icc", Testing::swappedRgbProfile(L"Tausch Grün"));
    write("a/ink.icc", Testing::cmykProfile());
    write("b.icc", {1, 2, 3});
    setProfileFolders({folder});
    const std::vector<InstalledProfile> profiles = installedProfiles();
    // Taken back before the first assertion, which might end the test and leave the folder set for
    // later ones.
    setProfileFolders({});
    ASSERT_EQ(profiles.size(), 2u);
    EXPECT_EQ(profiles[0].name, L"Ideal inks");
    EXPECT_EQ(profiles[0].deviceClass, ProfileClass::Output);
    EXPECT_EQ(profiles[0].model, ColourModel::Cmyk);
    EXPECT_EQ(profiles[1].name, L"Tausch Grün");
    EXPECT_EQ(profiles[1].deviceClass, ProfileClass::Display);
}

}  // namespace
}  // namespace Platform
