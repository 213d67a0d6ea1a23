#pragma once

#include <filesystem>
#include <fstream>
#include <string>

// Drawings that tests write down in a short form.
namespace Zuv::Testing {

// Groups in one line, as "0 LINE|8 Walls|", become lines of a file.
inline std::string DxfLines(const std::string& groups) {
    std::string result;
    std::size_t at = 0;
    while (at < groups.size()) {
        const std::size_t end = std::min(groups.find('|', at), groups.size()), space = groups.find(' ', at);
        result += "  " + groups.substr(at, space - at) + "\r\n" + groups.substr(space + 1, end - space - 1) +
                  "\r\n";
        at = end + 1;
    }
    return result;
}

// A whole drawing: the entities of model space, and sections ahead of them.
inline std::string DxfDrawing(const std::string& entities, const std::string& before = "") {
    return DxfLines(before + "0 SECTION|2 ENTITIES|" + entities + "0 ENDSEC|0 EOF|");
}

struct WrittenFile {
    std::filesystem::path path;

    explicit WrittenFile(const std::string& text, const char* name = "drawing.dxf")
        : path(std::filesystem::temp_directory_path() / name) {
        std::ofstream(path, std::ios::binary) << text;
    }
    WrittenFile(const WrittenFile&) = delete;
    ~WrittenFile() { std::filesystem::remove(path); }
};

}  // namespace Zuv::Testing
