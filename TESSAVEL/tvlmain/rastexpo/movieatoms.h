#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "platform/code.h"

// What QuickTime movies are made of: big-endian numbers in atoms, which name themselves and say how long they
// are.
class MovieBytes {
public:
    MovieBytes& put8(unsigned v);
    MovieBytes& put16(std::int64_t v);
    MovieBytes& put32(std::int64_t v);
    MovieBytes& putFloat(double v);
    MovieBytes& putZeros(std::size_t count);
    MovieBytes& put(std::string_view bytes);
    MovieBytes& putAtom(Platform::Code type, std::string_view contents);
    std::string bytes;
};

// An atom of the second kind, which panoramas use: with a number among its like, and either data or children.
struct PanoramaAtom {
    Platform::Code type;
    std::int32_t id = 1;
    std::string data;
    std::vector<PanoramaAtom> children;

    std::string bytes() const;
    // With these as its outermost atoms.
    static std::string container(const std::vector<PanoramaAtom>& atoms);
};

// Reads atoms within a part of a file. Whatever their lengths say, nothing outside it is touched.
class AtomReader {
public:
    explicit AtomReader(std::string_view part) : contents(part) {}

    // The contents of the index-th atom of the type, from 0; none when there are fewer.
    bool find(Platform::Code type, std::string_view& found, int index = 0) const;
    // The same one inside another: find({"mdia", "minf"}).
    bool findPath(std::initializer_list<Platform::Code> path, std::string_view& found) const;
    // The data of the first panorama atom of the type, at any depth of a container.
    static bool findInContainer(std::string_view container, Platform::Code type, std::string_view& found);

private:
    std::string_view contents;
};

// 0 beyond the end.
std::uint32_t MovieWordAt(std::string_view bytes, std::size_t at);
float MovieFloatAt(std::string_view bytes, std::size_t at);
