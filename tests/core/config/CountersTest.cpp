/*
 * Covers counters found by name, stopwatches kept in a table under a number, typed totals and
 * packed text records. The counter registry and the table are reached through static calls and
 * hold on to what they are given, hence the Shutdown and Unregister at the ends of their tests.
 * FakeTime moves the clock by hand, which makes the measured total exact.
 */
#include <bit>
#include <gtest/gtest.h>

#include "core/config/PerfCounter.h"
#include "core/config/TextRecords.h"
#include "core/config/TimedObjectTable.h"
#include "tests/core/FakeTime.h"

namespace {

struct Counter final : PerfCounter {
    Counter(uint32_t kind, const char16_t* name, int64_t start) : PerfCounter(kind, name, u"", 9), value(start) {}
    int64_t GetValue() const override { return value; }
    int64_t value;
};

TEST(PerfCounter, IsFoundByItsName) {
    const auto sent = MakeRef<Counter>(2, u"Bytes sent", 5);
    // The name is taken, so twin is not registered; nor is nameless. That leaves two.
    const auto twin = MakeRef<Counter>(0, u"Bytes sent", 6);
    const auto frames = MakeRef<Counter>(7, u"Frames", 7);
    const auto nameless = MakeRef<Counter>(0, u"", 8);
    EXPECT_TRUE(sent->AddText(7, u"Bytes gesendet", u""));
    EXPECT_FALSE(sent->AddText(7, u"again", u""));
    EXPECT_EQ(CounterRegistry::GetCount(), 2u);
    EXPECT_EQ(CounterRegistry::Find(u"Bytes gesendet", 7), RefHandle<PerfCounter>(sent));
    // A name counts only together with the number it was added under, here 7.
    EXPECT_FALSE(CounterRegistry::Find(u"Bytes gesendet", 9));

    // One place more than there are counters: the rest is filled with defaults, not left as it
    // was.
    PerfCounterType types[3];
    int64_t values[3];
    CounterRegistry::SnapshotTypes(types);
    CounterRegistry::SnapshotValues(values);
    EXPECT_EQ(std::vector(types, types + 3),
              (std::vector{PerfCounterType::Rate, PerfCounterType::Total, PerfCounterType()}));
    EXPECT_EQ(std::vector(values, values + 3), (std::vector<int64_t>{5, 7, 0}));
    CounterRegistry::Shutdown();
    EXPECT_EQ(sent->References(), 1);
}

TEST(TimedObjectTable, TimesTheOutermostPair) {
    constexpr uint32_t Absent = 1, Search = 2030;
    EXPECT_EQ(TimedObjectTable::GetNesting(Absent), -1);
    EXPECT_EQ(TimedObjectTable::Stop(Absent), 0u);

    FakeTime time;
    auto stopwatch = std::make_unique<TimedValue>(0x40000005);
    // The table takes over the stopwatch, so this reference is good only until Unregister.
    const TimedValue& search = *stopwatch;
    TimedObjectTable::Register(Search, std::move(stopwatch));
    TimedObjectTable::Start(Search);
    time.Pass(125);
    // The inner pair only raises and lowers the nesting; the time runs on from the first Start:
    // (125 + 125) * 1000 = 250000.
    TimedObjectTable::Start(Search);
    TimedObjectTable::Stop(Search);
    EXPECT_EQ(TimedObjectTable::GetNesting(Search), 1);
    time.Pass(125);
    TimedObjectTable::Stop(Search);
    EXPECT_EQ(search.Total(), 250000);
    TimedObjectTable::Unregister(Search);
}

TEST(TimedValue, AddsNumbersByTheirWidth) {
    // The kind decides how many low bits of raw are taken, with their sign: 0xFF adds -1 to 10,
    // 0xFFFE adds -2. With the last kind the total stays 0 after both Set and Add.
    const struct {
        uint32_t kind;
        uint64_t raw;
        int64_t total;
    } cases[] = {
        {0x40000012, 0xFF, 9},       {0x40000019, 0xFFFE, 8},
        {0x40000010, 0xFFFFFFFD, 7}, {0x4000000F, 1ull << 40, (1ll << 40) + 10},
        {0x40000001, 5, 0},
    };
    for (const auto& [kind, raw, total] : cases) {
        TimedValue value(kind);
        value.Set(10);
        value.Add(raw);
        EXPECT_EQ(value.Total(), total) << std::hex << kind;
    }
}

TEST(TextRecords, ReplaceWhatTheMapHeld) {
    WideTextRecordMap sent, received;
    WideTextRecordGroup& group = sent.groups[u"b"];
    group.name = u"group";
    group.records.resize(2);
    group.records[1].text = u"second";
    group.pairRecords.resize(1);
    group.pairRecords[0].texts[1] = u"pair";
    sent.groups[u"a"];
    received.groups[u"old"];
    std::vector<uint8_t> bytes(sent.GetPackSize());
    sent.Pack(bytes);
    ASSERT_TRUE(received.UnPack(bytes));
    ASSERT_EQ(received.groups.size(), 2u);
    EXPECT_EQ(received.groups[u"b"].records[1].text, u"second");
    EXPECT_EQ(received.groups[u"b"].pairRecords[0].texts[1], u"pair");
    // Every cut at a multiple of four must be refused, the empty buffer included.
    for (size_t length = 0; length < bytes.size(); length += 4)
        EXPECT_FALSE(received.UnPack(std::span(bytes).first(length))) << length;
}

}  // namespace
