/*
 * Converts pixels between colour spaces through lcms2 transforms and keeps the eight most recently
 * used ones. between() is the usual way in: it searches a list shared by all threads, and on a
 * miss has the constructor build a transform from the profiles of both spaces. possible() puts the
 * same question and only looks at whether an answer came back. convert() then runs the finished
 * transform, reading and writing the byte layouts that formatOf() chose for the two sides.
 */
#include "platform/internal/colourconversion.h"

#include <lcms2.h>

#include <list>
#include <mutex>
#include <vector>

#include "platform/internal/colourprofile.h"

namespace Platform::Internal {

namespace {

// lcms2 numbers the intents in its own way.
cmsUInt32Number lcmsIntent(RenderingIntent intent) {
    switch (intent) {
        case RenderingIntent::Absolute:
            return INTENT_ABSOLUTE_COLORIMETRIC;
        case RenderingIntent::Relative:
            return INTENT_RELATIVE_COLORIMETRIC;
        case RenderingIntent::Saturation:
            return INTENT_SATURATION;
        case RenderingIntent::Perceptual:
        case RenderingIntent::Default:
            break;
    }
    return INTENT_PERCEPTUAL;
}

// Kept for the whole run, like every profile that screens and devices without one of their own share.
cmsHPROFILE handleOf(const ColourSpace& space) {
    static const cmsHPROFILE device = cmsCreate_sRGBProfile();
    return space.isDeviceRgb() ? device : space.profile()->handle;
}

cmsUInt32Number formatOf(const ColourSpace& space) {
    return space.model() == ColourModel::Cmyk ? TYPE_CMYK_8 : TYPE_BGRA_8;
}

}  // namespace

ColourConversion::ColourConversion(const ColourSpace& from, const ColourSpace& to, RenderingIntent intent,
                                   const std::optional<ColourSpace>& proof) {
    // The fourth byte is alpha only in RGB; in CMYK it is black, so it can't be copied across.
    // From CMYK to RGB, lcms2 leaves the alpha byte of the output as it was.
    const bool alpha = from.model() == ColourModel::Rgb && to.model() == ColourModel::Rgb;
    std::vector<cmsHPROFILE> way = {handleOf(from), handleOf(to)};
    // The way from, to becomes from, proof, proof, to.
    if (proof) way.insert(way.begin() + 1, 2, handleOf(*proof));  // there and back
    // Without lcms2's cache of the last pixel one transform serves several threads.
    transform_ = cmsCreateMultiprofileTransform(way.data(), static_cast<cmsUInt32Number>(way.size()),
                                                formatOf(from), formatOf(to), lcmsIntent(intent),
                                                cmsFLAGS_NOCACHE | (alpha ? cmsFLAGS_COPY_ALPHA : 0));
}

ColourConversion::~ColourConversion() {
    if (transform_) cmsDeleteTransform(transform_);
}

void ColourConversion::convert(const void* from, void* to, std::size_t pixels) const {
    cmsDoTransform(transform_, from, to, static_cast<cmsUInt32Number>(pixels));
}

std::shared_ptr<const ColourConversion> ColourConversion::between(const ColourSpace& from,
                                                                  const ColourSpace& to,
                                                                  RenderingIntent intent,
                                                                  const std::optional<ColourSpace>& proof) {
    // With a proof even equal spaces need a transform, since the colours pass through the proof's
    // device.
    if (from == to && !proof) return nullptr;
    struct Entry {
        ColourSpace from, to;
        RenderingIntent intent;
        std::optional<ColourSpace> proof;
        std::shared_ptr<const ColourConversion> conversion;
    };
    static std::mutex mutex;
    static std::list<Entry> latest;
    constexpr std::size_t most = 8;

    // Held while building, too, so two threads that want the same conversion don't both make it.
    const std::lock_guard lock(mutex);
    for (auto at = latest.begin(); at != latest.end(); ++at) {
        if (at->from == from && at->to == to && at->intent == intent && at->proof == proof) {
            // Splicing moves the entry to the front without invalidating the iterator, which the
            // next line still reads.
            latest.splice(latest.begin(), latest, at);
            return at->conversion;
        }
    }
    auto conversion = std::make_shared<const ColourConversion>(from, to, intent, proof);
    // A failure is kept as null, so asking again doesn't build again.
    if (!conversion->transform_) conversion = nullptr;
    latest.push_front({from, to, intent, proof, conversion});
    // The ninth entry pushes out the one unused for longest; callers that still hold its
    // conversion keep it alive.
    if (latest.size() > most) latest.pop_back();
    return conversion;
}

bool ColourConversion::possible(const ColourSpace& from, const ColourSpace& to) {
    // Equal spaces are tested first because between() answers null for them as well.
    return from == to || between(from, to, RenderingIntent::Default) != nullptr;
}

}  // namespace Platform::Internal
