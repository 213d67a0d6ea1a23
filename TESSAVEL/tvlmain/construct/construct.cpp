/*
 * Builds a plane into the current layer along a stroke. beginStroke() fixes the plane in world
 * units and forgets the last stroke's findings; processRow() then takes away the coverage where
 * the picture lies on the wrong side of the plane, and finishRow() writes depth and material where
 * enough coverage is left. Along the way found keeps the best result met, from which
 * whyNothingIsPainted() picks a message. Rows must not be processed at the same time, as they
 * share found, the chosen material and the depths below without a lock.
 */
#include "tvlmain/construct/construct.h"

#include <algorithm>

#include "tvlmain/compositing/compositing.h"
#include "tvlmain/document/document.h"
#include "tvlmain/toolboxstate.h"
#include "zuvcore/messages.h"
#include "zuvcore/widestring.h"

namespace {

// How far from the plane something still counts as lying on it (WorldPlane).
constexpr double OnPlane = 0.005;

constexpr std::uint32_t StandardMaterialName = 4106;

// From where on a pixel belongs to what a mark builds or takes away.
constexpr float Solid = 0.5f;

// With All the include setting plays no part. Otherwise Invisible matches neither side and is
// refused.
bool isWanted(int mode, bool include, PlaneSide side) {
    if (mode == ConstructSettings::All) return side != PlaneSide::Invisible;
    if (side == PlaneSide::On) return include;
    return side == (mode == ConstructSettings::Near ? PlaneSide::InFront : PlaneSide::Behind);
}

// From somewhere in the picture. A plane that is seen from its edge shows as a line at most.
bool canBeSeen(const WorldPlane& plane, const VumoDocument& document) {
    if (plane.kind() == WorldPlane::Kind::EdgeOn) return false;
    const auto showsAt = [&](int x, int y) {
        std::uint32_t depth = NoDepth;
        return plane.classifyDepth(x, y, NoDepth) != PlaneSide::Invisible && plane.depthAt(depth, x, y) &&
               depth != NoDepth;
    };
    constexpr int steps = 32;
    // Tries a grid of 33 by 33 points with the picture's edges included, and stops at the first
    // that shows. At a width of 300 the columns run from 0 over 149 in the middle to 299.
    for (int i = 0; i <= steps; ++i)
        for (int j = 0; j <= steps; ++j)
            if (showsAt((document.width() - 1) * i / steps, (document.height() - 1) * j / steps)) return true;
    return false;
}

}  // namespace

void Construct::beginStroke(int x, int y, VumoDocument& document) {
    const double unit = MillimetresPerWorldUnit(document.camera);
    Zuv::Plane at;
    double distance;  // of the plane from the origin, along its normal
    if (settings.fixed) {
        at = settings.plane.reversed();
        // The normal has been turned round, so the offset along the original one is subtracted.
        // Here both lengths are in millimetres: 200 and 50 at 10 to the unit give 15.
        distance = (at.offset() - settings.offset) / unit;
    } else {
        at = document.surfacePlaneAt(x, y);
        // The surface's plane is in world units already, so only the setting is converted: 20 - 50
        // / 10 = 15.
        distance = at.offset() - settings.offset / unit;
    }
    plane = WorldPlane(Zuv::Plane(at.normal(), Zuv::Point<3>{} + at.normal() * distance), document, OnPlane);
    isInSight = canBeSeen(plane, document);
    found = Found::Nothing;
    // Looked up before the stroke changes anything at this place.
    materialAtStart = document.workingMaterialAt(x, y);
    material.reset();
}

// Returns a message number, or 0 if there is nothing to explain. With All, only pixels where the
// plane is invisible are refused, hence the same message as for a plane out of sight.
std::uint32_t Construct::whyNothingIsPainted() const {
    constexpr std::uint32_t planeIsOutOfSight = 90141, nothingBehind = 90147, nothingBefore = 90148,
                            lowerLayersHideIt = 90149;
    if (!isInSight) return planeIsOutOfSight;
    if (found == Found::BehindLowerLayers) return lowerLayersHideIt;
    if (found != Found::WrongSide) return 0;
    switch (settings.mode) {
        case ConstructSettings::Near:
            return nothingBefore;
        case ConstructSettings::Far:
            return nothingBehind;
        default:
            return planeIsOutOfSight;
    }
}

std::uint16_t Construct::findMaterial(VumoDocument& document) const {
    if (settings.materialAtMouse) {
        if (document.materialFlag(materialAtStart))  // a cutout's, which would go with it
            document.addMaterial(materialAtStart, document.materialNameCopy(materialAtStart),
                                 document.materialColour(materialAtStart), false);
        return materialAtStart;
    }
    // A new material skips the given name and starts from the base name. An empty or blank name
    // falls through to the next, at last to the standard one.
    std::wstring name = settings.newMaterial ? L"" : Zuv::TrimWhiteSpace(settings.materialName);
    if (name.empty()) name = Zuv::TrimWhiteSpace(settings.materialBaseName);
    if (name.empty()) name = Zuv::MessageText(StandardMaterialName);
    if (!settings.newMaterial) {
        const std::uint16_t known = document.findMaterialByName(name);
        // 0 means that there is none of that name. A cutout's material isn't taken, as it would go
        // with the cutout.
        if (known != 0 && !document.materialFlag(known)) return known;
    }
    return document.createMaterial(name, Toolbox().recolourColour, settings.newMaterial, false);
}

bool Construct::strokePlane(Zuv::Plane& at) {
    at = plane.plane();
    return true;
}

void Construct::processRow(StageRow& row, int first, int end) {
    for (int i = first; i < end; ++i) {
        row.colour[i] = OverWhite(row.base[i]);
        if (row.coverage[i] == 0) continue;
        const int x = row.x + i;
        const PlaneSide side = plane.classifyDepth(x, row.y, row.depth[i]);
        if (!isWanted(settings.mode, settings.include, side)) {
            // Also keeps finishRow() from writing here.
            row.coverage[i] = 0;
            // Relies on the order of Found, from worst to best.
            found = std::max(found, Found::WrongSide);
            continue;
        }
        // Only what lies behind something can be hidden. The line where both meet shows, but isn't worth the
        // stroke.
        if (found != Found::Place)
            found = side == PlaneSide::InFront && isHiddenByLowerLayers(*row.document, x, row.y)
                        ? Found::BehindLowerLayers
                        : Found::Place;
        // The depth stays that of the picture if the stroke leaves depth alone.
        if (row.requirements & NeedsDepthRow)
            row.depthRow[i] =
                settings.channel == ConstructSettings::MaterialOnly ? row.depth[i] : depthAt(x, row.y);
    }
}

bool Construct::isHiddenByLowerLayers(VumoDocument& document, int x, int y) {
    if (document.currentLayer <= 0 || settings.channel == ConstructSettings::MaterialOnly) return false;
    const int tile = document.tiles.tileAt(x, y);
    // Each tile's depths are worked out once and kept until endStroke(), so the layers below must
    // not change during a stroke.
    const auto [known, isNew] = depthsBelow.try_emplace(tile);
    if (isNew) known->second = DepthsBelowLayer(document, document.currentLayer, tile);
    const TileArea area = document.tiles.area(tile);
    const std::uint32_t nearest = known->second[std::size_t(y - area.y) * area.width + (x - area.x)];
    // A place where the plane has no depth gives 0 and so never counts as hidden.
    return depthAt(x, y) > nearest;
}

std::uint32_t Construct::depthAt(int x, int y) const {
    std::uint32_t code = 0;
    return plane.depthAt(code, x, y) ? code : 0;
}

void Construct::finishRow(StageRow& row, int first, int end) {
    const auto isSolid = [](float coverage) { return coverage > Solid; };
    // Leaves before any tile is asked for writing and before a material is created that no pixel
    // would get.
    if (std::none_of(row.coverage + first, row.coverage + end, isSolid)) return;
    VumoDocument& document = *row.document;
    TileHandle tiles[4];
    if (settings.channel != ConstructSettings::MaterialOnly) {
        std::uint32_t* const depths = document.layerDepthPixel(row.x, row.y, tiles[0]);
        std::uint8_t* const mask = document.layerDepthAlphaPixel(row.x, row.y, tiles[1]);
        for (int i = first; i < end; ++i)
            if (isSolid(row.coverage[i])) depths[i] = depthAt(row.x + i, row.y), mask[i] = 255;
    }
    if (settings.channel != ConstructSettings::DepthOnly) {
        // Chosen at the first solid pixels and kept for the stroke, so that a stroke with a new
        // material makes just one.
        if (!material) material = findMaterial(document);
        std::uint16_t* const materials = document.layerMaterialPixel(row.x, row.y, tiles[2]);
        std::uint8_t* const mask = document.layerMaterialAlphaPixel(row.x, row.y, tiles[3]);
        for (int i = first; i < end; ++i)
            if (isSolid(row.coverage[i])) materials[i] = *material, mask[i] = 255;
    }
}
