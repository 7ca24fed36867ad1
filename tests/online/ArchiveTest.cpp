#include <gtest/gtest.h>
#include <limits>
#include <vector>

#include "online/OrvelleArchive.h"
#include "online/TextTools.h"

using namespace online;

namespace {

struct Everything {
    uint8_t byte = 1;
    bool isOn = true;
    uint16_t number = 0x0203;
    uint32_t large = 0x04050607;
    PSString text = "abc";
    PSWideString wide = u"\u00E9!";
    uint64_t larger = 0x08090A0B0C0D0E0F;
    double real = 0.5;
    SmartBuffer block = HexToBuffer("FEED");

    void Serialize(OrvelleArchive& archive) {
        archive.Fields(byte, isOn, number, large, text, wide, larger, real, block);
    }
    bool operator==(const Everything& other) const {
        return byte == other.byte && isOn == other.isOn && number == other.number && large == other.large &&
               text == other.text && wide == other.wide && larger == other.larger && real == other.real &&
               HexText(block) == HexText(other.block);
    }
};
const Everything Nothing{0, false, 0, 0, {}, {}, 0, 0, {}};

TEST(ArchiveTest, LaysBytesOutAsPeersDo) {
    Everything all;
    OrvelleArchive plain, aligning(true);
    ASSERT_TRUE(plain.Write(all) && aligning.Write(all));
    EXPECT_EQ(HexText(plain.Written()),
              "01010302070605040361626302E90021000F0E0D0C0B0A0908000000000000E03F02000000FEED");
    EXPECT_EQ(HexText(aligning.Written()),
              "01010302070605040361626302E9002100000000"
              "0F0E0D0C0B0A0908000000000000E03F02000000FEED");
    for (OrvelleArchive* const archive : {&plain, &aligning}) {
        Everything read = Nothing;
        const SmartBuffer bytes = archive->Written();
        EXPECT_TRUE(archive->Read(read, bytes));
        EXPECT_TRUE(read == all);
        for (uint32_t size = 0; size < bytes.Size(); size++)
            EXPECT_FALSE(archive->Read(read, bytes.Slice(0, size))) << size;
    }
}

TEST(ArchiveTest, WritesCountsInOneTwoOrFourBytes) {
    const std::pair<uint32_t, const char*> cases[] = {{0, "00"},
                                                      {127, "7F"},
                                                      {128, "8080"},
                                                      {0x3FFF, "BFFF"},
                                                      {0x4000, "C0000040"},
                                                      {0x12345, "C0014523"},
                                                      {0x3FFFFFFF, "FFFFFFFF"}};
    OrvelleArchive archive;
    for (auto [count, bytes] : cases) {
        archive.BeginWrite();
        archive.SerializeCompact(count);
        EXPECT_EQ(HexText(archive.Written()), bytes);
        archive.BeginRead(SmartBuffer(archive.Written()));
        uint32_t read = 0;
        archive.SerializeCompact(read);
        EXPECT_EQ(read, count);
    }
    archive.BeginWrite();
    uint32_t tooLarge = 0x40000000;
    archive.SerializeCompact(tooLarge);
    EXPECT_TRUE(archive.HasFailed());
}

// The first shortage ends the pass; nothing is reserved on the word of a peer.
TEST(ArchiveTest, RefusesWhatIsNotThere) {
    OrvelleArchive archive;
    for (const char* const hex : {"FFFFFFFF", "80", "05616263", "FFFFFF"}) {
        PSString text = "kept";
        PSWideString wide = u"kept";
        uint8_t byte = 7;
        archive.BeginRead(HexToBuffer(hex));
        archive.Fields(text, byte);
        EXPECT_TRUE(archive.HasFailed() && text == "kept" && byte == 7) << hex;
        archive.BeginRead(HexToBuffer(hex));
        archive.Fields(wide);
        EXPECT_TRUE(archive.HasFailed() && wide == u"kept") << hex;
        SmartBuffer block;
        archive.BeginRead(HexToBuffer(hex));
        archive.Fields(block);
        EXPECT_TRUE(archive.HasFailed() && block.Size() == 0) << hex;
    }
    bool isOn = false;
    archive.BeginRead(HexToBuffer("02"));
    archive.Fields(isOn);
    EXPECT_TRUE(archive.HasFailed() && !isOn);

    std::byte room[4];
    uint32_t number = 1;
    archive.BeginWrite(SmartBuffer::WrapExternal(room, sizeof(room)));
    archive.Fields(number);
    EXPECT_FALSE(archive.HasFailed());
    archive.Fields(number);
    EXPECT_TRUE(archive.HasFailed()) << "the room is somebody else's";
}

TEST(ArchiveTest, SectionsTellTheirFormats) {
    constexpr uint32_t Other = 0x4F746872, Third = 0x33333333;
    uint32_t value = 5;
    OrvelleArchive archive;
    archive.OpenWriter();
    archive.Fields(value);
    EXPECT_EQ(HexText(archive.Finish()), "0200000005000000");

    archive.OpenWriter();
    EXPECT_TRUE(archive.SetVersion(Other, 7) && archive.SetVersion(Other, 7) && archive.SetVersion(Third, 1));
    EXPECT_FALSE(archive.SetVersion(Other, 8));
    archive.Fields(value);
    const SmartBuffer bytes = archive.Finish();
    EXPECT_EQ(HexText(bytes), "08000080050000000300000033333333010000007268744F070000006C76724F02000000");
    archive.OpenReader(bytes);
    EXPECT_EQ(archive.GetVersion(Other), 7u);
    EXPECT_EQ(archive.GetVersion(OrvelleArchive::OwnTag), 2u);
    value = 0;
    archive.Fields(value);
    archive.Finish();
    EXPECT_TRUE(!archive.HasFailed() && value == 5 && archive.Remaining() == 0);

    // Tables that lie outside, or claim more than there is
    for (const char* const hex : {"FFFFFFBF", "0A000080050000000000000000", "08000080050000001000000000000000"}) {
        archive.OpenReader(HexToBuffer(hex));
        EXPECT_TRUE(archive.HasFailed()) << hex;
    }
}

}  // namespace
