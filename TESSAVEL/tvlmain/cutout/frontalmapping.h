#pragma once

#include <optional>
#include <string>

#include "zuvcore/geometry.h"

class VumoDocument;
struct CutoutSettings;
struct SurfaceFrame;

// Which way a document is seen, as files of cutouts store it. Cutouts that are turned to the eye turn to that
// of the document into which they are read.
std::wstring FrontalText(const VumoDocument& document);

class FrontalMapping {
public:
    FrontalMapping(const VumoDocument& document, const std::wstring& fromFile);

    // place: the point of the world where the cutout's stroke began. worldUnit: the file's, in the
    // document's.
    void apply(SurfaceFrame& frame, const CutoutSettings& settings, const Zuv::Point<3>& place,
               double worldUnit) const;

private:
    struct Frontal {
        bool isCubeMap = false;
        Zuv::Vector<3> value;  // the eye of a cube map; else the picture plane's normal

        Zuv::Vector<3> at(const Zuv::Point<3>& place, double worldUnit = 1) const;
    };
    static Frontal of(const VumoDocument& document);
    friend std::wstring FrontalText(const VumoDocument& document);

    const Frontal now;
    std::optional<Frontal> before;
};
