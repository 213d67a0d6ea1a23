/*
 * Builds ICC profiles in memory with Little CMS and returns them as bytes. Each builder fills a
 * profile and hands it to save, which names, serialises and closes it, so the handle is dead
 * afterwards. The two printer profiles share one routine and differ only in the sampler that turns
 * Lab into inks. The samplers reach sRGB through a pair of transforms that must live until both
 * tables are filled.
 */
#include "platform/testing/profiles.h"

#include <lcms2.h>

#include <algorithm>

namespace Platform::Testing {

namespace {

std::vector<std::uint8_t> save(cmsHPROFILE profile, const std::wstring& name) {
    cmsMLU* text = cmsMLUalloc(nullptr, 1);
    cmsMLUsetWide(text, "en", "US", name.c_str());
    cmsWriteTag(profile, cmsSigProfileDescriptionTag, text);
    cmsMLUfree(text);
    cmsUInt32Number size = 0;
    // Without a buffer the call only tells the size; the second one fills the bytes.
    cmsSaveProfileToMem(profile, nullptr, &size);
    std::vector<std::uint8_t> bytes(size);
    cmsSaveProfileToMem(profile, bytes.data(), &size);
    cmsCloseProfile(profile);
    std::fill_n(bytes.begin() + 24, 12, std::uint8_t(0));  // its date: one made later is still the same
    return bytes;
}

struct Transforms {
    cmsHTRANSFORM toLab, fromLab;
};

cmsInt32Number inksToLab(const cmsUInt16Number in[], cmsUInt16Number out[], void* transforms) {
    double rgb[3];
    // Each of the first three inks darkens one channel, and black darkens them all. Inks of 0,
    // 65535, 65535, 0 give 1, 0, 0, which is red.
    for (int i = 0; i < 3; i++) rgb[i] = (1 - in[i] / 65535.0) * (1 - in[3] / 65535.0);
    cmsDoTransform(static_cast<Transforms*>(transforms)->toLab, rgb, out, 1);
    return 1;
}

cmsInt32Number labToBlack(const cmsUInt16Number in[], cmsUInt16Number out[], void* transforms) {
    // 0x8000 is zero for a and b in this encoding, so only the lightness is left. The three
    // channels then come out about equal, and one of them is enough below.
    const cmsUInt16Number grey[] = {in[0], 0x8000, 0x8000};
    double rgb[3];
    cmsDoTransform(static_cast<Transforms*>(transforms)->fromLab, grey, rgb, 1);
    out[0] = out[1] = out[2] = 0;
    out[3] = static_cast<cmsUInt16Number>((1 - std::clamp(rgb[1], 0.0, 1.0)) * 65535 + 0.5);
    return 1;
}

cmsInt32Number labToInks(const cmsUInt16Number in[], cmsUInt16Number out[], void* transforms) {
    double rgb[3];
    cmsDoTransform(static_cast<Transforms*>(transforms)->fromLab, in, rgb, 1);
    for (double& part : rgb) part = std::clamp(part, 0.0, 1.0);
    // The brightest channel alone decides the black, and the inks are measured against it. Grey of
    // 0.5 gives no colour and half black; 1, 0, 0 gives full magenta and yellow. Black has a light
    // of 0, by which nothing may be divided.
    const double light = *std::max_element(rgb, rgb + 3);
    for (int i = 0; i < 3; i++)
        out[i] = static_cast<cmsUInt16Number>(light > 0 ? (1 - rgb[i] / light) * 65535 + 0.5 : 0);
    out[3] = static_cast<cmsUInt16Number>((1 - light) * 65535 + 0.5);
    return 1;
}

std::vector<std::uint8_t> printerProfile(const std::wstring& name, cmsSAMPLER16 mixInks) {
    const cmsHPROFILE profile = cmsCreateProfilePlaceholder(nullptr), screen = cmsCreate_sRGBProfile(),
                      lab = cmsCreateLab2Profile(nullptr);
    cmsSetProfileVersion(profile, 2.1);
    cmsSetDeviceClass(profile, cmsSigOutputClass);
    cmsSetColorSpace(profile, cmsSigCmykData);
    cmsSetPCS(profile, cmsSigLabData);
    const auto none = cmsFLAGS_NOOPTIMIZE;
    Transforms transforms{
        cmsCreateTransform(screen, TYPE_RGB_DBL, lab, TYPE_LabV2_16, INTENT_RELATIVE_COLORIMETRIC, none),
        cmsCreateTransform(lab, TYPE_LabV2_16, screen, TYPE_RGB_DBL, INTENT_RELATIVE_COLORIMETRIC, none)};

    const auto write = [&](cmsTagSignature tag, int in, int out, int grid, cmsSAMPLER16 sampler) {
        cmsPipeline* pipeline = cmsPipelineAlloc(nullptr, in, out);
        cmsStage* table = cmsStageAllocCLut16bit(nullptr, grid, in, out, nullptr);
        cmsStageSampleCLut16bit(table, sampler, &transforms, 0);
        // The pipeline owns the table from here on, so freeing the pipeline frees both.
        cmsPipelineInsertStage(pipeline, cmsAT_BEGIN, table);
        cmsWriteTag(profile, tag, pipeline);
        cmsPipelineFree(pipeline);
    };
    write(cmsSigAToB0Tag, 4, 3, 9, inksToLab);
    write(cmsSigBToA0Tag, 3, 4, 33, mixInks);

    cmsDeleteTransform(transforms.toLab);
    cmsDeleteTransform(transforms.fromLab);
    cmsCloseProfile(screen);
    cmsCloseProfile(lab);
    return save(profile, name);
}

}  // namespace

std::vector<std::uint8_t> swappedRgbProfile(const std::wstring& name) {
    const cmsCIExyY white{0.3127, 0.3290, 1};
    // The first is the red primary, but has the place of sRGB's green, and the second the reverse:
    // 255, 0, 0 shows as green.
    const cmsCIExyYTRIPLE primaries{{0.30, 0.60, 1}, {0.64, 0.33, 1}, {0.15, 0.06, 1}};
    const double parameters[] = {2.4, 1 / 1.055, 0.055 / 1.055, 1 / 12.92, 0.04045};  // sRGB's own curve
    cmsToneCurve* curve = cmsBuildParametricToneCurve(nullptr, 4, parameters);
    cmsToneCurve* curves[] = {curve, curve, curve};
    const cmsHPROFILE profile = cmsCreateRGBProfile(&white, &primaries, curves);
    cmsFreeToneCurve(curve);
    return save(profile, name);
}

std::vector<std::uint8_t> cmykProfile(const std::wstring& name) { return printerProfile(name, labToInks); }
std::vector<std::uint8_t> greyPrinterProfile(const std::wstring& name) {
    return printerProfile(name, labToBlack);
}

}  // namespace Platform::Testing
