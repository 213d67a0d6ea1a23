#include "tvlmain/pseudocursor/constraintpc.h"

#include "tvlmain/program.h"

namespace {

class ConstraintLine final : public PseudoCursor {
public:
    ConstraintLine(Constraint& shown, PixelPoint from) : constraint_(shown), start_(from) {
        constraint_.apply(from, false);  // starts it, unless that has been done
    }

    void draw(Platform::Context& context, PixelPoint mouse, VumoViewBase& view) override {
        // A polyline stays open while the mouse passes over other documents.
        if (!constraint_.isFor(view.document())) return;
        PixelPoint from = start_, to = constraint_.isActive() ? constraint_.apply(mouse, false) : mouse;
        constraint_.clipSegment(from, to);
        view.drawLine(context, from, to);
    }
    bool isDrag() const override { return true; }

private:
    Constraint& constraint_;
    const PixelPoint start_;
};

}  // namespace

Zuv::Handle<PseudoCursor> ConstraintPC::create(Constraint& constraint, PixelPoint start) {
    return Zuv::MakeHandle<ConstraintLine>(constraint, start);
}
