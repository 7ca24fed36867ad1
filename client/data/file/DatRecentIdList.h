#pragma once

// The files of a data file in the order of their last use, so that one that may not grow can give up its oldest ones.
// It is kept only where the header's keepsRecent is set.
//
// The ids stand in pages, chains of one block each, from the newest (the header's recentHead) to the oldest. A page is
// four words and the ids, the oldest first:
//
//     link | page of newer ids | page of older ids | number of ids | ids...
//
// A new file's id goes into the newest page. Later uses are only remembered here, and the id moves when its turn has
// come.

#include <list>
#include <unordered_map>
#include <unordered_set>

#include "client/data/file/DatBlockFile.h"

class DatRecentIdList {
public:
    DatRecentIdList(DatFileHeader& ownersHeader, DatBlockFile& ownersBlocks)
        : header(ownersHeader), blocks(ownersBlocks) {}

    // Add belongs to the step that adds the file. Before that step, MakeRoom does one of its own where it must.
    DatResult MakeRoom(uint32_t fileId);
    DatResult Add(uint32_t fileId);
    void Touch(uint32_t fileId);
    void Remove(uint32_t fileId);
    // Takes out the id that was used longest ago; 0 when there is none.
    DatResult PopOldest(uint32_t& fileId);

private:
    static constexpr size_t MostTouched = 4096;

    struct Page {
        uint32_t newer = 0, older = 0;
        std::vector<uint32_t> ids;
        DatChain chain;
    };

    uint32_t IdsInPage() const { return header.Payload() / sizeof(uint32_t) - 3; }
    DatResult Load(uint32_t block, Page& page) const;
    DatResult Save(Page& page);
    DatResult AppendPage(uint32_t fileId);
    DatResult RemovePage(const Page& page);
    DatResult Move(uint32_t fileId, bool toNewest);
    bool Forget(uint32_t fileId);

    DatFileHeader& header;
    DatBlockFile& blocks;
    std::list<uint32_t> touched;  // the latest first
    std::unordered_map<uint32_t, std::list<uint32_t>::iterator> places;
    std::unordered_set<uint32_t> removed;  // whose older place in the pages is still to come
};
