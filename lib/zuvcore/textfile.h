#pragma once

#include <string>

#include "zuvcore/rawfile.h"

// Files of lines. Failures throw: a RawFileError when the file fails, another ZuvError when its characters
// do.
namespace Zuv {

enum class TextEncoding { Multibyte, Utf8, Utf16, Utf16LittleEndian, Utf16BigEndian };

// How one character is read and written in an encoding.
struct TextCoder;

class TextReader {
public:
    // A byte-order mark tells the encoding; without one it is that of the locale.
    static TextReader open(const std::wstring& path);

    // The next line without its end, whichever that is; false at the end of the file.
    bool readLine(std::wstring& line);
    void close() { file_.close(); }

private:
    explicit TextReader(RawFileReader file) : file_(std::move(file)) {}
    bool decode(char32_t& c, std::size_t& used) const;
    std::size_t readChar(char32_t& c);  // the bytes it took; 0 at the end

    RawFileReader file_;
    const TextCoder* coder_ = nullptr;
    std::string buffer_;
    std::size_t position_ = 0;
};

class TextWriter {
public:
    enum Mode { Create, Append };

    // Appending keeps to the encoding that the file has.
    static TextWriter open(const std::wstring& path, Mode mode, TextEncoding encoding);

    TextWriter(TextWriter&&) = default;
    ~TextWriter();  // writes what is left, but keeps a failure to itself

    void write(const std::wstring& text);  // every end of line becomes LF
    void writeLine(const std::wstring& text);
    void flush();
    void close();

private:
    explicit TextWriter(RawFileWriter file) : file_(std::move(file)) {}
    void writeChar(char32_t c);
    void drain();

    RawFileWriter file_;
    const TextCoder* coder_ = nullptr;
    std::string buffer_;
};

}  // namespace Zuv
