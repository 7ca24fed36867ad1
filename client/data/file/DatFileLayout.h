#pragma once

// How a data file lies on the disk. All numbers are little-endian and have 32 bits.
//
//        0  256 bytes  preamble text; nobody reads it
//      256   44        DatJournalRecord: the change that is being made, all zeros when there is none
//      300   84        DatFileHeader
//      384  640        reserved
//     1024  the rest   blocks, back to back
//
// A block is named by its offset; 0 is none. It begins with a link, and its payload follows:
//
//  - A stored file is a chain of blocks. Each links to the next, the last one to 0.
//  - A block that holds nothing has FreeMark in its link and stands in the free list, which the header names. The
//    list's last block has no more than the mark.
//
// Every block is in one chain or in the free list. Which file is which chain, the directory tells (DatBTree.h), whose
// nodes are chains too.

#include <array>
#include <cstdint>
#include <vector>

constexpr uint32_t DatJournalOffset = 256;
constexpr uint32_t DatHeaderOffset = 300;
constexpr uint32_t DatFirstBlock = 1024;
constexpr uint32_t DatLinkSize = 4;
constexpr uint32_t FreeMark = 0x80000000;
constexpr uint32_t DatMostBytes = 0x7FFFFFFF;  // links have 31 bits

// The blocks of a chain, in its order.
using DatChain = std::vector<uint32_t>;

struct DatFileHeader {
    static constexpr uint32_t Magic = 0x5442;

    uint32_t magic = Magic;
    uint32_t blockSize = 0;  // the link included
    uint32_t fileSize = 0;   // up to the end of the last block
    uint32_t dataSetType = 0;
    uint32_t dataSetId = 0;
    uint32_t freeHead = 0;
    uint32_t freeTail = 0;
    uint32_t freeCount = 0;
    uint32_t rootBlock = 0;
    uint32_t recentHead = 0;  // the list of recently used files (DatRecentIdList.h)
    uint32_t recentTail = 0;
    uint32_t keepsRecent = 0;
    uint32_t ownerWord = 0;  // whatever the file's owner keeps here
    int32_t engineVersion = -1;
    int32_t dataVersion = -1;
    uint32_t unused = 0;  // may hold anything
    std::array<uint8_t, 16> stampGuid{};
    uint32_t stampCount = 0;

    void Reset() { *this = DatFileHeader(); }
    uint32_t Payload() const { return blockSize - DatLinkSize; }
    uint32_t BlockCount() const { return (fileSize - DatFirstBlock) / blockSize; }
    // The blocks that so many bytes take.
    uint32_t BlocksFor(uint64_t bytes) const { return static_cast<uint32_t>((bytes + Payload() - 1) / Payload()); }
};
static_assert(sizeof(DatFileHeader) == 84);

// The steps in which the directory changes (DatBTree.h), and what a journal record says of each. A node is named by its
// first block; "entries" are their number before the step.
//
//                          1       2           3       4            5            6           7
//    Add, Insert           id      -           -       new chain    its length   leaf        its entries
//    RemoveFromLeaf        id      leaf        index   -            -            -           -
//    Replace               id      other id    node    leaf         index in     index in    -
//                                                                   the node     the leaf
//    Merge                 parent  left child  right   index of     parent's     -           -
//                                              child   separator    entries
//    Update                id      node        index   -            -            old chain   new chain
//    Split                 parent  its         child's new node     free blocks  -           -
//                                  entries     index
//    Borrow                parent  id of the   child's child's      sibling's    1 left, 0   -
//                                  entry there index   entries      entries      right
enum class DatStep : uint32_t {
    None = 0,
    Add = 4,             // a file into a leaf, by a writer that wants nothing undone
    Insert = 5,          // the same; its new chain is given back if the step ends early
    RemoveFromLeaf = 6,  // a file
    Replace = 7,         // a file in an inner node by its neighbour, which comes up from a leaf
    Merge = 8,           // two children and the entry between them
    Update = 9,          // a file that gets new contents
    Split = 10,          // a full child
    Borrow = 11,         // an entry for a child, from its sibling
    Blocks = 12,         // of the blocks alone
    AddRecentPage = 13,
    RemoveRecentPage = 14,
};

struct DatJournalRecord {
    DatStep kind = DatStep::None;
    std::array<uint32_t, 10> operands{};

    // Operands are counted from 1.
    uint32_t operator[](uint32_t number) const { return operands[number - 1]; }
    bool operator==(const DatJournalRecord&) const = default;
};
static_assert(sizeof(DatJournalRecord) == 44 && DatJournalOffset + sizeof(DatJournalRecord) == DatHeaderOffset);

// Everything before the reserved bytes, as makers of new files may write it at once.
struct DatFilePreamble {
    std::array<char, 256> text;
    DatJournalRecord journal;
    DatFileHeader header;

    DatFilePreamble();
};
static_assert(sizeof(DatFilePreamble) == 384);

enum class [[nodiscard]] DatResult : int32_t{
    Ok = 0,
    BadNode = -1,        // a node of the directory cannot be read
    NotOpened = -2,      // the file cannot be opened or made
    OtherVersion = -6,   // it belongs to another version of the program or of the data
    NotInUse = -101,     // a chain reaches a free block; an entry would go into a node that is no leaf
    ReadFailed = -102,   // fewer bytes than asked for, or bytes that no data file has
    WriteFailed = -103,  // fewer bytes went out than should; an unknown kind of change
    CloseFailed = -104,  // also when nothing was open
    NoSuchPlace = -105,  // a place in the file that cannot be gone to
};
