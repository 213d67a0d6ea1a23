#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "kstnkr/records/filelayer.h"
#include "kstnkr/records/words.h"
#include "zuvcore/handle.h"
#include "zuvcore/quark.h"

namespace Zuv {

// Writes the XML form of a drawing. Where the characters go, and how values are escaped, a derived class
// decides.
//
//     XMLWriter::Element line(writer, L"LinePrimitive");
//     writer.signedAttribute(L"LinkNumber", 7);          attributes first,
//     XMLWriter::Element extent(writer, L"Extent");      then children or text
class XMLWriter {
public:
    // Open as long as it lives. Each begins on a line of its own.
    class Element {
    public:
        Element(XMLWriter& writer, const wchar_t* name);
        ~Element() noexcept(false);
        Element(const Element&) = delete;
        Element& operator=(const Element&) = delete;

    private:
        XMLWriter& writer_;
        const wchar_t* name_;
        bool outerText_;
        int exceptions_;
    };

    virtual ~XMLWriter() = default;

    void attribute(const wchar_t* name, std::wstring_view value);
    void boolAttribute(const wchar_t* name, bool value) { attribute(name, value ? L"true" : L"false"); }
    // The value's word; nothing when it has none.
    void enumAttribute(const wchar_t* name, std::int64_t code, EnumTable words);
    void unsignedAttribute(const wchar_t* name, std::uint64_t value);
    void signedAttribute(const wchar_t* name, std::int64_t value);
    // Times 10^power, which moves the exponent in the text and loses nothing.
    void doubleAttribute(const wchar_t* name, double value, int power = 0);
    void quarkAttribute(const wchar_t* name, Quark value);  // &null; for no name
    void fileAttribute(const wchar_t* name, const std::wstring& path, int flag);

    void text(std::wstring_view text);
    void rawText(std::wstring_view text);  // as it is
    void base64(std::span<const std::byte> bytes);

    std::wstring baseFolder;  // files are named as seen from there

protected:
    virtual void write(std::wstring_view text) = 0;  // as it is
    virtual void writeEscaped(std::wstring_view text, bool inContent) = 0;

private:
    void beginContent();

    bool startTagOpen_ = false, textWritten_ = false;
};

// Text as it stands within XML. Characters that XML can't hold become U+FFFD; line ends are kept also in
// attributes.
std::wstring EscapedXML(std::wstring_view text);

// The bytes of base64 text; what isn't such is passed over.
std::vector<std::byte> FromBase64(std::wstring_view text);

// What stands for no name, and what a writer declares it as: a text that can't be a name.
inline constexpr const wchar_t* NullEntity = L"null";
inline constexpr const wchar_t* NullEntityText = L"*";

// The picture of a saved view, and a value kept with it.
class Thumbnail : public Handlable {
public:
    explicit Thumbnail(std::unique_ptr<DIBitmap> bitmap = {}) : bitmap_(std::move(bitmap)) {}

    const DIBitmap* bitmap() const { return bitmap_.get(); }
    std::uint64_t value() const { return value_; }
    void setBitmap(std::unique_ptr<DIBitmap> bitmap, std::uint64_t value) {
        bitmap_ = std::move(bitmap);
        value_ = value;
    }
    void clear() { value_ = 0; }

private:
    std::unique_ptr<DIBitmap> bitmap_;
    std::uint64_t value_ = 0;
};

}  // namespace Zuv
