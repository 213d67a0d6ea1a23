#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "toolkit/anycontrol.h"

// Shows a picture.
class ImageControl : public AnyControl {
public:
    Platform::Status attach(Platform::Window window, int controlId) override;

    // icons/NAME.png of the program's resources. Fitted, it is centred and never enlarged; else it fills the
    // control.
    void setImageResource(const std::string& name, bool fitted);
    // Three bytes for each pixel: red, green, blue. None of them clear the picture; the wrong number of them
    // leaves it as it is.
    void setImageBytes(std::span<const std::uint8_t> bytes, int width, int height, bool topRowFirst = true);
    void setBackgroundColour(std::uint8_t red, std::uint8_t green, std::uint8_t blue);  // without a picture

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;

    Platform::Image image;
    bool fit = true;
    Platform::Colour background{1, 1, 1};
};

// Shows a picture, an icon or a colour, and says in its help tag what that is.
class ImageAndTagControl : public AnyControl {
public:
    Platform::Status attach(Platform::Window window, int controlId) override;

    void setIcon(const Platform::Icon& newIcon, const std::wstring& tag);
    void setImage(const Platform::Image& newImage, const std::wstring& tag);
    void setColour(std::uint8_t red, std::uint8_t green, std::uint8_t blue, const std::wstring& tag);

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    void changed(const std::wstring& tag);

    Platform::Icon icon;
    Platform::Image image;
    Platform::Colour colour{1, 1, 1};
};
