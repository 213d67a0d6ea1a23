#pragma once

#include <array>

#include "tarvek/view/thumbnails.h"
#include "tarvek/view/viewparameters.h"
#include "zuvcore/transform.h"
#include "zuvtarve/cameras.h"
#include "zuvtarve/lights.h"

// From what the user sets to cameras and lights.

// Where a model lies: the sphere around it, and how far the scene reaches with the ground that was added.
struct ModelPlace {
    Zuv::Point<3> centre;
    double size = 1;  // the sphere's radius
    double sceneSize = 1;

    Zuv::Point<3> toModel(const Zuv::Point<3>& normalised) const {
        return centre + ToVector(normalised) * size;
    }
    Zuv::Point<3> toNormalised(const Zuv::Point<3>& model) const { return ToPoint((model - centre) / size); }
};

struct PictureSize {
    int width = 800, height = 600;
    friend bool operator==(const PictureSize&, const PictureSize&) = default;
};

// The view has the shape of the output; the picture, of any size, shows all of it.
Zuv::Handle<Zuv::Camera> CameraForView(const ModelPlace& place, const ViewParameters& view,
                                       PictureSize output, PictureSize picture);
Zuv::Handle<Zuv::Lighting> LightsForView(const ViewParameters& view);

void ViewWholeModel(ViewParameters& view, PictureSize output);

// Cameras for the six faces of a panorama around the view's eye, each so many pixels wide and high. They look
// along the azimuths 0, 270, 180 and 90, then up, then down.
std::array<Zuv::Handle<Zuv::Camera>, 6> PanoramaCameras(const ModelPlace& place, const ViewParameters& view,
                                                        int faceSize);

Zuv::Handle<Zuv::Camera> ThumbnailCamera(const ModelPlace& place, const Thumbnails& thumbnails,
                                         ThumbnailKind kind, PictureSize picture);
Zuv::Handle<Zuv::Lighting> ThumbnailLights(const Thumbnails& thumbnails, ThumbnailKind kind);

double ElevationAngle(const Zuv::Vector<3>& v);  // above the horizon, in degrees
