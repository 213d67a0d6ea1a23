/*
 * Turns the tree of elements into objects, joins them by the file's connections and looks up their
 * properties. The order in the constructor matters: objects take their defaults from the
 * definitions, and connections and takes find only objects that have been read. Numbers and names
 * as ids both become keys of one map through idOf. Objects point to their elements instead of
 * copying them, so the tree must outlive the scene.
 */
#include "zuvtarve/fbx/scene.h"

#include <algorithm>
#include <cmath>

#include "zuvcore/widestring.h"

namespace Zuv::Fbx {

namespace {

constexpr std::string_view PropertyLists[] = {"Properties70", "Properties60"};

// The first value of a property is its name. A list that lacks the name doesn't end the search, as
// the element may have the other list too.
const Element* FindProperty(const Element* holder, std::string_view name) {
    if (!holder) return nullptr;
    for (std::string_view list : PropertyLists) {
        const Element* properties = holder->find(list);
        if (!properties) continue;
        for (const Element& property : properties->children)
            if (property.value(0).text() == name) return &property;
    }
    return nullptr;
}

double Finite(double value, double otherwise) { return std::isfinite(value) ? value : otherwise; }

}  // namespace

// Without a shading model a material counts as classic; case doesn't matter, so "Phong" and
// "phong" are the same. readObjects gives the template of materials to classic ones only.
bool IsClassicMaterial(const Element& material) {
    const Element* const model = material.find("ShadingModel");
    if (!model) return true;
    const std::wstring name = AsciiToLower(Utf8ToWide(model->value(0).text()));
    return name == L"lambert" || name == L"phong";
}

// Before its values a "P" has four texts, the name being the first, and the older form has three.
std::size_t FirstPropertyValue(const Element& property) { return property.name == "P" ? 4 : 3; }

// Binary files have "Cube\0\1Model", text files "Model::Cube".
std::string Object::name() const {
    if (!element) return {};
    // After a number as id the name comes second; otherwise the name is itself the id and comes
    // first.
    std::string_view text = element->value(element->value(0).isNumber() ? 1 : 0).text();
    // The length is given because the mark starts with a zero byte, at which a plain C string
    // would end.
    if (const auto mark = text.find(std::string_view("\0\1", 2)); mark != text.npos) {
        text = text.substr(0, mark);
    } else if (const auto colons = text.find("::"); colons != text.npos) {
        // "Model::Cube" has its colons at 5, so 7 characters go and "Cube" stays.
        text.remove_prefix(colons + 2);
    }
    std::string result(text);
    constexpr std::string_view quote = "&quot;";
    for (std::size_t at = 0; (at = result.find(quote, at)) != result.npos; ++at) {
        // The first of the six characters becomes the quote and the other five go; the search
        // resumes behind it.
        result[at] = '"';
        result.erase(at + 1, quote.size() - 1);
    }
    return result;
}

const Object* Object::firstPart(std::string_view partKind) const {
    for (const Link& part : parts)
        if (part.object->kind == partKind) return part.object;
    return nullptr;
}

// Where several parts are linked to one property, the first connection in the file counts.
const Object* Object::partAt(std::string_view property) const {
    for (const Link& part : parts)
        if (part.property == property) return part.object;
    return nullptr;
}

// What the object says itself goes before the template of its kind; null when neither has the
// property.
const Element* Object::property(std::string_view propertyName) const {
    const Element* own = FindProperty(element, propertyName);
    return own ? own : FindProperty(defaults, propertyName);
}

double Object::real(std::string_view propertyName, double otherwise) const {
    const Element* found = property(propertyName);
    if (!found) return otherwise;
    const Value value = found->value(FirstPropertyValue(*found));
    return value.isNumber() ? Finite(value.real(), otherwise) : otherwise;
}

// Cuts off the fraction: 2.9 gives 2. The limit comes before the cast because casting a number
// that doesn't fit an int is undefined.
int Object::integer(std::string_view propertyName, int otherwise) const {
    const double value = real(propertyName, otherwise);
    return std::abs(value) < 1e9 ? static_cast<int>(value) : otherwise;
}

std::string_view Object::text(std::string_view propertyName) const {
    const Element* found = property(propertyName);
    return found ? found->value(FirstPropertyValue(*found)).text() : std::string_view();
}

// Each axis falls back on its own: 2, a text and 3 with an otherwise of 1, 1, 1 give 2, 1, 3.
Vector<3> Object::vector(std::string_view propertyName, const Vector<3>& otherwise) const {
    const Element* found = property(propertyName);
    if (!found) return otherwise;
    Vector<3> result = otherwise;
    const std::size_t first = FirstPropertyValue(*found);
    for (int i = 0; i < 3; ++i)
        if (const Value value = found->value(first + i); value.isNumber())
            result[i] = Finite(value.real(), otherwise[i]);
    return result;
}

Scene::Scene(const Element& file, const Checkpoint& checkpoint) {
    // Links, byId_ and root_ keep pointers to objects while more are added, so objects_ must be a
    // container that doesn't move them as it grows.
    root_ = &objects_.emplace_back();
    root_->kind = "Model";
    // The root has no element, which tells it from the nodes of the file; connections reach it by
    // the id 0.
    byId_[0] = root_;
    // Both spellings of the root's name lead to that id. The length of 12 keeps the text from
    // ending at its zero byte.
    for (std::string_view name : {std::string_view("Model::Scene"), std::string_view("Scene\0\1Model", 12)})
        namedIds_[name] = 0;

    if (const Element* creator = file.find("Creator"))
        isByBlender_ = creator->value(0).text().starts_with("Blender (");
    if (const Element* definitions = file.find("Definitions")) readDefinitions(*definitions);
    if (const Element* objects = file.find("Objects")) readObjects(*objects, checkpoint);
    if (const Element* connections = file.find("Connections")) readConnections(*connections, checkpoint);

    // Files of version 6 have the settings among the objects.
    const Element* settings = file.find("GlobalSettings");
    if (const Element* objects = file.find("Objects"); !settings && objects)
        settings = objects->find("GlobalSettings");
    settings_.kind = "GlobalSettings";
    settings_.element = settings;

    if (const Element* takes = file.find("Takes")) readTake(*takes);
    if (const Element* documents = file.find("Documents"))
        if (const Element* document = documents->find("Document")) {
            // A short-lived object lends the document the lookup of properties.
            Object properties;
            properties.element = document;
            animation_ = properties.text("ActiveAnimStackName");
        }
}

std::int64_t Scene::idOf(const Value& value) {
    if (value.isNumber()) return value.integer();
    // The two names of the root are in the map already, so new names get INT64_MIN + 2, INT64_MIN
    // + 3 and so on, at the far end from usual numbers. A known name keeps the id that it has.
    const auto next = INT64_MIN + static_cast<std::int64_t>(namedIds_.size());
    return namedIds_.try_emplace(value.text(), next).first->second;
}

// Files of version 6 have their animations apart from the nodes.
void Scene::readTake(const Element& takes) {
    const Element* const current = takes.find("Current");
    for (const Element& take : takes.children) {
        // Only the take named as the current one counts; without such a name none is read.
        if (take.name != "Take" || !current || take.value(0).text() != current->value(0).text()) continue;
        for (const Element& node : take.children)
            if (Object* const object = node.name == "Model" ? find(idOf(node.value(0))) : nullptr)
                object->take = &node;
    }
}

Object* Scene::find(std::int64_t id) const {
    const auto found = byId_.find(id);
    return found == byId_.end() ? nullptr : found->second;
}

// Templates are kept by kind of object; if a kind has several, the last one counts.
void Scene::readDefinitions(const Element& definitions) {
    for (const Element& type : definitions.children) {
        if (type.name != "ObjectType") continue;
        for (const Element& child : type.children)
            if (child.name == "PropertyTemplate") templates_[type.value(0).text()] = &child;
    }
}

void Scene::readObjects(const Element& objects, const Checkpoint& checkpoint) {
    for (const Element& element : objects.children) {
        if (checkpoint && objects_.size() % 10000 == 0) checkpoint();
        const Value id = element.value(0);
        // Without an id no connection could name the element.
        if (!id.isNumber() && !id.isText()) continue;
        const auto [place, isNew] = byId_.try_emplace(idOf(id), nullptr);
        // The first object with an id keeps it. The root holds 0 from the start, so an element
        // with that id or with the root's name adds nothing.
        if (!isNew) continue;
        Object& object = objects_.emplace_back();
        place->second = &object;
        object.kind = element.name;
        // The variant follows the name: third after a number as id, as in 12, "Model::Cube",
        // "Mesh", and second without one.
        object.variant = element.value(id.isNumber() ? 2 : 1).text();
        object.element = &element;
        // Cameras and lights are both node attributes: some files give the ones the properties of the others.
        // Materials have only one set of them, too: that of the classic kinds.
        const bool hasOthers =
            object.kind == "NodeAttribute" || (object.kind == "Material" && !IsClassicMaterial(element));
        if (const auto found = templates_.find(object.kind); found != templates_.end() && !hasOthers)
            object.defaults = found->second;
    }
}

// "OO", part, owner or "OP", part, owner, property
void Scene::readConnections(const Element& connections, const Checkpoint& checkpoint) {
    std::size_t count = 0;
    for (const Element& element : connections.children) {
        if (checkpoint && ++count % 10000 == 0) checkpoint();
        const std::string_view type = element.value(0).text();
        if (type != "OO" && type != "OP") continue;
        Object* const part = find(idOf(element.value(1)));
        Object* const owner = find(idOf(element.value(2)));
        // Links to unknown objects or to the object itself are dropped, and the root never becomes
        // a part.
        if (!part || !owner || part == owner || part == root_) continue;
        const std::string_view property = element.value(3).text();
        // Each link is kept at both ends, in the order of the file, on which firstPart and partAt
        // rely.
        owner->parts.push_back({part, property});
        part->owners.push_back({owner, property});
    }
}

}  // namespace Zuv::Fbx
