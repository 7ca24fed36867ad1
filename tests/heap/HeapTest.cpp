/*
 * Tests the allocator from outside, through its calls and through the four bytes that it keeps
 * before a block. Many tests do their work in a new thread, because slots and operation counts can
 * only be foretold for a heap that starts empty. Others pass blocks between threads, since a block
 * may be released by a thread that did not take it. The heaps are shared by the whole process and
 * there are 59 of them, so a test has to give back its blocks, or later ones find fewer. The tests
 * with many threads end by checking that all 59 can be had again.
 */
#include <algorithm>
#include <array>
#include <atomic>
#include <barrier>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <gtest/gtest.h>
#include <mutex>
#include <random>
#include <set>
#include <thread>
#include <utility>
#include <vector>

#include "heap/THeap.h"

// What stands in the four bytes before a block.
struct Prefix {
    // In the order of memory: the heap is at block[-4] and the marker at block[-1]. The marker is
    // 0xBB while the block is in use.
    uint8_t heap, sizeClass, slot, marker;
};
// Copies the bytes out, so what it returns does not follow later changes of the block.
static Prefix PrefixOf(const void* block) {
    Prefix prefix;
    memcpy(&prefix, static_cast<const char*>(block) - sizeof(prefix), sizeof(prefix));
    return prefix;
}

// A new thread has a heap without any blocks.
template <class Work>
static void InNewThread(Work work) {
    // Waits for the thread to end, so the work may use the caller's variables by reference, and
    // the thread has given up its heap when this returns.
    std::thread(work).join();
}

TEST(Heap, ServesEachSizeFromItsClass) {
    InNewThread([] {
        // Sizes on both sides of a limit: 12 is the last of class 0 and 13 the first of class 1.
        // 2080 is the last size with a class of its own; from 2081 on a block is large and carries
        // 255.
        const struct {
            size_t size;
            int sizeClass;
        } cases[] = {{0, 0},  {12, 0},    {13, 1},    {16, 1},    {17, 2},
                     {48, 7}, {1104, 23}, {1105, 24}, {2080, 25}, {2081, 255}};
        for (const auto& [size, sizeClass] : cases) {
            void* block = THeapAlloc(size);
            EXPECT_EQ(PrefixOf(block).sizeClass, sizeClass) << size;
            EXPECT_EQ(PrefixOf(block).marker, 0xBB);
            EXPECT_EQ(reinterpret_cast<uintptr_t>(block) % 16, 0) << size;
            memset(block, 0xFF, size);
            THeapFree(block);
            EXPECT_NE(PrefixOf(block).marker, 0xBB);
        }
    });
}

TEST(Heap, HandsOutSlotsInTheirOrder) {
    InNewThread([] {
        // Slot 0 comes first, then 31 down to 1, then each further group of 32 from its top: 63 to
        // 32, and so on up to 159 to 128. That makes 160 slots, one full page.
        std::vector<int> expected{0};
        for (int slot = 31; slot > 0; slot--)
            expected.push_back(slot);
        for (int word = 32; word < 160; word += 32) {
            for (int slot = word + 31; slot >= word; slot--)
                expected.push_back(slot);
        }
        std::vector<void*> blocks;
        for (int slot : expected) {
            blocks.push_back(THeapAllocArray(100));
            ASSERT_EQ(PrefixOf(blocks.back()).slot, slot);
        }
        for (void* block : blocks)
            THeapFreeArray(block);
    });
}

TEST(Heap, IgnoresWhatIsNoBlockInUse) {
    InNewThread([] {
        // Looks like a block in use of heap 1, class 0, slot 0, but lies on the stack. The marker
        // must stay, which shows that the release did not take the prefix at its word.
        alignas(16) unsigned char foreign[32] = {};
        const unsigned char likeAPrefix[] = {1, 0, 0, 0xBB};
        memcpy(foreign + 12, likeAPrefix, 4);
        THeapFree(foreign + 16);
        EXPECT_EQ(foreign[15], 0xBB);
        THeapFree(nullptr);

        // A prefix with one wrong byte, released here and by another thread.
        auto* block = static_cast<unsigned char*>(THeapAlloc(40));
        // Apart from the marker, each value is the first one out of range: slots end at 159,
        // classes at 25 and heaps at 59.
        const struct {
            int offset;
            unsigned char value;
        } damages[] = {{-1, 0}, {-2, 160}, {-3, 26}, {-4, 60}};
        for (const auto& [offset, value] : damages) {
            // Keeps the right byte, so that only one is wrong at a time and the block can be
            // released properly in the end.
            const unsigned char whole = std::exchange(block[offset], value);
            THeapFree(block);
            InNewThread([block] { THeapFree(block); });
            EXPECT_EQ(block[offset], value);
            block[offset] = whole;
        }

        // Released twice, in every order of threads: the next two blocks are still two.
        for (int threads = 0; threads < 4; threads++) {
            void* twice = THeapAlloc(40);
            for (int release = 0; release < 2; release++) {
                // Bit 0 of threads tells who releases first and bit 1 who releases second. With
                // threads = 2 the first release happens here and the second in another thread.
                if (threads >> release & 1) {
                    InNewThread([twice] { THeapFree(twice); });
                } else {
                    THeapFree(twice);
                }
            }
            std::set<void*> blocks;
            // A slot that was freed twice would be handed out twice, and the set would hold fewer
            // than 200. 200 is also more than the 128 operations after which releases from other
            // threads are collected.
            for (int i = 0; i < 200; i++)
                blocks.insert(THeapAlloc(40));
            EXPECT_EQ(blocks.size(), 200);
            for (void* each : blocks)
                THeapFree(each);
        }
        THeapFree(block);
    });
}

TEST(Heap, RefusesWhatItCannotHold) {
    // Near SIZE_MAX, adding the prefix or rounding up would wrap around to a small number:
    // SIZE_MAX - 3 plus 4 is 0. Such a request has to end in null and not in a block that is too
    // short.
    for (size_t size : {SIZE_MAX, SIZE_MAX - 3, SIZE_MAX - 15, SIZE_MAX / 2, size_t{1} << 40}) {
        EXPECT_EQ(THeapAlloc(size), nullptr) << size;
    }
    void* block = THeapAlloc(40);
    EXPECT_NE(block, nullptr);
    THeapFree(block);
}

TEST(Heap, LargeBlocksComeAndGo) {
    std::minstd_rand random(1);
    std::vector<std::pair<unsigned char*, size_t>> blocks(50);
    for (int i = 0; i < 2000; i++) {
        auto& [block, size] = blocks[random() % blocks.size()];
        if (block) {
            // The first and last byte hold the size modulo 251, so a block that overlaps another,
            // or was cut short, gives itself away.
            ASSERT_EQ(block[0], size % 251);
            ASSERT_EQ(block[size - 1], size % 251);
            if (i % 8 == 0) {
                InNewThread([released = block] { THeapFree(released); });
            } else {
                THeapFree(block);
            }
        }
        // Starts just above the last size class, so each block here is a large one. Every
        // hundredth may be close to 5 MB, the others stay below about 52 KB.
        size = 2081 + random() % (i % 100 ? 50'000 : 5'000'000);
        block = static_cast<unsigned char*>(THeapAlloc(size));
        ASSERT_NE(block, nullptr);
        block[0] = block[size - 1] = size % 251;
    }
    for (auto& [block, size] : blocks)
        THeapFree(block);
}

// Fills a heap, has another thread empty it, and takes one more block.
static bool FindsRoomThatOthersReleased() {
    constexpr size_t Large = 64 << 20, Smaller = 60'000;
    std::vector<void*> blocks;
    // The large size goes first to use up the space quickly; the smaller one then fills what is
    // left until that is refused, too.
    for (const size_t size : {Large, Smaller}) {
        while (void* block = THeapAlloc(size))
            blocks.push_back(block);
    }
    InNewThread([&blocks] { std::for_each(blocks.begin(), blocks.end(), THeapFree); });
    // The room is there, but only as releases by another thread. The heap has to collect those
    // before it may refuse.
    return THeapAlloc(Smaller) != nullptr;
}

TEST(Heap, RoomThatOthersReleasedIsNotRefused) {
    // In a process that ends at once: a leak sanitizer would read through all four gigabytes.
    EXPECT_EXIT(std::_Exit(FindsRoomThatOthersReleased()), testing::ExitedWithCode(true), "");
}

TEST(Heap, CollectsWhatOthersReleaseEvery128Operations) {
    InNewThread([] {
        std::vector<void*> blocks;
        const auto take = [&blocks](size_t upTo) {
            while (blocks.size() < upTo)
                blocks.push_back(THeapAlloc(100));
        };
        // 100 operations so far. The release by the other thread must stay unseen up to the 128th,
        // and then the block must come back exactly once before the page of 160 is used up.
        take(100);
        void* released = blocks[0];
        InNewThread([released] { THeapFree(released); });
        const auto uses = [&] { return std::count(blocks.begin() + 1, blocks.end(), released); };
        take(128);
        EXPECT_EQ(uses(), 0);
        take(160);  // as many as a page has
        EXPECT_EQ(uses(), 1);
        // Starts at 1 because blocks[0] was already released, and its address is in the list a
        // second time.
        for (size_t i = 1; i < blocks.size(); i++)
            THeapFree(blocks[i]);
    });
}

// Has threads take a block each, all of them alive at the same time, and end with it in use. Null for a refusal.
static std::vector<void*> TakeInThreads(int count) {
    std::vector<void*> blocks(count);
    std::barrier<> allTook(count);
    std::vector<std::thread> threads;
    for (void*& block : blocks) {
        // No thread can end and pass on its heap before all have tried, so each needs one of its
        // own. A refused thread arrives at the barrier as well, or the others would wait forever.
        threads.emplace_back([&] {
            block = THeapAlloc(40);
            allTook.arrive_and_wait();
        });
    }
    for (std::thread& thread : threads)
        thread.join();
    return blocks;
}

// Takes a block in 59 threads at once and expects heaps 1 to 59, each once. If a living thread
// still held a heap, one of the 59 would be refused and the set would be too small.
static void ExpectThatNoHeapIsInUse() {
    std::set<int> heaps;
    const std::vector<void*> blocks = TakeInThreads(59);
    for (void* block : blocks) {
        if (block) heaps.insert(PrefixOf(block).heap);
    }
    EXPECT_EQ(heaps.size(), 59);
    EXPECT_EQ(*heaps.begin(), 1);
    EXPECT_EQ(*heaps.rbegin(), 59);
    for (void* block : blocks)
        THeapFree(block);
}

TEST(Heap, ThreadsThatEndLeaveTheirHeapsToOthers) {
    // One thread more than there are heaps, so exactly one is refused.
    std::vector<void*> blocks = TakeInThreads(60);
    EXPECT_EQ(std::count(blocks.begin(), blocks.end(), nullptr), 1);
    // All heaps are orphaned now. A new thread takes one over, and what it finds there can still be released.
    InNewThread([] {
        void* block = THeapAlloc(40);
        EXPECT_NE(block, nullptr);
        THeapFree(block);
    });
    for (void* block : blocks)
        THeapFree(block);
    ExpectThatNoHeapIsInUse();
}

TEST(Heap, OnlyThreadsWithBlocksInUseCount) {
    constexpr int Idle = 70;
    // This thread takes part, too. The first step of a round tells that all idle threads have
    // released their blocks; the second keeps them alive until the check is done.
    std::barrier<> step(Idle + 1);
    std::mutex oneAtATime;
    std::vector<std::thread> threads;
    for (int i = 0; i < Idle; i++) {
        threads.emplace_back([&] {
            for (int round = 0; round < 2; round++) {
                {
                    // With one block in use at a time, no thread can be refused. The lock ends
                    // before the barrier, because a thread that waited there while holding it
                    // would stop all the others.
                    std::lock_guard lock(oneAtATime);
                    void* block = THeapAlloc(40);
                    EXPECT_NE(block, nullptr);
                    THeapFree(block);
                }
                step.arrive_and_wait();
                step.arrive_and_wait();
            }
        });
    }
    for (int round = 0; round < 2; round++) {
        step.arrive_and_wait();
        ExpectThatNoHeapIsInUse();
        step.arrive_and_wait();
    }
    for (std::thread& thread : threads)
        thread.join();
}

TEST(Heap, MoreThreadsThanHeapsTakeTurns) {
    constexpr int Threads = 70, Blocks = 300;
    std::atomic<int> broken = 0, taken = 0;
    std::vector<std::thread> threads;
    for (int i = 0; i < Threads; i++) {
        threads.emplace_back([&, i] {
            for (int number = 0; number < Blocks; number++) {
                auto* block = static_cast<std::atomic<int>*>(THeapAlloc(40));
                if (!block) continue;  // 59 others have one
                taken++;
                block->store(i);
                if (number % 8 == 0) std::this_thread::yield();
                // If two threads had been given the same block, the other one's number could stand
                // here by now.
                if (block->load() != i) broken++;
                THeapFree(block);
            }
        });
    }
    for (std::thread& thread : threads)
        thread.join();
    EXPECT_EQ(broken, 0);
    // One thread alone can take at most 300, so more than that shows that several had their turn.
    EXPECT_GT(taken, Blocks);
    ExpectThatNoHeapIsInUse();
}

// A block that tells its own size and is filled with a pattern of its own.
struct Patterned {
    // The two numbers fill the first 8 bytes and the pattern runs through the rest of the block,
    // far beyond the declared array. A size of 12 leaves 4 bytes of pattern.
    uint32_t size, seed;
    unsigned char bytes[1];

    static Patterned* Make(std::minstd_rand& random) {
        // Most sizes are below 612. About one in sixteen is drawn from up to 6011, which brings in
        // large blocks as well.
        const uint32_t size = 12 + random() % (random() % 16 ? 600 : 6000);
        auto* made = static_cast<Patterned*>(THeapAlloc(size));
        made->size = size;
        made->seed = random();
        for (uint32_t i = 0; i < size - 8; i++)
            made->bytes[i] = static_cast<unsigned char>(made->seed + i);
        return made;
    }
    bool IsWhole() const {
        for (uint32_t i = 0; i < size - 8; i++) {
            if (bytes[i] != static_cast<unsigned char>(seed + i)) return false;
        }
        return true;
    }
};

TEST(Heap, NoPatternBreaksWhileThreadsSwapBlocks) {
    constexpr int Threads = 16, Generations = 25, Swaps = 400;
    std::array<std::atomic<Patterned*>, 500> table{};
    std::atomic<int> broken = 0;
    // The exchange gives a block to one thread only, so it is checked and released once, often by
    // a thread that did not make it.
    const auto check = [&broken](Patterned* block) {
        if (!block) return;
        if (!block->IsWhole()) broken++;
        THeapFree(block);
    };
    std::vector<std::thread> lines;
    for (int line = 0; line < Threads; line++) {
        lines.emplace_back([&, line] {
            for (int generation = 0; generation < Generations; generation++) {
                // Each generation is a new thread, so heaps pass on while their blocks are still
                // in the table. The seeds run from 1 to 400 without repeating.
                InNewThread([&, seed = line * Generations + generation + 1] {
                    std::minstd_rand random(seed);
                    for (int i = 0; i < Swaps; i++)
                        check(table[random() % table.size()].exchange(Patterned::Make(random)));
                });
            }
        });
    }
    for (std::thread& line : lines)
        line.join();
    for (auto& block : table)
        check(block);
    EXPECT_EQ(broken, 0);
    ExpectThatNoHeapIsInUse();
}
