/*
 * Splits an array of equal elements over a chain of child records and joins it again. Both
 * directions take header and capacity from the same two functions, so that a record which
 * StoreArray filled is recognised as full by LoadArray.
 */
#include "kstnkr/records/packedarray.h"

#include <algorithm>

namespace Zuv {
namespace {

std::size_t headerSize(std::size_t elementSize) { return elementSize == 1 ? 6 : 8; }
std::size_t elementsPerRecord(std::size_t elementSize) {
    // Rounded down, so no element is split: (164000 - 8) / 4 = 40998 of four bytes.
    return (GreatestRecord - headerSize(elementSize)) / elementSize;
}

}  // namespace

std::vector<std::byte> LoadArray(const KRPtrBase& owner, int list, std::size_t elementSize) {
    const std::size_t header = headerSize(elementSize), full = elementsPerRecord(elementSize);
    std::vector<std::byte> result;
    const std::vector<KRPtrBase> chain = owner.children(list);
    for (const KRPtrBase& block : chain) {
        const DMS2::RecordAccess access = block.read();
        const Image& image = access.image();
        if (image.size() < header) throw ZuvError(L"Record is too short");
        const std::size_t count = (image.size() - header) / elementSize;
        if (count != full && block != chain.back()) continue;
        const auto elements = image.bytes(header, count * elementSize);
        result.insert(result.end(), elements.begin(), elements.end());
    }
    return result;
}

void StoreArray(const KRPtrBase& owner, int list, std::uint16_t type, std::size_t elementSize,
                std::span<const std::byte> bytes) {
    const std::size_t header = headerSize(elementSize), full = elementsPerRecord(elementSize) * elementSize;
    const std::vector<KRPtrBase> chain = owner.children(list);
    std::size_t used = 0;
    // Runs once even without bytes, which keeps a record for an empty array. 100000 elements of
    // four bytes make records of 40998, 40998 and 18004.
    do {
        const auto part = bytes.first(std::min(full, bytes.size()));
        bytes = bytes.subspan(part.size());
        Image image(header + part.size(), type);
        std::ranges::copy(part, image.bytes().begin() + header);
        if (used < chain.size())
            chain[used].putData(image);
        else
            owner.createChild(list, 0, image).finishNewRecord();
        ++used;
    } while (!bytes.empty());
    // Left over from a longer array; LoadArray would otherwise still read the last of them.
    for (; used < chain.size(); ++used) chain[used].eraseFromStore();
}

}  // namespace Zuv
