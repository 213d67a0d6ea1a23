#pragma once

#include <compare>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

// How the records of a drawing are addressed: a layer, an object in it, a primitive in that. Objects nest, so
// a layer is reached by a path of numbers.
namespace Zuv {

// The three kinds of numbers are types of their own, so that one can't be passed for another.
class LinkNumBase {
public:
    explicit constexpr LinkNumBase(std::int32_t value) : value_(value) {}
    constexpr std::int32_t pod() const { return value_; }
    friend auto operator<=>(const LinkNumBase&, const LinkNumBase&) = default;

private:
    std::int32_t value_;
};

class LayLinkNum : public LinkNumBase {
public:
    using LinkNumBase::LinkNumBase;
    constexpr bool isNegative() const { return pod() < 0; }
};

class ObjLinkNum : public LinkNumBase {
public:
    explicit constexpr ObjLinkNum(std::int32_t value = 0) : LinkNumBase(value) {}
};

class PriLinkNum : public LinkNumBase {
public:
    explicit constexpr PriLinkNum(std::int32_t value = 0) : LinkNumBase(value) {}
};

// Paths are stored as runs of words. Reading takes a path's words off the front of the run, and throws
// ZuvError when the run ends before the path does.
using LinkWords = std::span<const std::int32_t>;

class LayLinkPath {
public:
    LayLinkPath() = default;
    LayLinkPath(LayLinkNum layer) : layer_(layer.pod()) {}

    std::int32_t layer() const { return layer_; }
    const std::vector<std::int32_t>& nested() const { return nested_; }  // outermost first

    LayLinkPath child(ObjLinkNum object) const;  // one level deeper
    LayLinkNum layLinkNum() const;               // throws NumberedError 1149 when numbers are nested
    std::wstring toString() const;               // 3\12\4

    std::size_t words() const { return nested_.size() + 2; }
    void write(std::vector<std::int32_t>& words) const;
    static LayLinkPath read(LinkWords& words);

    // By layer, then by the nested numbers; a path comes before those that lead on from it.
    friend auto operator<=>(const LayLinkPath&, const LayLinkPath&) = default;

private:
    std::int32_t layer_ = 0;
    std::vector<std::int32_t> nested_;
};

struct ObjLinkPath {
    LayLinkPath layer;
    ObjLinkNum object;

    std::size_t words() const { return layer.words() + 1; }
    void write(std::vector<std::int32_t>& words) const;
    static ObjLinkPath read(LinkWords& words);

    friend auto operator<=>(const ObjLinkPath&, const ObjLinkPath&) = default;
};

struct PriLinkPath {
    LayLinkPath layer;
    ObjLinkNum object;
    PriLinkNum primitive;

    PriLinkPath() = default;
    PriLinkPath(const LayLinkPath& layerPath, ObjLinkNum objectNumber, PriLinkNum primitiveNumber)
        : layer(layerPath), object(objectNumber), primitive(primitiveNumber) {}
    PriLinkPath(const ObjLinkPath& path, PriLinkNum primitiveNumber)
        : PriLinkPath(path.layer, path.object, primitiveNumber) {}

    std::size_t words() const { return layer.words() + 2; }
    void write(std::vector<std::int32_t>& words) const;
    static PriLinkPath read(LinkWords& words);

    friend auto operator<=>(const PriLinkPath&, const PriLinkPath&) = default;
};

}  // namespace Zuv
