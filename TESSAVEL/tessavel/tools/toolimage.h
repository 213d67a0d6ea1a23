#pragma once

#include <filesystem>
#include <optional>
#include <string>

#include "platform/event.h"
#include "tvlmain/import/rasterimport.h"

// A picture that the user gives to a tool: from the file dialog or dropped on the tool's settings.
struct ToolImage {
    std::wstring path;
    Zuv::Handle<RasterTexture> texture;
};

// Nothing when the file can't be read, which the user is told.
std::optional<ToolImage> LoadToolImage(const std::wstring& path, ImportPurpose purpose, TextureKind kind);
// Nothing also when he gives up. The dialog remembers its folder under the key.
std::optional<ToolImage> ChooseToolImage(Platform::Code folderKey, ImportPurpose purpose, TextureKind kind);

// For the events of the class ControlClass that tell of files dragged there. Accepts a single
// picture; the file once it has been dropped.
Platform::Status AcceptImageDrag(const Platform::Event& enter, ImportPurpose purpose);
std::optional<std::wstring> DroppedImage(const Platform::Event& receive, ImportPurpose purpose);
