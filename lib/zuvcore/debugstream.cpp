#include "zuvcore/debugstream.h"

namespace Zuv {

TextWriterBuf::int_type TextWriterBuf::overflow(int_type character) {
    if (writer && !traits_type::eq_int_type(character, traits_type::eof()))
        writer->write(std::wstring(1, traits_type::to_char_type(character)));
    return traits_type::not_eof(character);
}

int TextWriterBuf::sync() {
    if (writer) writer->flush();
    return 0;
}

DebugStream& DebugStream::instance() {
    static DebugStream stream;
    return stream;
}

void DebugStream::flush() {
    DebugStream& stream = instance();
    const ExclusiveInterlock alone(stream.flushing_);
    if (stream.buffer_.writer) stream.std::wostream::flush();
}

}  // namespace Zuv
