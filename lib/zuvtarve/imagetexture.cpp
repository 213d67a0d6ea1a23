/*
 * Finds the pictures that models name, reads them and lays them on triangles. FindTextureFile
 * turns a name into a path, load reads the picture into a raster, and makeReference joins that
 * shared picture to a transform from points of the model to texture coordinates, such as
 * TextureTransform computes. A texture loaded from a path also keeps this path and a stamp, by
 * which HasOutdatedPictures later tells whether the file has changed.
 */
#include "zuvtarve/imagetexture.h"

#include <algorithm>
#include <set>

#include "platform/imagefile.h"
#include "zuvcore/movedfile.h"
#include "zuvcore/pathtext.h"
#include "zuvcore/reachable.h"
#include "zuvcore/widestring.h"
#include "zuvtarve/model.h"

namespace fs = std::filesystem;

namespace Zuv {

namespace {

class ImageTextureReference final : public TextureReference {
public:
    ImageTextureReference(Handle<const ImageTexture> texture, const NonUniformTransform<3>& transform)
        : texture_(std::move(texture)), toTexture(transform) {}

    // uvAt ignores its second argument, so an empty vector will do.
    std::uint32_t texelAt(const Point<3>& point) const override { return texture_->texelAt(uvAt(point, {})); }
    bool preLit() const override { return false; }
    Point<2> uvAt(const Point<3>& point, const Vector<3>&) const override {
        const Point<3> place = toTexture.preMultiply(point);
        return {place.x, place.y};
    }
    RasterData* raster() const override { return texture_->raster(); }

private:
    Handle<const ImageTexture> texture_;
    NonUniformTransform<3> toTexture;
};

// The file or folder of that name, ignoring case; empty when there is none.
fs::path FindEntry(const fs::path& folder, const std::wstring& name) {
    std::error_code error;
    // The exact name goes first: where case matters, a folder can hold both Wood.png and wood.png.
    if (const fs::path exact = folder / PathFromText(name); fs::exists(exact, error)) return exact;
    // With an error_code a missing or unreadable folder doesn't throw: the loop ends and the
    // result is empty.
    for (fs::directory_iterator at(folder, error), end; !error && at != end; at.increment(error))
        if (EqualIgnoringCase(TextFromPath(at->path().filename()), name)) return at->path();
    return {};
}

// Those in this folder that are called as downloads call them. Others may hold another model's "wood.png".
std::set<fs::path> PictureFolders(const fs::path& folder) {
    static constexpr const wchar_t* usual[] = {L"textures", L"texture",   L"tex",
                                               L"maps",     L"materials", L"images"};
    // A set is sorted, so the order of the search doesn't depend on how the system lists the
    // folder.
    std::set<fs::path> found;
    std::error_code error;
    for (fs::directory_iterator at(folder, error), end; !error && at != end; at.increment(error)) {
        const std::wstring name = TextFromPath(at->path().filename());
        if (std::ranges::any_of(usual, [&](const wchar_t* known) { return EqualIgnoringCase(name, known); }))
            found.insert(at->path());
    }
    return found;
}

bool IsFile(const fs::path& path) {
    std::error_code error;
    return !path.empty() && fs::is_regular_file(path, error);
}

}  // namespace

Handle<ImageTexture> ImageTexture::load(const fs::path& file) {
    // Taken before the picture is read: a stamp from afterwards could belong to a newer file than
    // the pixels, and that change would go unnoticed.
    const FileStamp stamp = StampOf(file);
    auto raster = MakeHandle<RasterData>(file);
    if (raster->isEmpty()) return {};
    const Handle<ImageTexture> texture = new ImageTexture(std::move(raster));
    texture->file_ = file;
    texture->fileStamp_ = stamp;
    return texture;
}

Handle<ImageTexture> ImageTexture::load(const std::string& contents) {
    Platform::ImageFile read;
    // Any status but zero counts as a failure and gives null, as an empty raster does below.
    if (Platform::readImage(contents, read)) return {};
    auto raster = MakeHandle<RasterData>(read.image);
    return raster->isEmpty() ? nullptr : new ImageTexture(std::move(raster));
}

// The program looks whenever the user comes back to it: he mustn't wait for a network that is gone.
bool ImageTexture::isOutdated() const { return IsOutdated(fileStamp_, file_, WhileAMenuOpens); }

Handle<TextureReference> ImageTexture::makeReference(const TextureHelper& helper, std::uint32_t tag) const {
    return makeReference(helper.transform(tag));
}

Handle<TextureReference> ImageTexture::makeReference(const NonUniformTransform<3>& toTexture) const {
    return MakeHandle<ImageTextureReference>(this, toTexture);
}

bool HasOutdatedPictures(const Model& model) {
    return std::ranges::any_of(model.materials(), [](const auto& named) {
        // The cast gives null for a material without a texture and for textures of other classes;
        // neither counts as outdated.
        const auto* const texture = dynamic_cast<const ImageTexture*>(named.second.material->texture.get());
        return texture && texture->isOutdated();
    });
}

// The corners mustn't lie on one line, since the square of their cross product is a divisor. For
// corners (0, 0, 0), (2, 0, 0) and (0, 4, 0), up is (0, 0, 8) and square 64; alongFirst becomes
// (0.5, 0, 0) and alongSecond (0, 0.25, 0), so that each product is 1 at the far end of its own
// side and 0 along the other.
NonUniformTransform<3> TextureTransform(double scale, const std::array<Point<3>, 3>& corners,
                                        const std::array<Vector<3>, 3>& coordinates) {
    const Vector<3> first = corners[1] - corners[0], second = corners[2] - corners[0],
                    up = first.cross(second), u = coordinates[1] - coordinates[0],
                    v = coordinates[2] - coordinates[0], w = u.cross(v);
    // How far along the two sides and above the triangle a place lies is its product with each of these.
    const double square = dot(up, up);
    const Vector<3> alongFirst = second.cross(up) / square, alongSecond = up.cross(first) / square,
                    above = up / square;
    // Points are rows multiplied from the left: i runs over the model's axes, j over those of the
    // texture. The part with w gives places off the triangle a third coordinate, which uvAt drops.
    AffineComponents<3> result;
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j)
            result.matrix[i][j] = alongFirst[i] * u[j] + alongSecond[i] * v[j] + above[i] * w[j];
    // Must come before the scaling, as the corner is still in the large measure. A point of the
    // model at 2 with a scale of 10 belongs to a corner at 20, and 2 times the scaled matrix
    // equals 20 times this one; the translation is the same for both.
    result.translation = coordinates[0] - ToVector(corners[0]) * result.matrix;
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j) result.matrix[i][j] *= scale;
    return NonUniformTransform<3>::fromComponents(result);
}

fs::path FindTextureFile(const fs::path& modelFolder, std::wstring_view name) {
    if (name.empty()) return {};
    std::wstring parts(name);
    std::ranges::replace(parts, L'\\', L'/');
    const bool isAbsolute = parts.front() == L'/';
    fs::path found = isAbsolute ? fs::path("/") : modelFolder;
    // An absolute name may lie on a disk or server that is slow or gone, so it is asked for only
    // once it proves reachable. Otherwise the search goes on with the last part alone.
    if (!isAbsolute || IsReachable(PathFromText(parts), WhileADiskStarts)) {
        // Here the name keeps its backslashes. An absolute one replaces the model's folder when
        // joined to it.
        if (const fs::path exact = modelFolder / PathFromText(name); IsFile(exact)) return exact;
        std::size_t start = 0;
        while (start < parts.size() && !found.empty()) {
            const std::size_t end = std::min(parts.find(L'/', start), parts.size());
            // Goes down one part at a time: for "../Maps/wood.png" to the folder above, then to
            // "maps" if it's called that, then to the picture. Empty parts between doubled slashes
            // are skipped, and a part that isn't found ends the walk.
            if (end > start) found = FindEntry(found, parts.substr(start, end - start));
            start = end + 1;
        }
        if (IsFile(found)) return found;
    }

    // Without a slash rfind gives npos, and adding 1 makes it 0: the whole name.
    const std::wstring bareName = parts.substr(parts.rfind(L'/') + 1);
    found = FindEntry(modelFolder, bareName);
    if (IsFile(found)) return found;

    found = FindMovedFile(PathFromText(parts), modelFolder);
    if (IsFile(found)) return found;

    for (const fs::path& around : {modelFolder, modelFolder.parent_path()})
        for (const fs::path& folder : PictureFolders(around))
            if (found = FindEntry(folder, bareName); IsFile(found)) return found;
    return {};
}

}  // namespace Zuv
