#include "tessavel/documentwindow/vumoview.h"
void VumoView::refreshStatus(const PixelPoint*) {}
void VumoView::refreshZoomStatus() {}
void VumoView::setDisplayMode(int newMode) { channel = newMode; }
