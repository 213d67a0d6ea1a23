#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string_view>

namespace Zuv {

class KRDMSRec;
class KRPtrBase;

// Classes that a kind of record belongs to.
enum RecordClass : std::uint16_t {
    RecordBit = 0x001,
    AttributableBit = 0x002,  // may have attributes
    LayerLikeBit = 0x004,
    ObjectLikeBit = 0x008,
    ObjectBit = 0x010,
    AssemblyBit = 0x020,
    InstanceBit = 0x040,
    PrimitiveBit = 0x080,
    LineLikeBit = 0x100,
    PhotoBit = 0x200,
    DependableBit = 0x400,  // others may depend on it
};

// What the store knows a record by. Arrays that are longer than a record continue in records of further
// types.
enum RecordType : std::uint16_t {
    WindowRecord = 10,
    PhaseRecord = 20,
    LayerRecord = 30,
    OcdRecord = 40,
    PlainObjectRecord = 50,
    InstanceObjectRecord = 51,
    LineRecord = 60,
    TextRecord = 70,
    WindowPhotoRecord = 81,
    OlePhotoRecord = 82,
    RasterPhotoRecord = 83,
    AttributeRecord = 110,
    InclusionListRecord = 120,
    ClumpRecord = 140,
    PlainAssemblyRecord = 310,
    InstanceAssemblyRecord = 311,
    SavedViewRecord = 370,
    PhaseOverrideRecord = 380,
    DependantsRecord = 390,
};

struct RecordKind {
    std::uint16_t type;
    std::uint16_t classes;   // RecordClass bits
    const wchar_t* element;  // in XML
    std::uint32_t size;      // of the record, or of its fixed part
    std::uint16_t parent;    // what it is created under: a type, or a class when parentClass is set
    bool parentClass;
    std::uint8_t list;  // of the parent's children
    std::uint8_t placement;
    // Makes the record object for a stored record.
    std::unique_ptr<KRDMSRec> (*bind)(const KRPtrBase&);
    std::unique_ptr<KRDMSRec> (*fresh)();  // a new one

    bool mayStandBelow(std::uint16_t type) const;
};

const RecordKind* FindRecordKind(std::uint32_t type);  // null for a type without a class
// What an element stands for below a record of that type; null for what doesn't belong there.
const RecordKind* FindChildKind(std::uint16_t parentType, std::wstring_view element);
std::uint16_t recordTypeFlags(std::uint32_t type);  // 0 for what is no record

}  // namespace Zuv
