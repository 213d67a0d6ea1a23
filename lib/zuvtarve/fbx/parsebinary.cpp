/*
 * Turns the bytes of a binary FBX file into a tree of elements with their values. IsBinary has to
 * accept the contents before ParseBinary gets them, as the version is read without another check
 * of the length. From there parseElement calls itself for the children, moving one shared position
 * forward, and parseValues splits each element's values. Sizes that don't fit into the surrounding
 * element end in a FormatError.
 */
#include <algorithm>

#include "zuvtarve/fbx/element.h"
#include "zuvtarve/fbx/numbers.h"

namespace Zuv::Fbx {

namespace {

// The length is given because the text contains zero bytes, at the first of which it would
// otherwise end.
constexpr std::string_view Magic("Kaydara FBX Binary  \0\x1a\0", 23);
constexpr std::size_t HeaderSize = 27;  // the magic and the version

[[noreturn]] void Damaged() { throw FormatError("The model is damaged or cut short"); }

class BinaryParser {
public:
    // The version follows the magic directly; from 7500 on, the three numbers at the head of an
    // element take 8 bytes each instead of 4.
    BinaryParser(std::string_view contents, const Checkpoint& checkpoint)
        : contents_(contents),
          checkpoint_(checkpoint),
          wide_(Load<std::uint32_t>(contents.data() + Magic.size()) >= 7500) {}

    Element parse() {
        Element root;
        std::size_t at = HeaderSize;
        // An empty element ends the list; after it comes a footer that says nothing about the scene.
        while (parseElement(at, contents_.size(), 0, root.children)) {
        }
        return root;
    }

private:
    // Doesn't check the length itself: parseElement makes sure beforehand that a whole head is
    // there.
    std::size_t takeOffset(std::size_t& at) const {
        const std::size_t size = wide_ ? 8 : 4;
        const std::uint64_t value =
            wide_ ? Load<std::uint64_t>(contents_.data() + at) : Load<std::uint32_t>(contents_.data() + at);
        at += size;
        return value;
    }

    // Answers false at the empty element that ends a list.
    bool parseElement(std::size_t& at, std::size_t end, int level, std::vector<Element>& list) {
        // Three offsets and one byte for the length of the name: 3 * 8 + 1 or 3 * 4 + 1.
        const std::size_t headSize = wide_ ? 25 : 13;
        if (end - at < headSize || level > DeepestLevel) Damaged();
        const std::size_t elementEnd = takeOffset(at), valueCount = takeOffset(at),
                          valueSize = takeOffset(at);
        const std::size_t nameSize = static_cast<unsigned char>(contents_[at++]);
        if (elementEnd == 0) return false;
        // The order of these tests matters: each makes sure that the next subtraction can't fall
        // below zero and wrap around. The end is counted from the start of the file, not from the
        // element.
        if (elementEnd < at || elementEnd > end || elementEnd - at < nameSize ||
            elementEnd - at - nameSize < valueSize)
            Damaged();
        if (checkpoint_ && ++count_ % 10000 == 0) checkpoint_();

        Element& element = list.emplace_back();
        element.name = contents_.substr(at, nameSize);
        at += nameSize;
        parseValues(contents_.substr(at, valueSize), valueCount, element.values);
        at += valueSize;
        // Children end at the empty element or where the parent ends, whichever comes first.
        while (at < elementEnd && parseElement(at, elementEnd, level + 1, element.children)) {
        }
        at = elementEnd;
        return true;
    }

    static void parseValues(std::string_view bytes, std::size_t count, std::vector<Value>& values) {
        // A long run of single numbers becomes one value that holds all their bytes, marks
        // included, instead of thousands of values.
        if (count > LongestListOfValues && isRunOfNumbers(bytes, count)) {
            values.emplace_back(Value::NumberRun, bytes);
            return;
        }
        for (; count > 0; --count) {
            if (bytes.empty()) Damaged();
            const char kind = bytes[0];
            bytes.remove_prefix(1);
            std::size_t size = SizeOfScalar(kind), skip = 0;
            if (size == 0) {
                const bool isArray = std::string_view("bcilfd").find(kind) != std::string_view::npos;
                if (bytes.size() < (isArray ? 12 : 4)) Damaged();
                if (isArray) {
                    // Arrays keep their head of 12 bytes within the value, whereas texts and raw
                    // bytes lose their length of 4.
                    size = arraySize(kind, bytes);
                } else if (kind == 'S' || kind == 'R') {
                    size = Load<std::uint32_t>(bytes.data());
                    skip = 4;
                } else {
                    Damaged();
                }
            }
            if (bytes.size() - skip < size) Damaged();
            values.emplace_back(kind == 'B' ? Value::Bool : Value::Kind(kind), bytes.substr(skip, size));
            bytes.remove_prefix(skip + size);
        }
    }

    // With its head of three numbers: the count, whether it is packed, and the packed size.
    static std::size_t arraySize(char kind, std::string_view bytes) {
        // An unpacked array of three 'd' takes 12 + 3 * 8 = 36 bytes; a packed one takes 12 plus
        // its packed size.
        const std::size_t itemSize = kind == 'b' || kind == 'c' ? 1 : kind == 'i' || kind == 'f' ? 4 : 8;
        const bool packed = Load<std::uint32_t>(bytes.data() + 4) != 0;
        return 12 + (packed ? Load<std::uint32_t>(bytes.data() + 8)
                            : itemSize * Load<std::uint32_t>(bytes.data()));
    }

    // True only if exactly `count` numbers fill the bytes. A 'D', for instance, takes 9 of them
    // with its mark.
    static bool isRunOfNumbers(std::string_view bytes, std::size_t count) {
        for (; count > 0; --count) {
            const std::size_t size = bytes.empty() ? 0 : SizeOfScalar(bytes[0]);
            if (size == 0 || bytes.size() <= size) return false;
            bytes.remove_prefix(1 + size);
        }
        return bytes.empty();
    }

    std::string_view contents_;
    const Checkpoint& checkpoint_;
    bool wide_;  // offsets of 8 bytes
    std::size_t count_ = 0;
};

}  // namespace

bool IsBinary(std::string_view contents) {
    // Compares only the readable part of the magic, without the three control bytes after it.
    return contents.size() >= HeaderSize && contents.starts_with(Magic.substr(0, 20));
}

Element ParseBinary(std::string_view contents, const Checkpoint& checkpoint) {
    return BinaryParser(contents, checkpoint).parse();
}

}  // namespace Zuv::Fbx
