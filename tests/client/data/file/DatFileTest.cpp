/*
 * Tests data files from both sides: through DatFile and DiskFile, and by the raw bytes they leave
 * on the disk. Most tests open a file, write to it and close it, then read its bytes or open it
 * again to see what lasted. Long runs of random changes are compared with the model that Changes
 * keeps. Since a file open for writing shuts out everyone else, a test has to close it or let the
 * object go before the next one can open it.
 */
#include "platform/Process.h"
#include "tests/client/data/file/DataFolder.h"

namespace {

using testing::ElementsAre;

class DatFiles : public DataFolder {
protected:
    // Reads the whole file anew, so it sees what is on the disk now. The offset needs four bytes
    // behind it, as nothing checks it against the size. The copy allows offsets that are not
    // aligned.
    uint32_t WordAt(uint64_t offset) const {
        uint32_t word = 0;
        const std::string bytes = FileBytes();
        std::memcpy(&word, bytes.data() + offset, sizeof(word));
        return word;
    }
};

TEST_F(DatFiles, LieOnTheDiskAsLaidOut) {
    DatFileOpenDesc desc = Desc(DatMayGrow | DatCreate);
    desc.fileSize = 0x100000;
    desc.dataSetType = 2;
    desc.dataSetId = 7;
    desc.dataVersion = 5;
    DatFile file;
    ASSERT_TRUE(file.Open(desc));
    // Two blocks, the second with a byte.
    std::vector<uint8_t> text(253, 'x');
    // A block of 256 bytes gives 4 to its link and has 252 for data, so the last of the 253 bytes
    // lands alone in the second block.
    text.back() = '!';
    ASSERT_TRUE(file.WriteFile(0x23000001, text));
    Uuid stamp;
    stamp.guid.fill(0xAB);
    stamp.count = 3;
    EXPECT_TRUE(file.SetStamp(stamp));
    EXPECT_EQ(file.SetOwnerWord(0x28000001), 0u);
    ASSERT_TRUE(file.Close());

    EXPECT_EQ(FileBytes().size(), 0x100000u);
    // The header area takes four blocks, the root node five, the history one and the text two:
    // 1024, 2304, 2560 and 3072. Of the 4096 blocks in the file, 4092 lie behind the header area,
    // and 8 of those are used.
    constexpr uint32_t Root = 1024, History = Root + 5 * 256, Text = History + 256, Free = Text + 512;
    // A node's first block is filled by its link, 62 children of 4 bytes and the entry count, so
    // the entries start in the second block, 16 bytes each. The top bit of a link marks a free
    // block, and the last free block has the mark and no successor.
    const struct {
        const char* what;
        uint64_t offset;
        uint32_t word;
    } expected[] = {
        {"preamble", 0, 0},
        {"journal", 256, 0},
        {"magic", 300, 0x5442},
        {"block size", 304, 256},
        {"file size", 308, 0x100000},
        {"data-set type", 312, 2},
        {"data-set id", 316, 7},
        {"free head", 320, Free},
        {"free tail", 324, 1048320},
        {"free count", 328, 4092 - 8},
        {"root", 332, Root},
        {"recent head", 336, 0},
        {"recent flag", 344, 0},
        {"owner", 348, 0x28000001},
        {"engine version", 352, 0xFFFFFFFF},
        {"data version", 356, 5},
        {"stamp", 364, 0xABABABAB},
        {"stamp count", 380, 3},
        {"root's first link", Root, Root + 256},
        {"root's last link", Root + 4 * 256, 0},
        {"child 0", Root + 4, 0},
        {"entry count", Root + 4 + 248, 2},
        {"entry 0, id", Root + 256 + 4, 0x23000001},
        {"entry 0, block", Root + 256 + 8, Text},
        {"entry 0, length", Root + 256 + 12, 253},
        {"entry 1, id", Root + 256 + 20, 0xFFFF0001},
        {"entry 1, block", Root + 256 + 24, History},
        {"entry 1, length", Root + 256 + 28, 4},
        {"history's link", History, 0},
        {"history's count", History + 4, 0},
        {"text's link", Text, Text + 256},
        {"text", Text + 4, 0x78787878},
        {"text's last link", Text + 256, 0},
        {"text's last byte", Text + 256 + 4, '!'},
        {"free link", Free, (Free + 256) | 0x80000000},
        {"last free link", 1048320, 0x80000000},
    };
    for (const auto& [what, offset, word] : expected)
        EXPECT_EQ(WordAt(offset), word) << what;
}

TEST_F(DatFiles, MayBeginWithAPreamble) {
    DatFileHeader header, read;
    header.ownerWord = 5;
    header.stampCount = 6;
    // Nothing on the disk sets this field, so a 7 that is still there after reading shows that
    // Open left it alone.
    read.unused = 7;
    DiskFile file;
    ASSERT_EQ(file.Open(Name, root.c_str(), &header, DatCreate), DatResult::Ok);
    ASSERT_EQ(file.Close(), DatResult::Ok);
    const std::string bytes = FileBytes();
    // The preamble of 256 bytes and the header of 128.
    EXPECT_EQ(bytes.size(), 384u);
    // The length is given because the text ends in zero bytes, which would otherwise cut it short.
    EXPECT_EQ(bytes.substr(0, 50), std::string("\nFile Header Structure Default Constructor v1.3\n\0\0", 50));
    EXPECT_EQ(bytes[255], 0x1A);
    ASSERT_EQ(file.Open(Name, root.c_str(), &read, DatReadOnly), DatResult::Ok);
    EXPECT_EQ(read.ownerWord + read.stampCount, 11u);
    EXPECT_EQ(read.unused, 7u);

    uint32_t word;
    // Four bytes from 381 would end at 385, one past the end of the file, and a part of them is
    // not enough.
    EXPECT_EQ(file.ReadAt(&word, 4, 381), DatResult::ReadFailed);
    EXPECT_EQ(file.Close(), DatResult::Ok);
    // Closing twice is an error that is told, and a closed file answers a read with another result
    // than a read past the end.
    EXPECT_EQ(file.Close(), DatResult::CloseFailed);
    EXPECT_EQ(file.ReadAt(&word, 4, 0), DatResult::NoSuchPlace);
    EXPECT_EQ(file.Open("none", root.c_str(), nullptr, 0), DatResult::NotOpened);
}

TEST_F(DatFiles, LiveLongLives) {
    // Blocks of 40 bytes hold 36 of data, so a file of 700 bytes becomes a chain of 20, while with
    // 1024 it fits into one.
    for (const uint32_t blockSize : {256u, 1024u, 40u}) {
        SCOPED_TRACE(blockSize);
        DatFileOpenDesc desc = Desc(DatMayGrow | DatCreate);
        desc.blockSize = blockSize;
        DatFile file;
        ASSERT_TRUE(file.Open(desc));
        // The block size is also the seed, so each size gets its own life, and a failure can be
        // repeated.
        Changes changes(blockSize, 4000, 700);
        for (int i = 0; i < 12000; i++)
            ASSERT_TRUE(Apply(file, changes.Next())) << i;
        ASSERT_THAT(Faults(file), testing::IsEmpty());
        // Checked before closing and again after opening, so that a fault in memory can be told
        // from one in what was written.
        ASSERT_TRUE(Holds(file, changes.Files()));
        ASSERT_TRUE(file.Close());
        ASSERT_TRUE(Open(file));
        ASSERT_TRUE(Holds(file, changes.Files()));
    }
}

TEST_F(DatFiles, AnswerByIdAndByMask) {
    DatFile file;
    EXPECT_FALSE(Open(file));
    ASSERT_TRUE(Open(file, DatMayGrow | DatCreate));
    EXPECT_FALSE(Open(file)) << "it is open";
    const std::vector<uint8_t> bytes(5, 1);
    // Id 0 and empty contents are both refused, so a file that exists has a length of at least 1.
    EXPECT_FALSE(file.WriteFile(0, bytes));
    EXPECT_FALSE(file.WriteFile(1, {}));
    // The ids lie on both sides of each edge of the 0x25 group, and one has the top bit set, which
    // would sort first if ids were compared as signed numbers.
    for (const uint32_t id : {0x24FFFFFFu, 0x25000000u, 0x25FFFFFFu, 0x26000000u, 0x95000000u}) {
        EXPECT_TRUE(file.WriteFile(id, bytes));
    }
    DatFile::Found found;
    EXPECT_TRUE(file.FindFile(0x95000000, &found));
    EXPECT_EQ(found.length, 5u);
    EXPECT_EQ(file.GetFileLength(0x95000000), 5);
    EXPECT_NEAR(file.GetFileStamp(0x95000000), std::time(nullptr), 100);
    EXPECT_FALSE(file.FindFile(2));
    EXPECT_EQ(file.GetFileLength(2), -1);
    EXPECT_EQ(file.GetFileStamp(2), 0u);
    EXPECT_FALSE(file.RemoveFile(2));

    // A mask of 0 does not stand for every file: ids such as 0x26000000 are still there at the
    // end.
    EXPECT_TRUE(file.RemoveFilesMatching(0x25000000, 0));
    EXPECT_FALSE(file.RemoveFilesMatching(0x35000000, 0xFF000000));
    // The mask applies to the given id too, so its lower digits 123456 do not matter and
    // 0x25FFFFFF goes. The neighbours 0x24FFFFFF and 0x26000000 stay.
    EXPECT_TRUE(file.RemoveFilesMatching(0x25123456, 0xFF000000));
    EXPECT_THAT(file.GetFileIds(), ElementsAre(0x24FFFFFF, 0x26000000, 0x95000000, 0xFFFF0001));
}

TEST_F(DatFiles, HaveOneWriterOrManyReaders) {
    DatFile writer, reader, other;
    ASSERT_TRUE(Open(writer, DatMayGrow | DatCreate));
    EXPECT_FALSE(Open(reader, DatReadOnly));
    EXPECT_FALSE(Open(other));
    // One that cannot be had now must not be replaced by an empty one.
    EXPECT_FALSE(Open(other, DatMayGrow | DatCreateIfUnusable));
    EXPECT_FALSE(Open(other, DatMayGrow | DatCreate));
    ASSERT_TRUE(writer.WriteFile(1, std::vector<uint8_t>(9)));
    ASSERT_TRUE(writer.Close());

    ASSERT_TRUE(Open(reader, DatReadOnly) && Open(other, DatReadOnly));
    EXPECT_FALSE(Open(writer));
    EXPECT_EQ(reader.GetFileLength(1), 9);
    // Compared at the end of the test, to show that the refused changes left no trace on the disk.
    const std::string bytes = FileBytes();
    EXPECT_FALSE(reader.WriteFile(2, std::vector<uint8_t>(9)));
    EXPECT_FALSE(reader.RemoveFile(1));
    EXPECT_FALSE(reader.RemoveFilesMatching(1, 1));
    EXPECT_FALSE(reader.SetStamp(Uuid()));
    EXPECT_EQ(reader.SetOwnerWord(5), 0u);
    EXPECT_TRUE(reader.Close());
    EXPECT_FALSE(reader.Close());
    EXPECT_EQ(FileBytes(), bytes);
}

TEST_F(DatFiles, OpenForTheRightVersion) {
    DatFileOpenDesc desc = Desc(DatMayGrow | DatCreate);
    desc.engineVersion = 3;
    desc.dataVersion = 7;
    // The temporary object is gone at the end of this statement and with it its hold on the file,
    // so the cases below can open it.
    ASSERT_TRUE(std::make_unique<DatFile>()->Open(desc));
    const struct {
        int32_t engine, data;
        bool anyData, opens;
    } cases[] = {
        {-1, -1, false, true}, {3, 7, false, true}, {4, 7, false, false}, {3, 5, false, false}, {3, 5, true, true}};
    // A wanted version of -1 fits any file. Otherwise the engine version must be equal, as 4
    // against 3 shows, and so must the data version, unless anyDataVersion is set: 5 against 7
    // then opens.
    for (const auto& each : cases) {
        DatFileOpenDesc wanted = Desc();
        wanted.engineVersion = each.engine;
        wanted.dataVersion = each.data;
        wanted.anyDataVersion = each.anyData;
        // Caught anew for each case, so the message is looked for in the output of that one
        // attempt.
        testing::internal::CaptureStdout();
        EXPECT_EQ(std::make_unique<DatFile>()->Open(wanted), each.opens) << each.engine << " " << each.data;
        EXPECT_EQ(
            testing::internal::GetCapturedStdout().find("ERROR datfile \"test.dat\" incompatible") != std::string::npos,
            !each.opens);
    }
}

TEST_F(DatFiles, AreReplacedOnlyWhenOfNoUse) {
    const uint32_t flags = DatMayGrow | DatCreateIfUnusable;
    DatFile file;
    ASSERT_TRUE(Open(file, flags)) << "none was there";
    ASSERT_TRUE(file.WriteFile(1, std::vector<uint8_t>(9)));
    // The same flags now find a usable file, which must be kept with its contents.
    ASSERT_TRUE(file.Close() && Open(file, flags));
    EXPECT_TRUE(file.FindFile(1));
    file.Close();
    PutFileBytes("this was a data file");
    EXPECT_FALSE(Open(file));
    // A reader may not replace a file, even one that is of no use and with the flag that would
    // allow it.
    EXPECT_FALSE(Open(file, flags | DatReadOnly));
    ASSERT_TRUE(Open(file, flags));
    EXPECT_FALSE(file.FindFile(1));
}

TEST_F(DatFiles, MayTakeTheirNameAtTheEnd) {
    const uint32_t flags = DatMayGrow | DatCreate | DatNameAtClose;
    ASSERT_TRUE(Open(*std::make_unique<DatFile>(), DatMayGrow | DatCreate));
    const std::string old = FileBytes();
    Changes changes(5, 500, 900);
    {
        // Goes out of scope without Close, so its work must be dropped and the old file must stay
        // as it was. What it leaves must not hinder the next one either.
        DatFile unfinished;
        ASSERT_TRUE(Open(unfinished, flags));
        ASSERT_TRUE(Apply(unfinished, changes.Next()));
    }
    EXPECT_EQ(FileBytes(), old);

    DatFile file, second;
    ASSERT_TRUE(Open(file, flags));
    EXPECT_FALSE(Open(second, flags)) << "another is being made";
    // A new model, since the change made above was thrown away with its file.
    changes = Changes(6, 500, 900);
    for (int i = 0; i < 3000; i++)
        ASSERT_TRUE(Apply(file, changes.Next()));
    EXPECT_EQ(FileBytes(), old);
    ASSERT_TRUE(file.Close());
    ASSERT_TRUE(Open(file));
    // Old and new are the same set here, so just one state is accepted.
    ExpectOldOrNew(file, changes.Files(), changes.Files());
    EXPECT_FALSE(platform::FileExists(In("test.dat.new")));
}

TEST_F(DatFiles, KeepTheirHistoryInRuns) {
    DatFile file;
    ASSERT_TRUE(Open(file, DatMayGrow | DatCreate));
    DatFileHistory history;
    for (const int32_t value : {5, 6, 7, 9, 9, 3, -4})
        history.Add(value);
    ASSERT_TRUE(file.WriteHistory(history));
    DatFileBuffer packed;
    ASSERT_TRUE(file.ReadFile(DatFile::HistoryId, packed));
    std::vector<int32_t> words(packed.length / 4);
    std::memcpy(words.data(), packed.data.get(), packed.length);
    // The count comes first, then the sorted values without the second 9. A negative word is the
    // length of a run, and its first value follows: -3 and 5 stand for 5, 6, 7. That takes the top
    // bit, so -4, 0xFFFFFFFC, is written as 0x7FFFFFFC and still reads back as -4.
    EXPECT_THAT(words, ElementsAre(6, 0x7FFFFFFC, 3, -3, 5, 9));
    DatFileHistory read;
    ASSERT_TRUE(file.ReadHistory(read));
    EXPECT_THAT(read.Values(), ElementsAre(-4, 3, 5, 6, 7, 9));

    // In turn: a count that is too high, a run of 3 where 2 values are left, a value too few, a
    // run without its first value, a run length that has no positive counterpart in 32 bits, and
    // no count at all.
    const std::vector<int32_t> damaged[] = {{100001}, {2, -3, 1}, {2, 1}, {2, -2}, {3, INT32_MIN, 1}, {}};
    for (const auto& each : damaged) {
        EXPECT_FALSE(read.UnPack({reinterpret_cast<const uint8_t*>(each.data()), each.size() * 4}));
    }
    // A failed UnPack leaves the six values read before.
    EXPECT_EQ(read.Values().size(), 6u);
}

TEST_F(DatFiles, AreFoundInTheirFolders) {
    // Each folder has a file named after itself, so the folder found tells which step of the
    // search succeeded.
    for (const char* folder : {"given", "current", "variable"})
        WriteFile(std::string(folder) + "/" + folder + ".dat", "");
    const std::string startFolder = platform::CurrentFolder();
    ASSERT_TRUE(platform::SetCurrentFolder(In("current")));
    SetVariable("PROJECT_DAT", In("variable"));
    const auto locate = [&](const char* name, const std::string& folder, bool searchFurther) {
        DatFileLocation location;
        // Filled beforehand, so that a failed search that leaves the old folder in place shows as
        // "?" instead of "none".
        location.directory = "old";
        const bool isFound = DatFile::Locate(location, name, folder.c_str(), searchFurther);
        return isFound ? std::string(location.GetDirectory().Text()) : location.GetDirectory().IsEmpty() ? "none" : "?";
    };
    EXPECT_EQ(locate("given.dat", In("given/"), false), In("given/"));
    EXPECT_EQ(locate("given.dat", In("given"), true), "none") << "no separator is put between";
    EXPECT_EQ(locate("current.dat", "", false), "none");
    EXPECT_EQ(locate("current.dat", In("given/"), true), In("current/"));
    EXPECT_EQ(locate("variable.dat", "", true), In("variable/"));
    EXPECT_EQ(locate("", In("given/"), true), "none");
    // The current folder belongs to the whole process, so it is put back for the tests that
    // follow.
    ASSERT_TRUE(platform::SetCurrentFolder(startFolder));
}

}  // namespace
