/*
 * Finds, makes and stores the small pictures of a style's fields. A picture is either a numbered
 * icon, cached for the run, or a record in the style's dictionary under a key for its field. A
 * request tries the icons where they apply, then the stored record, and when rendering is allowed
 * draws a new picture and stores it. Texture, grain and tool marks are drawn from the current
 * tools, not from the style's values, so the style has to be in use before they are made. The
 * style's toolState() must run before thumbnailFields is read.
 */
#include "tvlmain/styles/stylethumb.h"

#include <zlib.h>

#include <algorithm>
#include <cstring>
#include <map>

#include "platform/context.h"
#include "platform/files.h"
#include "platform/icon.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/import/rasterimport.h"
#include "tvlmain/preferences/preferences.h"
#include "tvlmain/program.h"
#include "tvlmain/styles/stylelib.h"
#include "tvlmain/styles/stylevalues.h"
#include "zuvcore/format.h"

using Platform::PropertyData;
using Platform::PropertyDictionary;

namespace {

constexpr std::uint32_t StoredFields = ToolField | TextureField | GrainField | ThumbnailFileField;

std::wstring RecordKey(std::uint32_t field) { return Zuv::FormatWideString(L"thumb_%u", field); }

// Red is the lowest byte: (255, 128, 0) becomes 255 + 128 * 256 = 33023. Unpacked takes it apart
// again by keeping the low byte of each shift.
std::int32_t Packed(RgbPixel p) { return p.red | p.green << 8 | p.blue << 16; }
RgbPixel Unpacked(std::int32_t c) { return {std::uint8_t(c), std::uint8_t(c >> 8), std::uint8_t(c >> 16)}; }

// ---- Icons

// The numbered icon as a thumb, made once. Kept to the end, when pictures can no longer be taken apart.
Zuv::Handle<Thumb> FixedIcon(int number, int size, ThumbInfo& info) {
    static auto& icons = *new std::map<int, Zuv::Handle<Thumb>>;
    // info is filled in even when the icon turns out to be missing. size is just what the caller
    // gets told; the picture itself is asked for at 48 whatever the size, so the cache needs no
    // size in its key.
    info.width = info.height = size;
    info.colourType = ThumbInfo::Colour;
    info.size = 0;
    const auto known = icons.find(number);
    if (known != icons.end()) return known->second;
    const Platform::Icon icon = Platform::Icon::numbered(number);
    // A missing icon is cached as null, so it is looked up just once.
    return icons[number] = icon ? Zuv::MakeHandle<ImageThumb>(icon.image(48)) : nullptr;
}

// ---- Pictures in 16-bit colour, as records store them

Zuv::Handle<VectorThumb<std::uint16_t>> AsStoredColour(const Platform::Image& image) {
    auto thumb = Zuv::MakeHandle<VectorThumb<std::uint16_t>>(image.width(), image.height());
    const std::vector<std::uint8_t> rgb = image.pixels(Platform::PixelForm::Rgb);
    for (int y = 0; y < thumb->height; ++y) {
        const std::uint8_t* from = &rgb[std::size_t(y) * thumb->width * 3];
        // Stored rows run from the bottom up: with a height of 48, row 0 goes to row 47.
        std::uint16_t* to = &thumb->pixels[std::size_t(thumb->height - 1 - y) * thumb->width];
        for (int x = 0; x < thumb->width; ++x, from += 3) {
            // Red and blue keep 5 bits and green 6: (255, 128, 0) gives 31 << 11 | 32 << 5 | 0,
            // which is 0xFC00. The bytes are then written high one first, whatever the machine's
            // own order, as FC 00.
            const int packed = (from[0] >> 3) << 11 | (from[1] >> 2) << 5 | from[2] >> 3;
            const std::uint8_t bytes[] = {std::uint8_t(packed >> 8), std::uint8_t(packed)};
            std::memcpy(to + x, bytes, sizeof bytes);
        }
    }
    return thumb;
}

Platform::Image AsImage(const RasterArray& raster) {
    std::vector<std::uint8_t> bytes;
    bytes.reserve(raster.colour.size() * 4);
    for (std::size_t i = 0; i < raster.colour.size(); ++i) {
        const RgbPixel p = raster.colour[i];
        bytes.insert(bytes.end(),
                     {p.red, p.green, p.blue, raster.alpha.empty() ? std::uint8_t(255) : raster.alpha[i]});
    }
    return Platform::Image::owning(std::move(bytes), {.width = raster.width, .height = raster.height});
}

// The whole picture in the middle of a white square.
Platform::Image Squared(const Platform::Image& image, int side) {
    Platform::BitmapContext context(side, side, Platform::PixelForm::Rgbx);
    context.setFillColour({1, 1, 1});
    context.fillRect({0, 0, double(side), double(side)});
    // The longer side fills the square: 200 by 100 in a side of 48 is scaled by 0.24 to 48 by 24
    // and sits 12 from the top and bottom.
    const double scale = double(side) / std::max(image.width(), image.height());
    const double width = image.width() * scale, height = image.height() * scale;
    context.drawImage({(side - width) / 2, (side - height) / 2, width, height}, image);
    return context.image();
}

// The style's own picture, from its file.
Zuv::Handle<Thumb> FileThumbnail(TsvStyle& style, ThumbInfo& info) {
    std::wstring path = style.thumbFile;
    if (path.empty()) return nullptr;
    // What starts with < or / or holds :// is passed on unchanged. Other names are taken from the
    // library's folder, so "a.png" in the library "/x/lib" means "/x/a.png".
    if (path[0] != L'<' && path[0] != L'/' && path.find(L"://") == path.npos) {
        const std::wstring library = style.location();
        path = library.substr(0, library.rfind(L'/') + 1) + path;
    }
    const auto import = Zuv::MakeHandle<RasterImport>(ImportPurpose::Mark, false);
    if (!import->load(path) || !import->raster()) return nullptr;
    if (import->path() != path) {  // found somewhere else
        // The member and the stored key change together, so the next load starts from the new
        // place.
        style.thumbFile = import->path();
        style.setString(L"ThumbFile", style.thumbFile);
    }
    std::int32_t side = 48;
    GetPrefIconFileSize(side);
    side = std::clamp(side, 8, 512);
    info.width = info.height = side;
    info.colourType = ThumbInfo::Colour;
    return AsStoredColour(Squared(AsImage(*import->raster()), side));
}

Zuv::Handle<Thumb> RenderField(TsvStyle& style, std::uint32_t field, ThumbInfo& info) {
    info = {};
    if (field == TextureField) {
        TextureTool* texture = ToolboxHost::current().texture();
        return texture ? texture->thumbnail(info) : nullptr;
    }
    if (field == GrainField) {
        const auto grain = GetCurrentGrainTool();
        return grain ? grain->thumbnail(info) : nullptr;
    }
    // A style with a picture file uses it for the tool field too, with no fallback to the
    // applicator's mark when the file can't be read.
    if (field == ThumbnailFileField || !style.thumbFile.empty()) return FileThumbnail(style, info);
    const auto applicator = GetCurrentApplicator();
    return applicator ? applicator->makeMark(info) : nullptr;
}

template <class Pixel>
Zuv::Handle<Thumb> FromBytes(int width, int height, const PropertyData& bytes) {
    auto thumb = Zuv::MakeHandle<VectorThumb<Pixel>>(width, height);
    // The caller must have checked that the bytes fit into width * height pixels. Fewer are
    // allowed, and the rest stay as the thumb was made.
    std::memcpy(thumb->pixels.data(), bytes.data(), bytes.size());
    return thumb;
}

template <class Pixel>
PropertyData BytesOf(const VectorThumb<Pixel>& thumb) {
    const auto* bytes = reinterpret_cast<const std::uint8_t*>(thumb.pixels.data());
    return {bytes, bytes + thumb.pixels.size() * sizeof(Pixel)};
}

}  // namespace

Zuv::Handle<Thumb> ToolIcon(ToolMode mode, ThumbInfo& info) {
    const ToolRow* tool = FindTool(mode);
    return tool && tool->icon ? FixedIcon(tool->icon, 64, info) : nullptr;
}

Zuv::Handle<Thumb> EffectIcon(EffectType type, ThumbInfo& info) {
    const EffectRow* effect = FindEffect(type);
    return effect && effect->icon ? FixedIcon(effect->icon, 64, info) : nullptr;
}

Zuv::Handle<Thumb> StyleIcon(ThumbInfo& info) { return FixedIcon(6124, 64, info); }
Zuv::Handle<Thumb> DefaultStyleThumb(ThumbInfo& info) { return FixedIcon(6128, 32, info); }
Zuv::Handle<Thumb> SecondDefaultThumb(ThumbInfo& info) { return FixedIcon(6131, 32, info); }

Zuv::Handle<Thumb> StyleThumbnail(TsvStyle& style, std::uint32_t field, ThumbInfo& info, bool render) {
    if (style.isCommand() && field != ThumbnailFileField) return FixedIcon(6127, 64, info);
    if (field == ToolField) {
        const ToolState& state = style.toolState();
        const ToolMode mode = style.toolMode();
        const bool showsEffect = (style.activeFields & StyleFieldsForMode(mode, false) & EffectField) &&
                                 state.effectType > EffectType::Paint;
        if (const auto icon = showsEffect ? EffectIcon(state.effectType, info) : ToolIcon(mode, info))
            return icon;
    }
    // Set anew because a failed icon lookup may have left its own values here.
    info = {.width = 64, .height = 64};
    if (!style.isValid()) return nullptr;
    style.toolState();  // knows whether there is a texture or grain to show
    if (!(style.thumbnailFields & field)) return nullptr;
    return FieldThumbnail(style, field, info, render);
}

Zuv::Handle<Thumb> FieldThumbnail(TsvStyle& style, std::uint32_t field, ThumbInfo& info, bool render) {
    if (!(field & StoredFields) || !style.dictionary()) return nullptr;
    // A key that is there settles the matter: an unsound record gives null and isn't drawn again,
    // even with render set. RenewThumbnail gets past this by removing the key first.
    if (style.hasKey(RecordKey(field))) return ReadThumbnail(info, *style.dictionary(), RecordKey(field));
    if (!render) return nullptr;
    const auto thumb = RenderField(style, field, info);
    return WriteThumbnail(style, field, info, thumb.get()) ? thumb : nullptr;
}

void MakeThumbnails(TsvStyle& style) {
    style.toolState();  // which pictures there are to make depends on it
    for (std::uint32_t field = ToolField; field <= ThumbnailFileField; field <<= 1) {
        ThumbInfo info;
        if (style.thumbnailFields & field) StyleThumbnail(style, field, info, true);
    }
}

void RemoveThumbnails(TsvStyle& style, std::uint32_t fields) {
    for (std::uint32_t field = ToolField; field <= ThumbnailFileField; field <<= 1)
        if ((fields & field) && style.removeKey(RecordKey(field)) == 0) style.markModified();
}

void RenewThumbnail(TsvStyle& style, std::uint32_t field) {
    const auto dictionary = style.dictionary();
    // Holding the reference keeps the old record alive after its key is removed.
    const auto old = dictionary ? dictionary->dictionary(RecordKey(field)) : nullptr;
    RemoveThumbnails(style, field);
    ThumbInfo info;
    if (!StyleThumbnail(style, field, info, true) && old) dictionary->set(RecordKey(field), old);
}

Zuv::Handle<Thumb> ReadThumbnail(ThumbInfo& info, const PropertyDictionary& style, std::wstring_view key) {
    const auto record = style.dictionary(key);
    const auto* data = record ? record->get<PropertyData>(L"image") : nullptr;
    std::int32_t width = 0, height = 0, size = 0, type = 0, foreground = 0, background = 0;
    if (!data || !ReadStyleInt(record.get(), L"width", width) ||
        !ReadStyleInt(record.get(), L"height", height) || !ReadStyleInt(record.get(), L"size", size) ||
        !ReadStyleInt(record.get(), L"type", type) || !ReadStyleInt(record.get(), L"fg", foreground) ||
        !ReadStyleInt(record.get(), L"bg", background))
        return nullptr;
    constexpr int Largest = 4096;
    if (type != ThumbInfo::Grey && type != ThumbInfo::Colour) return nullptr;
    if (width < 1 || height < 1 || width > Largest || height > Largest) return nullptr;
    // type serves as the number of bytes for each pixel here, and the copy in FromBytes relies on
    // this limit. The product is taken in 64 bits and can't overflow.
    if (size < 0 || size > std::int64_t(width) * height * type) return nullptr;

    PropertyData pixels = *data;
    // A length other than size means zlib data, which has to expand to exactly size bytes.
    if (pixels.size() != static_cast<std::size_t>(size)) {
        uLongf length = size;
        pixels.resize(size);
        if (uncompress(pixels.data(), &length, data->data(), data->size()) != Z_OK || length != uLongf(size))
            return nullptr;
    }
    // Set last, so info is unchanged when null is returned.
    info = {width, height, size, type, Unpacked(foreground), Unpacked(background)};
    return type == ThumbInfo::Grey ? FromBytes<std::uint8_t>(width, height, pixels)
                                   : FromBytes<std::uint16_t>(width, height, pixels);
}

bool WriteThumbnail(TsvStyle& style, std::uint32_t field, const ThumbInfo& info, Thumb* thumb) {
    if (thumb && !(field & StoredFields)) return false;
    // The old record goes before the new one is known, so a thumb that yields no image leaves the
    // field without any.
    RemoveThumbnails(style, field);
    if (!thumb || !style.dictionary()) return true;

    auto record = std::make_shared<PropertyDictionary>();
    PropertyData pixels;
    // Thumbs that already hold 8-bit or 16-bit pixels are stored as they are; others go through
    // their image to 16-bit colour.
    const auto take = [&](const auto& from, int type) {
        pixels = BytesOf(from);
        record->set(L"width", from.width);
        record->set(L"height", from.height);
        record->set(L"type", type);
    };
    if (const auto* grey = dynamic_cast<VectorThumb<std::uint8_t>*>(thumb))
        take(*grey, ThumbInfo::Grey);
    else if (const auto* colour = dynamic_cast<VectorThumb<std::uint16_t>*>(thumb))
        take(*colour, ThumbInfo::Colour);
    else if (const Platform::Image image = thumb->image())
        take(*AsStoredColour(image), ThumbInfo::Colour);
    else
        return true;
    record->set(L"fg", Packed(info.foreground));
    record->set(L"bg", Packed(info.background));
    // The plain length, taken before compression: 48 by 48 in 16 bits is 4608 bytes. Should they
    // compress to 900, the record has 900 bytes and a size of 4608, and the difference tells
    // ReadThumbnail to expand them.
    record->set(L"size", static_cast<std::int64_t>(pixels.size()));

    // Readers tell plain pixels by their length, so compressed ones must have another.
    uLongf length = compressBound(pixels.size());
    PropertyData compressed(length);
    if (compress(compressed.data(), &length, pixels.data(), pixels.size()) == Z_OK &&
        length < pixels.size()) {
        compressed.resize(length);
        pixels = std::move(compressed);
    }
    record->set(L"image", std::move(pixels));
    style.dictionary()->set(RecordKey(field), record);
    style.markModified();
    return true;
}
