/*
 * Turns the bytes of a 3D Studio file into a File record and back, by tables that pair chunk
 * numbers with members. Read checks the outermost header and hands the rest to readRecord, which
 * looks up each chunk's number in the record's Rows and lets that row read the contents, through
 * readRecord again where the member is itself a record with rows. Write goes through the same
 * tables with writeRecord, row by row. Input is used up from the front and Output grows at the
 * end, so the order of calls is the order of the data in the file.
 */
#include "zuvtarve/3ds/chunks.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <limits>
#include <type_traits>

#include "zuvcore/widestring.h"

namespace Zuv::Studio {

static_assert(std::endian::native == std::endian::little,
              "the files' numbers are taken as they lie in memory");

namespace {

// Two bytes of number and four of length. A stored length counts these six too, so an empty chunk
// has the length 6.
constexpr std::size_t HeaderSize = 6;

// ---- What is left of a chunk that is being read, and the file that is being written

class Input {
public:
    explicit Input(std::span<const char> data) : left_(data) {}

    std::size_t size() const { return left_.size(); }
    // The check comes before the change: after a throw, left_ is what it was.
    std::span<const char> take(std::size_t count) {
        if (count > left_.size()) throw ChunkError(L"a part of the file ends too early");
        const auto taken = left_.first(count);
        left_ = left_.subspan(count);
        return taken;
    }
    template <class T>
    T number() {
        // The bytes are copied, not read through a cast pointer, since a number may start at any
        // address, aligned or not.
        T value;
        std::memcpy(&value, take(sizeof value).data(), sizeof value);
        return value;
    }
    // A 0 ends it.
    std::string text() {
        // The search ends with this chunk's data, so a name without its 0 can't run on into the
        // next chunk.
        const auto end = std::find(left_.begin(), left_.end(), '\0');
        if (end == left_.end()) throw ChunkError(L"a name in the file has no end");
        const std::string result(left_.begin(), end);
        left_ = left_.subspan(result.size() + 1);
        return result;
    }

private:
    std::span<const char> left_;
};

class Output {
public:
    std::string bytes;

    void put(const void* data, std::size_t count) { bytes.append(static_cast<const char*>(data), count); }
    template <class T>
    void number(T value) {
        put(&value, sizeof value);
    }
    // Writes a chunk's header around what `contents` writes.
    template <class Contents>
    void chunk(std::uint16_t id, Contents contents) {
        // An offset, not a pointer, because contents appends to bytes and may move them in memory.
        // The length is 0 at first and is overwritten once it is known: a chunk that holds one
        // 4-byte number gets 6 + 4 = 10.
        const std::size_t start = bytes.size();
        number(id);
        number(std::uint32_t{0});
        contents();
        const std::size_t length = bytes.size() - start;
        if (length > std::numeric_limits<std::uint32_t>::max())
            throw ChunkError(L"the model is too large for the format");
        const auto stored = static_cast<std::uint32_t>(length);
        std::memcpy(&bytes[start + sizeof id], &stored, sizeof stored);
    }
};

// ---- The table

// A row for each member that has a chunk of its own. Rows with the number 0 come first: theirs is the data
// that the record's own chunk begins with.
template <class Record>
struct Row {
    std::uint16_t id;
    void (*read)(Input&, Record&);
    void (*write)(Output&, std::uint16_t id, const Record&);
};

// The type of Rows tells HasRows whether a record has a table. A specialisation must be declared
// before anything asks for it, so tables of inner records stand above those that use them, as
// Colour before Material.
template <class Record>
constexpr std::nullptr_t Rows = nullptr;  // the record has none: it lies in the file as in memory
template <class T>
constexpr bool HasRows = !std::is_same_v<std::remove_cv_t<decltype(Rows<T>)>, std::nullptr_t>;

template <class Record>
void readRecord(Input&, Record&);
template <class Record>
void writeRecord(Output&, const Record&);

// How a value of each type lies in a chunk.
template <class T>
struct Form {
    static void read(Input& in, T& value) {
        if constexpr (HasRows<T>) {
            readRecord(in, value);
        } else {
            static_assert(std::is_trivially_copyable_v<T>);
            value = in.number<T>();
        }
    }
    static void write(Output& out, const T& value) {
        if constexpr (HasRows<T>)
            writeRecord(out, value);
        else
            out.number(value);
    }
};
template <>
struct Form<std::string> {
    static void read(Input& in, std::string& value) { value = in.text(); }
    static void write(Output& out, const std::string& value) {
        // Without a 0, find gives npos, the largest value, and min takes the whole size. What
        // follows a 0 is dropped, since a reader would stop there and take the rest for the next
        // data.
        const std::size_t length = std::min(value.find('\0'), value.size());
        out.put(value.data(), length);
        out.number('\0');
    }
};
// A list of numbers, with their count before them.
template <class T>
struct Form<std::vector<T>> {
    static void read(Input& in, std::vector<T>& value) { readItems(in, value, in.number<std::uint16_t>()); }
    static void write(Output& out, const std::vector<T>& value) {
        if (value.size() > std::numeric_limits<std::uint16_t>::max())
            throw ChunkError(L"a mesh is too large for the format");
        out.number(static_cast<std::uint16_t>(value.size()));
        out.put(value.data(), value.size() * sizeof(T));
    }
    static void readItems(Input& in, std::vector<T>& value, std::size_t count) {
        static_assert(std::is_trivially_copyable_v<T>);
        // Taking comes before resizing, so a count that is too large for the data throws before
        // memory is set aside.
        const auto data = in.take(count * sizeof(T));
        value.resize(count);
        // With a count of 0 the pointers may be null, which memcpy doesn't allow even for no
        // bytes.
        if (count) std::memcpy(value.data(), data.data(), data.size());
    }
};
template <class Value>
struct Form<Track<Value>> {
    static constexpr int SplineNumbers = 5;  // tension, continuity, bias, ease to and from: each has a flag

    // Keeps the first key only; later ones stay unread in the chunk's own Input. Without keys,
    // first is left as it was.
    static void read(Input& in, Track<Value>& track) {
        in.take(10);  // flags and two unused numbers
        if (in.number<std::uint32_t>() == 0) return;
        in.take(4);  // the frame
        const auto flags = in.number<std::uint16_t>();
        // Each of the five lowest flags that is set means a 4-byte number before the value: flags
        // of 5, binary 101, skip 8 bytes. Higher flags are masked out and skip nothing.
        in.take(4 * std::popcount(flags & ((1u << SplineNumbers) - 1)));
        track.first = in.number<Value>();
    }
    static void write(Output& out, const Track<Value>& track) {
        out.put("\0\0\0\0\0\0\0\0\0\0", 10);
        out.number(std::uint32_t{track.first.has_value()});
        if (!track.first) return;
        // Frame 0 and no flags, so the value follows at once and read skips nothing before it.
        out.put("\0\0\0\0\0\0", 6);
        out.number(*track.first);
    }
};

// How members become chunks: one for a value, none for an empty one, one for each record of a list.
template <class T>
void readMember(Input& in, T& member) {
    Form<T>::read(in, member);
}
template <class T>
void writeMember(Output& out, std::uint16_t id, const T& member) {
    if (id == 0)
        Form<T>::write(out, member);
    else
        out.chunk(id, [&] { Form<T>::write(out, member); });
}
// The chunk's presence is the value, so its contents aren't looked at; false is written as no
// chunk at all.
void readMember(Input&, bool& member) { member = true; }
void writeMember(Output& out, std::uint16_t id, const bool& member) {
    if (member) out.chunk(id, [] {});
}
template <class T>
void readMember(Input& in, std::optional<T>& member) {
    // emplace starts a fresh value: when a chunk occurs twice, the later one replaces the earlier
    // and doesn't add to it.
    Form<T>::read(in, member.emplace());
}
template <class T>
void writeMember(Output& out, std::uint16_t id, const std::optional<T>& member) {
    if (member) writeMember(out, id, *member);
}
template <class T>
void writeMember(Output& out, std::uint16_t id, const Track<T>& member) {
    if (member.first) out.chunk(id, [&] { Form<Track<T>>::write(out, member); });
}
template <class T>
requires HasRows<T>
void readMember(Input& in, std::vector<T>& member) {
    T record;
    try {
        Form<T>::read(in, record);
    } catch (const ChunkError&) {
        // readRecord has already moved the scene's data past this chunk, so reading goes on with
        // the one after it.
        if constexpr (std::is_same_v<T, Material>) return;  // the rest of the scene is good without it
        throw;
    }
    member.push_back(std::move(record));
}
template <class T>
requires HasRows<T>
void writeMember(Output& out, std::uint16_t id, const std::vector<T>& member) {
    for (const T& record : member) writeMember(out, id, record);
}

// Serves decltype alone, to get the record's type from a pointer to member, and so needs no body.
template <class Record, class Value>
Record recordOf(Value Record::*);

template <auto Member>
constexpr auto row(std::uint16_t id) {
    using Record = decltype(recordOf(Member));
    // Member is a template argument, so the lambdas capture nothing and can become the plain
    // function pointers that a Row holds.
    return Row<Record>{id, [](Input& in, Record& record) { readMember(in, record.*Member); },
                       [](Output& out, std::uint16_t chunk, const Record& record) {
                           writeMember(out, chunk, record.*Member);
                       }};
}
constexpr std::uint16_t Head = 0;

template <>
constexpr Row<Colour> Rows<Colour>[] = {
    row<&Colour::real>(0x0010),
    row<&Colour::bytes>(0x0011),
    row<&Colour::linearBytes>(0x0012),
    row<&Colour::linearReal>(0x0013),
};
template <>
constexpr Row<TextureMap> Rows<TextureMap>[] = {
    row<&TextureMap::file>(0xA300),
};
template <>
constexpr Row<Material> Rows<Material>[] = {
    row<&Material::name>(0xA000),
    row<&Material::diffuse>(0xA020),
    row<&Material::texture>(0xA200),
};

// Rows with Head have no header to tell them apart: their order in the table is their order in the
// file, for reading and writing.
template <>
constexpr Row<MaterialGroup> Rows<MaterialGroup>[] = {
    row<&MaterialGroup::material>(Head),
    row<&MaterialGroup::faces>(Head),
};
template <>
constexpr Row<FaceList> Rows<FaceList>[] = {
    row<&FaceList::faces>(Head),
    row<&FaceList::groups>(0x4130),
    {0x4150,  // as many as there are faces, so without a count
     [](Input& in, FaceList& list) {
         // The Input holds this chunk alone, so its size gives the count: 40 bytes are 10 numbers.
         // One to three bytes left over are ignored.
         Form<std::vector<std::uint32_t>>::readItems(in, list.smoothing, in.size() / sizeof(std::uint32_t));
     },
     [](Output& out, std::uint16_t id, const FaceList& list) {
         if (list.smoothing.empty()) return;
         out.chunk(id,
                   [&] { out.put(list.smoothing.data(), list.smoothing.size() * sizeof(std::uint32_t)); });
     }},
};
template <>
constexpr Row<Mesh> Rows<Mesh>[] = {
    row<&Mesh::vertices>(0x4110),
    row<&Mesh::textureVertices>(0x4140),
    row<&Mesh::frame>(0x4160),
    row<&Mesh::triangles>(0x4120),
};
template <>
constexpr Row<Object> Rows<Object>[] = {
    row<&Object::name>(Head),
    row<&Object::hidden>(0x4010),
    row<&Object::matte>(0x4013),
    row<&Object::mesh>(std::uint16_t(ChunkId::Mesh)),
    row<&Object::camera>(std::uint16_t(ChunkId::Camera)),
};
template <>
constexpr Row<Scene> Rows<Scene>[] = {
    row<&Scene::version>(0x3D3E),
    row<&Scene::materials>(std::uint16_t(ChunkId::Material)),
    row<&Scene::masterScale>(0x0100),
    row<&Scene::ambient>(0x2100),
    row<&Scene::objects>(std::uint16_t(ChunkId::Object)),
};

template <>
constexpr Row<NodeHeader> Rows<NodeHeader>[] = {
    row<&NodeHeader::object>(Head),
    row<&NodeHeader::flags1>(Head),
    row<&NodeHeader::flags2>(Head),
    row<&NodeHeader::parent>(Head),
};
template <>
constexpr Row<Node> Rows<Node>[] = {
    row<&Node::number>(0xB030),   row<&Node::header>(0xB010),   row<&Node::pivot>(0xB013),
    row<&Node::position>(0xB020), row<&Node::rotation>(0xB021), row<&Node::scale>(0xB022),
};
template <>
constexpr Row<KeyFrames> Rows<KeyFrames>[] = {
    row<&KeyFrames::nodes>(std::uint16_t(ChunkId::Node)),
};

template <>
constexpr Row<File> Rows<File>[] = {
    row<&File::version>(0x0002),
    row<&File::scene>(std::uint16_t(ChunkId::Scene)),
    row<&File::keyFrames>(std::uint16_t(ChunkId::KeyFrames)),
};

// ---- Walking through it

template <class Record>
void readRecord(Input& in, Record& record) {
    // This has to come before the loop, which would otherwise take the leading data for a chunk's
    // header.
    for (const auto& row : Rows<Record>)
        if (row.id == Head) row.read(in, record);
    // Fewer than six bytes can't hold a header; they end the loop without an error.
    while (in.size() >= HeaderSize) {
        const auto id = in.number<std::uint16_t>();
        const auto length = in.number<std::uint32_t>();
        // A smaller length would make the subtraction below wrap round to a huge number.
        if (length < HeaderSize) throw ChunkError(L"a part of the file has no length");
        // The whole chunk is taken before its contents are read, so a chunk that is unknown, or
        // read only in part, doesn't shift the next one.
        Input contents(in.take(length - HeaderSize));
        const auto row = std::ranges::find(Rows<Record>, id, &Row<Record>::id);
        if (row == std::end(Rows<Record>)) continue;
        try {
            row->read(contents, record);
        } catch (ChunkError& error) {
            // Each level adds its own chunk as the error passes outwards. Damaged vertices give
            // 0x4110, Mesh, Object, Scene; File isn't among them, since Read calls readRecord for
            // it directly.
            error.chunks.push_back(ChunkId{id});
            throw;
        }
    }
}

template <class Record>
void writeRecord(Output& out, const Record& record) {
    for (const auto& row : Rows<Record>) row.write(out, row.id, record);
}

}  // namespace

// A record may hold several forms of one colour, and the first found in this order counts. Bytes
// are scaled to 0 to 1, so 51 becomes 0.2.
Colour::Real Colour::value() const {
    const auto reals = [](const Bytes& b) { return Real{b[0] / 255.f, b[1] / 255.f, b[2] / 255.f}; };
    if (real) return *real;
    if (bytes) return reals(*bytes);
    if (linearReal) return *linearReal;
    return linearBytes ? reals(*linearBytes) : Real{};
}

bool ChunkError::inside(ChunkId id) const { return std::ranges::find(chunks, id) != chunks.end(); }

File Read(std::span<const char> contents) {
    Input in(contents);
    if (in.size() < HeaderSize || in.number<std::uint16_t>() != std::uint16_t(ChunkId::File))
        throw ChunkError(L"it is of another kind");
    const auto length = in.number<std::uint32_t>();
    // The length counts the header, so it is compared with all of the contents, not with what is
    // left in the Input. Bytes beyond that length are ignored.
    if (length < HeaderSize || length > contents.size()) throw ChunkError(L"the file is cut off");
    Input chunks(in.take(length - HeaderSize));
    File file;
    readRecord(chunks, file);
    return file;
}

std::string Write(const File& file) {
    Output out;
    out.chunk(std::uint16_t(ChunkId::File), [&] { writeRecord(out, file); });
    return std::move(out.bytes);
}

std::wstring NameText(const std::string& name) {
    std::wstring text = Utf8ToWide(name);
    // Conversion doesn't throw but leaves out or replaces what isn't UTF-8, so only a name that
    // survives the way there and back was valid.
    if (WideToUtf8(text) == name) return text;
    text.clear();
    // Each byte becomes the character of the same number, as 0xE9 becomes é. Without the cast, a
    // signed char would make bytes from 0x80 up negative.
    for (const char c : name) text += static_cast<unsigned char>(c);
    return text;
}

}  // namespace Zuv::Studio
