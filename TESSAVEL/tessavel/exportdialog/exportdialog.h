#pragma once

#include <functional>
#include <span>

#include "zuvcore/handle.h"

class VumoView;
struct ExportRequest;

// Asks for a file name, a format and its options, and has the picture written. Returns at once: the dialog is
// a sheet of the view's window.
void ShowExportDialog(const Zuv::Handle<VumoView>& view);

// The same for a tool's picture, in formats that textures can be read from. The function writes it, reports
// its own failures and returns its status. Waits until the dialog is gone.
void ShowExportDialog(std::function<int(const ExportRequest&)> writePicture);

// The controls of the window "RasterExport", for the test that looks for them.
extern const std::span<const int> ExportDialogControlIds;
