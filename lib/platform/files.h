#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "platform/code.h"
#include "platform/errors.h"

namespace Platform {

// The whole file. The output is left alone on an error.
Status readFile(const std::filesystem::path& file, std::string& contents);

// Whether the file can be written, asked by opening it for that. It isn't changed.
Status testWritable(const std::filesystem::path& file);

// Notes on the file what it holds and which program made it, where its file system can keep that.
void setFileType(const std::filesystem::path& file, Code type, Code creator);
Code fileType(const std::filesystem::path& file);  // 0 when nothing is noted

Status deleteFile(const std::filesystem::path& file);
// Never over another file.
Status renameFile(const std::filesystem::path& from, const std::filesystem::path& to);

// Whether both name one file now, through links too. A file that was saved anew under its name is still
// itself.
bool sameFile(const std::filesystem::path& a, const std::filesystem::path& b);

std::wstring displayName(const std::filesystem::path& file);
std::filesystem::path volumeRoot(const std::filesystem::path& file);  // where its file system is mounted

// An alias remembers a file in bytes that preferences can keep. It finds the file under its path or, when it
// was renamed, in the same folder. Bytes from elsewhere are checked; what can't be found or read gives
// nothing.
std::vector<std::uint8_t> makeAlias(const std::filesystem::path& file);
std::filesystem::path aliasedPath(const std::vector<std::uint8_t>& alias);  // wherever the file is now
std::optional<std::filesystem::path> resolveAlias(const std::vector<std::uint8_t>& alias);

}  // namespace Platform
