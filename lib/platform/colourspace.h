#pragma once

#include <cstdint>
#include <filesystem>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace Platform {

// How colours that the target can't show are brought within its reach. The numbers are stored in preferences.
enum class RenderingIntent { Default = 0, Absolute = 1, Relative = 2, Perceptual = 3, Saturation = 4 };

enum class ColourModel { Rgb, Cmyk, Other };

// Says what colours the numbers of an image or a bitmap mean. Cheap to copy.
class ColourSpace {
public:
    ColourSpace() = default;  // device RGB: the numbers as the screen shows them, taken for sRGB

    // The space that an ICC profile describes, RGB or CMYK; nothing when the bytes are no such profile.
    // The same bytes always give equal spaces.
    static std::optional<ColourSpace> fromProfile(std::span<const std::uint8_t> bytes);

    ColourModel model() const;
    bool isDeviceRgb() const { return !profile_; }
    std::span<const std::uint8_t> profileBytes() const;  // for embedding in files; none for device RGB

    friend bool operator==(const ColourSpace& a, const ColourSpace& b) { return a.profile_ == b.profile_; }

    struct Profile;
    const Profile* profile() const { return profile_.get(); }

private:
    std::shared_ptr<const Profile> profile_;
};

enum class ProfileClass { Display, Output, Other };

struct InstalledProfile {
    std::filesystem::path file;
    std::wstring name;  // as people read it
    ProfileClass deviceClass = ProfileClass::Other;
    ColourModel model = ColourModel::Other;
};

// The profiles of profileFolders() and the folders in them, always in the same order. Damaged ones are left
// out.
std::vector<InstalledProfile> installedProfiles();

}  // namespace Platform
