/*
 * Builds a log of writes and freed chains in one byte vector, whose start is kept for the Head.
 * AddWrite and AddFreedChain append items, then Seal pads the log and fills in the head. When
 * reading, StartReading and Append gather the pieces, and IsSealedFor must agree before Header or
 * Replay means anything.
 */
#include "client/data/file/DatStepLog.h"

#include <algorithm>
#include <bit>

void DatStepLog::Clear() {
    bytes.assign(sizeof(Head), 0);
    lastItem = 0;
}

void DatStepLog::AddWrite(uint32_t offset, const void* written, uint32_t length) {
    Item item{offset, length};
    if (lastItem != 0) {
        Item last;
        std::memcpy(&last, &bytes[lastItem], sizeof(last));
        // 8 bytes at 1024 and then 4 at 1032 give one item {1024, 12}. Its offset is not the new
        // one, so no second Item is added below.
        if (last.offset + last.length == offset) item = {last.offset, last.length + length};
    }
    if (item.offset == offset) {
        lastItem = bytes.size();
        bytes.resize(bytes.size() + sizeof(item));
    }
    std::memcpy(&bytes[lastItem], &item, sizeof(item));
    const auto* from = static_cast<const uint8_t*>(written);
    bytes.insert(bytes.end(), from, from + length);
}

void DatStepLog::AddFreedChain(uint32_t first, uint32_t blocks) {
    const Item item{first | FreeMark, blocks};
    // A later write must not join an item before this one, because its bytes go to the end of the
    // log.
    lastItem = 0;
    bytes.resize(bytes.size() + sizeof(item));
    std::memcpy(bytes.data() + bytes.size() - sizeof(item), &item, sizeof(item));
}

std::span<const uint8_t> DatStepLog::Seal(const DatJournalRecord& record, const DatFileHeader& header) {
    // Checksum reads whole words of 8 bytes. The padding, at most 7 bytes, is too short for Replay
    // to take as an item.
    bytes.resize((bytes.size() + 7) & ~size_t{7});
    Head head{0, static_cast<uint32_t>(bytes.size()), record, header, 0};
    std::memcpy(bytes.data(), &head, sizeof(head));
    head.checksum = Checksum();
    std::memcpy(bytes.data(), &head, sizeof(head));
    return bytes;
}

bool DatStepLog::Append(std::span<const uint8_t> piece, const DatJournalRecord& record) {
    bytes.insert(bytes.end(), piece.begin(), piece.end());
    if (bytes.size() < sizeof(Head)) return false;
    const Head head = GetHead();
    if (head.record == record && bytes.size() < head.size) return false;
    // The last piece may reach past the log, but IsSealedFor wants the exact size, and GetHead
    // needs at least a whole Head.
    bytes.resize(std::clamp<size_t>(head.size, sizeof(Head), bytes.size()));
    return true;
}

bool DatStepLog::IsSealedFor(const DatJournalRecord& record) const {
    const Head head = GetHead();
    return head.size == bytes.size() && head.record == record && head.checksum == Checksum();
}

DatStepLog::Head DatStepLog::GetHead() const {
    Head head;
    std::memcpy(&head, bytes.data(), sizeof(head));
    return head;
}

// Every word moves all bits of the sum, so that a log of which a piece is older than the rest does not pass.
uint64_t DatStepLog::Checksum() const {
    uint64_t sum = bytes.size();
    // Starts behind the checksum itself, so what stands there does not matter.
    for (size_t at = sizeof(uint64_t); at + sizeof(uint64_t) <= bytes.size(); at += sizeof(uint64_t)) {
        uint64_t word;
        std::memcpy(&word, &bytes[at], sizeof(word));
        sum = (std::rotl(sum, 29) ^ word) * 0x9E3779B97F4A7C15;
    }
    return sum;
}
