#include "heap/OrvelleHeap.h"

#include <bit>
#include <new>
#include <utility>

namespace heap {

// How many blocks go from a page to a stack or back at a time.
constexpr size_t Handful = 31;

OrvelleHeap::OrvelleHeap(unsigned heapIndex) : index(heapIndex) {
    for (unsigned i = 0; i < ClassCount; i++)
        classes[i] = {stacks[i].entries, nullptr};
    range.Open(reinterpret_cast<std::byte*>(this), sizeof(OrvelleHeap), RangeSize);
}

void* OrvelleHeap::Take(size_t size) {
    if (size > LargestSmall) return TakeLarge(size);
    const unsigned sizeClass = ClassOf(size);
    BlockClass& of = classes[sizeClass];
    if (*of.top == 0) {
        if (!of.open) Collect();
        if (!of.open) return TakeFromNewPage(sizeClass);
        Refill(of);
    }
    return TakeAtHand(size);
}

void* OrvelleHeap::TakeFromNewPage(unsigned sizeClass) {
    void* memory = range.Take(sizeof(SlotPage) + SlotCount * ClassStrides[sizeClass]);
    if (!memory) return nullptr;
    auto* page = new (memory) SlotPage{};
    // The first block is slot 0; the usual order begins behind it.
    page->free[0] = ~(uint64_t{1} << BitOfSlot(0));
    page->free[1] = ~uint64_t{0};
    page->free[2] = ~uint32_t{0};
    page->out = 1;
    page->sizeClass = sizeClass;
    List(page);
    return HandOut(MakeEntry(page->Block(0), Prefix::Make(index, sizeClass, 0)));
}

void* OrvelleHeap::TakeLarge(size_t size) {
    if (size > RangeSize) return nullptr;
    // What other threads have released is collected before any block is refused, and before one that is so large that a
    // few of its kind are much memory: fresh pages cost more than collecting does.
    constexpr size_t Much = 64 << 10;
    void* memory = size < Much ? range.Take(sizeof(LargeBlock) + size) : nullptr;
    if (!memory) {
        Collect();
        memory = range.Take(sizeof(LargeBlock) + size);
        if (!memory) return nullptr;
    }
    std::byte* block = static_cast<std::byte*>(memory) + sizeof(LargeBlock);
    Prefix::Make(index, Prefix::LargeClass, 0).Write(block);
    return block;
}

// The next slots of the first open page go onto the stack, the very next on top.
void OrvelleHeap::Refill(BlockClass& of) {
    SlotPage* page = of.open;
    const unsigned word = page->free[0] ? 0 : page->free[1] ? 1 : 2;
    unsigned slots[Handful];
    size_t count = 0;
    for (uint64_t& bits = page->free[word]; bits && count < Handful; bits &= bits - 1) {
        slots[count++] = SlotOfBit(64 * word + std::countr_zero(bits));
    }
    page->out += count;
    if (page->out == SlotCount) Unlist(page);
    while (count) {
        const unsigned slot = slots[--count];
        *++of.top = MakeEntry(page->Block(slot), Prefix::Make(index, page->sizeClass, slot));
    }
}

void OrvelleHeap::Flush(BlockClass& of, size_t count) {
    for (; *of.top != 0 && count; of.top--, count--) {
        const Prefix prefix{static_cast<uint32_t>(*of.top)};
        const unsigned bit = BitOfSlot(prefix.Slot());
        Free(SlotPage::Of(BlockOf(*of.top), prefix), bit / 64, uint64_t{1} << bit % 64);
    }
}

void OrvelleHeap::Free(SlotPage* page, unsigned word, uint64_t bits) {
    if (page->out == SlotCount) List(page);
    page->free[word] |= bits;
    page->out -= std::popcount(bits);
    // A class keeps its last page, so that it is not built anew each time.
    if (page->out == 0 && (page->next || page->previous)) {
        Unlist(page);
        range.Give(page);
    }
}

void OrvelleHeap::List(SlotPage* page) {
    SlotPage*& open = classes[page->sizeClass].open;
    page->previous = nullptr;
    page->next = open;
    if (open) open->previous = page;
    open = page;
}

void OrvelleHeap::Unlist(SlotPage* page) {
    if (page->next) page->next->previous = page->previous;
    (page->previous ? page->previous->next : classes[page->sizeClass].open) = page->next;
}

bool OrvelleHeap::Release(std::byte* block) {
    const Prefix prefix = Prefix::Of(block);
    if (prefix.IsLargeOf(index)) {
        Prefix::Wipe(block);
        range.Give(block - sizeof(LargeBlock));
        return true;
    }
    const unsigned sizeClass = prefix.SmallClassIn(index);
    if (sizeClass >= ClassCount) return false;
    BlockClass& of = classes[sizeClass];
    if (IsFull(of.top)) Flush(of, Handful);
    return ReleaseAtHand(block);
}

template <class Node>
static void Queue(std::atomic<Node*>& last, Node* node) {
    node->next = last.load();
    while (!last.compare_exchange_weak(node->next, node)) {
    }
}

template <class Node>
static Node* TakeQueue(std::atomic<Node*>& last) {
    return last.load(std::memory_order_relaxed) ? last.exchange(nullptr) : nullptr;
}

void OrvelleHeap::ReleaseFromOutside(std::byte* block) {
    // The prefix is about to be read and then written: fetch its cache line for both at once.
    __builtin_prefetch(block - PrefixSize, 1);
    const Prefix prefix = Prefix::Of(block);
    if (prefix.IsLargeOf(index)) {
        if (!prefix.WipeOnce(block)) return;
        Queue(releasedLarge, reinterpret_cast<LargeBlock*>(block) - 1);
    } else if (prefix.SmallClassIn(index) < ClassCount) {
        Retire(block, prefix);
        const unsigned bit = BitOfSlot(prefix.Slot());
        const uint64_t mask = uint64_t{1} << bit % 64;
        ReleasedWord& word = SlotPage::Of(block, prefix)->released[bit / 64];
        uint64_t before = word.bits.load(std::memory_order_relaxed);
        do {
            if (before & mask) return;  // another thread releases the same block at this moment
        } while (!word.bits.compare_exchange_weak(before, before | mask));
        if (before) return;
        Queue(releasedWords, &word);
    } else {
        return;
    }
    // An orphaned heap has nobody else to collect it.
    if (state.load() == State::Orphaned && TakeOver(State::Orphaned)) Leave();
}

void OrvelleHeap::Collect() {
    uint32_t count = 0;
    for (ReleasedWord* word = TakeQueue(releasedWords); word;) {
        ReleasedWord* next = word->next;  // once its bits are taken the word can be queued anew
        const uint64_t bits = word->bits.exchange(0);
        unsigned wordIndex;
        SlotPage* page = SlotPage::Of(word, wordIndex);
        Free(page, wordIndex, bits);
        count += std::popcount(bits);
        word = next;
    }
    for (LargeBlock* block = TakeQueue(releasedLarge); block; count++) {
        LargeBlock* next = block->next;
        range.Give(block);
        block = next;
    }
    if (count) collected += count;
}

void OrvelleHeap::Leave() {
    for (BlockClass& each : classes)
        Flush(each, StackRoom);
    do {
        Collect();
        if (collected == 0) {
            for (BlockClass& each : classes) {
                if (each.open) range.Give(std::exchange(each.open, nullptr));
            }
            range.Rest();
        }
        state = collected == 0 ? State::Vacant : State::Orphaned;
        // A thread that released a block after the collecting and before the change of state has left it to this one.
    } while ((releasedWords.load() || releasedLarge.load()) && TakeOver(State::Orphaned));
}

}  // namespace heap
