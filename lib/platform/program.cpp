/*
 * Keeps one process-wide identity that setProgram replaces and the other functions read, and
 * derives from it, or from where the executable stands, the paths of resources, samples and shared
 * files.
 */
#include "platform/program.h"

#include <utility>

#include "platform/files.h"

namespace Platform {

namespace {

// Allocated on first use and never deleted, so code that runs during static destruction can still
// read it.
ProgramIdentity& identity() {
    static auto& program = *new ProgramIdentity{.identifier = "program", .name = L"Program"};
    return program;
}

}  // namespace

void setProgram(ProgramIdentity program) { identity() = std::move(program); }

const ProgramIdentity& program() { return identity(); }

std::filesystem::path resource(const std::filesystem::path& name) { return identity().resources / name; }

bool isSupplied(const std::filesystem::path& file) {
    const std::filesystem::path folder = file.parent_path(), &samples = identity().samples;
    return !samples.empty() && (sameFile(folder, samples) || sameFile(folder, samples.parent_path()));
}

std::filesystem::path sharedFolder(const std::filesystem::path& name) {
    std::error_code error;
    const auto program = std::filesystem::read_symlink("/proc/self/exe", error);
    return program.parent_path().parent_path() / "share" / name;
}

}  // namespace Platform
