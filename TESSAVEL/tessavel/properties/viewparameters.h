#pragma once

#include "tessavel/properties/documentdialog.h"
#include "toolkit/droplistcontrol.h"
#include "toolkit/measurefields.h"
#include "toolkit/numberfields.h"

// The camera of a document, for those who look for a fault in it: what is typed is taken as it stands.
class ViewParameters final : public DocumentDialog {
public:
    static constexpr int controlIds[] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15};

    ViewParameters(MacVumoDocument& document, Platform::Window parent);

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    void load();
    void apply() override;
    bool takeLengths(ProjectionParams& camera) const;
    bool takePoint(Zuv::Point<3>& point, const Point3Control& field) const;

    DropListControl kind;
    Point3Control eye, firstPixel, lastPixel;
    VectorControl direction{false}, yAxis{false}, xAxis{false}, rays{false};
    DoubleControl nearDepth, farDepth;

    double shownPerUnit = 1;  // from the camera's lengths to those in the fields; 0 when it has no scale
};
