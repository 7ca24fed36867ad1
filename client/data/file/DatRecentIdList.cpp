/*
 * Keeps file ids in linked pages on disk, while Touch and Remove note uses and removals in memory
 * only. PopOldest settles these notes when an id reaches the front of the oldest page: a touched
 * id moves to the newest page, a removed one is dropped, and the first with neither note is the
 * answer. Page changes run between BeginStep and CommitStep; Add does neither and relies on its
 * caller's step and on an earlier MakeRoom.
 */
#include "client/data/file/DatRecentIdList.h"

#include <algorithm>

DatResult DatRecentIdList::Load(uint32_t block, Page& page) const {
    // The block's link is not among these words. A block of 1024 bytes would have a payload of
    // 1020, so 255 words, 252 of them for ids.
    std::vector<uint32_t> words(3 + IdsInPage());
    const std::span bytes(reinterpret_cast<uint8_t*>(words.data()), words.size() * sizeof(uint32_t));
    if (!blocks.ReadChain(bytes, block, &page.chain) || words[2] > IdsInPage()) return DatResult::ReadFailed;
    page.newer = words[0];
    page.older = words[1];
    page.ids.assign(words.begin() + 3, words.begin() + 3 + words[2]);
    return DatResult::Ok;
}

DatResult DatRecentIdList::Save(Page& page) {
    std::vector<uint32_t> words{page.newer, page.older, static_cast<uint32_t>(page.ids.size())};
    words.insert(words.end(), page.ids.begin(), page.ids.end());
    return blocks.WriteChain({reinterpret_cast<const uint8_t*>(words.data()), words.size() * sizeof(uint32_t)},
                             page.chain);
}

DatResult DatRecentIdList::MakeRoom(uint32_t fileId) {
    Page newest;
    if (header.recentHead != 0) {
        const DatResult result = Load(header.recentHead, newest);
        if (result != DatResult::Ok || newest.ids.size() < IdsInPage()) return result;
    }
    return AppendPage(fileId);
}

DatResult DatRecentIdList::AppendPage(uint32_t fileId) {
    // Built before TakeChain, so that it names the heads as they are before the step.
    const DatJournalRecord record{DatStep::AddRecentPage, {header.recentHead, header.freeHead, fileId}};
    Page page, second;
    page.older = header.recentHead;
    blocks.BeginStep();
    DatResult result = blocks.TakeChain(header.Payload(), page.chain);
    // The new page is saved without ids; fileId goes only into the record, and Add puts it into
    // the page later.
    if (result == DatResult::Ok) result = Save(page);
    if (result == DatResult::Ok && page.older != 0) {
        result = Load(page.older, second);
        second.newer = page.chain.front();
        if (result == DatResult::Ok) result = Save(second);
    }
    if (result != DatResult::Ok) return result;
    header.recentHead = page.chain.front();
    if (header.recentTail == 0) header.recentTail = header.recentHead;
    return blocks.CommitStep(record);
}

DatResult DatRecentIdList::Add(uint32_t fileId) {
    Page newest;
    const DatResult result = Load(header.recentHead, newest);
    newest.ids.push_back(fileId);
    return result == DatResult::Ok ? Save(newest) : result;
}

void DatRecentIdList::Touch(uint32_t fileId) {
    Forget(fileId);
    touched.push_front(fileId);
    places[fileId] = touched.begin();
    // An id that falls out here loses its later use: PopOldest will treat it as untouched.
    if (touched.size() > MostTouched) Forget(touched.back());
}

bool DatRecentIdList::Forget(uint32_t fileId) {
    const auto known = places.find(fileId);
    if (known == places.end()) return false;
    touched.erase(known->second);
    places.erase(known);
    return true;
}

void DatRecentIdList::Remove(uint32_t fileId) {
    Forget(fileId);
    removed.insert(fileId);
}

DatResult DatRecentIdList::PopOldest(uint32_t& fileId) {
    for (fileId = 0; header.recentTail != 0;) {
        Page oldest;
        DatResult result = Load(header.recentTail, oldest);
        if (result == DatResult::Ok && oldest.ids.empty()) result = RemovePage(oldest);
        if (result != DatResult::Ok) return result;
        if (oldest.ids.empty()) continue;

        const uint32_t first = oldest.ids.front();
        const bool isUsed = Forget(first);
        // The newest page needs a free place for the move, and a step that makes one must end
        // before Move begins its own.
        if (isUsed) result = MakeRoom(first);
        if (result == DatResult::Ok) result = Move(first, isUsed);
        if (result != DatResult::Ok) return result;
        // When the id was touched, the short circuit leaves its mark in removed for the next place
        // of the same id.
        if (isUsed || removed.erase(first) != 0) continue;
        fileId = first;
        break;
    }
    return DatResult::Ok;
}

// Takes the first id out of the oldest page and, when it was used again, into the newest.
DatResult DatRecentIdList::Move(uint32_t fileId, bool toNewest) {
    Page oldest;
    blocks.BeginStep();
    // Loaded anew, since MakeRoom may have changed this page's newer link.
    DatResult result = Load(header.recentTail, oldest);
    if (result != DatResult::Ok) return result;
    oldest.ids.erase(oldest.ids.begin());
    const bool isOnePage = header.recentHead == header.recentTail;
    // With a single page both changes go into one copy: 4, 9, 7 with 4 touched becomes 9, 7, 4.
    if (toNewest && isOnePage) oldest.ids.push_back(fileId);
    result = Save(oldest);
    if (result == DatResult::Ok && toNewest && !isOnePage) result = Add(fileId);
    return result == DatResult::Ok ? blocks.CommitStep({DatStep::Blocks}) : result;
}

DatResult DatRecentIdList::RemovePage(const Page& page) {
    const uint32_t block = page.chain.front();
    blocks.BeginStep();
    DatResult result = DatResult::Ok;
    if (page.newer != 0) {
        Page newer;
        result = Load(page.newer, newer);
        newer.older = 0;
        if (result == DatResult::Ok) result = Save(newer);
    }
    if (result == DatResult::Ok) result = blocks.FreeChain(block, DatBlockFile::AnyLength);
    if (result != DatResult::Ok) return result;
    // Right for the oldest page only, which is the one PopOldest passes.
    header.recentTail = page.newer;
    if (page.newer == 0) header.recentHead = 0;
    return blocks.CommitStep({DatStep::RemoveRecentPage, {block, page.older, page.newer}});
}
