#include "tessavel/documentwindow/vumoview.h"
using namespace Platform;
void VumoView::redrawOverlay() { overlay.contentView().invalidate(); }
void VumoView::drawBox3d(Context&, const std::array<Zuv::Point<3>, 8>&) {}
void VumoView::drawSquareMarker(Context&, PixelPoint) {}
void VumoView::drawDiamondMarker(Context&, PixelPoint) {}
void VumoView::drawColouredLine(Context&, RgbPixel, PixelPoint, PixelPoint) {}
void VumoView::drawDashedLine(Context&, PixelPoint, PixelPoint) {}
void VumoView::drawDashedLine3d(Context&, const Zuv::Point<3>&, const Zuv::Point<3>&) {}
void VumoView::drawDashedBezier3d(Context&, const std::array<Zuv::Point<3>, 4>&) {}
void VumoView::drawOverlayImage(Context&, const Zuv::IntExtent&, const Image&) {}
void VumoView::strokeOverlayPath(Context&) {}
