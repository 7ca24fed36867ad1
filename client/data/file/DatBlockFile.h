#pragma once

// The blocks of a data file: stored files as chains of blocks, and the list of the free ones.
//
// Changes are made in steps: BeginStep, then the changes, then CommitStep. A step happens whole or not at all, wherever
// the program is killed:
//
//  1. A new file's bytes go into blocks from the head of the free list. Before the first is written, the journal gets
//     the record of the step, and the header a list that begins behind them.
//  2. What changes in place is first written down in a DatStepLog. It takes no room of its own: it lies in the payload
//     of the free list's first blocks. When log and record are both there, the step has happened.
//  3. The changes are made. Journal and header are then written in one piece, which ends the step.
//
// A program that dies in 3 leaves a log, by which the next one to open the file makes the changes again. One that dies
// in 1 or 2 leaves at most a record, by which DatBTree takes the blocks back.
//
// A new file is nobody's until Finish; until then its steps are not written down, and some failures of the disk are
// told only there.
//
// The header belongs to the owner. It changes with every step, so when one fails, Reload must read it again.

#include <span>
#include <vector>

#include "client/data/file/DatStepLog.h"
#include "client/data/file/DiskFile.h"

class DatBlockFile {
public:
    static constexpr uint32_t AnyLength = 0;

    explicit DatBlockFile(DatFileHeader& ownersHeader) : header(ownersHeader) {}

    // `journal` is the record of a step that left no log, else empty.
    DatResult Open(const PString& name, const PString& directory, uint32_t flags, DatJournalRecord& journal);
    // The header says the block size and the size that is wanted, which is rounded down to whole blocks, but never
    // below what a directory needs.
    DatResult Create(const PString& name, const PString& directory, uint32_t flags, uint32_t leastBytes);
    // All of it is on the disk then.
    DatResult Finish();
    DatResult Close() { return file.Close(); }
    bool IsOpen() const { return file.IsOpen(); }
    DatResult Reload(DatJournalRecord& journal);
    bool IsReadOnly() const { return file.IsReadOnly(); }
    DatResult MakeReadOnly() { return file.MakeReadOnly(); }
    std::span<const uint8_t> Contents() const { return file.Contents(); }

    // The header goes with the journal record: one cannot be on the disk without the other.
    DatResult WriteJournal(const DatJournalRecord& record);
    DatResult ClearJournal() { return WriteJournal({}); }

    // False when the chain is not exactly as long as `out` needs. `chain` gets its blocks.
    [[nodiscard]] bool ReadChain(std::span<uint8_t> out, uint32_t first, DatChain* chain = nullptr);

    // False when the free list is damaged: then no step can change anything. The first call walks it, and puts the
    // header's count right.
    bool CheckFreeList();

    void BeginStep();
    // Stores a new file from the free list's head on, which is `start`. Comes before all other changes of its step.
    DatResult AllocateChain(const DatJournalRecord& record, std::span<const uint8_t> bytes, uint32_t start);
    // Takes blocks for a new chain of the directory. WriteChain must fill it in the same step.
    DatResult TakeChain(uint32_t length, DatChain& chain);
    // Puts other contents into a chain, which gains or gives blocks as they need.
    DatResult WriteChain(std::span<const uint8_t> bytes, DatChain& chain);
    // Appends a chain to the free list. Fails, changing nothing, when it does not have the blocks for `length` bytes:
    // then some may be another's. `isReplay` allows a chain that was freed before, in part or whole.
    DatResult FreeChain(uint32_t first, uint32_t length, bool isReplay = false);
    DatResult CommitStep(const DatJournalRecord& record);
    // Takes back what AllocateChain did in a step that came to nothing.
    DatResult ReturnChain(uint32_t start);

    // Adds free blocks at the end of the file. Between steps.
    DatResult Grow(uint32_t bytes);

private:
    using Bytes = std::vector<uint8_t>;

    // Free blocks that follow one another in the list as in the file, known since they were appended. Reading their
    // links would bring pages before the reader that are only going to be written.
    struct Row {
        uint32_t start = 0, last = 0;
        bool Leads(uint32_t block) const { return block >= start && block < last; }
    };

    bool IsBlock(uint32_t offset) const;
    bool IsHeaderSound() const;
    bool ReadLink(uint32_t block, uint32_t& link) { return file.ReadAt(&link, sizeof(link), block) == DatResult::Ok; }
    void WriteLink(uint32_t block, uint32_t link) { file.Replace(&link, sizeof(link), block); }
    template <class Visit>
    DatResult Walk(uint32_t first, Visit visit);
    uint32_t CountRow(uint32_t first, uint32_t most);
    DatResult ListChain(uint32_t first, bool isReplay);
    DatResult ListFreeBlocks(uint32_t count, DatChain& list, uint32_t& next);

    std::span<const uint8_t> Part(std::span<const uint8_t> bytes, size_t index) const;
    template <class Write>
    void FillChain(const DatChain& chain, std::span<const uint8_t> bytes, Write write) const;
    void FreeBlocks(std::span<const uint32_t> chain);
    DatResult AppendBlocks(uint32_t count);
    void WriteFreeBlocks(uint32_t first, uint32_t last, uint32_t link);
    void WriteFresh();

    DatResult ReadHeader(DatJournalRecord& journal);
    DatResult MendFreeTail();
    DatResult WriteLog(const DatJournalRecord& record);
    bool ReadLog(const DatJournalRecord& record);
    bool IsLogSound() const;
    DatResult FinishStep();

    DatFileHeader& header;
    DiskFile file;
    DatStepLog log;
    Row fresh;
    bool isFreeListKnown = false;  // to be sound
    bool isRecorded = false;       // the journal has the step's record already
    DatChain blocks;               // those that the operation at hand deals with
};
