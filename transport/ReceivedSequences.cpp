/*
 * Gives a verdict and a key for a packet's number in two steps. Look may draw key words ahead, but
 * keeps them in drawn for later and leaves newest and missing alone. Accept then goes from newest
 * to the number one by one and takes a word for each, so numbers and key stream stay in step.
 */
#include "transport/ReceivedSequences.h"

#include <algorithm>

namespace transport {

void ReceivedSequences::Start(uint32_t seed, uint32_t first) {
    // The first number counts as already here: with 1, the first key word belongs to number 2.
    newest = first;
    keys = std::make_unique<IsaacGenerator>(seed);
    missing.clear();
    drawn.clear();
    firstMissing = firstDrawn = 0;
}

ReceivedSequences::Outlook ReceivedSequences::Look(uint32_t sequence, bool isSequenced, uint32_t& key) {
    key = 0;
    if (!IsNewer(sequence, newest)) {
        if (!isSequenced) return Outlook::Welcome;
        const auto entry = Find(sequence);
        if (entry == missing.end()) return Outlook::Duplicate;
        key = entry->key;
        return Outlook::Welcome;
    }
    // Bounds how far keys are drawn ahead. The list is measured before the step, so 40000 missing
    // may still grow by 32767.
    if (sequence - newest > LargestStep || MissingCount() > MostMissing) return Outlook::Implausible;
    if (isSequenced) {
        // No packet is numbered 0, so a step across the wrap has one key less: from 0xFFFFFFFE to
        // 1 the difference is 3, but the key is the second.
        const bool skipsZero = sequence < newest;
        key = KeyAhead(sequence - newest - skipsZero);
    }
    return Outlook::Welcome;
}

void ReceivedSequences::Accept(uint32_t sequence, bool isSequenced) {
    if (!IsNewer(sequence, newest)) {
        // Look must have found the number among the missing, as Remove needs a real entry.
        if (isSequenced) Remove(Find(sequence));
        return;
    }
    do {
        newest = NextSequence(newest);
        const uint32_t key = TakeKey();
        // With newest at 7, a sequenced 10 leaves 8 and 9 missing; an unsequenced 10 leaves 8, 9
        // and 10, since it only tells that 10 was sent.
        if (newest != sequence || !isSequenced) missing.push_back({newest, key});
    } while (newest != sequence);
}

void ReceivedSequences::GiveUp(uint32_t sequence) {
    if (const auto entry = Find(sequence); entry != missing.end()) Remove(entry);
}

size_t ReceivedSequences::ListMissing(std::span<uint32_t> out) const {
    const size_t count = std::min(out.size(), MissingCount());
    std::transform(missing.begin() + static_cast<ptrdiff_t>(firstMissing),
                   missing.begin() + static_cast<ptrdiff_t>(firstMissing + count), out.begin(),
                   [](const Missing& each) { return each.sequence; });
    return count;
}

uint32_t ReceivedSequences::KeyAhead(uint32_t steps) {
    while (drawn.size() - firstDrawn < steps)
        drawn.push_back(keys->Next());
    return drawn[firstDrawn + steps - 1];
}

uint32_t ReceivedSequences::TakeKey() {
    if (firstDrawn == drawn.size()) return keys->Next();
    const uint32_t key = drawn[firstDrawn++];
    // Used words are dropped in bulk, which spares moving the rest at every call.
    if (firstDrawn == drawn.size() || firstDrawn > LargestStep) {
        drawn.erase(drawn.begin(), drawn.begin() + static_cast<ptrdiff_t>(firstDrawn));
        firstDrawn = 0;
    }
    return key;
}

std::vector<ReceivedSequences::Missing>::iterator ReceivedSequences::Find(uint32_t sequence) {
    const auto entry =
        std::lower_bound(missing.begin() + static_cast<ptrdiff_t>(firstMissing), missing.end(), sequence,
                         [](const Missing& each, uint32_t wanted) { return IsNewer(wanted, each.sequence); });
    return entry != missing.end() && entry->sequence == sequence ? entry : missing.end();
}

// Mostly the oldest are the first to arrive, so the shorter side moves.
void ReceivedSequences::Remove(std::vector<Missing>::iterator entry) {
    const auto first = missing.begin() + static_cast<ptrdiff_t>(firstMissing);
    // Of 4, 6, 9, 12, taking out 6 moves 4 one place up and firstMissing past the gap; taking out
    // 9 moves 12 down.
    if (entry - first >= missing.end() - entry) {
        missing.erase(entry);
    } else {
        std::move_backward(first, entry, entry + 1);
        firstMissing++;
    }
    if (firstMissing * 2 > missing.size()) {
        missing.erase(missing.begin(), missing.begin() + static_cast<ptrdiff_t>(firstMissing));
        firstMissing = 0;
    }
}

}  // namespace transport
