/*
 * Implements the reader's SketchUp interfaces with plain public fields, which a test fills in and
 * the getters hand out. An Application holds one Document and one Writer. The Document's entities
 * hold faces, images, groups and instances, and groups and component definitions hold entities of
 * their own, so things nest as deep as a test likes. Getters return handles to the shared objects,
 * so a field changed between two reads shows in the second. Null handles, an empty page name or a
 * bad index make the failures that a reader has to cope with.
 */
#pragma once

#include <memory>
#include <vector>

#include "platform/image.h"
#include "platform/imagefile.h"
#include "zuvtarve/sketchup/interfaces.h"

// A SketchUp document made by hand.
namespace Zuv::MadeUp {

struct Layer final : ISkpLayer {
    bool visible = true;
    bool get_IsVisible() const override { return visible; }
};

// The name is handed back uncut, with whatever folders and extension the test gave it.
struct Texture final : ISkpTexture {
    std::wstring name;
    explicit Texture(std::wstring n) : name(std::move(n)) {}
    std::wstring get_Filename() const override { return name; }
};

struct Material final : ISkpMaterial {
    std::wstring name;
    // Red is in the lowest byte: 0x0000FF is pure red, which the reader's test expects as Rgb{1,
    // 0, 0}.
    std::uint32_t colour;
    // Null for a plain colour. Writer looks at this to choose between the handles 17 and 0.
    Handle<ISkpTexture> texture;
    Material(std::wstring n, std::uint32_t c, Handle<ISkpTexture> t = {})
        : name(std::move(n)), colour(c), texture(std::move(t)) {}
    std::wstring get_Name() const override { return name; }
    std::uint32_t get_Color() const override { return colour; }
    Handle<ISkpTexture> get_Texture() const override { return texture; }
};

// What all kinds of drawing elements have.
template <class Base>
struct Element : Base {
    bool visible = true;
    // Each element starts with a visible layer of its own, so hiding one layer hides no other
    // element. It may be null; the tests expect such an element to be left out.
    Handle<ISkpLayer> layer = MakeHandle<Layer>();
    // Null when the element has none of its own. get_HasMaterial is worked out from this, so the
    // two can't disagree.
    Handle<ISkpMaterial> material;

    bool get_IsVisible() const override { return visible; }
    Handle<ISkpLayer> get_Layer() const override { return layer; }
    bool get_HasMaterial() const override { return bool(material); }
    Handle<ISkpMaterial> get_Material() const override { return material; }
};

struct Entities final : ISkpEntities {
    std::vector<Handle<ISkpDrawingElement>> items;
    int get_Count() const override { return static_cast<int>(items.size()); }
    // Counts from 0, unlike the mesh below. A bad index throws std::out_of_range.
    Handle<ISkpDrawingElement> get_Item(int index) const override { return items.at(index); }
};

// Points, polygons and the corners of a polygon all count from 1, hence the i - 1. Index 0 wraps
// round to a huge number, so at throws for it as it does for one past the end.
struct Mesh final : ISkpPolygonMesh {
    std::vector<Point<3>> points;
    std::vector<Vector<3>> coordinates;
    // Each polygon lists its points. A negative number means the point of that number without the
    // sign, and that the edge from there to the next corner is hidden.
    std::vector<std::vector<int>> polygons;

    int get_NumPoints() const override { return static_cast<int>(points.size()); }
    int get_NumPolygons() const override { return static_cast<int>(polygons.size()); }
    Point<3> GetPoint(int i) const override { return points.at(i - 1); }
    Vector<3> GetFrontUVPoint(int i) const override { return coordinates.at(i - 1); }
    // Both sides share one set of coordinates.
    Vector<3> GetBackUVPoint(int i) const override { return coordinates.at(i - 1); }
    int CountPolygonPoints(int j) const override { return static_cast<int>(polygons.at(j - 1).size()); }
    int GetPolygonPointIndex(int j, int k) const override { return polygons.at(j - 1).at(k - 1); }
};

// A unit square in the xy plane, in two triangles, with its texture once over it.
struct Square final : Element<ISkpFace> {
    Handle<ISkpMaterial> front, back;
    Handle<Mesh> mesh = MakeHandle<Mesh>();

    explicit Square(Handle<ISkpMaterial> f = {}, Handle<ISkpMaterial> b = {})
        : front(std::move(f)), back(std::move(b)) {
        mesh->points = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}};
        // The third number divides the other two: {2, 0, 2} is (1, 0) and {2, 2, 2} is (1, 1), so
        // the texture spans the square just once. A reader that forgot to divide would get it
        // twice each way.
        mesh->coordinates = {{0, 0, 2}, {2, 0, 2}, {2, 2, 2}, {0, 2, 2}};
        // The diagonal is hidden from both sides: -3 hides the edge from point 3 back to 1, and -1
        // hides the edge from 1 to 3.
        mesh->polygons = {{1, 2, -3}, {-1, 3, 4}};
    }
    Handle<ISkpMaterial> get_FrontMaterial() const override { return front; }
    Handle<ISkpMaterial> get_BackMaterial() const override { return back; }
    // The flags make no difference. It is the same mesh at each call, so what a test does to mesh
    // beforehand is what the reader gets.
    Handle<ISkpPolygonMesh> CreateMesh(MeshFlags) const override { return mesh; }
};

struct Group final : Element<ISkpGroup> {
    Handle<Entities> entities = MakeHandle<Entities>();
    std::optional<SkpTransform> transform;
    Handle<ISkpEntities> get_Entities() const override { return entities; }
    std::optional<SkpTransform> get_Transform() const override { return transform; }
};

// Has a visible flag of its own, apart from that of the Instance that shows it.
struct Definition final : Element<ISkpComponentDefinition> {
    Handle<Entities> entities = MakeHandle<Entities>();
    Handle<ISkpEntities> get_Entities() const override { return entities; }
};

struct Instance final : Element<ISkpComponentInstance> {
    Handle<Definition> definition = MakeHandle<Definition>();
    std::optional<SkpTransform> transform;
    Handle<ISkpComponentDefinition> get_ComponentDefinition() const override { return definition; }
    std::optional<SkpTransform> get_Transform() const override { return transform; }
};

struct Picture final : Element<ISkpImage> {
    std::wstring path;
    int width, height;
    Picture(std::wstring p, int w, int h) : path(std::move(p)), width(w), height(h) {}
    // Has no transform at all, so the picture lies where the reader puts one by default.
    std::optional<SkpTransform> get_Transform() const override { return {}; }
    std::wstring get_Path() const override { return path; }
    int get_PixelWidth() const override { return width; }
    int get_PixelHeight() const override { return height; }
};

// Every textured material has the handle 17, every image 18; a red pixel above a blue one stands for both.
struct Writer final : ISkpTextureWriter2 {
    std::vector<std::filesystem::path> written;

    // 0 means that there is nothing to write: no material, or one without a texture.
    static long handleOf(const Handle<ISkpMaterial>& material) {
        return material && material->get_Texture() ? 17 : 0;
    }
    long LoadFace(const ISkpFace& face, bool front) override {
        return handleOf(front ? face.get_FrontMaterial() : face.get_BackMaterial());
    }
    long LoadGroup(const ISkpGroup& group) override { return handleOf(group.get_Material()); }
    long LoadComponentInstance(const ISkpComponentInstance& i) override { return handleOf(i.get_Material()); }
    long LoadImage(const ISkpImage&) override { return 18; }

    void write(const std::filesystem::path& file) {
        using Platform::operator""_code;
        // Static, because the image refers to these texels and its release function does nothing.
        // Red is in the lowest byte again, and the first row is the upper one.
        static constexpr std::uint32_t texels[] = {0xFF0000FF, 0xFFFF0000};
        const auto image = Platform::Image::over(texels, {.width = 1, .height = 2}, [] {});
        // A true result is a failure, passed on as the kind of error that a real library would
        // throw.
        if (Platform::ImageExporter("PNGf"_code, file).write(image)) throw SkpError(SkpError::Unspecified);
        // Comes after the check, so the list has only files that were really written, in order.
        written.push_back(file);
    }
    void WriteTextureFileFromFace(const ISkpFace&, bool, const std::filesystem::path& f) override {
        write(f);
    }
    void WriteTextureFileFromGroup(const ISkpGroup&, const std::filesystem::path& f) override { write(f); }
    void WriteTextureFileFromComponentInstance(const ISkpComponentInstance&,
                                               const std::filesystem::path& f) override {
        write(f);
    }
    void WriteTextureFileFromImage(const ISkpImage&, const std::filesystem::path& f) override { write(f); }
};

struct Camera final : ISkpCamera {
    bool parallel = false, twoD = false;
    bool get_Projection() const override { return parallel; }
    Point<3> get_Eye() const override { return {1, 2, 3}; }
    Point<3> get_Target() const override { return {4, 5, 6}; }
    double get_FieldOfView() const override { return 60; }
    // The tests expect half of this, 50, as the halfSize of a parallel view.
    double get_Height() const override { return 100; }
    bool get_FieldOfViewIsHeight() const override { return true; }
    bool get_Camera2D() const override { return twoD; }
    // Together with the scale of 4 this gives the shifts that the tests expect: -1 / 4 = -0.25 and
    // 2 / 4 = 0.5.
    Point<2> get_Center2D() const override { return {1, 2}; }
    double get_Scale2D() const override { return 4; }
};

struct Page final : ISkpPage {
    std::wstring name;
    bool useCamera;
    Handle<Camera> camera = MakeHandle<Camera>();
    Page(std::wstring n, bool use) : name(std::move(n)), useCamera(use) {}
    std::wstring get_Name() const override {
        // An empty name plays a page whose name can't be read.
        if (name.empty()) throw SkpError(-1);
        return name;
    }
    bool get_UseCamera() const override { return useCamera; }
    Handle<ISkpCamera> get_Camera() const override { return camera; }
};

struct Pages final : ISkpPages {
    std::vector<Handle<Page>> pages;
    int get_Count() const override { return static_cast<int>(pages.size()); }
    Handle<ISkpPage> get_Item(int index) const override { return pages.at(index); }
};

struct Document final : ISkpDocument {
    Handle<Entities> entities = MakeHandle<Entities>();
    // Null unless a test sets it, unlike the camera of a Page.
    Handle<Camera> camera;
    Handle<Pages> pages = MakeHandle<Pages>();
    std::map<std::wstring, SkpValue> shadowOptions;

    Handle<ISkpEntities> get_Entities() const override {
        // Lets a test break the document at its root by clearing the handle.
        if (!entities) throw SkpError(-5);
        return entities;
    }
    Handle<ISkpCamera> get_CurrentCamera() const override { return camera; }
    Handle<ISkpPages> get_Pages() const override { return pages; }
    std::map<std::wstring, SkpValue> get_ShadowOptions() const override { return shadowOptions; }

    // Makes a T at the top level and returns it for further changes. The reference holds only as
    // long as entities keeps the item.
    template <class T, class... Arguments>
    T& add(Arguments&&... arguments) {
        auto item = MakeHandle<T>(std::forward<Arguments>(arguments)...);
        entities->items.push_back(item);
        return *item;
    }
};

struct Application final : ISkpApplication {
    // Whatever the path, this is what OpenFile answers. A test may set it to null for a file that
    // doesn't open.
    Handle<Document> document = MakeHandle<Document>();
    Handle<Writer> writer = MakeHandle<Writer>();
    Handle<ISkpDocument> OpenFile(const std::filesystem::path&) override { return document; }
    Handle<ISkpTextureWriter2> CreateTextureWriter() override { return writer; }
};

}  // namespace Zuv::MadeUp
