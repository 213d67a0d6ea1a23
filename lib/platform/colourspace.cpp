/*
 * Reads ICC profiles with lcms2, from bytes for a ColourSpace and from the system's folders for a
 * list. Spaces made from the same bytes share one immutable Profile, found through a locked list
 * of weak references, and comparing spaces by pointer relies on that. The list keeps no profile
 * alive: one goes when its last space does.
 */
#include "platform/colourspace.h"

#include <lcms2.h>

#include <algorithm>
#include <map>
#include <mutex>

#include "platform/files.h"
#include "platform/folders.h"
#include "platform/internal/colourconversion.h"
#include "platform/internal/colourprofile.h"

namespace Platform {

using Internal::ColourConversion;

namespace {

ColourModel modelOf(cmsHPROFILE profile) {
    switch (cmsGetColorSpace(profile)) {
        case cmsSigRgbData:
            return ColourModel::Rgb;
        case cmsSigCmykData:
            return ColourModel::Cmyk;
        default:
            return ColourModel::Other;
    }
}

std::wstring nameOf(cmsHPROFILE profile) {
    // The first call has no buffer and only returns the size in bytes, the second fetches the
    // text. The extra character leaves room for a terminator even when the size is 0; with wchar_t
    // of four bytes, 40 bytes make 11 characters. The name is then cut at the first terminator.
    const cmsUInt32Number bytes = cmsGetProfileInfo(profile, cmsInfoDescription, "en", "US", nullptr, 0);
    std::wstring name(bytes / sizeof(wchar_t) + 1, L'\0');
    cmsGetProfileInfo(profile, cmsInfoDescription, "en", "US", name.data(),
                      static_cast<cmsUInt32Number>(name.size() * sizeof(wchar_t)));
    name.resize(std::wcslen(name.c_str()));
    return name;
}

}  // namespace

ColourSpace::Profile::Profile(std::span<const std::uint8_t> contents)
    : bytes(contents.begin(), contents.end()),
      handle(cmsOpenProfileFromMem(bytes.data(), static_cast<cmsUInt32Number>(bytes.size()))) {
    if (handle) model = modelOf(handle);
}

ColourSpace::Profile::~Profile() {
    if (handle) cmsCloseProfile(handle);
}

std::optional<ColourSpace> ColourSpace::fromProfile(std::span<const std::uint8_t> bytes) {
    static std::mutex mutex;
    static std::vector<std::weak_ptr<const Profile>> known;
    // Held until the new profile is in the list. Otherwise two threads with the same bytes could
    // each make a Profile, and their spaces would compare as different.
    const std::lock_guard lock(mutex);
    std::erase_if(known, [](const auto& profile) { return profile.expired(); });

    ColourSpace space;
    for (const auto& profile : known) {
        // May be null even after the clean-up above, as another thread can drop the last space in
        // between. A candidate that doesn't match is replaced by the next one, or by the new
        // profile after the loop.
        space.profile_ = profile.lock();
        if (space.profile_ && std::ranges::equal(space.profile_->bytes, bytes)) return space;
    }
    space.profile_ = std::make_shared<const Profile>(bytes);
    // A profile that is refused never enters the list and is freed on return.
    if (space.model() == ColourModel::Other || !ColourConversion::possible(space, {})) return {};
    known.push_back(space.profile_);
    return space;
}

ColourModel ColourSpace::model() const { return profile_ ? profile_->model : ColourModel::Rgb; }

std::span<const std::uint8_t> ColourSpace::profileBytes() const {
    return profile_ ? std::span(profile_->bytes) : std::span<const std::uint8_t>();
}

std::vector<InstalledProfile> installedProfiles() {
    namespace fs = std::filesystem;
    std::vector<InstalledProfile> profiles;
    for (const fs::path& folder : profileFolders()) {
        std::vector<fs::path> files;
        std::error_code error;
        // A folder that is absent or can't be read sets the error and adds nothing; an error on
        // the way ends the walk of this folder but keeps the files found so far.
        for (fs::recursive_directory_iterator at(folder, error), end; !error && at != end;
             at.increment(error)) {
            std::error_code ignored;
            if (at->is_regular_file(ignored)) files.push_back(at->path());
        }
        // Directories are listed in no particular order. Sorting within each folder makes the
        // result repeatable.
        std::ranges::sort(files);
        for (fs::path& file : files) {
            const std::unique_ptr<void, void (*)(void*)> profile(cmsOpenProfileFromFile(file.c_str(), "r"),
                                                                 [](void* opened) {
                                                                     if (opened) cmsCloseProfile(opened);
                                                                 });
            if (!profile) continue;
            const cmsProfileClassSignature kind = cmsGetDeviceClass(profile.get());
            profiles.push_back({.file = std::move(file),
                                .name = nameOf(profile.get()),
                                .deviceClass = kind == cmsSigDisplayClass  ? ProfileClass::Display
                                               : kind == cmsSigOutputClass ? ProfileClass::Output
                                                                           : ProfileClass::Other,
                                .model = modelOf(profile.get())});
        }
    }
    return profiles;
}

}  // namespace Platform
