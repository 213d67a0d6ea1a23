#include "platform/program.h"

#include <utility>

namespace Platform {

namespace {

ProgramIdentity& identity() {
    static auto& program = *new ProgramIdentity{.identifier = "program", .name = L"Program"};
    return program;
}

}  // namespace

void setProgram(ProgramIdentity program) { identity() = std::move(program); }

const ProgramIdentity& program() { return identity(); }

std::filesystem::path resource(const std::filesystem::path& name) { return identity().resources / name; }

}  // namespace Platform
