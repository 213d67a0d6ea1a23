#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "zuvcore/errors.h"
#include "zuvtarve/3ds/records.h"

// 3D Studio files are chunks in chunks: a number, a length and what it holds. One table in chunks.cpp says
// which chunk is which member of a record, and serves reading and writing alike.
namespace Zuv::Studio {

enum class ChunkId : std::uint16_t {
    File = 0x4D4D,
    Scene = 0x3D3D,
    Material = 0xAFFF,
    Object = 0x4000,
    Mesh = 0x4100,
    Camera = 0x4700,
    KeyFrames = 0xB000,
    Node = 0xB002,
};

// A damaged chunk, or data that the format can't hold.
class ChunkError : public ZuvError {
public:
    using ZuvError::ZuvError;

    std::vector<ChunkId> chunks;  // where it was, the innermost first
    bool inside(ChunkId id) const;
};

// Chunks that aren't in the table are skipped, and so are damaged materials. Anything else that is damaged,
// or a file that is cut off, throws a ChunkError.
File Read(std::span<const char> contents);

std::string Write(const File& file);

// Names in files don't say how they are encoded: those that aren't UTF-8 are taken for Latin ones.
std::wstring NameText(const std::string& name);

}  // namespace Zuv::Studio
