#pragma once

#include <functional>
#include <span>
#include <string>

#include "zuvcore/handle.h"

class VumoView;
class RasterExport;

// Asks for a file name, a format and its options, and has the picture written. Returns at once: the dialog is
// a sheet of the view's window.
void ShowExportDialog(const Zuv::Handle<VumoView>& view);

// The same for a tool's picture, in formats that textures can be read from. The function has it written and
// returns the status. Waits until the dialog is gone. Returns the file's path; empty when there is none. A
// title tells the user what he hasn't asked for.
std::wstring ExportPicture(const std::function<int(RasterExport&)>& write, const std::wstring& title = {});

// The controls of the window "RasterExport", for the test that looks for them.
extern const std::span<const int> ExportDialogControlIds;
