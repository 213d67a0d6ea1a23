/*
 * Stores the coverage of a cutout or its shadow in a style, as a rectangle of bytes compressed
 * with zlib, and reads it back into a bitmap of the document's size. KeepCoverage and KeptCoverage
 * must agree on the record's fields, the order of rows and the scale of 255. ShapeMark gives a
 * checksum by which a changed source can be noticed.
 */
#include "tvlmain/cutout/keptcoverage.h"

#include <zlib.h>

#include <span>
#include <utility>

#include "tvlmain/cutout/floatingcutoutitem.h"
#include "tvlmain/styles/stylevalues.h"
#include "zuvcore/rounding.h"

using Platform::PropertyData;

namespace {

std::wstring keyOf(KeptPart part) {
    return part == KeptPart::Cutout ? L"CM\\Coverage" : L"CM\\ShadowCoverage";
}
constexpr float Steps = 255;

}  // namespace

// Rounds just as storing and reading do, so that a fresh value can be compared with a kept one:
// 0.25 becomes 64 / 255, about 0.251.
float CoverageAsKept(float coverage) { return float(Zuv::RoundToByte(coverage * Steps)) / Steps; }

// room is what is left in bytes, and shrinks by the compressed size. With 10000 left, a part of
// 3000 leaves 7000. One that doesn't fit is not stored, and room stays as it was.
void KeepCoverage(const AlphaBitmap& coverage, KeptPart part, Platform::PropertyDictionary& style,
                  std::size_t& room) {
    Zuv::IntExtent area;
    for (int tile = 0; tile < coverage.slotCount(); ++tile)
        if (!coverage.isEmptyTile(tile)) area |= coverage.geometry().extent(tile);
    // A record of one pixel is written even so, so that reading gives a blank coverage and not
    // null, which means that nothing was kept.
    if (area.isEmpty()) area.include({0, 0});  // nothing of it shows
    const int width = area.max.x - area.min.x + 1, height = area.max.y - area.min.y + 1;
    PropertyData pixels;
    pixels.reserve(std::size_t(width) * std::size_t(height));
    for (int y = 0; y < height; ++y)
        coverage.visitRow(area.min.x, area.min.y + y, width, [&](std::span<const float> run) {
            for (const float value : run) pixels.push_back(Zuv::RoundToByte(value * Steps));
        });

    // Room for zlib's worst case. compress2 then sets length to the true size.
    uLongf length = compressBound(pixels.size());
    PropertyData compressed(length);
    if (compress2(compressed.data(), &length, pixels.data(), pixels.size(), Z_BEST_SPEED) != Z_OK ||
        length > room)
        return;
    room -= length;
    compressed.resize(length);
    const auto record = std::make_shared<Platform::PropertyDictionary>();
    record->set(L"left", area.min.x);
    record->set(L"top", area.min.y);
    record->set(L"width", width);
    record->set(L"height", height);
    record->set(L"image", std::move(compressed));
    style.set(keyOf(part), record);
}

// Colours don't enter, so an image that is only recoloured keeps its mark. A model counts by its
// box and number of triangles alone. The values' bytes are taken as they lie in memory, so another
// type or order here would give other marks. Without a source it is 0.
std::int32_t ShapeMark(const CutoutSource& source) {
    uLong mark = crc32(0, nullptr, 0);
    const auto add = [&](const auto* values, std::size_t count) {
        mark = crc32_z(mark, reinterpret_cast<const Bytef*>(values), count * sizeof *values);
    };
    if (source.image) {
        const int size[] = {source.image->width(), source.image->height()};
        add(size, 2);
        if (const std::uint8_t* const alpha = source.image->alphaPixels())
            add(alpha, std::size_t(size[0]) * std::size_t(size[1]));
    } else if (source.model) {
        const Zuv::Extent<3> box = source.modelBox();
        const double corners[] = {box.min.x, box.min.y, box.min.z, box.max.x, box.max.y, box.max.z};
        add(corners, 6);
        const std::size_t triangles = source.model->statistics().triangles;
        add(&triangles, 1);
    }
    return std::int32_t(mark);
}

Zuv::Handle<AlphaBitmap> KeptCoverage(const Platform::PropertyDictionary& style, KeptPart part,
                                      const DocumentFrame& document) {
    const auto record = style.dictionary(keyOf(part));
    const auto* const data = record ? record->get<PropertyData>(L"image") : nullptr;
    std::int32_t left = 0, top = 0, width = 0, height = 0;
    if (!data || !ReadStyleInt(record.get(), L"left", left) || !ReadStyleInt(record.get(), L"top", top) ||
        !ReadStyleInt(record.get(), L"width", width) || !ReadStyleInt(record.get(), L"height", height))
        return {};
    const auto coverage = Zuv::MakeHandle<AlphaBitmap>(document);
    const auto fits = [](int start, int count, int all) {
        // Subtracts instead of adding, so that large stored numbers can't overflow. In a width of
        // 100, 10 pixels from 90 on fit, 11 don't.
        return start >= 0 && count >= 0 && start <= all && count <= all - start;
    };
    // Must come before the buffer is made, whose size is thereby bounded by the document's.
    if (!fits(left, width, coverage->width()) || !fits(top, height, coverage->height())) return {};
    PropertyData pixels(std::size_t(width) * std::size_t(height));
    uLongf length = pixels.size();
    // Fewer bytes than the rectangle has pixels count as a failure too, or the rest would be read
    // as zero coverage.
    if (uncompress(pixels.data(), &length, data->data(), data->size()) != Z_OK || length != pixels.size())
        return {};
    const std::uint8_t* next = pixels.data();
    for (int y = 0; y < height; ++y)
        coverage->changeRow(left, top + y, width, [&](std::span<float> run) {
            for (float& value : run) value = float(*next++) / Steps;
        });
    return coverage;
}
