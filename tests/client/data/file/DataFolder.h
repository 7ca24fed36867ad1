#pragma once

// A test's folder with data files in it, and what a test may do to their writes.

#include <gmock/gmock.h>

#include "client/data/file/DatFile.h"
#include "client/data/file/DatFileCheck.h"
#include "tests/client/data/file/Changes.h"
#include "tests/platform/Sandbox.h"

class DataFolder : public Sandbox {
protected:
    static constexpr const char* Name = "test.dat";

    DatFileOpenDesc Desc(uint32_t flags = DatMayGrow) const {
        DatFileOpenDesc desc;
        desc.name = Name;
        desc.directory = root.c_str();
        desc.flags = flags;
        desc.blockSize = 256;
        desc.fileSize = 0x20000;
        return desc;
    }
    [[nodiscard]] bool Open(DatFile& file, uint32_t flags = DatMayGrow) const {
        DatFileOpenDesc desc = Desc(flags);
        return file.Open(desc);
    }

    std::string FileBytes() const { return Contents(Name); }
    // Not by WriteFile, which waits for the disk.
    void PutFileBytes(std::string_view bytes) const {
        platform::File file;
        ASSERT_TRUE(file.Open(
            In(Name), {platform::Access::ReadWrite, platform::Sharing::None, platform::Creation::CreateAlways}));
        ASSERT_EQ(file.Write(bytes.data(), bytes.size()), bytes.size());
    }

    static std::vector<std::string> Faults(const DatFile& file) { return DatFileCheck(file.Contents()).Faults(); }

    // Whether the file holds what the model does, and nothing else.
    static testing::AssertionResult Holds(DatFile& file, const std::map<uint32_t, Change>& files) {
        for (const auto& [fileId, change] : files) {
            DatFileBuffer read;
            if (!file.ReadFile(fileId, read)) return testing::AssertionFailure() << "no file " << fileId;
            if (!std::ranges::equal(read.Bytes(), BytesOf(change))) {
                return testing::AssertionFailure() << "file " << fileId << " has other contents";
            }
        }
        const size_t count = file.GetFileIds().size() - 1;  // without the history
        if (count != files.size()) return testing::AssertionFailure() << count << " files, not " << files.size();
        return testing::AssertionSuccess();
    }
    // A file must be sound, and as before a change or as after it; `isNew` tells which.
    void ExpectOldOrNew(DatFile& file, const std::map<uint32_t, Change>& before,
                        const std::map<uint32_t, Change>& after) {
        ASSERT_THAT(Faults(file), testing::IsEmpty());
        const testing::AssertionResult asAfter = Holds(file, after);
        isNew = asAfter;
        if (isNew) return;
        const testing::AssertionResult asBefore = Holds(file, before);
        ASSERT_TRUE(asBefore) << asBefore.message() << "; " << asAfter.message();
    }

    bool isNew = false;
};

// Lets a number of writes pass and then stops some, or all that follow, as if the program or the disk had ended there.
// The system writes a page whole or not at all, so of a write over several pages a part may be there.
class StoppedDisk : public DiskGate {
public:
    static constexpr int ForGood = INT_MAX;

    explicit StoppedDisk(int passing, int stopping = ForGood, bool isTorn = false)
        : passing(passing), stopping(stopping), isTorn(isTorn) {
        DiskFile::SetGate(this);
    }
    ~StoppedDisk() override { DiskFile::SetGate(nullptr); }

    size_t Admit(uint64_t offset, size_t length) override {
        const int write = seen++ - passing;
        if (write < 0 || write >= stopping) return length;
        constexpr size_t Page = 4096;
        const size_t lastPage = (offset + length) % Page;
        if (write > 0 || lastPage == 0 || lastPage >= length) return 0;
        canBeTorn = true;
        return isTorn ? length - lastPage : 0;
    }

    int seen = 0;
    bool canBeTorn = false;  // the first write that was stopped

private:
    int passing, stopping;
    bool isTorn;
};
