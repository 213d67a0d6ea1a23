#pragma once

#include "kstnkr/clumps/krclump.h"
#include "solids/surface.h"

namespace Zuv {

// Puts the faces, points and properties of a model into the record; its colour, linestyle and number stay.
void WriteKRClump(const Clump& model, KRClump& record);

// Makes a surface of what a record or its XML form says: points first, then face by face, loop by loop.
class SurfaceBuilder {
public:
    void addPoint(const Point<3>& p) { points_.push_back(surface_->addPoint(p)); }
    void addFace(Quark material, std::uint32_t tag) { face_ = surface_->addFace(material, tag); }
    // Of the last face. False, and no loop, when it names points that don't exist, or fewer than two.
    bool addLoop(std::span<const ClumpVertex> loop);
    // Its loops may have come in any order, and be those of several faces.
    void endFace() {
        if (face_->hasHoles()) surface_->clump().sortLoops(*face_);
    }

    const Handle<KSTNSurface>& surface() const { return surface_; }

private:
    Handle<KSTNSurface> surface_ = KSTNSurface::create();
    std::vector<Clump::PointRef> points_;
    std::vector<Clump::EdgeRef> edges_{nullptr};  // by their numbers
    Clump::FaceRef face_ = nullptr;
};

// The same model again. What isn't sound in the record is left out.
Handle<KSTNSurface> SurfaceOfKRClump(const KRClump& record);

}  // namespace Zuv
