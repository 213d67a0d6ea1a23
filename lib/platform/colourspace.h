#pragma once

#include <memory>

namespace Platform {

// How colours that the target can't show are brought within its reach. The numbers are stored in preferences.
enum class RenderingIntent { Default = 0, Absolute = 1, Relative = 2, Perceptual = 3, Saturation = 4 };

// Says what colours the numbers of an image or a bitmap mean. Cheap to copy.
class ColourSpace {
public:
    ColourSpace() = default;  // device RGB: the numbers as the screen shows them

    enum class Model { Rgb, Cmyk };
    Model model() const;
    bool isDeviceRgb() const { return !profile_; }

    struct Profile;
    explicit ColourSpace(std::shared_ptr<const Profile> profile) : profile_(std::move(profile)) {}
    const std::shared_ptr<const Profile>& profile() const { return profile_; }

    friend bool operator==(const ColourSpace& a, const ColourSpace& b) { return a.profile_ == b.profile_; }

private:
    std::shared_ptr<const Profile> profile_;
};

}  // namespace Platform
