#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

// What a 3D Studio file holds, as far as it is used here. chunks.h reads and writes it.
namespace Zuv::Studio {

struct Triple {
    float x = 0, y = 0, z = 0;
};
struct TexturePoint {
    float u = 0, v = 0;
};

// Files give colours in one or several of these forms.
struct Colour {
    using Real = std::array<float, 3>;  // red, green, blue, 0 to 1
    using Bytes = std::array<std::uint8_t, 3>;
    std::optional<Real> real, linearReal;
    std::optional<Bytes> bytes, linearBytes;

    Real value() const;  // black when there is none
};

struct TextureMap {
    std::string file;
};

struct Material {
    std::string name;
    Colour diffuse;
    std::optional<TextureMap> texture;
};

struct Face {
    std::array<std::uint16_t, 3> corners{};  // counter-clockwise, seen from outside
    std::uint16_t visibleEdges = 0;          // 4 the first, 2 the second, 1 the third
};
struct MaterialGroup {
    std::string material;
    std::vector<std::uint16_t> faces;
};
struct FaceList {
    std::vector<Face> faces;
    std::vector<MaterialGroup> groups;
    std::vector<std::uint32_t> smoothing;  // bits for each face; empty when nothing is smooth
};

// Where a mesh's own axes and its origin lie among the vertices.
struct Frame {
    Triple x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1}, origin;
};

struct Mesh {
    std::vector<Triple> vertices;
    std::vector<TexturePoint> textureVertices;
    std::optional<Frame> frame;
    FaceList triangles;
};

struct Camera {
    Triple position, target;
    float roll = 0;   // degrees
    float lens = 50;  // millimetres

    double fieldOfView() const {  // degrees
        constexpr double widest = 170;
        return lens > 0 ? std::min(2400 / double(lens), widest) : 2400 / double(Camera().lens);
    }
};

struct Object {
    std::string name;
    bool hidden = false, matte = false;
    std::optional<Mesh> mesh;
    std::optional<Camera> camera;
};

struct Scene {
    std::uint32_t version = 3;
    std::optional<float> masterScale;  // inches for each unit
    std::optional<Colour> ambient;
    std::vector<Material> materials;
    std::vector<Object> objects;
};

// The first key of a track is where the thing stands at the beginning; the others are skipped.
template <class Value>
struct Track {
    std::optional<Value> first;
};
struct Turn {
    float angle = 0;  // radians
    Triple axis;
};
struct NodeHeader {
    static constexpr std::uint16_t NoParent = 0xFFFF;

    std::string object;  // the name of the mesh it places
    std::uint16_t flags1 = 0, flags2 = 0;
    std::uint16_t parent = NoParent;  // number of another node
};
struct Node {
    std::optional<std::uint16_t> number;  // its place in the list when there is none
    NodeHeader header;
    Triple pivot;
    Track<Triple> position, scale;
    Track<Turn> rotation;
};
struct KeyFrames {
    std::vector<Node> nodes;
};

struct File {
    std::uint32_t version = 3;
    Scene scene;
    std::optional<KeyFrames> keyFrames;
};

}  // namespace Zuv::Studio
