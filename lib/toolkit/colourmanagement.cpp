/*
 * Holds the colour choices of the run and turns images into what the user is to see. The
 * constructor sorts the installed profiles into two lists and looks up the stored names in them.
 * During the run a choice is an index from 1 together with the opened profile; save writes it back
 * as a name, which still fits when the installed profiles change.
 */
#include "toolkit/colourmanagement.h"

#include <algorithm>

#include "platform/files.h"

using Platform::ColourSpace;
using Platform::Image;
using Platform::RenderingIntent;

ColourManagement& ColourManagement::instance() {
    static ColourManagement only;
    return only;
}

ColourManagement::ColourManagement() {
    using Platform::ColourModel;
    for (const Platform::InstalledProfile& profile : Platform::installedProfiles()) {
        const bool rgb = profile.model == ColourModel::Rgb;
        Profiles* list = profile.deviceClass == Platform::ProfileClass::Display && rgb ? &displays_
                         : profile.deviceClass == Platform::ProfileClass::Output &&
                                 (rgb || profile.model == ColourModel::Cmyk)
                             ? &outputs_
                             : nullptr;
        if (!list) continue;
        // Both vectors grow together, so one index serves for file and name.
        list->files.push_back(profile.file);
        list->names.push_back(profile.name);
    }

    std::wstring working, target;
    std::int32_t intent = 0;
    workingName_.get(working);
    targetName_.get(target);
    storedIntent_.get(intent);
    storedProof_.get(softProof_);
    intent_ = static_cast<RenderingIntent>(intent);
    chooseWorking(displays_.find(working));
    chooseTarget(outputs_.find(target));
    // The stored printer may be gone or unreadable, and chooseTarget has then set the index to 0.
    if (!targetIndex_) softProof_ = false;
}

int ColourManagement::Profiles::find(const std::wstring& name) const {
    const auto found = std::ranges::find(names, name);
    // The third name gives 3. Of two equal names the first is found.
    return name.empty() || found == names.end() ? 0 : static_cast<int>(found - names.begin()) + 1;
}

ColourSpace ColourManagement::Profiles::open(int& index) const {
    std::string bytes;
    if (index > 0 && index <= static_cast<int>(files.size()) &&
        Platform::readFile(files[index - 1], bytes) == Platform::NoError)
        if (const auto space =
                ColourSpace::fromProfile({reinterpret_cast<const std::uint8_t*>(bytes.data()), bytes.size()}))
            return *space;
    // Reached for 0, for an index past the end, and for a file that can't be read or holds no
    // usable profile.
    index = 0;
    return {};
}

void ColourManagement::chooseWorking(int index) {
    // open may set the index to 0, so it has to run before the index is stored.
    working_ = displays_.open(index);
    workingIndex_ = index;
}

void ColourManagement::chooseTarget(int index) {
    target_ = outputs_.open(index);
    targetIndex_ = index;
}

void ColourManagement::save() {
    const auto nameOf = [](const Profiles& list, int index) {
        // None is saved as an empty name, which find turns back into 0.
        return index ? list.names[index - 1] : std::wstring();
    };
    workingName_.set(nameOf(displays_, workingIndex_));
    targetName_.set(nameOf(outputs_, targetIndex_));
    storedIntent_.set(static_cast<std::int32_t>(intent_));
    storedProof_.set(softProof_ && targetIndex_);
}

Image ColourManagement::convertImage(const Image& image) const {
    return softProof_ && targetIndex_ ? image.proofed(target_, intent_) : image;
}

Image ColourManagement::patchImage(std::uint8_t red, std::uint8_t green, std::uint8_t blue, int width,
                                   int height) const {
    if (width < 1 || height < 1) return {};
    std::vector<std::uint8_t> pixels;
    pixels.reserve(std::size_t(4) * width * height);
    // Four bytes a pixel: a patch of 2 by 3 makes 6 rounds and 24 bytes. Widening to size_t first
    // keeps the product from overflowing an int.
    for (std::size_t i = 0; i < std::size_t(width) * height; i++)
        pixels.insert(pixels.end(), {red, green, blue, 255});
    return convertImage(Image::owning(std::move(pixels),
                                      {.width = width, .height = height, .form = Platform::PixelForm::Rgbx},
                                      working_, intent_));
}
