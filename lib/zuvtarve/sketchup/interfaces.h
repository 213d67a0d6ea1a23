#pragma once

#include <array>
#include <cstdint>
#include <exception>
#include <filesystem>
#include <map>
#include <optional>
#include <string>
#include <variant>

#include "zuvcore/geometry.h"
#include "zuvcore/handle.h"

// What must be known of a SketchUp document to make a model of it. A library that reads such files is joined
// to the program by deriving from these classes. Objects that a document lacks are null; a call that fails
// throws SkpError.
namespace Zuv {

struct SkpError : std::exception {
    std::int32_t result;  // negative

    static constexpr std::int32_t NotExported = -0x7FFFFFF8;  // 0x80000008: no file can be made of a texture
    static constexpr std::int32_t Unspecified = -0x7FFBFFFB;  // 0x80040005: the same

    explicit SkpError(std::int32_t code) : result(code) {}
    const char* what() const noexcept override { return "SketchUp library failed"; }
};

class ISkpLayer : public Handlable {
public:
    virtual bool get_IsVisible() const = 0;
};

class ISkpTexture : public Handlable {
public:
    virtual std::wstring get_Filename() const = 0;
};

class ISkpMaterial : public Handlable {
public:
    virtual std::wstring get_Name() const = 0;
    virtual std::uint32_t get_Color() const = 0;  // red in the lowest byte, then green and blue
    virtual Handle<ISkpTexture> get_Texture() const = 0;
};

// p becomes p * M + t: rows of M are elements 0 to 2, 4 to 6 and 8 to 10, t is 12 to 14.
using SkpTransform = std::array<double, 16>;

class ISkpDrawingElement : public Handlable {
public:
    virtual bool get_IsVisible() const = 0;
    virtual Handle<ISkpLayer> get_Layer() const = 0;
    virtual bool get_HasMaterial() const = 0;
    virtual Handle<ISkpMaterial> get_Material() const = 0;
};

class ISkpEntities : public Handlable {
public:
    virtual int get_Count() const = 0;
    virtual Handle<ISkpDrawingElement> get_Item(int index) const = 0;
};

class ISkpEntityProvider {
public:
    virtual Handle<ISkpEntities> get_Entities() const = 0;

protected:
    ~ISkpEntityProvider() = default;
};

// A face cut into triangles. All its numbers begin at 1.
class ISkpPolygonMesh : public Handlable {
public:
    virtual int get_NumPoints() const = 0;
    virtual int get_NumPolygons() const = 0;
    virtual Point<3> GetPoint(int point) const = 0;
    virtual Vector<3> GetFrontUVPoint(int point) const = 0;  // u, v and what to divide them by
    virtual Vector<3> GetBackUVPoint(int point) const = 0;
    virtual int CountPolygonPoints(int polygon) const = 0;
    // Negative: a hidden edge begins there.
    virtual int GetPolygonPointIndex(int polygon, int corner) const = 0;
};

class ISkpFace : public ISkpDrawingElement {
public:
    enum MeshFlags { FrontCoordinates = 1, BackCoordinates = 2 };

    virtual Handle<ISkpMaterial> get_FrontMaterial() const = 0;
    virtual Handle<ISkpMaterial> get_BackMaterial() const = 0;
    virtual Handle<ISkpPolygonMesh> CreateMesh(MeshFlags flags) const = 0;
};

class ISkpComponentDefinition : public ISkpDrawingElement, public ISkpEntityProvider {};

class ISkpComponentInstance : public ISkpDrawingElement {
public:
    virtual Handle<ISkpComponentDefinition> get_ComponentDefinition() const = 0;
    virtual std::optional<SkpTransform> get_Transform() const = 0;
};

class ISkpGroup : public ISkpDrawingElement, public ISkpEntityProvider {
public:
    virtual std::optional<SkpTransform> get_Transform() const = 0;
};

class ISkpImage : public ISkpDrawingElement {
public:
    virtual std::optional<SkpTransform> get_Transform() const = 0;
    virtual std::wstring get_Path() const = 0;
    virtual int get_PixelWidth() const = 0;
    virtual int get_PixelHeight() const = 0;
};

// Gives textures handles, 0 for none, and makes image files of them.
class ISkpTextureWriter2 : public Handlable {
public:
    virtual long LoadFace(const ISkpFace& face, bool front) = 0;
    virtual long LoadGroup(const ISkpGroup& group) = 0;
    virtual long LoadComponentInstance(const ISkpComponentInstance& instance) = 0;
    virtual long LoadImage(const ISkpImage& image) = 0;
    virtual void WriteTextureFileFromFace(const ISkpFace& face, bool front,
                                          const std::filesystem::path& file) = 0;
    virtual void WriteTextureFileFromGroup(const ISkpGroup& group, const std::filesystem::path& file) = 0;
    virtual void WriteTextureFileFromComponentInstance(const ISkpComponentInstance& instance,
                                                       const std::filesystem::path& file) = 0;
    virtual void WriteTextureFileFromImage(const ISkpImage& image, const std::filesystem::path& file) = 0;
};

class ISkpCamera : public Handlable {
public:
    virtual bool get_Projection() const = 0;  // false is perspective, true parallel
    virtual Point<3> get_Eye() const = 0;
    virtual Point<3> get_Target() const = 0;
    virtual double get_FieldOfView() const = 0;  // degrees
    virtual double get_Height() const = 0;       // of a parallel view
    virtual bool get_FieldOfViewIsHeight() const = 0;
    virtual bool get_Camera2D() const = 0;
    virtual Point<2> get_Center2D() const = 0;
    virtual double get_Scale2D() const = 0;
};

class ISkpPage : public Handlable {
public:
    virtual std::wstring get_Name() const = 0;
    virtual bool get_UseCamera() const = 0;
    virtual Handle<ISkpCamera> get_Camera() const = 0;
};

class ISkpPages : public Handlable {
public:
    virtual int get_Count() const = 0;
    virtual Handle<ISkpPage> get_Item(int index) const = 0;
};

using SkpValue = std::variant<bool, double, Vector<3>>;

class ISkpDocument : public Handlable, public ISkpEntityProvider {
public:
    virtual Handle<ISkpCamera> get_CurrentCamera() const = 0;
    virtual Handle<ISkpPages> get_Pages() const = 0;
    virtual std::map<std::wstring, SkpValue> get_ShadowOptions() const = 0;
};

class ISkpApplication : public Handlable {
public:
    virtual Handle<ISkpDocument> OpenFile(const std::filesystem::path& file) = 0;
    virtual Handle<ISkpTextureWriter2> CreateTextureWriter() = 0;
};

// The library that the program was built with. Null: no free one reads these files.
Handle<ISkpApplication> GetSketchUpSkpApplication();

}  // namespace Zuv
