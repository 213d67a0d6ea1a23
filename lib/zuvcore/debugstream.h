#pragma once

#include <optional>
#include <ostream>

#include "zuvcore/interlock.h"
#include "zuvcore/textfile.h"

namespace Zuv {

// Passes every character on to a writer at once; without one it swallows them.
class TextWriterBuf : public std::wstreambuf {
public:
    std::optional<TextWriter> writer;

protected:
    int_type overflow(int_type character) override;
    int sync() override;
};

// Where diagnostics go. Nobody reads them unless a writer is attached.
class DebugStream : public std::wostream {
public:
    static DebugStream& instance();

    void attach(TextWriter writer) { buffer_.writer.emplace(std::move(writer)); }
    static void flush();

private:
    DebugStream() : std::wostream(nullptr) { rdbuf(&buffer_); }

    TextWriterBuf buffer_;
    InterlockWord flushing_{0};
};

}  // namespace Zuv
