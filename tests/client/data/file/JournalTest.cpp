// Data files whose last writer left nothing but the journal record of a step, as writers do that keep no log.

#include "tests/client/data/file/DataFolder.h"

namespace {

// Keeps the file as it is whenever the journal is written.
class JournalReader : public DiskGate {
public:
    explicit JournalReader(std::function<std::string()> readFile) : readFile(std::move(readFile)) {
        DiskFile::SetGate(this);
    }
    ~JournalReader() override { DiskFile::SetGate(nullptr); }
    size_t Admit(uint64_t offset, size_t length) override {
        if (offset == DatJournalOffset) states.push_back(readFile());
        return length;
    }

    std::vector<std::string> states;

private:
    std::function<std::string()> readFile;
};

class DatJournal : public DataFolder {
protected:
    static DatJournalRecord RecordIn(const std::string& bytes) {
        DatJournalRecord record;
        std::memcpy(&record, &bytes[DatJournalOffset], sizeof(record));
        return record;
    }
    static uint32_t WordIn(const std::string& bytes, uint32_t offset) {
        uint32_t word;
        std::memcpy(&word, &bytes[offset], sizeof(word));
        return word;
    }
    // Without the log, which lies in free blocks.
    static std::string WithRecord(std::string bytes, const DatJournalRecord& record) {
        std::memcpy(&bytes[DatJournalOffset], &record, sizeof(record));
        for (uint32_t block = DatFirstBlock; block < bytes.size(); block += BlockSize) {
            if (WordIn(bytes, block) & FreeMark) {
                std::fill_n(&bytes[block + DatLinkSize], BlockSize - DatLinkSize, 0);
            }
        }
        return bytes;
    }

    static DatChain ChainIn(const std::string& bytes, uint32_t first) {
        DatChain chain;
        for (uint32_t block = first; block != 0; block = WordIn(bytes, block))
            chain.push_back(block);
        return chain;
    }
    // A step that ended between two writes, of nodes that are named by their blocks or, as 0, of everything else.
    static std::vector<std::string> Midway(const std::string& before, const std::string& after,
                                           const DatJournalRecord& record) {
        const auto child = [&](uint32_t index) {
            constexpr uint32_t InBlock = (BlockSize - DatLinkSize) / sizeof(uint32_t);
            const uint32_t block = ChainIn(before, record[1])[index / InBlock];
            return WordIn(before, block + DatLinkSize + index % InBlock * sizeof(uint32_t));
        };
        const bool endsRoot =
            record.kind == DatStep::Merge && record[5] == 1;  // whose blocks are freed in the same step
        std::vector<uint32_t> writes;
        switch (record.kind) {
            case DatStep::Split: writes = {0, record[1], child(record[3])}; break;
            case DatStep::Borrow:
                writes = {child(record[3]), record[1], child(record[6] ? record[3] - 1 : record[3] + 1)};
                break;
            case DatStep::Merge: writes = {record[2], 0, record[1]}; break;
            case DatStep::Replace: writes = {0, record[3], record[4]}; break;
            case DatStep::RemoveFromLeaf: writes = {0, record[2]}; break;
            default: break;
        }
        std::vector<std::string> states;
        for (size_t done = 1; done < writes.size() && !endsRoot; done++) {
            const auto isDone = [&](uint32_t write) {
                return std::ranges::find(writes, write) - writes.begin() < int(done);
            };
            states.push_back(isDone(0) ? after : before);
            for (const uint32_t node : writes) {
                for (const uint32_t block : node ? ChainIn(before, node) : DatChain())
                    states.back().replace(block, BlockSize, isDone(node) ? after : before, block, BlockSize);
            }
        }
        return states;
    }

    static constexpr uint32_t BlockSize = 256;
};

// The bytes that stand before a step, behind it and on the way, with the step's record: what was begun is done or
// undone, what was done stays.
TEST_F(DatJournal, IsEnoughToFinishAStepOrToUndoIt) {
    ASSERT_TRUE(Open(*std::make_unique<DatFile>(), DatMayGrow | DatCreate));
    Changes changes(1, 150, 300);
    std::map<DatStep, int> seen;
    for (int i = 0; i < 400; i++) {
        const auto filesBefore = changes.Files();
        const Change change = changes.Next();
        std::vector<std::string> states;
        {
            JournalReader reader([this] { return FileBytes(); });
            DatFile file;
            ASSERT_TRUE(Open(file));
            ASSERT_TRUE(Apply(file, change));
            states = std::move(reader.states);
        }
        states.push_back(FileBytes());
        // Each step writes the journal twice, so the state before a step, with its record, and after it alternate.
        for (size_t step = 0; step + 2 < states.size(); step += 2) {
            const DatJournalRecord record = RecordIn(states[step + 1]);
            constexpr int Enough = 30;
            if (++seen[record.kind] > Enough) continue;
            // Only a log can raise a new root over the old one. Others do that before this step.
            const bool isRootNew = record.kind == DatStep::Split && record[2] == 0;
            const std::string &before = states[step], &after = states[step + 2];
            std::vector<std::string> ends{after};
            if (!isRootNew) {
                ends = Midway(before, after, record);
                ends.insert(ends.end(), {before, after});
            }
            for (size_t end = 0; end < ends.size(); end++) {
                SCOPED_TRACE(testing::Message() << "change " << i << ", step " << static_cast<int>(record.kind)
                                                << ", end " << end << " of " << ends.size());
                PutFileBytes(WithRecord(ends[end], record));
                const StoppedDisk neverWaitedFor(StoppedDisk::ForGood);
                DatFile file;
                ASSERT_TRUE(Open(file));
                ExpectOldOrNew(file, filesBefore, changes.Files());
                if (HasFatalFailure()) return;
            }
        }
        PutFileBytes(states.back());
    }
    for (const DatStep kind : {DatStep::Insert, DatStep::RemoveFromLeaf, DatStep::Replace, DatStep::Merge,
                               DatStep::Update, DatStep::Split, DatStep::Borrow}) {
        EXPECT_GT(seen[kind], 0) << static_cast<int>(kind);
    }
}

TEST_F(DatJournal, RefusesStepsThatNobodyKnows) {
    ASSERT_TRUE(Open(*std::make_unique<DatFile>(), DatMayGrow | DatCreate));
    const std::string bytes = FileBytes();
    const struct {
        uint32_t kind;
        bool opens;
    } cases[] = {{1, false}, {4, true}, {12, true}, {13, false}, {14, false}, {15, false}};
    for (const auto& [kind, opens] : cases) {
        const std::string pending = WithRecord(bytes, {DatStep{kind}});
        PutFileBytes(pending);
        EXPECT_EQ(Open(*std::make_unique<DatFile>()), opens) << kind;
        EXPECT_EQ(FileBytes(), opens ? bytes : pending) << kind;
    }
}

}  // namespace
