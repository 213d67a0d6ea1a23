/*
 * Holds one table row for each type of record: its classes, XML element, place under a parent and
 * the functions that make its object. FindRecordKind searches it by type, FindChildKind by element
 * and parent; both return pointers into the table, which lives as long as the program.
 * recordTypeFlags and mayStandBelow answer questions about classes from the same rows.
 */
#include "kstnkr/records/recordkind.h"

#include <algorithm>
#include <iterator>

#include "kstnkr/attributes/dependants.h"
#include "kstnkr/attributes/krattribute.h"
#include "kstnkr/clumps/krclump.h"
#include "kstnkr/lines/krline.h"
#include "kstnkr/lines/krphoto.h"
#include "kstnkr/lists/krinclusionlist.h"
#include "kstnkr/records/krlayer.h"
#include "kstnkr/records/krobjectlike.h"
#include "kstnkr/records/krtext.h"
#include "kstnkr/views/krdrawing.h"
#include "kstnkr/views/krphase.h"
#include "kstnkr/views/krsavedview.h"

namespace Zuv {
namespace {

// Its instances have the same signature for all classes, as have those of fresh, so that a row can
// hold them as plain function pointers.
template <class T>
std::unique_ptr<KRDMSRec> bind(const KRPtrBase& record) {
    return std::make_unique<T>(record);
}

template <class T>
std::unique_ptr<KRDMSRec> fresh() {
    return std::make_unique<T>();
}

// Rows stand in ascending order of type. Classes are RecordClass bits: 0x41B of a plain object is
// 0x400 + 0x010 + 0x008 + 0x002 + 0x001, so dependable, object, object-like, attributable and
// record. Some rows have null for bind or fresh, so callers must test the pointer.
constexpr RecordKind kinds[] = {
    {WindowRecord, 0x003, L"Window", 4928, 0, false, 0, 3, bind<KRDrawing>, fresh<KRDrawing>},
    {PhaseRecord, 0x001, L"Phase", 648, WindowRecord, false, 0, 1, bind<KRPhase>, fresh<KRPhase>},
    {LayerRecord, 0x407, L"Layer", 0, 0, false, 2, 3, bind<KRBody>, fresh<KRBody>},
    {OcdRecord, 0x003, L"OCD", 0, LayerRecord, false, 0, 2, bind<KROcd>, fresh<KROcd>},
    {PlainObjectRecord, 0x41B, L"PlainObject", 144, OcdRecord, false, 0, 3, bind<KRPlainObject>,
     fresh<KRPlainObject>},
    {InstanceObjectRecord, 0x45B, L"InstanceObject", 6400, OcdRecord, false, 0, 3, bind<KRInstance>,
     fresh<KRInstance>},
    {LineRecord, 0x183, L"LinePrimitive", 88, PlainObjectRecord, false, 0, 3, bind<KRLine>, fresh<KRLine>},
    {TextRecord, 0x083, L"TextPrimitive", 0, PlainObjectRecord, false, 0, 3, bind<KRText>, fresh<KRText>},
    {WindowPhotoRecord, 0x383, L"WindowPhotoPrimitive", 0, PlainObjectRecord, false, 0, 3,
     bind<KRWindowPhoto>, fresh<KRWindowPhoto>},
    {OlePhotoRecord, 0x383, nullptr, 0, PlainObjectRecord, false, 0, 3, nullptr, nullptr},
    {RasterPhotoRecord, 0x383, L"RasterPhotoPrimitive", 4264, PlainObjectRecord, false, 0, 3,
     bind<KRRasterPhoto>, fresh<KRRasterPhoto>},
    {AttributeRecord, 0x001, L"Attribute", 0, AttributableBit, true, 1, 0, bind<KRAttribute>,
     fresh<KRAttribute>},
    {InclusionListRecord, 0x001, L"InclusionList", 8, PhaseRecord, false, 0, 0, bind<KRInclusionList>,
     fresh<KRInclusionList>},
    {ClumpRecord, 0x083, L"ClumpPrimitive", 0, PlainObjectRecord, false, 0, 3, bind<KRClump>, nullptr},
    {290, 0x001, nullptr, 0, 0, false, 0, 0, nullptr, nullptr},
    {PlainAssemblyRecord, 0x42F, L"Assembly", 132, OcdRecord, false, 0, 3, bind<KRPlainAssembly>,
     fresh<KRPlainAssembly>},
    {InstanceAssemblyRecord, 0x46F, L"InstanceObject", 6400, OcdRecord, false, 0, 3, bind<KRInstance>,
     fresh<KRInstance>},
    {SavedViewRecord, 0x001, L"SavedView", 1576, WindowRecord, false, 2, 0, bind<KRSavedView>,
     fresh<KRSavedView>},
    {PhaseOverrideRecord, 0x001, L"PhaseOverride", 68, WindowPhotoRecord, false, 0, 0, bind<KRPhaseOverride>,
     fresh<KRPhaseOverride>},
    {DependantsRecord, 0, nullptr, 0, DependableBit, true, 2, 0, bind<KRDependants>, nullptr},
};
// FindRecordKind's binary search needs this order; a row in the wrong place stops the build.
static_assert(std::ranges::is_sorted(kinds, {}, &RecordKind::type));

}  // namespace

const RecordKind* FindRecordKind(std::uint32_t type) {
    const auto place = std::ranges::lower_bound(kinds, type, {}, &RecordKind::type);
    // lower_bound may stop at a greater type: 55 lands on 60 and is refused, 400 on the end.
    return place != std::end(kinds) && place->type == type ? &*place : nullptr;
}

bool RecordKind::mayStandBelow(std::uint16_t parentType) const {
    // An attribute asks for AttributableBit, which a layer's 0x407 contains; a phase asks for
    // exactly WindowRecord.
    return parentClass ? (recordTypeFlags(parentType) & parent) != 0 : parentType == parent;
}

const RecordKind* FindChildKind(std::uint16_t parentType, std::wstring_view element) {
    // fresh is tested first, as the rows without an element name have none and null must not be
    // compared. InstanceObject occurs twice; the earlier row, type 51, is found.
    for (const RecordKind& kind : kinds)
        if (kind.fresh && kind.element == element && kind.mayStandBelow(parentType)) return &kind;
    return nullptr;
}

std::uint16_t recordTypeFlags(std::uint32_t type) {
    if (type == 0) return RecordBit;  // what layers stand below
    const RecordKind* kind = FindRecordKind(type);
    return kind ? kind->classes : 0;
}

}  // namespace Zuv
