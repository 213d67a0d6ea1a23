#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "zuvcore/extent.h"

namespace Zuv {

// A record's extent as it is stored, and how far it can be believed.
class ExtentState {
public:
    enum : std::uint32_t {
        Unknown = 0,             // everything, until it is computed
        Unbounded = 1,           // everything, and that is right
        FirstEpoch = 2,          // 2 + e: computed when the document stood at epoch e
        Permanent = 0xFFFFFFFF,  // holds until the record changes
    };
    static constexpr std::size_t StoredSize = 52;

    ExtentState() = default;  // empty and permanent
    ExtentState(const Extent<3>& extent) : extent_(extent) {}
    static ExtentState load(std::span<const std::byte> image, std::size_t at);
    void store(std::span<std::byte> image, std::size_t at) const;

    const Extent<3>& extent() const { return extent_; }
    std::uint32_t validity() const { return validity_; }

    void setUnknown() { *this = ExtentState(Extent<3>::wholeSpace, Unknown); }
    void setValidity(std::uint32_t validity);  // an unbounded state holds everything

    bool isStale(std::uint32_t epoch) const {
        return validity_ == Unknown || (isDated() && validity_ - FirstEpoch < epoch);
    }
    bool isUsable(std::uint32_t epoch, bool exact) const {
        if (validity_ == Unbounded) return !exact;
        return !isStale(epoch);
    }

    ExtentState& operator|=(const ExtentState& other);
    // For the state of an owner whose child changes. Answers whether the owner's changes, too: its extent
    // then holds the child's, and is unknown when the old child may have reached a bound alone.
    bool childChanged(const ExtentState& before, const ExtentState& after);

    friend bool operator==(const ExtentState&, const ExtentState&) = default;

private:
    ExtentState(const Extent<3>& extent, std::uint32_t validity) : extent_(extent), validity_(validity) {}
    bool isDated() const { return validity_ >= FirstEpoch && validity_ != Permanent; }

    Extent<3> extent_;
    std::uint32_t validity_ = Permanent;
};

}  // namespace Zuv
