/*
 * Turns paths to layers, objects and primitives into runs of 32-bit words and back. Each longer
 * path writes the shorter one first and appends its own number, and it reads in the same order, so
 * one span shrinks from the front through all levels. Object 7 in layer 3 with 12 nested becomes
 * 2, 3, 12, 7.
 */
#include "zuvcore/linkpath.h"

#include "zuvcore/errors.h"

namespace Zuv {

namespace {

constexpr std::uint32_t NotABareLayer = 1149;

// Checks before it cuts, so a run that is too short throws and stays as it was. The result is a
// view of the caller's words, not a copy.
LinkWords Take(LinkWords& words, std::size_t count) {
    if (count > words.size()) throw ZuvError(L"Link path cut short");
    const LinkWords taken = words.first(count);
    words = words.subspan(count);
    return taken;
}

}  // namespace

LayLinkPath LayLinkPath::child(ObjLinkNum object) const {
    LayLinkPath result = *this;
    result.nested_.push_back(object.pod());
    return result;
}

LayLinkNum LayLinkPath::layLinkNum() const {
    if (!nested_.empty()) throw NumberedError(NotABareLayer);
    return LayLinkNum(layer_);
}

std::wstring LayLinkPath::toString() const {
    std::wstring text = std::to_wstring(layer_);
    for (const std::int32_t number : nested_) text += L'\\' + std::to_wstring(number);
    return text;
}

// The count of all numbers, the layer, the nested ones.
void LayLinkPath::write(std::vector<std::int32_t>& words) const {
    words.push_back(Narrowed<std::int32_t>(nested_.size() + 1));
    words.push_back(layer_);
    words.insert(words.end(), nested_.begin(), nested_.end());
}

LayLinkPath LayLinkPath::read(LinkWords& words) {
    const LinkWords start = Take(words, 2);
    LayLinkPath path{LayLinkNum(start[1])};
    if (start[0] >= 2) {
        // The count includes the layer, which is already taken: 3 means two nested numbers.
        const LinkWords nested = Take(words, static_cast<std::size_t>(start[0]) - 1);
        path.nested_.assign(nested.begin(), nested.end());
    }
    return path;
}

void ObjLinkPath::write(std::vector<std::int32_t>& words) const {
    layer.write(words);
    words.push_back(object.pod());
}

ObjLinkPath ObjLinkPath::read(LinkWords& words) {
    const LayLinkPath layer = LayLinkPath::read(words);
    return {layer, ObjLinkNum(Take(words, 1)[0])};
}

void PriLinkPath::write(std::vector<std::int32_t>& words) const {
    ObjLinkPath{layer, object}.write(words);
    words.push_back(primitive.pod());
}

PriLinkPath PriLinkPath::read(LinkWords& words) {
    const ObjLinkPath path = ObjLinkPath::read(words);
    return {path, PriLinkNum(Take(words, 1)[0])};
}

}  // namespace Zuv
