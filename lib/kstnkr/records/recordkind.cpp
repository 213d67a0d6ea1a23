#include "kstnkr/records/recordkind.h"

#include <algorithm>
#include <iterator>

#include "kstnkr/attributes/dependants.h"
#include "kstnkr/attributes/krattribute.h"
#include "kstnkr/clumps/krclump.h"
#include "kstnkr/lines/krline.h"
#include "kstnkr/lines/krphoto.h"
#include "kstnkr/records/krlayer.h"
#include "kstnkr/records/krobjectlike.h"
#include "kstnkr/records/krtext.h"
#include "kstnkr/views/krphase.h"
#include "kstnkr/views/krsavedview.h"

namespace Zuv {
namespace {

template <class T>
std::unique_ptr<KRDMSRec> bind(const KRPtrBase& record) {
    return std::make_unique<T>(record);
}

constexpr RecordKind kinds[] = {
    {WindowRecord, 0x003, L"Window", 4928, 0, false, 0, 3, nullptr},
    {PhaseRecord, 0x001, L"Phase", 648, WindowRecord, false, 0, 1, bind<KRPhase>},
    {LayerRecord, 0x407, L"Layer", 0, 0, false, 2, 3, bind<KRBody>},
    {OcdRecord, 0x003, L"OCD", 0, LayerRecord, false, 0, 2, bind<KROcd>},
    {PlainObjectRecord, 0x41B, L"PlainObject", 144, OcdRecord, false, 0, 3, bind<KRPlainObject>},
    {InstanceObjectRecord, 0x45B, L"InstanceObject", 6400, OcdRecord, false, 0, 3, bind<KRInstance>},
    {LineRecord, 0x183, L"LinePrimitive", 88, PlainObjectRecord, false, 0, 3, bind<KRLine>},
    {TextRecord, 0x083, L"TextPrimitive", 0, PlainObjectRecord, false, 0, 3, bind<KRText>},
    {WindowPhotoRecord, 0x383, L"WindowPhotoPrimitive", 0, PlainObjectRecord, false, 0, 3,
     bind<KRWindowPhoto>},
    {OlePhotoRecord, 0x383, nullptr, 0, PlainObjectRecord, false, 0, 3, nullptr},
    {RasterPhotoRecord, 0x383, L"RasterPhotoPrimitive", 4264, PlainObjectRecord, false, 0, 3,
     bind<KRRasterPhoto>},
    {AttributeRecord, 0x001, L"Attribute", 0, AttributableBit, true, 1, 0, bind<KRAttribute>},
    {InclusionListRecord, 0x001, L"InclusionList", 8, PhaseRecord, false, 0, 0, nullptr},
    {ClumpRecord, 0x083, L"ClumpPrimitive", 0, PlainObjectRecord, false, 0, 3, bind<KRClump>},
    {290, 0x001, nullptr, 0, 0, false, 0, 0, nullptr},
    {PlainAssemblyRecord, 0x42F, L"Assembly", 132, OcdRecord, false, 0, 3, bind<KRPlainAssembly>},
    {InstanceAssemblyRecord, 0x46F, L"InstanceObject", 6400, OcdRecord, false, 0, 3, bind<KRInstance>},
    {SavedViewRecord, 0x001, L"SavedView", 1576, WindowRecord, false, 2, 0, bind<KRSavedView>},
    {PhaseOverrideRecord, 0x001, L"PhaseOverride", 68, WindowPhotoRecord, false, 0, 0, bind<KRPhaseOverride>},
    {DependantsRecord, 0, nullptr, 0, DependableBit, true, 2, 0, bind<KRDependants>},
};
static_assert(std::ranges::is_sorted(kinds, {}, &RecordKind::type));

}  // namespace

const RecordKind* FindRecordKind(std::uint32_t type) {
    const auto place = std::ranges::lower_bound(kinds, type, {}, &RecordKind::type);
    return place != std::end(kinds) && place->type == type ? &*place : nullptr;
}

std::uint16_t recordTypeFlags(std::uint32_t type) {
    if (type == 0) return RecordBit;  // what layers stand below
    const RecordKind* kind = FindRecordKind(type);
    return kind ? kind->classes : 0;
}

}  // namespace Zuv
