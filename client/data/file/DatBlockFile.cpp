#include "client/data/file/DatBlockFile.h"

#include <algorithm>
#include <cstring>
#include <memory>

using platform::FileWindow;

bool DatBlockFile::IsBlock(uint32_t offset) const {
    return offset >= DatFirstBlock && offset < header.fileSize && header.fileSize - offset >= header.blockSize &&
           (offset - DatFirstBlock) % header.blockSize == 0;
}

// Calls visit(block, link) from block to block until it answers false. Fails when a link leads to no block.
template <class Visit>
DatResult DatBlockFile::Walk(uint32_t first, Visit visit) {
    constexpr size_t Ahead = 16;
    bool isBlock = true;
    const bool isRead = FileWindow::Guard([&] {
        for (uint32_t block = first, link;; block = link & ~FreeMark) {
            if (fresh.Leads(block)) {
                link = (block + header.blockSize) | FreeMark;
            } else if ((isBlock = IsBlock(block))) {
                const uint8_t* const at = file.At(block, sizeof(link));
                std::memcpy(&link, at, sizeof(link));
                // Most blocks follow one another in the file, too: the processor need not wait for each.
                __builtin_prefetch(at + Ahead * header.blockSize);
            } else {
                return;
            }
            if (!visit(block, link)) return;
        }
    });
    return isRead && isBlock ? DatResult::Ok : DatResult::ReadFailed;
}

// A chain that comes back to itself is longer than the file.
DatResult DatBlockFile::ListChain(uint32_t first, bool isReplay) {
    blocks.clear();
    bool isInUse = true;
    const DatResult result = Walk(first, [&](uint32_t block, uint32_t link) {
        isInUse = isReplay || !(link & FreeMark);
        blocks.push_back(block);
        return isInUse && (link & ~FreeMark) != 0 && blocks.size() <= header.BlockCount();
    });
    if (result != DatResult::Ok || blocks.size() > header.BlockCount()) return DatResult::ReadFailed;
    return isInUse ? DatResult::Ok : DatResult::NotInUse;
}

// A list that leads to the end that the header names has no block twice.
bool DatBlockFile::CheckFreeList() {
    if (file.IsNew() || header.freeCount == 0) isFreeListKnown = true;
    if (isFreeListKnown) return true;
    uint32_t count = 0, last = 0;
    const DatResult result = Walk(header.freeHead, [&](uint32_t block, uint32_t link) {
        last = block;
        return (link & FreeMark) != 0 && ++count < header.BlockCount() && link != FreeMark;
    });
    isFreeListKnown = result == DatResult::Ok && last == header.freeTail;
    if (isFreeListKnown) header.freeCount = count;
    return isFreeListKnown;
}

// The first blocks of the free list, and the one behind them. A block without its mark is somebody's, whatever the list
// says: it must not be written.
DatResult DatBlockFile::ListFreeBlocks(uint32_t count, DatChain& list, uint32_t& next) {
    list.clear();
    next = header.freeHead;
    if (count == 0) return DatResult::Ok;
    if (!CheckFreeList()) return DatResult::ReadFailed;
    const DatResult result = Walk(header.freeHead, [&](uint32_t block, uint32_t link) {
        if (!(link & FreeMark)) return false;
        list.push_back(block);
        next = link & ~FreeMark;
        return list.size() < count;
    });
    return result == DatResult::Ok && list.size() < count ? DatResult::NotInUse : result;
}

DatResult DatBlockFile::Open(const PString& name, const PString& directory, uint32_t flags, DatJournalRecord& journal) {
    DatResult result = file.Open(name, directory, nullptr, flags & ~DatCreate);
    if (result != DatResult::Ok) return result;
    result = Reload(journal);
    if (result != DatResult::Ok) file.CloseIfOpen();
    return result;
}

DatResult DatBlockFile::Create(const PString& name, const PString& directory, uint32_t flags, uint32_t leastBytes) {
    if (header.blockSize <= DatLinkSize) return DatResult::WriteFailed;
    const uint32_t wanted = std::max(header.fileSize, DatFirstBlock) - DatFirstBlock;
    const uint32_t count = std::max(wanted / header.blockSize, header.BlocksFor(leastBytes));
    header.fileSize = DatFirstBlock;
    header.freeHead = header.freeTail = header.freeCount = 0;
    const DatResult result = file.Open(name, directory, nullptr, flags | DatCreate);
    return result == DatResult::Ok ? AppendBlocks(count) : result;
}

DatResult DatBlockFile::Finish() {
    if (file.IsReadOnly()) return DatResult::WriteFailed;
    WriteFresh();
    DatResult result = file.Finish();
    if (result == DatResult::Ok) result = ClearJournal();
    return result == DatResult::Ok ? file.Sync() : result;
}

DatResult DatBlockFile::ReadHeader(DatJournalRecord& journal) {
    DatResult result = file.ReadAt(&journal, sizeof(journal), DatJournalOffset);
    if (result == DatResult::Ok) result = file.ReadAt(&header, sizeof(header), DatHeaderOffset);
    if (result != DatResult::Ok) return result;
    return IsHeaderSound() ? DatResult::Ok : DatResult::ReadFailed;
}

bool DatBlockFile::IsHeaderSound() const {
    return header.magic == DatFileHeader::Magic && header.blockSize > DatLinkSize && header.fileSize >= DatFirstBlock &&
           header.fileSize <= file.Size() && header.freeCount <= header.BlockCount() && IsBlock(header.rootBlock) &&
           (header.freeCount == 0 || (IsBlock(header.freeHead) && IsBlock(header.freeTail)));
}

DatResult DatBlockFile::Reload(DatJournalRecord& journal) {
    fresh = {};
    isFreeListKnown = false;
    if (file.IsNew()) return DatResult::ReadFailed;  // there is nothing to go back to
    DatResult result = ReadHeader(journal);
    if (result == DatResult::Ok && journal.kind != DatStep::None && ReadLog(journal)) {
        journal = {};
        header = log.Header();
        result = IsHeaderSound() && IsLogSound() ? FinishStep() : DatResult::ReadFailed;
    }
    return result == DatResult::Ok && journal.kind == DatStep::None ? MendFreeTail() : result;
}

// The list's end is written to, so it had better be one. It may lead on to blocks that Grow did not come to announce.
DatResult DatBlockFile::MendFreeTail() {
    if (header.freeCount == 0) return DatResult::Ok;
    uint32_t link;
    if (!ReadLink(header.freeTail, link)) return DatResult::ReadFailed;
    if (link == FreeMark) return DatResult::Ok;
    if (link != (header.fileSize | FreeMark)) return file.IsReadOnly() ? DatResult::Ok : DatResult::ReadFailed;
    WriteLink(header.freeTail, FreeMark);
    return file.Flush();
}

// Both lie within one page of the system, which no death cuts in two.
DatResult DatBlockFile::WriteJournal(const DatJournalRecord& record) {
    if (file.IsNew()) return file.Flush();
    struct {
        DatJournalRecord record;
        DatFileHeader header;
    } both{record, header};
    static_assert(sizeof(both) == sizeof(record) + sizeof(header));
    file.WriteAt(&both, sizeof(both), DatJournalOffset);
    return file.Flush();
}

// The number of blocks, at most `most`, of which each leads to the next one in the file; 0 where there is none. Their
// links are found by counting on, not one by the other, so that the processor need not wait for each.
uint32_t DatBlockFile::CountRow(uint32_t first, uint32_t most) {
    if (!IsBlock(first)) return 0;
    most = std::min(most, (header.fileSize - first) / header.blockSize);
    const uint8_t* const row = file.At(first, size_t{most} * header.blockSize);
    uint32_t count = std::min(most, 1u);
    for (uint32_t link; count < most; count++) {
        std::memcpy(&link, row + size_t{count - 1} * header.blockSize, sizeof(link));
        if (link != first + count * header.blockSize) break;
    }
    return count;
}

bool DatBlockFile::ReadChain(std::span<uint8_t> out, uint32_t first, DatChain* chain) {
    bool isWhole = false;
    if (chain) chain->clear();
    const bool isRead = FileWindow::Guard([&] {
        uint32_t block = first;
        for (size_t done = 0; done < out.size();) {
            const uint32_t count = CountRow(block, header.BlocksFor(out.size() - done));
            if (count == 0) return;
            const uint8_t* at = file.At(block, DatLinkSize);
            for (uint32_t i = 0; i < count; i++) {
                const size_t part = std::min<size_t>(header.Payload(), out.size() - done);
                std::memcpy(&out[done], at + DatLinkSize, part);
                done += part;
                at += header.blockSize;
                if (chain) chain->push_back(block + i * header.blockSize);
            }
            std::memcpy(&block, at - header.blockSize, sizeof(block));
            if (block & FreeMark) return;
        }
        isWhole = block == 0;
    });
    return isRead && isWhole;
}

void DatBlockFile::BeginStep() {
    log.Clear();
    isRecorded = false;
    (void)CheckFreeList();  // while the list is still the one on the disk
}

// What the chain's block number `index` holds of `bytes`.
std::span<const uint8_t> DatBlockFile::Part(std::span<const uint8_t> bytes, size_t index) const {
    const auto rest = bytes.subspan(index * header.Payload());
    return rest.first(std::min<size_t>(rest.size(), header.Payload()));
}

// Calls write(offset, bytes, length) for link and payload of each block, so that the chain holds `bytes`.
template <class Write>
void DatBlockFile::FillChain(const DatChain& chain, std::span<const uint8_t> bytes, Write write) const {
    for (size_t i = 0; i < chain.size(); i++) {
        const uint32_t link = i + 1 < chain.size() ? chain[i + 1] : 0;
        const auto part = Part(bytes, i);
        write(chain[i], &link, DatLinkSize);
        write(chain[i] + DatLinkSize, part.data(), static_cast<uint32_t>(part.size()));
    }
}

DatResult DatBlockFile::AllocateChain(const DatJournalRecord& record, std::span<const uint8_t> bytes, uint32_t start) {
    if (start != header.freeHead) return DatResult::NotInUse;
    DatResult result = TakeChain(static_cast<uint32_t>(bytes.size()), blocks);
    if (result == DatResult::Ok) result = WriteJournal(record);
    if (result != DatResult::Ok) return result;
    isRecorded = true;

    // The log most likely follows. Filled up, the last block lets both go out in one call.
    const size_t size = blocks.size() * header.blockSize;
    const auto image = std::make_unique_for_overwrite<uint8_t[]>(size);
    uint8_t* end = image.get();
    FillChain(blocks, bytes, [&end](uint32_t, const void* part, uint32_t length) {
        std::memcpy(end, part, length);
        end += length;
    });
    std::fill(end, image.get() + size, 0);
    for (size_t first = 0, next = 1; first < blocks.size(); first = next++) {
        while (next < blocks.size() && blocks[next] == blocks[next - 1] + header.blockSize)
            next++;
        file.WriteAt(&image[first * header.blockSize], (next - first) * header.blockSize, blocks[first]);
    }
    return DatResult::Ok;
}

DatResult DatBlockFile::TakeChain(uint32_t length, DatChain& chain) {
    const uint32_t count = header.BlocksFor(length);
    if (count > header.freeCount) return DatResult::WriteFailed;
    uint32_t next;
    const DatResult result = ListFreeBlocks(count, chain, next);
    if (result != DatResult::Ok) return result;
    for (const uint32_t block : chain) {
        if (block == fresh.start) fresh.start += header.blockSize;
    }
    header.freeHead = next;
    header.freeCount -= count;
    return DatResult::Ok;
}

DatResult DatBlockFile::WriteChain(std::span<const uint8_t> bytes, DatChain& chain) {
    const uint32_t needed = header.BlocksFor(bytes.size());
    if (chain.size() > needed) {
        FreeBlocks(std::span(chain).subspan(needed));
        chain.resize(needed);
    } else if (chain.size() < needed) {
        const auto missing = static_cast<uint32_t>(needed - chain.size());
        const DatResult result = TakeChain(missing * header.Payload(), blocks);
        if (result != DatResult::Ok) return result;
        chain.insert(chain.end(), blocks.begin(), blocks.end());
    }
    FillChain(chain, bytes,
              [this](uint32_t offset, const void* part, uint32_t length) { log.AddWrite(offset, part, length); });
    return DatResult::Ok;
}

DatResult DatBlockFile::FreeChain(uint32_t first, uint32_t length, bool isReplay) {
    const DatResult result = ListChain(first, isReplay);
    if (result != DatResult::Ok) return result;
    if (length != AnyLength && blocks.size() != header.BlocksFor(length)) return DatResult::NotInUse;
    const bool wasFreed = isReplay && header.freeCount != 0 && blocks.back() == header.freeTail;
    if (!wasFreed) FreeBlocks(blocks);
    return DatResult::Ok;
}

void DatBlockFile::FreeBlocks(std::span<const uint32_t> chain) {
    const auto count = static_cast<uint32_t>(chain.size());
    log.AddFreedChain(chain.front(), count);
    if (header.freeCount == 0) {
        header.freeHead = chain.front();
    } else {
        const uint32_t link = chain.front() | FreeMark;
        log.AddWrite(header.freeTail, &link, sizeof(link));
    }
    header.freeTail = chain.back();
    header.freeCount += count;
}

DatResult DatBlockFile::CommitStep(const DatJournalRecord& record) {
    if (!file.IsNew() && !log.IsEmpty()) {
        DatResult result = WriteLog(record);
        if (result == DatResult::Ok && !isRecorded) result = WriteJournal(record);
        if (result != DatResult::Ok) return result;
    }
    return FinishStep();
}

// The links of the blocks stay as they are.
DatResult DatBlockFile::WriteLog(const DatJournalRecord& record) {
    const auto bytes = log.Seal(record, header);
    uint32_t next;
    const DatResult result = ListFreeBlocks(header.BlocksFor(bytes.size()), blocks, next);
    if (result != DatResult::Ok) return result;
    for (size_t i = 0; i < blocks.size(); i++) {
        const auto part = Part(bytes, i);
        WriteLink(blocks[i], (i + 1 < blocks.size() ? blocks[i + 1] : next) | FreeMark);
        file.WriteAt(part.data(), part.size(), blocks[i] + DatLinkSize);
    }
    return file.Flush();
}

bool DatBlockFile::ReadLog(const DatJournalRecord& record) {
    Bytes piece(header.Payload());
    uint32_t block = header.freeHead, link;
    log.StartReading();
    for (uint32_t left = header.freeCount; left > 0; left--) {
        if (!IsBlock(block) || !ReadLink(block, link) || !(link & FreeMark)) return false;
        if (file.ReadAt(piece.data(), header.Payload(), block + DatLinkSize) != DatResult::Ok) return false;
        if (log.Append(piece, record)) return log.IsSealedFor(record);
        block = link & ~FreeMark;
    }
    return false;
}

// Whether it changes blocks and nothing else.
bool DatBlockFile::IsLogSound() const {
    return log.Replay(
        [this](uint32_t offset, const void*, uint32_t length) {
            return offset >= DatFirstBlock && offset <= header.fileSize && length <= header.fileSize - offset;
        },
        [this](uint32_t, uint32_t count) { return count <= header.BlockCount(); });
}

// Makes the changes that the log tells. Doing so twice does no harm.
DatResult DatBlockFile::FinishStep() {
    const bool isWhole = log.Replay(
        [this](uint32_t offset, const void* bytes, uint32_t length) {
            file.Replace(bytes, length, offset);
            return true;
        },
        [this](uint32_t block, uint32_t count) {
            for (uint32_t link; count > 0; count--) {
                if (!IsBlock(block) || !ReadLink(block, link)) return false;
                WriteLink(block, link | FreeMark);
                block = link & ~FreeMark;
            }
            return true;
        });
    const DatResult result = file.Flush();
    if (!isWhole) return DatResult::ReadFailed;
    return result == DatResult::Ok ? ClearJournal() : result;
}

// The blocks lead from one to the next and behind the last one to the list's head, unless that one was written already
// and ends its chain. Where the list still begins with them, only their marks are missing.
DatResult DatBlockFile::ReturnChain(uint32_t start) {
    const bool isTaken = start != header.freeHead;
    uint32_t next = start;
    blocks.clear();
    const DatResult result = Walk(start, [&](uint32_t block, uint32_t link) {
        if (isTaken ? block == header.freeHead : (link & FreeMark) != 0) return false;
        blocks.push_back(block);
        next = link & ~FreeMark;
        return next != 0 && blocks.size() <= header.BlockCount();
    });
    if (result != DatResult::Ok || blocks.size() > header.BlockCount()) return DatResult::ReadFailed;

    if (isTaken) {
        next = header.freeHead;
        if (header.freeCount == 0) header.freeTail = blocks.back();
        header.freeHead = start;
        header.freeCount += static_cast<uint32_t>(blocks.size());
    }
    for (; !blocks.empty(); blocks.pop_back()) {
        WriteLink(blocks.back(), next | FreeMark);
        next = blocks.back();
    }
    return DatResult::Ok;
}

DatResult DatBlockFile::Grow(uint32_t bytes) {
    const DatResult result = AppendBlocks(std::max(bytes / header.blockSize, 1u));
    return result == DatResult::Ok ? ClearJournal() : result;
}

// The header learns of the blocks when all of them are there. In a new file the last one stands for all: most of them
// will have contents before anybody reads their links.
DatResult DatBlockFile::AppendBlocks(uint32_t count) {
    const uint32_t start = header.fileSize;
    if (count > (DatMostBytes - start) / header.blockSize) return DatResult::WriteFailed;
    const uint32_t last = start + (count - 1) * header.blockSize;
    const bool goesOn =
        header.freeCount != 0 && header.freeTail == fresh.last && fresh.last + header.blockSize == start;
    DatResult result = DatResult::Ok;
    if (file.IsNew()) {
        if (!goesOn) WriteFresh();
        result = file.Resize(last + header.blockSize);
        WriteLink(last, FreeMark);
    } else {
        WriteFreeBlocks(start, last, FreeMark);
        result = file.Flush();
    }
    if (result == DatResult::Ok && header.freeCount != 0 && !(file.IsNew() && goesOn)) {
        WriteLink(header.freeTail, start | FreeMark);
        result = file.Flush();
    }
    if (result != DatResult::Ok) {
        (void)file.Resize(start);
        return result;
    }
    fresh = {goesOn ? fresh.start : start, last};
    if (header.freeCount == 0) header.freeHead = start;
    header.freeTail = last;
    header.freeCount += count;
    header.fileSize = last + header.blockSize;
    return DatResult::Ok;
}

// Each leads to the next, and the last one where `link` says.
void DatBlockFile::WriteFreeBlocks(uint32_t first, uint32_t last, uint32_t link) {
    Bytes block(header.blockSize);
    for (uint32_t offset = first; offset <= last; offset += header.blockSize) {
        const uint32_t next = offset < last ? (offset + header.blockSize) | FreeMark : link;
        std::memcpy(block.data(), &next, sizeof(next));
        file.WriteAt(block.data(), block.size(), offset);
    }
}

// Those of which only the last one is on the disk.
void DatBlockFile::WriteFresh() {
    if (fresh.start < fresh.last) WriteFreeBlocks(fresh.start, fresh.last - header.blockSize, fresh.last | FreeMark);
}
