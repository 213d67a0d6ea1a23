#pragma once

#include <cstddef>
#include <set>

#include "zuvcore/handle.h"

class CFloatingCutoutItem;
class MemoryTally;

// By order number; cutouts with the same number, which copies have, by address.
struct cutoutsetless {
    bool operator()(const Zuv::Handle<CFloatingCutoutItem>& a,
                    const Zuv::Handle<CFloatingCutoutItem>& b) const;
};

using CutoutSet = std::set<Zuv::Handle<CFloatingCutoutItem>, cutoutsetless>;

// One that several records can hold.
class CCutoutSet : public Zuv::Handlable, public CutoutSet {};

std::size_t CutoutSetMemory(const CutoutSet& set);
std::size_t CutoutSetTally(const CutoutSet& set, MemoryTally& tally);  // what the tally hasn't counted yet
