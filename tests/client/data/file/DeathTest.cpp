// What is left of a data file when its writer dies or its disk refuses.

#include <csignal>
#include <memory>
#include <ranges>

#include "platform/Process.h"
#include "tests/client/data/file/DataFolder.h"

namespace {

class DatDeath : public DataFolder {
protected:
    // Makes the same change again and again, and dies at every write in turn.
    void DieEverywhere(const Change& change, const std::map<uint32_t, Change>& before,
                       const std::map<uint32_t, Change>& after) {
        const std::string old = FileBytes();
        for (int writes = 0, isOver = false; !isOver; writes++) {
            for (const bool isTorn : {true, false}) {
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
                    if (isTorn && !disk.wasTorn) continue;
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
    for (int i = 0; i < 250; i++) {
        const auto before = changes.Files();
        const Change change = changes.Next();
        DieEverywhere(change, before, changes.Files());
        if (HasFatalFailure()) return;
    }
    EXPECT_GT(deaths, 1500);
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

// One file outlives hundreds of writers, each of which is killed at any moment and leaves its work to the next.
TEST_F(DatDeath, ComesAtAnyMoment) {
    constexpr uint32_t Seed = 3;
    constexpr int Writers = 200;
    ASSERT_TRUE(Open(*std::make_unique<DatFile>(), DatMayGrow | DatCreate));
    Changes changes = VictimLife(Seed);
    uint32_t first = 0;
    std::minstd_rand random(Seed);
    for (int writer = 0; writer < Writers; writer++) {
        SCOPED_TRACE(testing::Message() << "writer " << writer << ", from change " << first);
        int exitCode = 0;
        const std::vector<std::string> arguments{In(Name), std::to_string(Seed), std::to_string(first),
                                                 std::to_string(random() % 80), std::to_string(random() % 200)};
        ASSERT_TRUE(platform::StartProgram("datafile_victim", arguments, true, &exitCode));
        ASSERT_EQ(exitCode, 128 + SIGKILL);
        uint32_t last;
        std::string place = Contents(std::string(Name) + ".at");
        if (place.size() != sizeof(last)) continue;  // it had not begun
        std::memcpy(&last, place.data(), sizeof(last));
        if (last < first) continue;

        for (; first < last; first++)
            changes.Next();
        Changes next = changes;
        next.Next();
        const StoppedDisk neverWaitedFor(StoppedDisk::ForGood);
        DatFile file;
        ASSERT_TRUE(Open(file));
        ExpectOldOrNew(file, changes.Files(), next.Files());
        if (HasFatalFailure()) return;
        if (isNew) {
            changes = next;
            first++;
        }
    }
    EXPECT_GT(first, 5000u);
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
