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
    static std::string WithRecord(std::string bytes, const DatJournalRecord& record) {
        std::memcpy(&bytes[DatJournalOffset], &record, sizeof(record));
        return bytes;
    }
};

// The bytes that stand before a step, and those behind it, with the step's record: the first is done or undone, the
// other stays. There is no log that belongs to the record.
TEST_F(DatJournal, IsEnoughToFinishAStepOrToUndoIt) {
    ASSERT_TRUE(Open(*std::make_unique<DatFile>(), DatMayGrow | DatCreate));
    Changes changes(1, 150, 300);
    std::map<DatStep, int> seen;
    for (int i = 0; i < 400; i++) {
        const auto before = changes.Files();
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
            seen[record.kind]++;
            // Only a log can raise a new root over the old one. Others do that before this step.
            const bool isRootNew = record.kind == DatStep::Split && record[2] == 0;
            for (const size_t state : {isRootNew ? step + 2 : step, step + 2}) {
                SCOPED_TRACE(testing::Message() << "change " << i << ", step " << static_cast<int>(record.kind)
                                                << (state == step ? " not begun" : " done"));
                PutFileBytes(WithRecord(states[state], record));
                const StoppedDisk neverWaitedFor(StoppedDisk::ForGood);
                DatFile file;
                ASSERT_TRUE(Open(file));
                ExpectOldOrNew(file, before, changes.Files());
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
