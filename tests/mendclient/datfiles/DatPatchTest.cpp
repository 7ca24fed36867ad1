// Data files are brought forward by iterations, through the library that is loaded by name.

#include <gmock/gmock.h>

#include "mendclient/datfiles/Iteration.h"
#include "tests/mendclient/PatchService.h"

using namespace online;
using namespace patch_result;

namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::IsEmpty;

using Records = std::map<uint32_t, std::string>;  // of a data file, by their ids

class DatPatchTest : public Folder {
protected:
    void SetUp() override {
        Folder::SetUp();
        for (const char* folder : {"shelf/files", "shelf/iterations", "game"})
            fs::create_directories(folder);
        WriteFile("shelf/patch.ini", "");
        Make("game", "a.dat", States[0]);
        Make("game", "b.dat", {{7, "seven"}});
        for (uint32_t number = 1; number < std::size(States); number++) {
            DatFile before, after;
            Make("work", "before.dat", States[number - 1]);
            Make("work", "after.dat", States[number]);
            ASSERT_TRUE(Open(before, "work", "before.dat") && Open(after, "work", "after.dat"));
            Iteration iteration{number, {Iteration::Compare("A.dat", before, after)}};
            const SmartBuffer packed = iteration.Pack();
            WriteFile("shelf/" + std::string(Iteration::NameOf(number).CString()),
                      {reinterpret_cast<const char*>(packed.Data()), packed.Size()});
        }
    }

    static bool Open(DatFile& file, const char* folder, const char* name, uint32_t flags = DatReadOnly) {
        DatFileOpenDesc desc;
        desc.name = name;
        desc.directory = folder;
        desc.flags = flags;
        desc.blockSize = 256;
        desc.fileSize = 0x20000;
        return file.Open(desc);
    }
    static void Make(const char* folder, const char* name, const Records& records) {
        fs::create_directories(folder);
        fs::remove(std::string(folder) + "/" + name);
        DatFile file;
        ASSERT_TRUE(Open(file, folder, name, DatCreate | DatMayGrow));
        for (const auto& [id, text] : records)
            ASSERT_TRUE(file.WriteFile(id, {reinterpret_cast<const uint8_t*>(text.data()), text.size()}));
    }
    static Records Read(const char* name) {
        Records records;
        DatFile file;
        EXPECT_TRUE(Open(file, "game", name));
        for (const uint32_t id : file.GetFileIds()) {
            DatFileBuffer read;
            if (id != DatFile::HistoryId && file.ReadFile(id, read))
                records[id] = std::string(read.Bytes().begin(), read.Bytes().end());
        }
        return records;
    }
    Result Update(PatchHost& host) {
        host.patchesData = true;
        if (!service) service = std::make_unique<PatchService>(root + "/shelf");
        return host.Update(service->Port(Protocol::Stateless));
    }
    Result Update() {
        PatchHost host("game");
        return Update(host);
    }

    static inline const Records States[] = {
        {{1, "one"}, {2, "two"}, {3, "three"}},
        {{1, "one"}, {2, "second"}, {4, std::string(5000, '4')}},
        {{1, "first"}, {2, "second"}, {5, "five"}},
        {{1, "first"}, {6, "six"}},
    };
    std::unique_ptr<PatchService> service;
};

TEST_F(DatPatchTest, AppliesWhatAFolderLacks) {
    PatchHost host("game");
    EXPECT_EQ(Update(host), Ok);
    EXPECT_EQ(host.iterations, 3);
    EXPECT_EQ(Read("a.dat"), States[3]);
    EXPECT_EQ(Read("b.dat"), Records({{7, "seven"}}));
    EXPECT_FALSE(fs::exists("game/iterations"));
    EXPECT_THAT(service->TakeRequests(), ElementsAre("000001.mend", "000002.mend", "000003.mend"));
    EXPECT_EQ(Update(), NothingToPatch);
    EXPECT_THAT(service->TakeRequests(), IsEmpty());
}

// The game keeps data files of its own, which it may make anew at any time.
TEST_F(DatPatchTest, AFileMadeAnewNeedsOnlyWhatConcernsIt) {
    ASSERT_EQ(Update(), Ok);
    service->TakeRequests();
    for (const char* name : {"b.dat", "c.dat"}) {
        Make("game", name, {{8, "eight"}});
        EXPECT_EQ(Update(), NothingToPatch) << name;
        EXPECT_THAT(service->TakeRequests(), IsEmpty());
    }
    Make("game", "a.dat", States[0]);
    EXPECT_EQ(Update(), Ok);
    EXPECT_EQ(service->TakeRequests().size(), 3u);
    EXPECT_EQ(Read("a.dat"), States[3]);
    EXPECT_EQ(Read("b.dat"), Records({{8, "eight"}}));
}

TEST_F(DatPatchTest, UntilAllAreThereTheFileIsAsItWas) {
    const std::string before = Contents("game/a.dat");
    for (const std::string when : {"started iterations/000002.mend", "done iterations/000002.mend"}) {
        PatchHost host("game");
        host.onNote = [&](const std::string& note) {
            if (note == when) host.client->AbortPatch();
        };
        service.reset();
        service = std::make_unique<PatchService>(root + "/shelf");
        // So that the wish comes before the end.
        service->Spoil([silent = when[0] == 's' ? "000002.mend" : "000003.mend"](const std::string& name, auto reply) {
            reply.isSilent = name == silent;
            return reply;
        });
        EXPECT_EQ(Update(host), Aborted);
        EXPECT_EQ(Contents("game/a.dat"), before);
    }
    service->Spoil(nullptr);
    service->TakeRequests();
    EXPECT_EQ(Update(), Ok);
    EXPECT_THAT(service->TakeRequests(), testing::Each("000003.mend")) << "the others were kept";
    EXPECT_EQ(Read("a.dat"), States[3]);
}

TEST_F(DatPatchTest, RefusesDamageAndFilesInUse) {
    const std::string before = Contents("game/a.dat"), packed = Contents("shelf/iterations/000002.mend");
    std::string damaged = packed;
    damaged[damaged.size() / 2] ^= 1;
    WriteFile("shelf/iterations/000002.mend", damaged);
    EXPECT_EQ(Update(), HashMismatch);
    EXPECT_EQ(Contents("game/a.dat"), before);
    WriteFile("shelf/iterations/000002.mend", packed);
    {
        DatFile player;
        ASSERT_TRUE(Open(player, "game", "a.dat"));
        EXPECT_EQ(Update(), 0x80070020);
        EXPECT_EQ(Contents("game/a.dat"), before);
    }
    fs::resize_file("game/b.dat", 1000);
    EXPECT_EQ(Update(), ResultOf(platform::Error::FileInvalid)) << "and nothing else that went wrong before";
    Make("game", "b.dat", {{7, "seven"}});
    service->TakeRequests();
    EXPECT_EQ(Update(), NothingDone) << "what was kept is applied while checking";
    EXPECT_THAT(service->TakeRequests(), IsEmpty());
    EXPECT_EQ(Read("a.dat"), States[3]);
}

TEST_F(DatPatchTest, WhatComesAheadIsKept) {
    PatchHost early("game");
    early.ahead = true;
    EXPECT_EQ(Update(early), Ok);
    EXPECT_EQ(Read("a.dat"), States[0]);
    service->TakeRequests();
    EXPECT_EQ(Update(), NothingDone);
    EXPECT_THAT(service->TakeRequests(), IsEmpty());
    EXPECT_EQ(Read("a.dat"), States[3]);
}

}  // namespace
