#pragma once

#include <cstdint>
#include <filesystem>
#include <string>

namespace Platform {

// What the layer must know of the program that runs on it.
struct ProgramIdentity {
    std::string identifier;           // names the preferences: "org.example.paint"
    std::wstring name;                // as people read it
    std::uint32_t eventClass = 0;     // of the program's own events
    std::uint32_t signature = 0;      // of its controls and properties
    std::filesystem::path resources;  // the folder with interface/ texts/ cursors/ icons/ help/
    std::filesystem::path icon;       // the program's own, a file of its resources
    std::filesystem::path samples;    // a folder of files to try it on, which file dialogs offer
};

// Said once, before anything else of the layer is used.
void setProgram(ProgramIdentity identity);
const ProgramIdentity& program();

// A file of the program's resources, such as "texts/en.strings". It need not exist.
std::filesystem::path resource(const std::filesystem::path& name);

// Whether the file lies among the program's samples, or beside their folder. The next build or update brings
// what is there as it was, so nobody's work should go there.
bool isSupplied(const std::filesystem::path& file);

// What belongs to the program and isn't the user's: the folder share/NAME beside the bin/ that the program
// stands in, wherever both have been moved.
std::filesystem::path sharedFolder(const std::filesystem::path& name);

}  // namespace Platform
