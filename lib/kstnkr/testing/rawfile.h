/*
 * Keeps raw record files in memory, so that what was written can be looked at or read back without
 * a disk. The writer appends everything to one byte vector, and the reader walks its own vector
 * from front to back. Apart from the type that starts a record nothing tells what the bytes are,
 * so reads have to come in the order and with the types of the writes.
 */
#pragma once

#include <cstring>
#include <vector>

#include "kstnkr/records/filelayer.h"
#include "zuvcore/errors.h"

// A raw writer into memory, and the reader for it.
namespace Zuv {

class MemoryWriter final : public KSTNFile::Writer {
public:
    void beginRecord(std::uint16_t type) override { put(type); }
    void optionalMark() override {}
    // Leaves no byte behind, just as optionalMark does; the end of a record shows only in this
    // count.
    void endRecord() override { ++records; }
    void write(const void* data, std::size_t size) override {
        const auto* const from = static_cast<const std::byte*>(data);
        bytes.insert(bytes.end(), from, from + size);
    }
    void writeText(std::wstring_view text) override {
        put(static_cast<std::uint32_t>(text.size()));
        write(text.data(), text.size() * sizeof(wchar_t));
    }
    void writePath(std::wstring_view path, int) override { writeText(path); }
    void writeData(Quark name) override { writeText(name ? name.text() : L"*"); }
    void writeData(const LayLinkPath& path) override {
        std::vector<std::int32_t> words;
        path.write(words);
        write(words.data(), words.size() * sizeof(words[0]));
    }
    void writeData(const PriLinkPath& path) override {
        std::vector<std::int32_t> words;
        path.write(words);
        write(words.data(), words.size() * sizeof(words[0]));
    }
    void writeColour(const DrawingColour& colour) override { put(colour); }

    std::vector<std::byte> bytes;
    int records = 0;
};

class MemoryReader final : public KSTNFile::Reader {
public:
    explicit MemoryReader(std::vector<std::byte> bytes) : bytes_(std::move(bytes)) {}

    void beginRecord() override { get<std::uint16_t>(); }
    void endRecord() override {}
    // False leaves the position where it was, so the caller may go on with something smaller.
    bool readOptional(void* data, std::size_t size) override {
        if (bytes_.size() - at_ < size) return false;
        read(data, size);
        return true;
    }
    void read(void* data, std::size_t size) override {
        // at_ never passes the size, so this subtraction can't wrap, whereas at_ + size could for
        // a huge size.
        if (bytes_.size() - at_ < size) throw ZuvError(L"File is too short");
        if (size > 0) std::memcpy(data, bytes_.data() + at_, size);
        at_ += size;
    }
    std::wstring readText(std::size_t longest) override {
        const auto size = get<std::uint32_t>();
        // Checked before the string is allocated. Dividing the bytes that are left avoids an
        // overflow in size * sizeof(wchar_t).
        if (size > longest || size > (bytes_.size() - at_) / sizeof(wchar_t))
            throw ZuvError(L"Text is too long");
        std::wstring text(size, L'\0');
        read(text.data(), size * sizeof(wchar_t));
        return text;
    }
    Quark requiredName() override {
        const std::wstring text = readText(100000);
        // The counterpart of writeData, which puts "*" for a null name.
        return text == L"*" ? Quark() : Quark(text);
    }
    DrawingColour requiredColour() override { return get<DrawingColour>(); }

private:
    std::vector<std::byte> bytes_;
    std::size_t at_ = 0;
};

}  // namespace Zuv
