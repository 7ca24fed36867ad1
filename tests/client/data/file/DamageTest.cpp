// Data files that were damaged outside of the program: a told error or a correct answer, and nothing is made worse.

#include "tests/client/data/file/DataFolder.h"

namespace {

class DatDamage : public DataFolder {
protected:
    // A file, its bytes and what is in it.
    void SetUp() override {
        DataFolder::SetUp();
        DatFile file;
        ASSERT_TRUE(Open(file, DatMayGrow | DatCreate));
        for (int i = 0; i < 260; i++)
            ASSERT_TRUE(Apply(file, changes.Next()));
        ASSERT_TRUE(file.Close());
        sound = FileBytes();
    }
    static DatFileHeader HeaderOf(const std::string& bytes) {
        DatFileHeader header;
        std::memcpy(&header, &bytes[DatHeaderOffset], sizeof(header));
        return header;
    }
    // The files that still have their contents.
    std::map<uint32_t, Change> Intact(DatFile& file) const {
        std::map<uint32_t, Change> intact;
        for (const auto& [id, change] : changes.Files()) {
            DatFileBuffer read;
            if (file.ReadFile(id, read) && std::ranges::equal(read.Bytes(), BytesOf(change))) intact[id] = change;
        }
        return intact;
    }
    // Uses a file in every way. All that was intact must be so afterwards.
    void Use(DatFile& file) {
        const auto intact = Intact(file);
        file.GetFileIds();
        for (uint32_t id = 1; id < 20; id++)
            (void)file.WriteFile(id, std::vector<uint8_t>(id * 100));
        file.RemoveFilesMatching(1, 0xFFFFFF01);
        for (const auto& [id, change] : intact) {
            DatFileBuffer read;
            ASSERT_TRUE(file.ReadFile(id, read)) << id;
            ASSERT_TRUE(std::ranges::equal(read.Bytes(), BytesOf(change))) << id;
        }
    }

    Changes changes{1, 120, 900};
    std::string sound;
};

TEST_F(DatDamage, OfTheHeaderOrTheFreeListOverwritesNothing) {
    const StoppedDisk neverWaitedFor(StoppedDisk::ForGood);
    const DatFileHeader header = HeaderOf(sound);
    std::vector<uint32_t> places;
    for (uint32_t offset = DatHeaderOffset; offset < DatHeaderOffset + 48; offset += 4)
        places.push_back(offset);
    uint32_t block = header.freeHead;
    for (int i = 0; i < 8; i++) {
        places.push_back(block);
        std::memcpy(&block, &sound[block], sizeof(block));
        block &= ~FreeMark;
    }
    places.push_back(header.freeTail);
    int opened = 0;
    for (const uint32_t place : places) {
        for (int bit = 0; bit < 32; bit++) {
            SCOPED_TRACE(testing::Message() << "bit " << bit << " at " << place);
            std::string damaged = sound;
            damaged[place + bit / 8] ^= 1 << bit % 8;
            PutFileBytes(damaged);
            DatFile file;
            if (!Open(file)) continue;
            opened++;
            Use(file);
            if (HasFatalFailure()) return;
        }
    }
    EXPECT_GT(opened, 100);
}

TEST_F(DatDamage, AnywhereEndsNobody) {
    const StoppedDisk neverWaitedFor(StoppedDisk::ForGood);
    std::mt19937 random(1);
    for (int i = 0; i < 400; i++) {
        SCOPED_TRACE(i);
        std::string damaged = sound;
        if (i % 8 == 0) damaged.resize(random() % damaged.size());
        for (int bytes = i % 5; bytes >= 0 && !damaged.empty(); bytes--) {
            damaged[random() % damaged.size()] = static_cast<char>(random());
        }
        PutFileBytes(damaged);
        DatFile file;
        if (!Open(file)) continue;
        Intact(file);
        file.GetFileIds();
        for (const auto& [id, change] : changes.Files())
            (void)file.WriteFile(id, std::vector<uint8_t>(300));
        for (const auto& [id, change] : changes.Files())
            file.RemoveFile(id);
        DatFileCheck(file.Contents());
    }
}

// A node that leads back to the root, an entry longer than the file, a node with too many entries.
TEST_F(DatDamage, OfTheDirectoryIsTold) {
    const uint32_t root = HeaderOf(sound).rootBlock;
    const auto word = [](std::string bytes, uint32_t offset, uint32_t value) {
        std::memcpy(&bytes[offset], &value, sizeof(value));
        return bytes;
    };
    const uint32_t lowest = changes.Files().begin()->first;
    {
        PutFileBytes(word(sound, root + DatLinkSize, root));  // child 0
        DatFile file;
        ASSERT_TRUE(Open(file));
        EXPECT_FALSE(file.FindFile(lowest));
        EXPECT_FALSE(file.WriteFile(lowest, std::vector<uint8_t>(9)));
        EXPECT_FALSE(file.RemoveFile(lowest));
        EXPECT_THAT(Faults(file), testing::Not(testing::IsEmpty()));
    }
    PutFileBytes(word(sound, root + DatLinkSize + 248, 62));
    EXPECT_FALSE(Open(*std::make_unique<DatFile>()));

    constexpr uint32_t FirstEntry = 256 + DatLinkSize;  // it begins the second block
    const uint32_t length = root + FirstEntry + 8;
    PutFileBytes(word(sound, length, 0x7FFFFFFF));
    DatFile file;
    ASSERT_TRUE(Open(file));
    uint32_t id;
    std::memcpy(&id, &sound[root + FirstEntry], sizeof(id));
    DatFileBuffer read;
    EXPECT_FALSE(file.ReadFile(id, read));
    EXPECT_EQ(read.length, 0u);
    // It can be replaced, and then is whole again.
    EXPECT_TRUE(file.WriteFile(id, std::vector<uint8_t>(700)));
    EXPECT_TRUE(file.ReadFile(id, read));
}

// What a change says to have done is there, wherever the damage sends it.
TEST_F(DatDamage, IsNeverWrittenInto) {
    const StoppedDisk neverWaitedFor(StoppedDisk::ForGood);
    const DatFileHeader header = HeaderOf(sound);
    const auto wordAt = [](const std::string& bytes, uint32_t offset) {
        uint32_t word;
        std::memcpy(&word, &bytes[offset], sizeof(word));
        return word;
    };
    const auto with = [](std::string bytes, uint32_t offset, uint32_t value) {
        std::memcpy(&bytes[offset], &value, sizeof(value));
        return bytes;
    };
    constexpr uint32_t SecondEntry = 256 + DatLinkSize + sizeof(DatDirEntry);
    const uint32_t second = wordAt(sound, header.freeHead) & ~FreeMark;
    const uint32_t leaf = wordAt(sound, header.rootBlock + DatLinkSize);
    ASSERT_NE(leaf, 0u);
    const std::string cases[] = {
        with(sound, second, header.freeHead | FreeMark),        // the free list is a ring
        with(sound, leaf + SecondEntry, 0xFFFFFFF0),            // an id is elsewhere
        with(sound, header.rootBlock + DatLinkSize + 4, leaf),  // a child has two places
    };
    for (const std::string& damaged : cases) {
        SCOPED_TRACE(&damaged - cases);
        PutFileBytes(damaged);
        DatFile file;
        ASSERT_TRUE(Open(file, 0));
        std::map<uint32_t, Change> files = Intact(file);
        Changes more(2, 600, 9000);  // more than there is room for
        for (int i = 0; i < 1000; i++) {
            const Change change = more.Next();
            if (!Apply(file, change)) continue;
            files.erase(change.fileId);
            if (change.length != 0) files[change.fileId] = change;
        }
        for (const auto& [id, change] : files) {
            DatFileBuffer read;
            ASSERT_TRUE(file.ReadFile(id, read) && std::ranges::equal(read.Bytes(), BytesOf(change))) << id;
        }
    }
}

// Logs that pass for whole, but write behind the file or are shorter than they say.
TEST_F(DatDamage, OfAStepsLogIsTold) {
    const DatFileHeader header = HeaderOf(sound);
    const DatJournalRecord record{DatStep::Blocks};
    DatStepLog log, shorter;
    log.AddWrite(header.fileSize - 4, "12345678", 8);
    const auto bytes = log.Seal(record, header);
    std::string damaged = sound;
    std::memcpy(&damaged[DatJournalOffset], &record, sizeof(record));
    std::memcpy(&damaged[header.freeHead + DatLinkSize], bytes.data(), bytes.size());
    PutFileBytes(damaged);
    EXPECT_FALSE(Open(*std::make_unique<DatFile>()));

    std::vector<uint8_t> lie(bytes.begin(), bytes.end());
    lie[lie.size() - 12] = 9;  // the item's length
    shorter.StartReading();
    ASSERT_TRUE(shorter.Append(lie, record));
    const auto accept = [](auto...) { return true; };
    EXPECT_TRUE(log.Replay(accept, accept));
    EXPECT_FALSE(shorter.Replay(accept, accept));
}

// Another program cuts the file while it is open.
TEST_F(DatDamage, UnderAReaderIsTold) {
    DatFile file;
    ASSERT_TRUE(Open(file, DatReadOnly));
    std::filesystem::resize_file(In(Name), 0);
    for (const auto& [id, change] : changes.Files()) {
        DatFileBuffer read;
        EXPECT_FALSE(file.ReadFile(id, read));
    }
}

}  // namespace
