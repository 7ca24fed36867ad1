/*
 * Tests the packing of values into bytes and back. One Serialize serves three modes, and the
 * cursor decides whether the bytes are counted, written or read; the same order of fields
 * therefore holds for all of them. Strings and containers carry their length in front, and strings
 * are padded to a multiple of 4. Much of the rest feeds cut or lying bytes, which must be refused
 * without reading or writing past the end.
 */
#include <gtest/gtest.h>

#include "core/Constants.h"
#include "core/DynArray.h"
#include "core/List.h"
#include "core/PackFields.h"
#include "core/PackObj.h"
#include "core/SmartBuffer.h"

namespace {

struct Letter : PackObj {
    uint16_t kind = 3;  // so that the texts begin off the multiple of 4
    PString name = "Ragna";
    wpstring title = u"Keeper of Lanthorp";
    uint64_t instance = 0x8000000100000002;
    bool sealed = true;

    bool Serialize(PackCursor& cursor) override {
        // The && chain stops at the first field that fails, so the order here is the order of the
        // bytes.
        return PackUInt16(cursor, kind) && PackString(cursor, name) && PackWideString(cursor, title) &&
               PackUInt64(cursor, instance) && PackBool32(cursor, sealed);
    }
};

TEST(Pack, TheThreeModesAgreeToTheByte) {
    Letter sent;
    // Lengths from 0 to 5 go through every remainder of 4, and so through every amount of padding.
    for (const char* name : {"", "a", "ab", "abc", "abcd", "abcde"}) {
        sent.name = name;
        std::vector<uint8_t> bytes(sent.GetPackSize() + 8, 0xCC);
        ASSERT_EQ(sent.Pack(bytes), bytes.size() - 8);
        // The eight spare bytes show whether Pack writes further than it measured.
        EXPECT_EQ(bytes[bytes.size() - 8], 0xCC);

        Letter received;
        // A new Letter is sealed by default; without this line an unread field would look right.
        received.sealed = false;
        PackCursor cursor = PackCursor::ToUnPack(bytes);
        ASSERT_TRUE(received.Serialize(cursor));
        EXPECT_EQ(cursor.Remaining(), 8);
        EXPECT_EQ(received.name, name);
        EXPECT_EQ(received.title, sent.title);
        EXPECT_EQ(received.instance, sent.instance);
        EXPECT_TRUE(received.sealed);
    }
}

TEST(Pack, AShortBufferIsNeverOverrun) {
    const Letter letter;
    const uint32_t size = letter.GetPackSize();
    std::vector<uint8_t> whole(size);
    letter.Pack(whole);
    for (uint32_t room = 0; room < size; room++) {
        std::vector<uint8_t> exact(room);  // the address sanitizer watches its end
        // Pack gives the full size even when the room is too small, so a caller compares the
        // result with the room it had.
        EXPECT_EQ(letter.Pack(exact), size) << "counting goes on";
        Letter received;
        EXPECT_FALSE(received.UnPack(std::span(whole).first(room))) << room;
    }

    uint32_t value = 7;
    std::vector<uint8_t> three(3, 0xCC);
    PackCursor cursor = PackCursor::ToPack(three);
    PackUInt32(cursor, value);
    // The position moves on although nothing was written. That is why the single byte below is not
    // written either, though three bytes are free.
    EXPECT_EQ(cursor.Remaining(), -1);
    uint8_t small = 1;
    PackUInt8(cursor, small);
    EXPECT_EQ(three, std::vector<uint8_t>(3, 0xCC)) << "nothing is written behind a value that did not fit";
}

TEST(Pack, TextsAreScrambledAndPadded) {
    PString text("abcde");
    std::vector<uint8_t> bytes(8, 0xCC);
    PackCursor cursor = PackCursor::ToPack(bytes);
    PackString(cursor, text);
    // Each byte has its two hex digits swapped, 0x61 to 0x16, and a whole word is then combined
    // with a scramble word. The fifth letter fills no word and is only swapped, 0x65 to 0x56. Two
    // bytes of length, five letters and one of padding make 8.
    const uint32_t scrambled = 0x46362616 ^ ScrambleWords[0];  // "abcd" with its halves swapped
    std::vector<uint8_t> expected{5, 0, 0, 0, 0, 0, 0x56, 0};
    std::memcpy(&expected[2], &scrambled, 4);
    EXPECT_EQ(bytes, expected);
    EXPECT_EQ(text, "abcde");

    PString empty;
    PackCursor measure;
    PackString(measure, empty);
    // Two bytes of length and two of padding.
    EXPECT_EQ(measure.Position(), 4);
}

TEST(Pack, LongTextsHaveALongLength) {
    // Up to 65534 the length takes two bytes. From 65535 on, 0xFFFF stands there and four more
    // bytes give the length: 2 + 4 + 65535 is 65541, padded to 65544.
    for (const auto& [length, size] : {std::pair(65534u, 65536), {65535u, 65544}, {70001u, 70008}}) {
        PString text;
        std::fill_n(text.Allocate(length), length, 'x');
        PackCursor measure;
        PackString(measure, text);
        EXPECT_EQ(measure.Position(), size);

        std::vector<uint8_t> bytes(static_cast<size_t>(size));
        PackCursor writer = PackCursor::ToPack(bytes);
        PackString(writer, text);
        PString back;
        PackCursor reader = PackCursor::ToUnPack(bytes);
        EXPECT_TRUE(PackString(reader, back));
        EXPECT_EQ(back, text);
    }
}

TEST(Pack, LiesAboutLengthsAreRefused) {
    // In turn: no length, half a length, five letters promised and four there, a long length cut
    // in half, and a length of 0xFFFFFFFF, which overflows 32 bits when doubled for wide
    // characters.
    const std::vector<std::vector<uint8_t>> lies{
        {}, {1}, {5, 0, 1, 2, 3, 4}, {0xFF, 0xFF, 1, 0}, {0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 1, 2}};
    for (const auto& bytes : lies) {
        PString narrow;
        wpstring wide;
        PackCursor cursor = PackCursor::ToUnPack(bytes);
        EXPECT_FALSE(PackString(cursor, narrow));
        cursor = PackCursor::ToUnPack(bytes);
        EXPECT_FALSE(PackWideString(cursor, wide));
    }
    // Padding that is not there any more leaves nothing, and not less than nothing.
    const uint8_t noPadding[] = {1, 0, 0x16};
    // 0x16 is a scrambled 'a'. The padding byte it should have is missing, and the cursor stops at
    // the end.
    PackCursor cursor = PackCursor::ToUnPack(noPadding);
    PString text;
    EXPECT_TRUE(PackString(cursor, text));
    EXPECT_EQ(text, "a");
    EXPECT_EQ(cursor.Remaining(), 0);

    const uint32_t countOfMany[] = {0x40000000, 1, 2};
    cursor = PackCursor::ToUnPack({reinterpret_cast<const uint8_t*>(countOfMany), 12});
    uint32_t count = 0;
    // 0x40000000 times 4 is 2^32, which is 0 in 32 bits, so a product reckoned that way would
    // pass.
    EXPECT_FALSE(PackCount(cursor, count, 4));
}

TEST(Pack, FieldsFollowTheirTypes) {
    using Names = std::map<uint32_t, std::vector<PString>>;
    struct Village {
        Names names{{7, {"well", "bell"}}, {9, {}}};
        DynArray<uint16_t> heights;
        List<std::pair<PString, float>> prices;
        std::array<uint8_t, 3> colour{1, 2, 3};

        bool Serialize(PackCursor& cursor) { return PackFields(cursor, names, heights, prices, colour); }
    };
    Village sent;
    ASSERT_TRUE(sent.heights.Add(5));
    sent.prices.Append({"oil", 2.5f});
    std::vector<uint8_t> bytes(100);
    PackCursor cursor = PackCursor::ToPack(bytes);
    ASSERT_TRUE(sent.Serialize(cursor));
    bytes.resize(static_cast<size_t>(cursor.Position()));

    Village received;
    // Reading replaces what a container held, so this entry must be gone afterwards.
    received.names[8] = {"gone"};
    cursor = PackCursor::ToUnPack(bytes);
    ASSERT_TRUE(received.Serialize(cursor));
    EXPECT_EQ(cursor.Remaining(), 0);
    EXPECT_EQ(received.names, sent.names);
    EXPECT_EQ(received.heights[0], 5);
    EXPECT_EQ(received.prices.First()->value, sent.prices.First()->value);
    EXPECT_EQ(received.colour, sent.colour);
    // The last field is three plain bytes without padding, so every shorter piece must fail.
    for (size_t length = 0; length < bytes.size(); length++) {
        cursor = PackCursor::ToUnPack(std::span(bytes).first(length));
        EXPECT_FALSE(received.Serialize(cursor)) << length;
    }

    // Two entries, both with key 5 and an empty list. A repeated key is refused unless the caller
    // asks for the first to count.
    const uint32_t twice[] = {2, 5, 0, 5, 0};
    const std::span<const uint8_t> asBytes(reinterpret_cast<const uint8_t*>(twice), sizeof(twice));
    Names names;
    cursor = PackCursor::ToUnPack(asBytes);
    EXPECT_FALSE(PackField(cursor, names));
    cursor = PackCursor::ToUnPack(asBytes);
    EXPECT_TRUE(PackMap(cursor, names, RepeatedKeys::FirstCounts));
    EXPECT_EQ(names.size(), 1u);
}

TEST(SmartBuffer, PartsLieInsideTheBlock) {
    const SmartBuffer whole(std::vector<uint8_t>{1, 2, 3, 4, 5});
    // Positions count from the start of the part: 2 3 4, then 3 4. The length of 100 is cut to
    // what the part holds, and the part in between is already destroyed when the result is read.
    const SmartBuffer part = whole.Part(1, 3).Part(1, 100);
    EXPECT_EQ(part.GetSize(), 2u);
    EXPECT_EQ(part.GetData()[0], 3);
    EXPECT_EQ(whole.Part(9, 1).GetSize(), 0u);
    EXPECT_EQ(SmartBuffer().GetData(), nullptr);
}

}  // namespace
