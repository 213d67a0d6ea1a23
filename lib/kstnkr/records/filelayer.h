#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "zuvcore/drawingcolour.h"
#include "zuvcore/errors.h"
#include "zuvcore/linkpath.h"
#include "zuvcore/quark.h"

// What records ask of the program that drawings come from, which isn't here. Each call throws NotImplemented
// with its own name, until somebody derives a class that does more.
namespace Zuv {

class KRDMSRec;

[[noreturn]] void NotHere(const wchar_t* name);

namespace KSTNFile {

// Where a record's raw form goes.
class Writer {
public:
    virtual ~Writer() = default;
    virtual void beginRecord(std::uint16_t type) = 0;
    virtual void optionalMark() = 0;  // ahead of what older readers leave out
    virtual void endRecord() = 0;
    virtual void write(const void* data, std::size_t size) = 0;
    virtual void writeText(std::wstring_view text) = 0;
    virtual void writePath(std::wstring_view path, int flag) = 0;

    virtual void writeData(Quark name);
    virtual void writeData(const LayLinkPath& path);
    virtual void writeData(const PriLinkPath& path);
    virtual void writeColour(const DrawingColour& colour);

    template <class T>
    void put(const T& value) {
        write(&value, sizeof value);
    }
};

class Reader {
public:
    virtual ~Reader() = default;
    virtual void beginRecord() = 0;
    virtual void endRecord() = 0;
    virtual void read(void* data, std::size_t size) = 0;          // all of it, or a ZuvError
    virtual bool readOptional(void* data, std::size_t size) = 0;  // answers whether it was there
    virtual std::wstring readText(std::size_t longest) = 0;
    virtual Quark requiredName() = 0;
    virtual DrawingColour requiredColour();
    virtual void reportCorruption() {}  // of the record that is being read

    template <class T>
    T get() {
        T value{};
        read(&value, sizeof value);
        return value;
    }
};

class Error : public NumberedErrorBase {
public:
    using NumberedErrorBase::NumberedErrorBase;
};

// Message 206, which names a place in the file and gives the message with the number as the reason.
class AppError : public Error {
public:
    template <class... Arguments>
    AppError(const std::wstring& place, std::uint32_t number, const Arguments&... arguments) {
        setMessage(206, place, FormatWideString(NumberedErrorText(number), arguments...));
    }
};

}  // namespace KSTNFile

// A picture as its file holds it.
class DIBitmap {
public:
    virtual ~DIBitmap() = default;
    virtual std::span<const std::byte> bits() const;
    virtual std::span<const std::byte> fileData() const;
};

struct DrawingUnit {
    const wchar_t* name;
};

// What is left: functions that belong to no class.
class FileLayer {
public:
    static FileLayer& current();
    // For the life of the result; then the one before is back. To be called while no other thread uses
    // drawings.
    [[nodiscard]] static std::shared_ptr<void> install(FileLayer& layer);

    virtual ~FileLayer() = default;

    virtual int analyzeFileType(const std::wstring& path) const;
    virtual std::wstring build_abs_path(const std::wstring& path, const std::wstring& folder) const;
    virtual std::wstring getDirectory(const std::wstring& path) const;
    virtual bool isURL(const std::wstring& text) const;
    virtual std::wstring formatDateTime(double time) const;
    virtual std::span<const DrawingUnit> unitTable() const;
    virtual void flag_bod_modified(const KRDMSRec& record) const;
    virtual bool isValidMnemonic(const std::wstring& name) const;        // "Attrstyle::valid"
    virtual bool isValidDefinitionText(const std::wstring& text) const;  // "KRText::checkDefinitionTextValid"
    // "DIBitmap::DIBitmap"
    virtual std::unique_ptr<DIBitmap> newBitmap(std::span<const std::byte> file) const;
};

}  // namespace Zuv
