/*
 * Turns the bytes of a file into lines of wide characters and back, with a small buffer on each
 * side. The byte-order mark, or for an empty file the caller, picks one TextCoder, a pair of
 * functions without state, and coder_ must be set before the first character passes. Reading takes
 * characters from the buffer and refills it when no whole one is left; writing encodes into the
 * buffer and drains it when it grows too long. What a writer still holds reaches the file through
 * flush, close or the destructor.
 */
#include "zuvcore/textfile.h"

#include <climits>
#include <cstdlib>
#include <cwchar>
#include <stdexcept>
#include <string_view>
#include <utility>

#include "zuvcore/characters.h"
#include "zuvcore/widestring.h"

namespace Zuv {

namespace {

constexpr std::size_t BufferBytes = 1024;
constexpr std::uint32_t CantDecode = 248;  // a format for the path
constexpr std::uint32_t CantEncode = 254;  // a format for the character's number and the path
constexpr char32_t ByteOrderMark = 0xFEFF;
constexpr char32_t NextLine = 0x85, LineSeparator = 0x2028, ParagraphSeparator = 0x2029;

bool IsCharacter(char32_t c) { return c <= 0x10FFFF && (c < 0xD800 || c > 0xDFFF); }

std::uint8_t Byte(char c) { return static_cast<std::uint8_t>(c); }

}  // namespace

struct TextCoder {
    // Takes the character at the start of the bytes and answers how many it took: 0 when there is no whole
    // one.
    std::size_t (*decode)(std::string_view bytes, char32_t& c);
    // Adds the character to the bytes, or answers false.
    bool (*encode)(char32_t c, std::string& bytes);
};

namespace {

std::size_t DecodeUtf8(std::string_view bytes, char32_t& c) {
    if (bytes.empty()) return 0;
    const std::uint8_t lead = Byte(bytes[0]);
    if (lead < 0x80) {
        c = lead;
        return 1;
    }
    const std::size_t length = lead < 0xE0 ? 2 : lead < 0xF0 ? 3 : 4;
    if (lead > 0xF7 || bytes.size() < length) return 0;
    // The mask strips the length bits from the lead. For E2 82 AC the length is 3 and the mask
    // 0x0F, so c goes from 2 to 0x82 to 0x20AC.
    c = lead & (0x7Fu >> length);
    for (std::size_t i = 1; i < length; ++i) {
        if ((Byte(bytes[i]) & 0xC0) != 0x80) return 0;
        c = c << 6 | (Byte(bytes[i]) & 0x3Fu);
    }
    return length;
}

bool AppendUtf8(char32_t c, std::string& bytes) {
    char encoded[6];
    bytes.append(encoded, EncodeUtf8(c, encoded, sizeof encoded));
    return true;
}

// BigEndian serves as an offset of 0 or 1 to each byte of a unit. Half a pair gives 0, whether the
// other half is wrong or not yet in the buffer; readChar then fetches more and tries again.
template <bool BigEndian>
std::size_t DecodeUtf16(std::string_view bytes, char32_t& c) {
    const auto unit = [&](std::size_t i) {
        return static_cast<char32_t>(Byte(bytes[i + !BigEndian]) << 8 | Byte(bytes[i + BigEndian]));
    };
    if (bytes.size() < 2) return 0;
    c = unit(0);
    if (c < 0xD800 || c > 0xDFFF) return 2;
    return bytes.size() >= 4 && CombineSurrogates(c, c, unit(2)) ? 4 : 0;
}

template <bool BigEndian>
bool AppendUtf16(char32_t c, std::string& bytes) {
    const wchar_t wide = static_cast<wchar_t>(c);
    for (const char16_t unit : WideToUnichars({&wide, 1})) {
        const char high = static_cast<char>(unit >> 8), low = static_cast<char>(unit & 0xFF);
        bytes += BigEndian ? high : low;
        bytes += BigEndian ? low : high;
    }
    return true;
}

std::size_t DecodeMultibyte(std::string_view bytes, char32_t& c) {
    std::mbstate_t state{};
    wchar_t wide;
    const std::size_t used = std::mbrtowc(&wide, bytes.data(), bytes.size(), &state);
    // mbrtowc reports errors and unfinished characters as the largest values of size_t, so one
    // comparison catches both.
    if (bytes.empty() || used > bytes.size()) return 0;
    c = static_cast<char32_t>(wide);
    return used == 0 ? 1 : used;
}

bool AppendMultibyte(char32_t c, std::string& bytes) {
    std::mbstate_t state{};
    char encoded[MB_LEN_MAX];
    const std::size_t used = std::wcrtomb(encoded, static_cast<wchar_t>(c), &state);
    if (used == static_cast<std::size_t>(-1)) return false;
    bytes.append(encoded, used);
    return true;
}

// The rows stand in the order of TextEncoding, whose value is the index; a new encoding needs its
// row at the same place.
const TextCoder& CoderOf(TextEncoding encoding) {
    static constexpr TextCoder coders[] = {
        {DecodeMultibyte, AppendMultibyte},       {DecodeUtf8, AppendUtf8},
        {DecodeUtf16<false>, AppendUtf16<false>}, {DecodeUtf16<false>, AppendUtf16<false>},
        {DecodeUtf16<true>, AppendUtf16<true>},
    };
    const auto i = static_cast<std::size_t>(encoding);
    if (i >= std::size(coders)) throw std::invalid_argument("Unknown text encoding");
    return coders[i];
}

// Reads the byte-order mark at the start and goes on after it.
TextEncoding DetectEncoding(RawFileReader& file) {
    static constexpr struct {
        std::string_view mark;
        TextEncoding encoding;
    } marks[] = {
        {"\xEF\xBB\xBF", TextEncoding::Utf8},
        {"\xFF\xFE", TextEncoding::Utf16LittleEndian},
        {"\xFE\xFF", TextEncoding::Utf16BigEndian},
        {"", TextEncoding::Multibyte},
    };
    char start[3];
    file.seek(0, SeekFrom::Start);
    const std::string_view found(start, file.read(start));
    const auto* mark = marks;
    while (!found.starts_with(mark->mark)) ++mark;
    file.seek(static_cast<std::int64_t>(mark->mark.size()), SeekFrom::Start);
    return mark->encoding;
}

}  // namespace

TextReader TextReader::open(const std::wstring& path) {
    TextReader reader(RawFileReader::open(path));
    reader.coder_ = &CoderOf(DetectEncoding(reader.file_));
    return reader;
}

bool TextReader::decode(char32_t& c, std::size_t& used) const {
    used = coder_->decode(std::string_view(buffer_).substr(position_), c);
    return used > 0;
}

// When the rest of the buffer holds no whole character, it moves to the front and the file fills
// the free space. So E2 82 at the end of one buffer meets its AC at the start of the next 1022
// bytes. Bytes that still make no character are an error; only an empty buffer is the end.
std::size_t TextReader::readChar(char32_t& c) {
    std::size_t used;
    if (!decode(c, used)) {
        buffer_.erase(0, position_);
        position_ = 0;
        const std::size_t rest = buffer_.size();
        buffer_.resize(BufferBytes);
        buffer_.resize(rest + file_.read(std::span(buffer_).subspan(rest)));
        if (buffer_.empty()) return 0;
    }
    if ((used == 0 && !decode(c, used)) || !IsCharacter(c))
        throw ZuvError(FormatWideString(MessageText(CantDecode), file_.description()));
    position_ += used;
    return used;
}

bool TextReader::readLine(std::wstring& line) {
    line.clear();
    char32_t c;
    if (readChar(c) == 0) return false;
    do {
        switch (c) {
            case '\r':
                // Looks one character past the CR and gives it back unless it is LF. Stepping back
                // works because readChar drops old bytes before it takes a character, not after.
                // So a CR LF CR b reads as a, an empty line and b.
                if (const std::size_t used = readChar(c); used > 0 && c != '\n') position_ -= used;
                return true;
            case '\n':
            case '\f':
            case NextLine:
            case LineSeparator:
            case ParagraphSeparator:
                return true;
            default:
                line += static_cast<wchar_t>(c);
        }
    } while (readChar(c) > 0);
    return true;
}

TextWriter TextWriter::open(const std::wstring& path, Mode mode, TextEncoding encoding) {
    const TextCoder* coder = &CoderOf(encoding);  // refuses an unknown one before it touches the file
    TextWriter writer(mode == Append ? RawFileWriter::openAppend(path) : RawFileWriter::create(path));
    // A file with contents keeps the encoding found in it, whatever the caller asked for. Finding
    // it moves the position, hence the second seek to the end.
    if (writer.file_.seek(0, SeekFrom::End) > 0) {
        writer.coder_ = &CoderOf(DetectEncoding(writer.file_));
        writer.file_.seek(0, SeekFrom::End);
    } else {
        writer.coder_ = coder;
        if (encoding != TextEncoding::Multibyte) writer.writeChar(ByteOrderMark);
    }
    return writer;
}

TextWriter::~TextWriter() {
    try {
        // An exception that left the destructor would end the program.
        if (file_.isOpen()) drain();
    } catch (const std::exception&) {
        // Who needs to know closes the file.
    }
}

void TextWriter::writeChar(char32_t c) {
    const std::size_t before = buffer_.size();
    if (!IsCharacter(c) || !coder_->encode(c, buffer_)) {
        const std::wstring number = FormatWideString(L"U+%04lX", static_cast<std::uint32_t>(c));
        throw ZuvError(FormatWideString(MessageText(CantEncode), number, file_.description()));
    }
    if (buffer_.size() <= BufferBytes) return;
    // The character that went over the limit is taken out again and starts the next buffer, so a
    // write ends between characters. With 1022 bytes held, one of 3 bytes makes 1025: 1022 are
    // written and 3 stay.
    const std::string last = buffer_.substr(before);
    buffer_.resize(before);
    drain();
    buffer_ = last;
}

// A failure loses what it was about to write, so that nothing is written twice.
void TextWriter::drain() { file_.write(std::exchange(buffer_, {})); }

void TextWriter::write(const std::wstring& text) {
    for (std::size_t i = 0; i < text.size(); ++i) {
        const auto c = static_cast<char32_t>(text[i]);
        // Steps onto the LF while c stays the CR, so that the pair is written as one LF.
        if (c == '\r' && i + 1 < text.size() && text[i + 1] == L'\n') ++i;
        const bool ends = c == '\r' || c == NextLine || c == LineSeparator || c == ParagraphSeparator;
        writeChar(ends ? U'\n' : c);
    }
}

void TextWriter::writeLine(const std::wstring& text) {
    write(text);
    writeChar('\n');
}

void TextWriter::flush() {
    drain();
    file_.flush();
}

void TextWriter::close() {
    if (!file_.isOpen()) return;
    // Here a failure reaches the caller. The file is then still open but the buffer empty, so the
    // destructor does not write the same bytes again.
    flush();
    file_.close();
}

}  // namespace Zuv
