/*
 * Compares two documents for tests, piece by piece. ExpectSamePicture walks through base planes,
 * layers, composites, materials and camera, handing planes to SamePixels and the rest to the
 * helpers for layers and cameras. Most differences are reported without stopping, so one run can
 * show several. Where going on would read something that is not there, the comparison ends early.
 */
#pragma once

#include <gtest/gtest.h>

#include <cstdint>
#include <cstring>
#include <string>

#include "tvlmain/document/document.h"

// What has been stored and read is what it was.

inline bool HasPixels(const TileBitmap* plane) {
    // A null plane ends the loop before its first step and so has no pixels.
    for (int tile = 0; plane && tile < plane->slotCount(); ++tile)
        if (!plane->isEmptyTile(tile)) return true;
    return false;
}

// The same pixels, or none in both.
inline testing::AssertionResult SamePixels(const TileBitmap* a, const TileBitmap* b) {
    if (!a || !b) {
        // A missing plane equals one whose tiles are all empty, so it does not matter whether an
        // unused plane was created.
        if (!HasPixels(a) && !HasPixels(b)) return testing::AssertionSuccess();
        return testing::AssertionFailure() << "one of them has no pixels";
    }
    // Equal geometry is what lets the loop below use one tile number and one area for both planes.
    if (!(a->geometry() == b->geometry()) || a->kind() != b->kind())
        return testing::AssertionFailure() << "another size or kind";
    const std::size_t size = a->bytesPerPixel();
    int differing = 0;
    std::string first;
    for (int tile = 0; tile < a->slotCount(); ++tile) {
        // The same tile object on both sides needs no look at its pixels.
        if (a->tileAt(tile) == b->tileAt(tile)) continue;  // shared
        const TileArea area = a->geometry().area(tile);
        const std::size_t count = std::size_t(area.width) * std::size_t(area.height);
        const auto* const ofA = reinterpret_cast<const std::uint8_t*>(a->tileAt(tile)->data());
        const auto* const ofB = reinterpret_cast<const std::uint8_t*>(b->tileAt(tile)->data());
        // Compares bytes, not values: in a plane of floats, 0 and -0 would differ.
        if (std::memcmp(ofA, ofB, count * size) == 0) continue;
        for (std::size_t p = 0; p < count; ++p) {
            // The counter is reached only for a pixel that differs, and goes up for each of them.
            // Only the first, which finds it at 0, gets past this line to be described.
            if (std::memcmp(ofA + p * size, ofB + p * size, size) == 0 || differing++ > 0) continue;
            // Turns the index in the tile into a place in the picture: in an area 64 wide that
            // starts at 64, 0, pixel 130 is column 2 of row 2, so "66, 2".
            first = std::to_string(area.x + int(p) % area.width) + ", " +
                    std::to_string(area.y + int(p) / area.width) + ":";
            for (std::size_t byte = p * size; byte < (p + 1) * size; ++byte)
                first += " " + std::to_string(ofA[byte]) + "/" + std::to_string(ofB[byte]);
        }
    }
    if (differing == 0) return testing::AssertionSuccess();
    return testing::AssertionFailure() << differing << " pixels differ, the first at " << first;
}

inline void ExpectSameLayer(const DocumentLayer& a, const DocumentLayer& b) {
    EXPECT_EQ(a.name, b.name);
    EXPECT_EQ(a.secondText, b.secondText);
    EXPECT_EQ(a.opacity, b.opacity);
    EXPECT_EQ(a.blendType, b.blendType);
    EXPECT_EQ(a.visible, b.visible);
    EXPECT_TRUE(SamePixels(a.colour.get(), b.colour.get()));
    EXPECT_TRUE(SamePixels(a.depth.get(), b.depth.get()));
    EXPECT_TRUE(SamePixels(a.depthMask.get(), b.depthMask.get()));
    EXPECT_TRUE(SamePixels(a.material.get(), b.material.get()));
    EXPECT_TRUE(SamePixels(a.materialMask.get(), b.materialMask.get()));
}

inline void ExpectSameCamera(const ProjectionParams& a, const ProjectionParams& b) {
    EXPECT_EQ(a.reserved, b.reserved);
    EXPECT_EQ(a.kind, b.kind);
    EXPECT_EQ(a.eye, b.eye);
    EXPECT_EQ(a.viewXAxis, b.viewXAxis);
    EXPECT_EQ(a.viewYAxis, b.viewYAxis);
    EXPECT_EQ(a.viewDirection, b.viewDirection);
    EXPECT_EQ(a.projectionDirection, b.projectionDirection);
    EXPECT_EQ(a.windowMinimum, b.windowMinimum);
    EXPECT_EQ(a.windowMaximum, b.windowMaximum);
    // The angle alone may deviate, by 1e-12; the other camera values must match exactly.
    EXPECT_TRUE(a.viewAngle.nearlyEqual(b.viewAngle, 1e-12));
    EXPECT_EQ(a.nearDepth, b.nearDepth);
    EXPECT_EQ(a.farDepth, b.farDepth);
    EXPECT_EQ(a.lengthScale, b.lengthScale);
    EXPECT_EQ(a.lengthUnit, b.lengthUnit);
}

// All that is edited in a picture: its pixels, layers, materials and camera.
inline void ExpectSamePicture(const DocumentContent& a, const DocumentContent& b) {
    EXPECT_TRUE(SamePixels(a.baseColour.get(), b.baseColour.get()));
    EXPECT_TRUE(SamePixels(a.baseDepth.get(), b.baseDepth.get()));
    EXPECT_TRUE(SamePixels(a.baseMaterial.get(), b.baseMaterial.get()));
    // Ends this function when the counts differ, since the loop would otherwise index past the
    // shorter list. The calling test itself goes on.
    ASSERT_EQ(a.layers.size(), b.layers.size());
    for (std::size_t i = 0; i < a.layers.size(); ++i) {
        SCOPED_TRACE("layer " + std::to_string(i));
        ExpectSameLayer(a.layers[i], b.layers[i]);
    }
    EXPECT_TRUE(SamePixels(a.compositeColour.get(), b.compositeColour.get()));
    EXPECT_TRUE(SamePixels(a.compositeDepth.get(), b.compositeDepth.get()));
    EXPECT_TRUE(SamePixels(a.compositeMaterial.get(), b.compositeMaterial.get()));

    ASSERT_EQ(a.materials.size(), b.materials.size());
    for (const auto& [id, material] : a.materials) {
        SCOPED_TRACE("material " + std::to_string(id));
        // Has to come before at(), which throws for an unknown id. With equal counts, finding each
        // id of a in b also means that b has no others.
        ASSERT_TRUE(b.materials.contains(id));
        const MaterialEntry& other = b.materials.at(id);
        EXPECT_EQ(material.name, other.name);
        EXPECT_EQ(material.colour, other.colour);
        EXPECT_EQ(material.link, other.link);
    }
    ExpectSameCamera(a.camera, b.camera);
}
