#pragma once

// What one step changes in place, written down before it is done, so that a step that was cut short can be finished.
//
// The log carries the journal record of its step, the file's header as it is afterwards, and a checksum over all of it.
// A log whose checksum is wrong was not finished, and then nothing was changed yet. Items follow one another, each an
// offset and a length: so many bytes to write there, or, when the offset has the FreeMark, a chain of so many blocks to
// free.

#include <cstring>
#include <span>
#include <vector>

#include "client/data/file/DatFileLayout.h"

class DatStepLog {
public:
    struct Item {
        uint32_t offset;
        uint32_t length;
    };

    DatStepLog() { Clear(); }

    void Clear();
    bool IsEmpty() const { return bytes.size() == sizeof(Head); }
    // Bytes that go on from the last ones become one item with them.
    void AddWrite(uint32_t offset, const void* written, uint32_t length);
    void AddFreedChain(uint32_t first, uint32_t blocks);

    std::span<const uint8_t> Seal(const DatJournalRecord& record, const DatFileHeader& header);

    // A log is read piece by piece. False while pieces are missing; a log of another record needs no more of them.
    void StartReading() { bytes.clear(); }
    bool Append(std::span<const uint8_t> piece, const DatJournalRecord& record);
    bool IsSealedFor(const DatJournalRecord& record) const;
    DatFileHeader Header() const { return GetHead().header; }

    // Calls write(offset, bytes, length) and free(first, blocks), in the order in which they were added. False when one
    // answers so, or when an item is longer than the log: not every log was written by this program.
    template <class Write, class Free>
    [[nodiscard]] bool Replay(Write write, Free free) const {
        for (size_t at = sizeof(Head); at + sizeof(Item) <= bytes.size();) {
            Item item;
            std::memcpy(&item, &bytes[at], sizeof(item));
            at += sizeof(item);
            if (item.offset & FreeMark) {
                if (!free(item.offset & ~FreeMark, item.length)) return false;
            } else {
                if (item.length > bytes.size() - at || !write(item.offset, bytes.data() + at, item.length))
                    return false;
                at += item.length;
            }
        }
        return true;
    }

private:
    struct Head {
        uint64_t checksum;
        uint32_t size;  // of the whole log
        DatJournalRecord record;
        DatFileHeader header;
        uint32_t unused;
    };
    static_assert(sizeof(Head) == 144);

    Head GetHead() const;
    uint64_t Checksum() const;

    std::vector<uint8_t> bytes;
    size_t lastItem = 0;
};
