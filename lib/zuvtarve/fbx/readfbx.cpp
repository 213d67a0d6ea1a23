/*
 * Loads a file into memory, has it parsed into a tree, links the tree into a scene and fills a
 * model from that. FbxReader sets the units first, as the tolerance depends on them, then lists
 * the nodes that hang on the root, so that progress has a total. addNode then sorts each by what
 * it shows and hands it to the method for cameras, lights or meshes. Format errors on the way
 * leave as a BadFile with the path.
 */
#include "zuvtarve/fbx/readfbx.h"

#include <algorithm>
#include <cmath>
#include <unordered_set>

#include "zuvcore/pathtext.h"
#include "zuvcore/rawfile.h"
#include "zuvcore/widestring.h"
#include "zuvtarve/errors.h"
#include "zuvtarve/fbx/reader.h"
#include "zuvtarve/fbx/surface.h"

namespace Zuv {

namespace Fbx {

// checkpoint_ holds this, so a reader must stay where it was built.
FbxReader::FbxReader(const Scene& scene, const std::filesystem::path& file, Reporter& reporter)
    : scene_(scene),
      folder_(file.parent_path()),
      media_(std::filesystem::path(file).replace_extension(".fbm")),
      reporter_(reporter),
      checkpoint_([this] { progressed(0); }),
      evaluator_(scene),
      model_(NewSmoothModel()) {}

void FbxReader::progressed(double part) const {
    // With 2 of 8 nodes visited and half of the next one done, 2.5 / 8 = 0.3125 is reported.
    reporter_.report(0, 0,
                     std::min((static_cast<double>(visited_) + part) / static_cast<double>(total_), 1.0));
}

void FbxReader::readUnits() {
    // Centimetres in one unit of the file, then the same length in a unit of the model: 160934.4
    // are a mile, given as 5280 feet. Other lengths are given in centimetres.
    static constexpr struct {
        double centimetres, factor;
        LengthUnit unit;
    } known[] = {
        {0.1, 1, Millimetre}, {10, 10, Centimetre},   {1, 1, Centimetre},
        {100, 1, Metre},      {100000, 1, Kilometre}, {2.54, 1, Inch},
        {30.48, 1, Foot},     {160934.4, 5280, Foot}, {91.44, 3, Foot},
    };
    double centimetres = scene_.settings().real("UnitScaleFactor", 1);
    if (!(centimetres > 0)) centimetres = 1;
    const auto* const unit = std::find_if(std::begin(known), std::end(known), [&](const auto& candidate) {
        return std::abs(candidate.centimetres - centimetres) < 1e-6;
    });
    model_->setUnits(unit != std::end(known) ? ModelUnits{unit->factor, unit->unit}
                                             : ModelUnits{centimetres, Centimetre});
    // A ten-thousandth of a millimetre in units of the file: for metres, 0.0001 / 1000 =
    // 0.0000001.
    tolerance_ = 0.0001 / (centimetres * 10);
}

// Each node before its children. What hangs on the scene in several places, or in a circle, comes once.
Handle<SmoothModel> FbxReader::read() {
    readUnits();
    std::vector<const Object*> nodes;
    std::unordered_set<const Object*> known = {&scene_.root()};
    std::vector<const Object*> open = {&scene_.root()};
    while (!open.empty()) {
        const Object* const node = open.back();
        open.pop_back();
        nodes.push_back(node);
        // Pushed in reverse, so that the first part is popped first: a root with A and B, and C on
        // A, gives root, A, C, B. Nodes are marked as known when pushed, else one could wait in
        // the stack twice. Links to a property don't make a child.
        for (auto part = node->parts.rbegin(); part != node->parts.rend(); ++part)
            if (part->object->kind == "Model" && part->property.empty() && known.insert(part->object).second)
                open.push_back(part->object);
    }
    total_ = nodes.size();
    for (const Object* node : nodes) {
        progressed(0);
        if (node->element) addNode(*node);
        ++visited_;
    }
    model_->finishModel();
    // The model leaves the reader here, so read can serve only once.
    return std::move(model_);
}

void FbxReader::addNode(const Object& node) {
    // Files of version 6 describe what hangs on a node in the node itself.
    const Object* attribute = &node;
    for (const Link& part : node.parts)
        if ((part.object->kind == "Geometry" || part.object->kind == "NodeAttribute") &&
            part.object->element) {
            attribute = part.object;
            break;
        }
    // Where nodes have numbers as ids, one without an attribute shows nothing. Where they have
    // names, the variant of the node itself decides below.
    if (attribute == &node && node.element->value(0).isNumber()) return;
    const std::string_view type = attribute->variant;
    const Element& element = *attribute->element;
    // Hidden cameras see and hidden lights shine all the same.
    if (type == "Camera") {
        addCamera(node, *attribute);
    } else if (type == "Light") {
        addLight(node, *attribute);
    } else if (isHidden(node)) {
        return;
    } else if (type == "Mesh") {
        addMesh(node, *attribute, ReadMesh(element, checkpoint_));
    } else if (type == "Nurb" || type == "Nurbs" || type == "NurbsSurface") {
        addMesh(node, *attribute, ReadNurbsSurface(element, checkpoint_));
    } else if (type == "Patch") {
        addMesh(node, *attribute, ReadPatch(element, checkpoint_));
    }
}

bool FbxReader::isHidden(const Object& node) const {
    return evaluator_.real(node, "Visibility", 1) == 0 || evaluator_.real(node, "Show", 1) == 0;
}

}  // namespace Fbx

Handle<SmoothModel> ReadModelFbx(const std::filesystem::path& file, Reporter& reporter, LeftOut* leftOut) {
    const Fbx::Checkpoint reading = [&] { reporter.report(0, 0, 0); };
    RawFileReader in = RawFileReader::open(TextFromPath(file));
    std::string contents;
    std::error_code notKnown;
    const std::uintmax_t whole = std::filesystem::file_size(file, notKnown);
    if (!notKnown) contents.reserve(whole + 1);
    // The size only saves copying; without it contents grows by steps of 1 MiB. Each round makes
    // room, reads, and cuts off what wasn't filled. Only a read of 0 bytes ends the loop, so a
    // short one does no harm.
    for (std::size_t size = 0;;) {
        constexpr std::size_t step = 1 << 20;
        // One byte more than is left tells that the file has ended.
        const std::size_t room =
            size < contents.capacity() ? std::min(step, contents.capacity() - size) : step;
        contents.resize(size + room);
        const std::size_t read = in.read({contents.data() + size, room});
        contents.resize(size += read);
        if (read == 0) break;
        reading();
    }
    try {
        const Fbx::Element tree = Fbx::ParseFile(contents, reading);
        // The scene points into the tree and the reader refers to the scene, so they must be made,
        // and go, in this order.
        const Fbx::Scene scene(tree, reading);
        Fbx::FbxReader reader(scene, file, reporter);
        Handle<SmoothModel> model = reader.read();
        if (leftOut) *leftOut = reader.leftOut();
        return model;
    } catch (const Fbx::FormatError& error) {
        throw BadFile(0, Utf8ToWide(error.what()), file, error.line ? static_cast<int>(error.line) : -1);
    }
}

}  // namespace Zuv
