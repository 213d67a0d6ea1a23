#pragma once

#include <cstdint>
#include <deque>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "zuvcore/point.h"
#include "zuvtarve/fbx/element.h"

// The things that a file describes and how they hang together.
namespace Zuv::Fbx {

struct Object;

// One object belongs to another: a mesh to its node, or a texture to the property of a material.
struct Link {
    const Object* object;
    std::string_view property;  // empty when it belongs to the whole object
};

struct Object {
    std::string_view kind;     // Model (a node), NodeAttribute, Geometry, Material, …
    std::string_view variant;  // Mesh, Camera, Light, …
    const Element* element = nullptr;
    const Element* defaults = nullptr;  // properties of all objects of the kind; may be null
    const Element* take = nullptr;      // in files of version 6 how it is animated; may be null
    std::vector<Link> parts;            // in the file's order
    std::vector<Link> owners;

    std::string name() const;  // UTF-8
    const Object* firstPart(std::string_view partKind) const;
    const Object* partAt(std::string_view property) const;

    // The object's own value of a property or the one for all of its kind; null when there is none.
    const Element* property(std::string_view propertyName) const;
    double real(std::string_view propertyName, double otherwise) const;
    int integer(std::string_view propertyName, int otherwise) const;
    std::string_view text(std::string_view propertyName) const;
    Vector<3> vector(std::string_view propertyName, const Vector<3>& otherwise) const;
};

// Materials of the two classic kinds have a diffuse colour; others, colours with names of their own.
bool IsClassicMaterial(const Element& material);

// A property's values stand behind its name, type and flags: one word fewer in files of version 6.
std::size_t FirstPropertyValue(const Element& property);

class Scene {
public:
    // The tree must outlive the scene.
    explicit Scene(const Element& file, const Checkpoint& checkpoint = {});

    const Object& root() const { return *root_; }
    const Object& settings() const { return settings_; }  // units and axes
    const std::deque<Object>& objects() const { return objects_; }
    // The name of the animation that is on show; empty when the file doesn't say.
    std::string_view animation() const { return animation_; }
    // Blender has its own ways with colours, and with how pictures lie on surfaces.
    bool isByBlender() const { return isByBlender_; }

private:
    std::int64_t idOf(const Value& value);
    Object* find(std::int64_t id) const;
    void readDefinitions(const Element& definitions);
    void readObjects(const Element& objects, const Checkpoint& checkpoint);
    void readTake(const Element& takes);
    void readConnections(const Element& connections, const Checkpoint& checkpoint);

    std::deque<Object> objects_;
    std::unordered_map<std::int64_t, Object*> byId_;
    std::unordered_map<std::string_view, std::int64_t> namedIds_;  // files of version 6 know objects by name
    std::unordered_map<std::string_view, const Element*> templates_;  // by kind of object
    Object* root_ = nullptr;
    Object settings_;
    std::string_view animation_;
    bool isByBlender_ = false;
};

}  // namespace Zuv::Fbx
