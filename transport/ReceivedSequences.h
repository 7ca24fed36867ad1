#pragma once

// Which of a peer's packets arrived.
//
// Numbers are given without gaps, and each has a word of the peer's key stream, drawn in their order. So a number that
// was skipped is missing, and its word waits for it; what is neither missing nor newer than all others was there
// before. Looking at a packet changes nothing that counts: only one whose checksum proved right is accepted.

#include <memory>
#include <span>
#include <vector>

#include "transport/IsaacGenerator.h"
#include "transport/PacketHeader.h"

namespace transport {

class ReceivedSequences {
public:
    enum class Outlook : uint8_t { Welcome, Duplicate, Implausible };

    static constexpr uint32_t LargestStep = 0x7FFF;  // from the newest number
    static constexpr size_t MostMissing = 40000;

    // Both ends begin after the same number.
    void Start(uint32_t seed, uint32_t first = 1);

    // The key is that of a sequenced packet, 0 for others, which tell only how far their sender came.
    Outlook Look(uint32_t sequence, bool isSequenced, uint32_t& key);
    // After a Look that made it welcome.
    void Accept(uint32_t sequence, bool isSequenced);
    // The packet will never come.
    void GiveUp(uint32_t sequence);

    uint32_t Newest() const { return newest; }
    size_t MissingCount() const { return missing.size() - firstMissing; }
    // The oldest, in their order, as many as there is room for; how many that are.
    size_t ListMissing(std::span<uint32_t> out) const;

private:
    struct Missing {
        uint32_t sequence;
        uint32_t key;
    };

    // The key of the number that lies so many steps behind the newest; steps count from 1.
    uint32_t KeyAhead(uint32_t steps);
    uint32_t TakeKey();
    std::vector<Missing>::iterator Find(uint32_t sequence);
    void Remove(std::vector<Missing>::iterator entry);

    uint32_t newest = 1;
    std::vector<Missing> missing;  // in the order of the numbers; those before firstMissing are done with
    size_t firstMissing = 0;
    std::unique_ptr<IsaacGenerator> keys;
    std::vector<uint32_t> drawn;  // words of numbers that only were looked at; those before firstDrawn were used
    size_t firstDrawn = 0;
};

}  // namespace transport
