#include "zuvtarve/fbx/pointcache.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <fstream>
#include <optional>
#include <string>

#include "zuvcore/widestring.h"
#include "zuvtarve/fbx/numbers.h"
#include "zuvtarve/imagetexture.h"

namespace Zuv::Fbx {

namespace {

using std::filesystem::path;

std::string ReadBytes(std::ifstream& file, std::size_t count) {
    std::string bytes(count, 0);
    file.read(bytes.data(), static_cast<std::streamsize>(count));
    bytes.resize(static_cast<std::size_t>(file.gcount()));
    return bytes;
}

// One sample after another, each of all points; least significant byte first.
bool ReadPointCache(const path& file, std::vector<Point<3>>& points) {
    std::ifstream in(file, std::ios::binary);
    const std::string head = ReadBytes(in, 32);
    if (head.size() < 32 || !head.starts_with("POINTCACHE2")) return false;
    const auto count = Load<std::uint32_t>(&head[16]), samples = Load<std::uint32_t>(&head[28]);
    const auto start = Load<float>(&head[20]), step = Load<float>(&head[24]);
    if (count != points.size() || samples == 0) return false;
    const double sample = step > 0 ? std::round(-start / step) : 0;
    const auto nearest = sample > 0 ? static_cast<std::uint64_t>(std::min(sample, samples - 1.0)) : 0;
    in.seekg(static_cast<std::streamoff>(32 + nearest * count * 12));
    const std::string floats = ReadBytes(in, std::size_t(count) * 12);
    if (floats.size() < std::size_t(count) * 12) return false;
    for (std::size_t i = 0; i < count; ++i)
        for (int axis = 0; axis < 3; ++axis) points[i][axis] = Load<float>(&floats[i * 12 + axis * 4]);
    return true;
}

template <class T>
T LoadBigEndian(const char* at) {
    char bytes[sizeof(T)];
    std::reverse_copy(at, at + sizeof(T), bytes);
    return Load<T>(bytes);
}

// Maya's caches are made of marked blocks: 4 letters, the size and the contents, in files of 64 bits with
// sizes of 8 bytes at places that 8 divides. Groups start with a name of 4 letters more.
class BlockReader {
public:
    BlockReader(std::string_view bytes, bool wide) : bytes_(bytes), wide_(wide) {}

    bool next(std::string_view& mark, std::string_view& contents) {
        const std::size_t head = wide_ ? 16 : 8;
        if (bytes_.size() < head) return false;
        mark = bytes_.substr(0, 4);
        const std::uint64_t size =
            wide_ ? LoadBigEndian<std::uint64_t>(&bytes_[8]) : LoadBigEndian<std::uint32_t>(&bytes_[4]);
        bytes_.remove_prefix(head);
        if (size > bytes_.size()) return false;
        contents = bytes_.substr(0, size);
        const std::uint64_t unit = wide_ ? 8 : 4;
        bytes_.remove_prefix(std::min<std::uint64_t>(bytes_.size(), (size + unit - 1) / unit * unit));
        return true;
    }

private:
    std::string_view bytes_;
    bool wide_;
};

// The points of a channel within one group; of any channel when none is named. False when there are none, or
// when they are those of a time after 0 and `needed` is false.
bool ReadChannel(BlockReader blocks, std::string_view channel, bool needed, std::vector<Point<3>>& points) {
    bool wanted = channel.empty();
    for (std::string_view mark, contents; blocks.next(mark, contents);) {
        if (mark == "TIME" && contents.size() >= 4 && LoadBigEndian<std::int32_t>(contents.data()) > 0 &&
            !needed)
            return false;
        if (mark == "CHNM") wanted = channel.empty() || contents.substr(0, contents.find('\0')) == channel;
        const std::size_t size = mark == "FVCA" ? 4 : mark == "DVCA" ? 8 : 0;
        if (!wanted || size == 0 || contents.size() < points.size() * 3 * size) continue;
        for (std::size_t i = 0; i < points.size(); ++i)
            for (int axis = 0; axis < 3; ++axis) {
                const char* const at = &contents[(i * 3 + axis) * size];
                points[i][axis] = size == 4 ? LoadBigEndian<float>(at) : LoadBigEndian<double>(at);
            }
        return true;
    }
    return false;
}

bool ReadMayaCache(path file, std::string_view channel, std::vector<Point<3>>& points) {
    if (points.empty()) return false;
    // The file named describes the others: one for all times or one for each frame.
    if (file.extension() == ".xml") {
        const path stem = path(file).replace_extension();
        for (const char* ending : {".mc", ".mcx", "Frame0.mc", "Frame0.mcx"})
            // Others may have no end.
            if (std::error_code ignored; std::filesystem::is_regular_file(stem.native() + ending, ignored)) {
                file = stem.native() + ending;
                break;
            }
    }
    std::ifstream in(file, std::ios::binary);
    const std::string bytes((std::istreambuf_iterator<char>(in)), std::istreambuf_iterator<char>());
    const bool wide = bytes.starts_with("FOR8");
    BlockReader groups(bytes, wide);
    // Each time has a group of its own: the last one up to time 0 counts, else the first.
    bool found = false;
    for (std::string_view mark, contents; groups.next(mark, contents);) {
        if (!contents.starts_with("MYCH")) continue;
        contents.remove_prefix(4);
        while (contents.starts_with('\0')) contents.remove_prefix(1);
        if (ReadChannel(BlockReader(contents, wide), channel, !found, points)) {
            found = true;
        } else if (found) {
            break;
        }
    }
    return found;
}

}  // namespace

bool ReadCachedPoints(std::vector<Point<3>>& points, const Object& mesh, const path& folder,
                      const Checkpoint& checkpoint) {
    for (const Link& part : mesh.parts) {
        const Object& deformer = *part.object;
        if (deformer.variant != "VertexCacheDeformer") continue;
        const Object* const cache = deformer.firstPart("Cache");
        if (!cache || deformer.integer("Active", 1) == 0) return false;
        path file;
        for (const char* name : {"CacheAbsoluteFileName", "CacheFileName"})
            if (file.empty()) file = FindTextureFile(folder, Utf8ToWide(cache->text(name)));
        if (file.empty()) return false;
        if (checkpoint) checkpoint();
        constexpr int mayaCache = 2;
        std::vector<Point<3>> moved = points;
        const std::string_view channel =
            deformer.text(deformer.property("ChannelName") ? "ChannelName" : "Channel");
        const bool read = cache->integer("CacheFileType", 0) == mayaCache
                              ? ReadMayaCache(file, channel, moved)
                              : ReadPointCache(file, moved);
        if (read) points = std::move(moved);
        return read;
    }
    return false;
}

}  // namespace Zuv::Fbx
