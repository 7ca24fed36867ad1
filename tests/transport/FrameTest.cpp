// What every packet must keep to, whoever speaks. Bytes are written out by hand.

#include <cstring>
#include <gtest/gtest.h>

#include "transport/ClientSocket.h"
#include "transport/PartialMessage.h"
#include "transport/ReceivedPacket.h"
#include "transport/ReceivedSequences.h"

using namespace transport;

namespace {

// Fragments of two bytes: their size, and the data.
constexpr Dialect Speech(Speaker speaker) {
    // The head is one byte that holds the size of the data, so {2, 8, 8} is one fragment.
    // `bytes[0]` is read unchecked, which means that the caller must have at least one byte left.
    return {speaker, 3,    1, true,
            false,   true, 0, [](std::span<const uint8_t> bytes) { return FragmentSize{1, bytes[0]}; }};
}

// Lays header and body into the packet's own room as if they had arrived, tells it their joint
// length and lets it split itself. The sequence is 5 unless a test says otherwise, because 0 would
// be a fault of its own.
PacketFault Judge(Speaker speaker, uint32_t flags, std::vector<uint8_t> body, uint32_t sequence = 5) {
    const auto packet = std::make_unique<ReceivedPacket>();
    PacketHeader header;
    header.sequence = sequence;
    header.flags = flags;
    std::memcpy(packet->Room().data(), &header, sizeof(header));
    std::ranges::copy(body, packet->Room().begin() + sizeof(header));
    EXPECT_TRUE(packet->Received(sizeof(header) + body.size(), {}));
    const Dialect dialect = Speech(speaker);
    return packet->Split(dialect);
}

// Count and words are given apart so that a list can claim more than it has: ListOf(114, 114)
// takes 4 + 456 = 460 bytes, ListOf(114, 113) only 456.
std::vector<uint8_t> ListOf(uint8_t count, size_t numbers) {
    std::vector<uint8_t> body(4 + 4 * numbers);
    body[0] = count;
    return body;
}

TEST(Packet, HoldsWhatItsFlagsSay) {
    using enum PacketFault;
    using Bytes = std::vector<uint8_t>;
    constexpr uint32_t S = packet_flag::Sequenced, F = packet_flag::Fragments;
    // The same bytes are judged for both speakers, since the verdict may turn on who speaks:
    // behind S | 0x100 the game has to send eight bytes, and online four.
    const struct {
        const char* what;
        uint32_t flags;
        Bytes body;
        PacketFault game, online;
    } cases[] = {
        {"nothing", 0, {}, None, None},
        {"RecipientRole", S | 0x100, Bytes(8), None, ExtraData},
        {"a shorter one", S | 0x100, Bytes(4), BadHeader, None},
        {"one that is cut", S | 0x100, Bytes(3), BadHeader, BadHeader},
        {"one without its number", 0x100, Bytes(8), BadSequenceInfo, ExtraData},
        {"BareNotice", 0x400, {}, None, BadHeader},
        {"an unknown kind", 0x800000, {}, BadHeader, BadHeader},
        {"another", 0x10000000, {}, BadHeader, BadHeader},
        {"the longest request", 0x1000, ListOf(114, 114), None, None},
        {"a longer one", 0x1000, ListOf(115, 115), BadHeader, BadHeader},
        {"one that is cut", 0x1000, ListOf(114, 113), BadHeader, BadHeader},
        {"AckSequence with a number of its own", S | 0x4000, Bytes(4), BadSequenceInfo, BadSequenceInfo},
        {"ConnectResponse", 0x40000, Bytes(32), None, None},
        {"one in company", 0x44000, Bytes(36), NotAlone, NotAlone},
        {"one with a fragment", S | F | 0x40000, Bytes(33), NotAlone, NotAlone},
        {"LoginRequest", 0x10000, {2, 0, 'a', 'b', 1, 0, 0, 0, 'x'}, None, BadHeader},
        {"one in the other form", 0x10000, {2, 'a', 'b', 1, 0, 0, 0, 'x'}, BadHeader, None},
        {"one that claims too much", 0x10000, {0, 0, 0, 0, 255, 255, 255, 255}, BadHeader, BadHeader},
        {"fragments", S | F, {1, 9, 0, 2, 8, 8}, None, None},
        {"too many", S | F, {0, 0, 0, 0}, BadFragment, BadFragment},
        {"one that is cut", S | F, {2, 9}, BadFragment, BadFragment},
        {"fragments without a flag", 0, {1, 9}, ExtraData, ExtraData},
    };
    for (const auto& each : cases) {
        EXPECT_EQ(Judge(Speaker::Game, each.flags, each.body), each.game) << each.what;
        EXPECT_EQ(Judge(Speaker::Online, each.flags, each.body), each.online) << each.what;
    }
    EXPECT_EQ(Judge(Speaker::Game, S | 0x100, Bytes(8), 0), BadSequenceInfo) << "0 is no number";
    EXPECT_FALSE(std::make_unique<ReceivedPacket>()->Received(19, {}));
}

// The keys that a sender draws for its numbers, and what the receiver makes of packets that come in any order.
TEST(ReceivedSequences, KeepEachNumbersKey) {
    using enum ReceivedSequences::Outlook;
    // The second start lets the eight numbers run over the end of 32 bits, where a plain
    // comparison no longer tells which one is newer.
    for (const uint32_t first : {1u, 0xFFFFFFFD}) {
        IsaacGenerator sender(9);
        uint32_t number = first;
        std::vector<std::pair<uint32_t, uint32_t>> sent;
        for (int i = 0; i < 8; i++)
            sent.emplace_back(number = NextSequence(number), sender.Next());
        ReceivedSequences received;
        received.Start(9, first);
        // Looks at a packet and accepts it only when it is sound. The key is compared for a
        // welcome packet alone; for others the outlook is all that is tested.
        const auto take = [&](size_t index, bool isSound = true) {
            uint32_t key = 0;
            const auto outlook = received.Look(sent[index].first, true, key);
            if (outlook != Welcome) return outlook;
            EXPECT_EQ(key, sent[index].second) << index;
            if (isSound) received.Accept(sent[index].first, true);
            return outlook;
        };
        // Number 7 comes first, so the keys of those before it are passed over and must still be
        // there when 3 and 0 are looked at.
        for (const size_t damaged : {7, 3, 0})
            EXPECT_EQ(take(damaged, false), Welcome);
        EXPECT_EQ(received.MissingCount(), 0u) << "looking changes nothing";
        for (const size_t index : {0, 4, 2, 1, 5})
            EXPECT_EQ(take(index), Welcome);
        for (const size_t index : {0, 4, 2})
            EXPECT_EQ(take(index), Duplicate);

        // One without a number tells how far its sender came.
        uint32_t key = 1;
        EXPECT_EQ(received.Look(sent[6].first, false, key), Welcome);
        EXPECT_EQ(key, 0u);
        // So far 3 is the only gap. Accepting 6 without its key tells that the sender has come
        // that far, so 6 itself is now missing too.
        received.Accept(sent[6].first, false);
        uint32_t missing[4];
        ASSERT_EQ(received.ListMissing(missing), 2u);
        EXPECT_EQ(missing[0], sent[3].first);
        EXPECT_EQ(missing[1], sent[6].first);
        received.GiveUp(sent[3].first);
        EXPECT_EQ(take(3), Duplicate);
        EXPECT_EQ(take(6), Welcome);
        EXPECT_EQ(take(7), Welcome);

        // The border lies at 0x8000 beyond the newest number: one step less is still taken.
        EXPECT_EQ(received.Look(received.Newest() + 0x8000, true, key), Implausible);
        EXPECT_EQ(received.Look(received.Newest() + 0x7FFF, true, key), Welcome);
    }
}

TEST(PartialMessage, TakesEachFragmentOnce) {
    PartialMessage message(40'000, 4);
    const std::vector<uint8_t> bytes{1, 2, 3, 4};
    EXPECT_TRUE(message.Add(39'999, 40'000, std::span(bytes).first(1)));
    EXPECT_FALSE(message.Add(39'999, 40'000, std::span(bytes).first(1))) << "again";
    EXPECT_FALSE(message.Add(0, 40'001, bytes)) << "of another count";
    EXPECT_FALSE(message.Add(0, 40'000, std::span(bytes).first(3))) << "too short";
    EXPECT_FALSE(message.Add(40'000, 40'000, bytes));
    for (uint32_t i = 0; i < 39'999; i++)
        ASSERT_TRUE(message.Add(39'998 - i, 40'000, bytes));
    ASSERT_TRUE(message.IsComplete());
    const std::vector<uint8_t> whole = message.Take();
    // 39,999 full fragments and one byte make 159,997 bytes. The last is the 1 of the short
    // fragment, which came first, and the 4 before it ends the fragment in front.
    ASSERT_EQ(whole.size(), 39'999u * 4 + 1);
    EXPECT_EQ(whole.back(), 1);
    EXPECT_EQ(whole[whole.size() - 2], 4);
    EXPECT_FALSE(PartialMessage(0, 4).Add(0, 0, {}));
}

TEST(ClientSocket, ReadsAddressesAsPlayersWriteThem) {
    platform::SocketAddress server;
    // Without a port the first default counts, port 0 stands for the second, and 0x7D0 is
    // hexadecimal for 2000. What follows the comma does not matter.
    for (const auto& [text, port] :
         {std::pair("127.0.0.1", 7000), {"127.0.0.1:0", 7304}, {"127.0.0.1:0x7D0,b:3", 2000}}) {
        EXPECT_EQ(FindServer(text, 7000, 7304, server), SocketFault::None) << text;
        EXPECT_EQ(server, (platform::SocketAddress{platform::LocalHost, static_cast<uint16_t>(port)})) << text;
    }
    EXPECT_EQ(FindServer("", 1, 1, server), SocketFault::BadServerAddress);

    for (const char* text : {"10.1.0.0/16", "10.1.0.0/255.255.0.0"}) {
        const auto mask = ParseAddressMask(text);
        ASSERT_TRUE(mask) << text;
        EXPECT_TRUE(mask->Matches(0x0A01FFFF));
        EXPECT_FALSE(mask->Matches(0x0A020000));
    }
    for (const char* text : {"10.1.0.0/33", "10.1.0.0", "10.1/16", "10.1.0.256/16", "10.1.0.0.0/16", "a.b.c.d/1", ""})
        EXPECT_FALSE(ParseAddressMask(text)) << text;
    EXPECT_TRUE(ParseAddressMask("0.0.0.0/0")->Matches(5));
    EXPECT_EQ(ParseDottedQuad("10.1"), 0x0A010000u);

    std::vector<uint16_t> tried;
    // Refusing each port makes the search try all it has. The first is 1000 + 256; of the 256
    // ports with the same low byte, 232, 488, 744 and 1000 lie below 1024, which leaves 252.
    EXPECT_FALSE(SearchPort(1000, [&](uint16_t port) { return tried.push_back(port), false; }));
    EXPECT_EQ(tried.front(), 1256);
    EXPECT_EQ(tried.size(), 252u) << "neither the first nor one below 1024";
}

}  // namespace
