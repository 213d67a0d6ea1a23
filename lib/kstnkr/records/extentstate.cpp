/*
 * Loads, stores and merges extents together with their validity. The validity codes are ordered so
 * that the lower of two promises less, which is why merging takes the minimum: Permanent with 5
 * (computed at epoch 3) gives 5, and anything with Unknown gives Unknown.
 */
#include "kstnkr/records/extentstate.h"

#include <algorithm>

#include "kstnkr/records/image.h"

namespace Zuv {

ExtentState ExtentState::load(std::span<const std::byte> image, std::size_t at) {
    ExtentState state(LoadValue<Extent<3>>(image, at),
                      LoadValue<std::uint32_t>(image, at + sizeof(Extent<3>)));
    if (state.validity_ == Unbounded) state.extent_ = Extent<3>::wholeSpace;
    return state;
}

void ExtentState::store(std::span<std::byte> image, std::size_t at) const {
    StoreValue(image, at, extent_);
    StoreValue(image, at + sizeof extent_, validity_);
}

void ExtentState::setValidity(std::uint32_t validity) {
    validity_ = validity;
    if (validity == Unbounded) extent_ = Extent<3>::wholeSpace;
}

ExtentState& ExtentState::operator|=(const ExtentState& other) {
    extent_ |= other.extent_;
    validity_ = std::min(validity_, other.validity_);
    return *this;
}

bool ExtentState::childChanged(const ExtentState& before, const ExtentState& after) {
    ExtentState next = *this;
    // When the child's old extent wasn't known, there is nothing to replace: the owner's extent
    // can only grow, and it has to be computed anew.
    if (before.validity_ == Unknown) {
        next.extent_ |= after.extent_;
        next.validity_ = Unknown;
    } else {
        next.validity_ = std::min(validity_, after.validity_);
        if (!next.extent_.growReplacing(before.extent_, after.extent_)) next.validity_ = Unknown;
    }
    if (next == *this) return false;
    *this = next;
    return true;
}

}  // namespace Zuv
