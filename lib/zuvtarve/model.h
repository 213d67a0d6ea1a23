#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <memory>
#include <set>
#include <span>
#include <string>
#include <vector>

#include "zuvcore/angle.h"
#include "zuvcore/extent.h"
#include "zuvcore/reporter.h"
#include "zuvcore/units.h"
#include "zuvtarve/material.h"

namespace Zuv {

class Buffer;
class Camera;
class Lighting;
struct DirectXModel;

// A length of the model times the factor is one in the unit.
struct ModelUnits {
    double factor = 1;
    std::int32_t unit = NoLengthUnit;  // a LengthUnit
    friend bool operator==(const ModelUnits&, const ModelUnits&) = default;
};

// A view that the file describes. The viewer makes a camera of it.
struct NamedView {
    std::wstring name;
    Point<3> eye;
    Vector<3> direction;  // holds the point that the eye looks at
    Point<2> centre;      // how far eye and that point move to the view's right and top, in model units
    double shiftX = 0, shiftY = 0;  // of the lens, to the right and down: in halves of the picture's size
    double aspect = 1;              // width by height
    double halfSize = 1;      // from the middle of the view to its corner: in model units, or at distance 1
    std::int32_t fit = 0;     // 0 when the file says nothing
    bool parallel = false;    // halfSize is in model units then
    std::int32_t lens = 103;  // 0 parallel, 103 perspective, 102 perspective with a scale for its picture
};

// A light that the file describes. The viewer makes lights of them.
struct ModelLight {
    std::int32_t kind = 1;  // 0 comes from all around; 1 is far away, as the sun
    Rgb colour;
    double intensity = 1;
    bool on = true, castsShadows = true;
    Point<3> position;  // from all around: red, green and blue of what faces down
    Angle azimuth, elevation;
};

// How a model is to be drawn.
struct RenderOptions {
    bool shadows = false;
    bool smooth = true;
    bool white = false;  // all surfaces, whatever their materials
    // Only these, hidden ones too; when there are none, all that aren't hidden.
    std::vector<const Material*> materials;
    Extent<3> section;  // the part of the extent to draw, in fractions of it; empty is all
};

// Counts, and about how much memory they take.
struct ModelStatistics {
    std::size_t vertices = 0, normals = 0, triangles = 0, materials = 0;
    std::size_t vertexKB = 0, normalKB = 0, triangleKB = 0, materialKB = 0;
};

// A model as programs see it. It takes no locks: one thread at a time may use it.
class Model : public Handlable {
public:
    // The material of a name, and the names of all that were merged into it, its own among them.
    struct MatEntry {
        Material* material;
        std::set<std::wstring> aliases;
    };

    std::vector<NamedView> views;  // in the order of the file
    std::vector<ModelLight> lights;

    const ModelUnits& units() const { return units_; }
    void setUnits(const ModelUnits& units) { units_ = units; }

    // By name. A material lives as long as the model, even when another takes its place here.
    const std::map<std::wstring, MatEntry>& materials() const { return materials_; }
    // Without a colour it gets a light one, as unlike those of the model's last materials as can be, and the
    // same whenever the model is read.
    Material& addMaterial(const std::wstring& name);
    Material& addMaterial(const std::wstring& name, const Rgb& colour, bool hidden = false,
                          bool castsShadows = true, Handle<TextureData> texture = {});
    Material& findOrAddMaterial(const std::wstring& name);

    // Draws the model into the buffer, row by row from the top. Throws Reporter::Abandoned.
    virtual void render(const Camera& camera, const Lighting& lighting, Buffer& buffer, Reporter& reporter,
                        const RenderOptions& options) = 0;
    virtual void boundingSphere(Point<3>& centre, double& radius) const = 0;
    virtual Extent<3> extent() const = 0;
    virtual ModelStatistics statistics() const = 0;

    // Makes one material of several. The target isn't among the others.
    virtual void mergeMaterials(Material& target, std::span<Material* const> others);

    // Shadows of the lights that cast them, counted from 0. They are kept until lights or model change. Those
    // of white surfaces have no holes where a texture is clear.
    virtual void buildShadows(const Lighting& lighting, Reporter& reporter, const Extent<3>& section,
                              bool white = false);
    virtual bool shadowed(const Point<3>& point, int light) const;

    // Writes the triangles of these materials into a 3DS file. False, and no file, when there are none.
    virtual bool exportFaces(std::span<const Material* const> materials,
                             const std::filesystem::path& file) const;

    // The triangles in lists for a graphics card; null when the model has none to give.
    virtual std::unique_ptr<DirectXModel> DxModel() const;

protected:
    ~Model() override;

    ModelUnits units_;
    std::map<std::wstring, MatEntry> materials_;
    std::vector<std::unique_ptr<Material>> everyMaterial;  // those replaced and merged, too
    bool shadowsStale = false;
};

}  // namespace Zuv
