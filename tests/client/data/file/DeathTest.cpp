// What is left of a data file when its writer dies or its disk refuses.

#include <atomic>
#include <chrono>
#include <csignal>
#include <memory>
#include <ranges>
#include <thread>

#include "platform/Error.h"
#include "tests/client/data/file/DataFolder.h"

namespace {

class DatDeath : public DataFolder {
protected:
    // Makes the same change again and again, and dies at every write in turn.
    void DieEverywhere(const Change& change, const std::map<uint32_t, Change>& before,
                       const std::map<uint32_t, Change>& after) {
        const std::string old = FileBytes();
        for (int writes = 0, isOver = false; !isOver; writes++) {
            bool canBeTorn = false;
            for (const bool isTorn : {false, true}) {
                if (isTorn && !canBeTorn) continue;
                SCOPED_TRACE(testing::Message() << "change " << change.number << ", death at write " << writes
                                                << (isTorn ? ", torn" : ""));
                PutFileBytes(old);
                {
                    StoppedDisk disk(writes, StoppedDisk::ForGood, isTorn);
                    DatFile file;
                    ASSERT_TRUE(Open(file));
                    const bool isDone = Apply(file, change);
                    isOver = disk.seen <= writes;
                    ASSERT_EQ(isDone, isOver);
                    canBeTorn = disk.canBeTorn;
                }
                const StoppedDisk neverWaitedFor(StoppedDisk::ForGood);
                // A reader finishes the change in its own memory, a writer for good.
                DatFile file;
                ASSERT_TRUE(Open(file, ++deaths % 2 ? DatReadOnly : DatMayGrow));
                ExpectOldOrNew(file, before, after);
                if (HasFatalFailure()) return;
            }
        }
    }

    int deaths = 0;
};

TEST_F(DatDeath, LeavesEveryFileOldOrNew) {
    ASSERT_TRUE(Open(*std::make_unique<DatFile>(), DatMayGrow | DatCreate));
    Changes changes(1, 120, 600);
    for (int i = 0; i < 1000; i++) {
        const auto before = changes.Files();
        const Change change = changes.Next();
        if (i % 8 == 0) {
            DieEverywhere(change, before, changes.Files());
            if (HasFatalFailure()) return;
        } else {
            const StoppedDisk neverWaitedFor(StoppedDisk::ForGood);
            DatFile file;
            ASSERT_TRUE(Open(file) && Apply(file, change));
        }
    }
    EXPECT_GT(deaths, 700);
}

// A directory of three levels grows and shrinks again. Dying once for each number of writes that a change takes meets
// every way of restructuring it.
TEST_F(DatDeath, LeavesADeepDirectoryWhole) {
    constexpr uint32_t Count = 2000;
    std::map<int, uint32_t> changesByWrites;
    for (const bool isRehearsal : {true, false}) {
        DatFile file;
        ASSERT_TRUE(Open(file, DatMayGrow | DatCreate));
        std::map<uint32_t, Change> files;
        for (uint32_t i = 0; i < 2 * Count; i++) {
            const Change change{i % Count + 1, i < Count ? 40u : 0u, i};
            const bool isChosen = !isRehearsal && std::ranges::count(changesByWrites | std::views::values, i) != 0;
            const auto before = isChosen ? files : std::map<uint32_t, Change>();
            if (change.length == 0) {
                files.erase(change.fileId);
            } else {
                files[change.fileId] = change;
            }
            if (isChosen) {
                file.Close();
                DieEverywhere(change, before, files);
                if (HasFatalFailure()) return;
                ASSERT_TRUE(Open(file));
            } else {
                StoppedDisk disk(StoppedDisk::ForGood);
                ASSERT_TRUE(Apply(file, change));
                changesByWrites.emplace(disk.seen, i);
            }
        }
    }
    EXPECT_GT(changesByWrites.size(), 5u);
}

// A data file that outlives its writers.
struct Life {
    std::string path;
    Changes changes;      // that are still to come
    uint32_t number = 0;  // of the next one
};

// Goes on with a file's changes. The file's "at" tells which one it is at.
void GoOn(const Life& life, std::atomic<uint32_t>& done) {
    DatFile file;
    DatFileOpenDesc desc;
    desc.name = life.path.c_str();
    desc.flags = DatMayGrow;
    platform::File place;
    const platform::FileMode mode{platform::Access::ReadWrite, platform::Sharing::All, platform::Creation::OpenAlways};
    bool isGood = file.Open(desc) && place.Open(life.path + ".at", mode);
    for (Changes changes = life.changes; isGood; done++) {
        const Change change = changes.Next();
        isGood = place.WriteAt(0, &change.number, sizeof(change.number)) != 0 && Apply(file, change);
    }
    std::abort();
}

// All writers die at one moment: so long after so many changes.
void GoOnAndDie(const std::vector<Life>& lives, uint32_t count, std::chrono::microseconds delay) {
    std::atomic<uint32_t> done = 0;
    for (const Life& life : lives)
        std::thread(GoOn, std::cref(life), std::ref(done)).detach();
    while (done < count)
        std::this_thread::yield();
    std::this_thread::sleep_for(delay);
    std::raise(SIGKILL);
}

// Each program writes several files until it is killed at any moment, and leaves them to the next. It is a copy of this
// one, which is made the sooner the less memory there is to copy: suites of this name run first.
using DatWriterDeathTest = DatDeath;
TEST_F(DatWriterDeathTest, LeavesWorkToTheNext) {
    constexpr uint32_t Files = 8, Programs = 40;
    std::vector<Life> lives;
    for (uint32_t seed = 0; seed < Files; seed++) {
        DatFileOpenDesc desc = Desc(DatMayGrow | DatCreate);
        desc.name.Format("%u.dat", seed);
        ASSERT_TRUE(std::make_unique<DatFile>()->Open(desc));
        lives.push_back({In(desc.name.Text()), Changes(seed, 120, 2500)});
    }
    std::minstd_rand random(3);
    for (uint32_t program = 0; program < Programs; program++) {
        const uint32_t count = random() % (40 * Files);
        const std::chrono::microseconds delay(random() % 200);
        ASSERT_EXIT(GoOnAndDie(lives, count, delay), testing::KilledBySignal(SIGKILL), "");
        const StoppedDisk neverWaitedFor(StoppedDisk::ForGood);
        for (Life& life : lives) {
            SCOPED_TRACE(testing::Message() << life.path << " after program " << program);
            uint32_t last = 0;
            std::string place;
            if (platform::ReadWholeFile(life.path + ".at", place)) std::memcpy(&last, place.data(), sizeof(last));
            for (; life.number < last; life.number++)
                life.changes.Next();
            Changes next = life.changes;
            next.Next();
            DatFile file;
            DatFileOpenDesc desc = Desc();
            desc.name = life.path.c_str();
            desc.directory.Clear();
            while (!file.Open(desc))  // the system may take a moment to let go of it
                ASSERT_EQ(platform::LastError(), platform::Error::SharingViolation);
            ExpectOldOrNew(file, life.changes.Files(), next.Files());
            if (HasFatalFailure()) return;
            if (isNew) life = {life.path, next, life.number + 1};
        }
    }
    for (const Life& life : lives)
        EXPECT_GT(life.number, 100u);
}

// One write fails: so does the change, and everything else goes on.
TEST_F(DatDeath, IsNotWhatAFailingDiskBrings) {
    DatFile file;
    ASSERT_TRUE(Open(file, DatMayGrow | DatCreate));
    Changes changes(4, 120, 600);
    int failures = 0;
    for (int i = 0; i < 1000; i++) {
        const Changes before = changes;
        const Change change = changes.Next();
        {
            const StoppedDisk disk(i % 12, 1);
            if (Apply(file, change)) continue;
        }
        failures++;
        ExpectOldOrNew(file, before.Files(), changes.Files());
        if (HasFatalFailure()) return;
        if (!isNew) changes = before;
    }
    EXPECT_GT(failures, 200);

    // It fails for good: what was there can still be read, and is whole for the next writer.
    {
        const StoppedDisk disk(2);
        EXPECT_FALSE(Apply(file, {1, 100, 0}));
        EXPECT_TRUE(file.IsReadOnly());
        EXPECT_TRUE(Holds(file, changes.Files()));
        EXPECT_FALSE(Apply(file, {1, 100, 0}));
        file.Close();
    }
    ASSERT_TRUE(Open(file));
    ExpectOldOrNew(file, changes.Files(), changes.Files());
}

class FullDisk : public DiskGate {
public:
    explicit FullDisk(uint64_t size) : size(size) { DiskFile::SetGate(this); }
    ~FullDisk() override { DiskFile::SetGate(nullptr); }
    size_t Admit(uint64_t offset, size_t length) override { return std::min(length, size - std::min(size, offset)); }

private:
    uint64_t size;
};

TEST_F(DatDeath, IsNotWhatAFullDiskBrings) {
    DatFile file;
    ASSERT_TRUE(Open(file, DatMayGrow | DatCreate));
    std::map<uint32_t, Change> files;
    const FullDisk disk(FileBytes().size() + 100000);
    Change change{1, 3000, 0};
    for (; Apply(file, change); change.fileId++)
        files[change.fileId] = change;
    EXPECT_GT(files.size(), 20u);
    EXPECT_FALSE(Apply(file, {1, 3000, 1}));
    ExpectOldOrNew(file, files, files);
    ASSERT_FALSE(HasFatalFailure());
    // Room can be made, and is used.
    for (const uint32_t fileId : {3, 5, 7}) {
        ASSERT_TRUE(file.RemoveFile(fileId));
        files.erase(fileId);
    }
    EXPECT_TRUE(Apply(file, change));
    files[change.fileId] = change;
    ExpectOldOrNew(file, files, files);
    EXPECT_EQ(FileBytes().size() % 256, 0u);
}

}  // namespace
