// The shared heap beside the C library's, jemalloc and mimalloc. Each measurement runs in a process of its own, so that
// a peer replaces the C library's heap altogether and the peak of memory is its own; the processes take turns.

#include <algorithm>
#include <array>
#include <atomic>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <string>
#include <thread>
#include <vector>

#include "bench/Bench.h"
#include "heap/THeap.h"
#include "platform/File.h"
#include "platform/Process.h"

// The cases reach the heap only through this pair. Both must change together and before the first
// block is taken, since a block has to go back to the heap that it came from.
static void* (*take)(size_t) = malloc;
static void (*give)(void*) = free;

// A xorshift generator: the seed 1 becomes 270369. A seed of 0 would stay 0 for ever, so callers
// must start from another number.
static uint32_t Next(uint32_t& seed) {
    seed ^= seed << 13;
    seed ^= seed >> 17;
    return seed ^= seed << 5;
}

// Writing a byte makes the system back the page with real memory, as a program's use would;
// otherwise the peak would miss it. The size must be at least 1.
static void* TakeAndTouch(size_t size) {
    auto* block = static_cast<char*>(take(size));
    *block = 1;
    return block;
}

// The time of one of `count` steps: the median of some runs.
template <class Work>
static double Step(int count, Work work) {
    // The median of 15 runs ignores the few that something else disturbed. Each run is divided by
    // its steps, so the result is seconds for one step.
    std::vector<double> runs(15);
    for (double& run : runs)
        run = bench::Seconds(work) / count;
    return bench::Median(runs);
}

static double TakeAndGiveBack() {
    constexpr int Count = 100'000;
    return Step(Count, [] {
        for (int i = 0; i < Count; i++) {
            void* block = take(40);
            bench::Keep(block);
            give(block);
        }
    });
}

static double TakeAndGiveBackBesideOthers() {
    std::vector<void*> others;
    // Every second block has the 40 bytes that are measured, the rest range from 0 to 1980, so the
    // heap never becomes empty between a take and a give.
    for (int i = 0; i < 200; i++)
        others.push_back(take(i % 2 ? 40 : i * 10));
    const double step = TakeAndGiveBack();
    for (void* other : others)
        give(other);
    return step;
}

// Keeps 8192 blocks of 1 to 2080 bytes alive, about 8.5 MB on average, and swaps one at random in
// each step. The first filling is not timed, and the blocks stay from run to run.
static double Replace(uint32_t seed) {
    constexpr int Count = 100'000;
    std::vector<void*> blocks(8192);
    const auto size = [&seed] { return 1 + Next(seed) % 2080; };
    for (void*& block : blocks)
        block = TakeAndTouch(size());
    const double step = Step(Count, [&] {
        for (int i = 0; i < Count; i++) {
            void*& block = blocks[Next(seed) % blocks.size()];
            // Giving back comes first, so the heap may use the same memory again and the number of
            // blocks never exceeds the table.
            give(block);
            block = TakeAndTouch(size());
        }
    });
    for (void* block : blocks)
        give(block);
    return step;
}

static double ReplaceInThreads() {
    std::array<double, 8> steps;
    std::vector<std::thread> threads;
    for (size_t i = 0; i < steps.size(); i++) {
        // The seeds are 1 to 8, never 0, and each thread writes only its own entry. The entries
        // are read after all threads have been joined.
        threads.emplace_back([&steps, i] { steps[i] = Replace(static_cast<uint32_t>(i + 1)); });
    }
    for (std::thread& thread : threads)
        thread.join();
    return bench::Median({steps.begin(), steps.end()});
}

// One thread takes blocks and hands them over in batches, another gives them back.
static double HandOver() {
    constexpr int Batches = 500;
    using Batch = std::array<void*, 256>;
    // At most eight batches, or 2048 blocks, are on their way at a time.
    std::array<Batch, 8> ring;
    uint32_t seed = 1;
    return Step(Batches * static_cast<int>(Batch().size()), [&] {
        // Each counter grows only after a whole batch is done, so a thread that sees the new
        // number may use that batch without a lock.
        std::atomic<int> taken = 0, given = 0;
        std::thread other([&] {
            for (int i = 0; i < Batches; given = ++i) {
                while (taken <= i)
                    std::this_thread::yield();
                for (void* block : ring[i % ring.size()])
                    give(block);
            }
        });
        for (int i = 0; i < Batches; taken = ++i) {
            // Waits while all eight places are in use: batch 8 goes into place 0 only once batch 0
            // has been given back. Otherwise blocks still waiting there would be overwritten and
            // lost.
            while (i - given >= static_cast<int>(ring.size()))
                std::this_thread::yield();
            for (void*& block : ring[i % ring.size()])
                block = TakeAndTouch(1 + Next(seed) % 2080);
        }
        other.join();
    });
}

// Threads come and go, and blocks that they leave in a common table are given back by whoever replaces them.
static double SwapAmongThreads() {
    constexpr int Lines = 8, Generations = 50, Swaps = 500;
    // Static storage starts with null pointers, so the first exchanges find empty places. Later
    // runs begin with the blocks that the run before left there.
    static std::array<std::atomic<void*>, 20'000> table;
    const double step = Step(Lines * Generations * Swaps, [] {
        std::vector<std::thread> lines;
        for (uint32_t line = 1; line <= Lines; line++) {
            lines.emplace_back([line] {
                for (uint32_t generation = 0; generation < Generations; generation++) {
                    std::thread([seed = line << 16 | generation]() mutable {
                        for (int i = 0; i < Swaps; i++) {
                            void* block = TakeAndTouch(1 + Next(seed) % 2080);
                            // The exchange is atomic, so each block leaves the table in exactly
                            // one thread and is given back once.
                            give(table[Next(seed) % table.size()].exchange(block));
                        }
                    }).join();
                }
            });
        }
        for (std::thread& line : lines)
            line.join();
    });
    for (std::atomic<void*>& block : table)
        give(block.exchange(nullptr));
    return step;
}

// In units of which a thousand print as one: megabytes from the kilobytes that the system tells.
static double PeakOfMemory() {
    // The two cases run here only for the memory that they need; their times are dropped. VmHWM
    // then tells the largest resident size of this process.
    Replace(1);
    HandOver();
    std::ifstream status("/proc/self/status");
    std::string word;
    while (status >> word && word != "VmHWM:") {
    }
    double kilobytes = 0;
    status >> kilobytes;
    return kilobytes / 1024;
}

static const struct {
    const char* name;
    double (*run)();
    // Turns the result of a case into the printed unit: seconds times 1e9 are nanoseconds, while
    // the peak is in megabytes already.
    double scale;
    const char* unit;
} Cases[] = {
    {"take and give back 40 bytes, others held", TakeAndGiveBackBesideOthers, 1e9, "ns"},
    {"take and give back the only block", TakeAndGiveBack, 1e9, "ns"},
    {"replace at random, 8192 blocks", [] { return Replace(1); }, 1e9, "ns"},
    {"the same in each of 8 threads", ReplaceInThreads, 1e9, "ns"},
    {"taken here, given back by another thread", HandOver, 1e9, "ns"},
    {"swapped among threads that come and go", SwapAmongThreads, 1e9, "ns"},
    {"peak of memory", PeakOfMemory, 1, "MB"},
};

// The first entry must stay ours, as main divides by the others. Its name is also the only one
// that may begin with "o", which is how a child process recognizes it.
static const struct {
    const char* name;
    const char* library;
} Heaps[] = {{"ours", ""}, {"glibc", ""}, {"jemalloc", "libjemalloc.so.2"}, {"mimalloc", "libmimalloc.so.2.0"}};

// Runs in a child process and chooses the heap before the case takes its first block. The unscaled
// number goes back through the file.
static int Measure(int index, bool ours, const std::string& result) {
    if (ours) take = THeapAlloc, give = THeapFree;
    std::ofstream(result) << Cases[index].run();
    return 0;
}

int main(int count, char** arguments) {
    // Three arguments mark a child: the index of the case, the name of the heap and the file for
    // the result. The parent, started without them, goes on below.
    if (count == 4) return Measure(atoi(arguments[1]), *arguments[2] == 'o', arguments[3]);

    // The process number keeps two benches that run at once from writing to the same file.
    const std::string result =
        platform::TemporaryFolder() + "/bench_heap." + std::to_string(platform::CurrentProcessId());
    for (int index = 0; const auto& each : Cases) {
        std::array<std::vector<double>, std::size(Heaps)> values;
        // The heaps alternate inside each round, so a slow spell of the machine touches all of
        // them and not just one.
        for (int round = 0; round < 5; round++) {
            for (size_t heap = 0; heap < std::size(Heaps); heap++) {
                // The loader reads this variable when a program starts, so it affects the children
                // started next and not this process.
                platform::WriteEnvironment("LD_PRELOAD", Heaps[heap].library);
                int exitCode = -1;
                double value = 0;
                if (!platform::StartProgram(platform::ProgramPath(), {std::to_string(index), Heaps[heap].name, result},
                                            true, &exitCode) ||
                    exitCode != 0 || !(std::ifstream(result) >> value)) {
                    std::fprintf(stderr, "%s did not run\n", Heaps[heap].name);
                    return 1;
                }
                values[heap].push_back(value * each.scale);
            }
        }
        const double ours = bench::Median(values[0]);
        for (size_t heap = 1; heap < std::size(Heaps); heap++) {
            const double peer = bench::Median(values[heap]);
            // The last column is ours divided by the peer, so less than 1 means faster or smaller:
            // 20 ns against 25 ns prints 0.80.
            std::printf("%-42s %-9s %8.2f %s %8.2f %s %6.2f\n", each.name, Heaps[heap].name, ours, each.unit, peer,
                        each.unit, ours / peer);
        }
        // Shows the rows of a case as soon as it is done, also when the output goes to a file or a
        // pipe.
        std::fflush(stdout);
        index++;
    }
    (void)platform::DeleteFile(result);
}
