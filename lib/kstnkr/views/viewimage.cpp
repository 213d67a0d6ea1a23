/*
 * Converts a view between its packed bytes in a record image and a ViewRecord. Both directions
 * pass over the same list of values and count the offset up as they go, so loading and storing
 * can't disagree about the layout.
 */
#include "kstnkr/views/viewimage.h"

#include <algorithm>
#include <type_traits>

#include "kstnkr/records/image.h"

namespace Zuv {
namespace {

// Passes over all values in their order, to load or to store them.
template <class View, class Value>
void eachValue(View& view, Value value) {
    // This order is the stored layout. A value that is added, removed or moved shifts all that
    // follow it, and records already stored would be read wrongly.
    value(view.window), value(view.rotation), value(view.viewAngle), value(view.secondAngle);
    value(view.target), value(view.distance), value(view.bearing), value(view.elevation), value(view.roll);
    value(view.projection), value(view.lines), value(view.smoothFade), value(view.expandView);
    value(view.shownParts), value(view.simplifyLights), value(view.closeSectionedSolids);
    value(view.parallel), value(view.unrotated), value(view.blackAndWhite), value(view.mirrored),
        value(view.intersectionLines);
    value(view.sectionLinestyle), value(view.sectionMatstyle), value(view.drawingStyle),
        value(view.inclusionList);
    value(view.clipKind);
    // When loading, the kind has just been read by the line above, so it can already decide how
    // the rest is read.
    if (view.clipKind == 2) return value(view.sectionCube);
    value(view.planeCount), value(view.planes);
}

}  // namespace

ViewRecord LoadView(std::span<const std::byte> image, std::size_t at) {
    CheckRange(at, ViewSize, image.size());
    const auto bytes = image.subspan(at, ViewSize);
    ViewRecord view;
    std::size_t next = 0;
    eachValue(view, [&]<class T>(T& value) {
        if constexpr (std::is_same_v<T, Quark>) {
            value = LoadName(bytes, next);
            next += 4;
        } else if constexpr (std::is_same_v<T, bool>) {
            // Any byte but 0 counts as true; copying such a byte straight into a bool would be
            // undefined.
            value = LoadValue<std::uint8_t>(bytes, next++) != 0;
        } else {
            value = LoadValue<T>(bytes, next);
            next += sizeof(T);
        }
    });
    // A damaged count can't lead past the end of the array.
    view.planeCount = std::min<std::uint32_t>(view.planeCount, view.planes.size());
    return view;
}

void StoreView(std::span<std::byte> image, std::size_t at, const ViewRecord& view) {
    CheckRange(at, ViewSize, image.size());
    const auto bytes = image.subspan(at, ViewSize);
    // Bytes that no value covers become 0, so equal views give equal images and nothing of an
    // earlier view remains.
    std::ranges::fill(bytes, std::byte{});
    std::size_t next = 0;
    eachValue(view, [&]<class T>(const T& value) {
        if constexpr (std::is_same_v<T, Quark>) {
            StoreName(bytes, next, value);
            next += 4;
        } else {
            StoreValue(bytes, next, value);
            next += sizeof(T);
        }
    });
}

}  // namespace Zuv
