/*
 * Turns the values of an element, still raw bytes of the file, into plain lists of numbers, and
 * chooses the parser for a file. Numbers hands the values one by one to Append, which picks a
 * reader by kind: ReadArray for arrays, packed or not, LoadScalar for single binary numbers and
 * TakeNumber for text. Binary numbers change their type in Convert, where an integer that doesn't
 * fit becomes 0. Damaged arrays throw FormatError, and long lists call the checkpoint on their
 * way, which may throw too.
 */
#include "zuvtarve/fbx/element.h"

#include <zlib.h>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <iterator>
#include <utility>

#include "zuvtarve/fbx/numbers.h"

namespace Zuv::Fbx {

namespace {

// Fractions are cut off: 2.7 becomes 2.
template <class To, class From>
To Convert(From value) {
    if constexpr (std::is_floating_point_v<From> && std::is_integral_v<To>) {
        // Casting a number too large for the integer is undefined, so the limit lies just under
        // the 64-bit range. Written this way round, the test also catches NaN.
        if (!(value > -9.2e18 && value < 9.2e18)) return 0;
        // The second step checks the narrower range: 3e9 fits 64 bits but not 32, and gives 0.
        return Convert<To>(static_cast<std::int64_t>(value));
    } else if constexpr (std::is_integral_v<From> && std::is_integral_v<To>) {
        return std::in_range<To>(value) ? static_cast<To>(value) : 0;
    } else {
        return static_cast<To>(value);
    }
}

// Reads up to eight bytes, depending on the kind, without knowing where they end: the caller must
// have them all there.
template <class To>
To LoadScalar(char kind, const char* at) {
    switch (kind) {
        case 'C':
        case 'B':
            return Convert<To>(Load<std::int8_t>(at));
        case 'Y':
            return Convert<To>(Load<std::int16_t>(at));
        case 'I':
            return Convert<To>(Load<std::int32_t>(at));
        case 'L':
            return Convert<To>(Load<std::int64_t>(at));
        case 'F':
            return Convert<To>(Load<float>(at));
        case 'D':
            return Convert<To>(Load<double>(at));
        default:
            return 0;
    }
}

constexpr std::size_t Step = 1 << 22;  // bytes between two calls of the checkpoint

// Unpacks one zlib stream piece by piece. It must stay where it was built, as zlib's state points
// back to the stream, and the packed bytes must outlive it.
class Inflater : z_stream {
public:
    explicit Inflater(std::string_view packed) : z_stream{} {
        // zlib declares its input as not const but doesn't write to it.
        next_in = reinterpret_cast<Bytef*>(const_cast<char*>(packed.data()));
        avail_in = static_cast<uInt>(packed.size());
        // The destructor doesn't run after this throw, so inflateEnd meets only streams that were
        // set up.
        if (inflateInit(this) != Z_OK) throw std::bad_alloc();
    }
    ~Inflater() { inflateEnd(this); }

    // Throws when less than that is left.
    void take(void* to, std::size_t size) {
        next_out = static_cast<Bytef*>(to);
        avail_out = static_cast<uInt>(size);
        // Goes on where the last call stopped. The end of the stream is fine as long as the output
        // got full.
        const int result = inflate(this, Z_SYNC_FLUSH);
        if (avail_out || (result != Z_OK && result != Z_STREAM_END))
            throw FormatError("A list of numbers is damaged");
    }
};

// Needs at least twelve bytes: the count, the mark for packed data and four more that are skipped.
// The numbers follow.
template <class Stored, class T>
std::vector<T> ReadArray(std::string_view bytes, const Checkpoint& checkpoint) {
    const std::size_t count = Load<std::uint32_t>(bytes.data());
    const bool packed = Load<std::uint32_t>(bytes.data() + 4) != 0;
    bytes.remove_prefix(12);
    // No packed data grows to more than 1032 times its size: a count beyond that is a lie.
    if (count * sizeof(Stored) > (packed ? bytes.size() * 1040 : bytes.size()))
        throw FormatError("A list of numbers is damaged");
    // The count is now held against the size of the data, so a damaged one can't ask for endless
    // memory here.
    std::vector<Stored> stored;
    stored.reserve(count);
    if (packed) {
        Inflater inflater(bytes);
        for (std::size_t done = 0; done < count; done = stored.size()) {
            // Doubles come 524288 at a time: a list of 1200000 takes three rounds, with the
            // checkpoint after each.
            stored.resize(std::min(count, done + Step / sizeof(Stored)));
            inflater.take(&stored[done], (stored.size() - done) * sizeof(Stored));
            if (checkpoint) checkpoint();
        }
    } else if (count) {
        stored.resize(count);
        std::memcpy(stored.data(), bytes.data(), count * sizeof(Stored));
    }
    // Numbers already of the right type are handed over without a second list.
    if constexpr (std::is_same_v<Stored, T>) {
        return stored;
    } else {
        std::vector<T> result(count);
        std::transform(stored.begin(), stored.end(), result.begin(), Convert<T, Stored>);
        return result;
    }
}

template <class T>
void Append(const Value& value, std::vector<T>& to, const Checkpoint& checkpoint) {
    std::vector<T> array;
    std::string_view bytes = value.bytes();
    switch (value.kind()) {
        case Value::BoolArray:
        case Value::ByteArray:
            array = ReadArray<std::int8_t, T>(bytes, checkpoint);
            break;
        case Value::IntArray:
            array = ReadArray<std::int32_t, T>(bytes, checkpoint);
            break;
        case Value::LongArray:
            array = ReadArray<std::int64_t, T>(bytes, checkpoint);
            break;
        case Value::FloatArray:
            array = ReadArray<float, T>(bytes, checkpoint);
            break;
        case Value::DoubleArray:
            array = ReadArray<double, T>(bytes, checkpoint);
            break;
        case Value::NumberRun:
            while (!bytes.empty()) {
                // Each number has its mark in front: an 'I' takes five bytes, one for the mark and
                // four for the value.
                array.push_back(LoadScalar<T>(bytes[0], bytes.data() + 1));
                bytes.remove_prefix(1 + SizeOfScalar(bytes[0]));
            }
            break;
        case Value::NumberText: {
            // One more than there are commas is the most numbers the text can hold.
            array.reserve(static_cast<std::size_t>(std::count(bytes.begin(), bytes.end(), ',')) + 1);
            // Counts down the bytes still left. With 10 MiB of text the checkpoint comes when less
            // than 6 and then less than 2 MiB remain. At 0 it isn't called any more, which also
            // covers a missing checkpoint.
            std::size_t next = checkpoint && bytes.size() > Step ? bytes.size() - Step : 0;
            for (T number; TakeNumber(bytes, number);) {
                array.push_back(number);
                if (bytes.size() < next) {
                    checkpoint();
                    next = next > Step ? next - Step : 0;
                }
            }
            break;
        }
        default:
            // Texts and raw bytes add nothing.
            if (value.isNumber()) array.push_back(LoadScalar<T>(value.kind(), bytes.data()));
    }
    // Usually one value holds the whole list, which then moves over without a copy.
    if (to.empty()) {
        to = std::move(array);
    } else {
        std::copy(array.begin(), array.end(), std::back_inserter(to));
    }
}

template <class T>
std::vector<T> Numbers(const Element& element, const Checkpoint& checkpoint) {
    std::vector<T> numbers;
    for (const Value& value : element.values) Append(value, numbers, checkpoint);
    return numbers;
}

}  // namespace

// Takes one number and the comma after it off the front of the text. " 1.5, 2" gives 1.5 and
// leaves " 2". An empty place between commas counts as 0, so that later numbers keep their
// positions, but nothing follows a comma at the end. False when only blanks are left; the number
// is untouched then.
template <class T>
bool TakeNumber(std::string_view& text, T& number) {
    const char* at = text.data();
    const char* const end = at + text.size();
    while (at != end && IsBlank(*at)) ++at;
    if (at == end) return false;
    // from_chars doesn't accept a plus sign.
    if (*at == '+') ++at;
    // from_chars leaves the number alone when it fails, so what can't be read or is out of range
    // stays 0.
    number = 0;
    at = std::from_chars(at, end, number).ptr;
    if constexpr (std::is_floating_point_v<T>) {
        if (!std::isfinite(number) || (at != end && *at == '#')) number = 0;  // 1.#INF
    }
    while (at != end && *at != ',') ++at;
    text = {at == end ? end : at + 1, end};
    return true;
}

// The template's body is here, so use from elsewhere with another type needs its own line.
template bool TakeNumber(std::string_view&, double&);
template bool TakeNumber(std::string_view&, std::int32_t&);
template bool TakeNumber(std::string_view&, std::int64_t&);

bool Value::isNumber() const { return kind_ == NumberText || SizeOfScalar(kind_) != 0; }

// Of several numbers in a text, gives the first.
double Value::real() const {
    double number = 0;
    if (kind_ == NumberText) {
        std::string_view text = bytes_;
        TakeNumber(text, number);
    } else if (isNumber()) {
        number = LoadScalar<double>(kind_, bytes_.data());
    }
    return number;
}

// Text is read as an integer at once, since a double would round those beyond 2^53. Reading stops
// at the first other character: "1e3" gives 1.
std::int64_t Value::integer() const {
    if (kind_ != NumberText) return isNumber() ? LoadScalar<std::int64_t>(kind_, bytes_.data()) : 0;
    std::int64_t number = 0;
    std::string_view text = bytes_;
    TakeNumber(text, number);
    return number;
}

// The pointer leads into children and holds until that list changes.
const Element* Element::find(std::string_view childName) const {
    for (const Element& child : children)
        if (child.name == childName) return &child;
    return nullptr;
}

std::vector<double> Element::reals(const Checkpoint& checkpoint) const {
    return Numbers<double>(*this, checkpoint);
}
std::vector<std::int32_t> Element::integers(const Checkpoint& checkpoint) const {
    return Numbers<std::int32_t>(*this, checkpoint);
}
std::vector<std::int64_t> Element::longs(const Checkpoint& checkpoint) const {
    return Numbers<std::int64_t>(*this, checkpoint);
}

std::vector<double> RealsOf(const Element& parent, std::string_view child, const Checkpoint& checkpoint) {
    const Element* element = parent.find(child);
    return element ? element->reals(checkpoint) : std::vector<double>();
}

std::vector<std::int32_t> IntegersOf(const Element& parent, std::string_view child,
                                     const Checkpoint& checkpoint) {
    const Element* element = parent.find(child);
    return element ? element->integers(checkpoint) : std::vector<std::int32_t>();
}

Element ParseFile(std::string_view contents, const Checkpoint& checkpoint) {
    Element root = IsBinary(contents) ? ParseBinary(contents, checkpoint) : ParseText(contents, checkpoint);
    // Other contents may parse too. One of these two at the top level is enough to accept the
    // file.
    if (!root.find("FBXHeaderExtension") && !root.find("Objects")) throw FormatError("There is no FBX model");
    return root;
}

}  // namespace Zuv::Fbx
