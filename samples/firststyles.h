#pragma once

#include <cstdint>
#include <filesystem>
#include <span>

// The styles of the library that is open at the first start.

struct FirstStyle {
    const wchar_t *category, *name, *description;
    std::uint32_t fields;  // StyleFields: what it sets
    void (*setUp)();       // the tools, from how they are at the first start

    // What its picture shows: a part of the sample room, and what was done to it there.
    enum class Place { Wall, Floor, Plant, Painting, Room } place;
    enum class Way { Stroke, Cover, Click, Put, Drag, Lines, None } way;
};
constexpr wchar_t FirstLibraryName[] = L"First Styles", CutoutStyles[] = L"Cutouts",
                  StepsOfOldPhotograph[] = L"Steps of Old photograph";

// Some take pictures from that folder.
std::span<const FirstStyle> FirstStyles(const std::filesystem::path& pictures);
