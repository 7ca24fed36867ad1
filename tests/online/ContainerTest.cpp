#include <cstring>
#include <gtest/gtest.h>
#include <thread>
#include <vector>

#include "online/GrowArray.h"
#include "online/OEHashTable.h"
#include "online/RingQueue.h"
#include "online/SinkHolder.h"
#include "online/SmartBuffer.h"

using namespace online;

namespace {

TEST(SmartBufferTest, GrowsByRule) {
    for (const auto& [size, capacity] :
         {std::pair(10u, 16u), {17u, 32u}, {0x40000u, 0x40000u}, {0x40001u, 0x80000u}, {0x80001u, 0xC0000u}}) {
        SmartBuffer buffer;
        ASSERT_TRUE(buffer.Resize(size));
        EXPECT_EQ(buffer.Storage()->Capacity(), capacity);
        EXPECT_EQ(buffer.Size(), size);
    }
    SmartBuffer buffer;
    EXPECT_FALSE(buffer.Resize(0xFFFFFFFF));
    EXPECT_EQ(buffer.Size(), 0u);

    // Filled piece by piece it moves a few times only.
    const std::byte* place = nullptr;
    int moves = 0;
    for (uint32_t size = 0; size < 0x2000000; size += 0x10000) {
        ASSERT_TRUE(buffer.Resize(size + 1));
        moves += std::exchange(place, buffer.Data()) != buffer.Data();
    }
    EXPECT_LT(moves, 20);
}

TEST(SmartBufferTest, ViewsShareBytesAndStayInside) {
    SmartBuffer buffer;
    ASSERT_TRUE(buffer.Resize(10));
    memcpy(buffer.Data(), "0123456789", 10);
    const SmartBuffer middle = buffer.Slice(3, 4);
    EXPECT_EQ(middle.Data(), buffer.Data() + 3);
    EXPECT_EQ(middle.Storage()->Owners(), 2);
    const struct {
        SmartBuffer view;
        const char* bytes;
    } cases[] = {
        {middle.Slice(2, 100), "56"}, {middle.Tail(1), "456"}, {middle.Slice(100, 4), ""}, {middle.Tail(5), ""}};
    for (const auto& [view, bytes] : cases) {
        EXPECT_EQ(std::string_view(reinterpret_cast<const char*>(view.Data()), view.Size()), bytes);
    }
    const SmartBuffer copy = middle.Clone();
    buffer.Data()[3] = std::byte{'x'};
    EXPECT_EQ(copy.Data()[0], std::byte{'3'});
    EXPECT_EQ(middle.Data()[0], std::byte{'x'});
}

TEST(SmartBufferTest, ForeignBytesAreLeftAlone) {
    char foreign[] = "foreign";
    SmartBuffer buffer = SmartBuffer::WrapExternal(foreign, 7);
    EXPECT_FALSE(buffer.IsGrowable());
    ASSERT_TRUE(buffer.Resize(20));
    buffer.Data()[0] = std::byte{'F'};
    EXPECT_STREQ(foreign, "foreign");
    EXPECT_EQ(buffer.Data()[6], std::byte{'n'});
}

TEST(GrowArrayTest, GrowsByRuleAndKeepsOrder) {
    for (const auto& [count, capacity] : {std::pair(1u, 8u), {9u, 16u}, {16384u, 16384u}, {20000u, 32768u}}) {
        EXPECT_EQ(GrowArray<int>::CapacityFor(count), capacity);
    }
    GrowArray<PSString> texts;
    for (const char* text : {"b", "d", "e"})
        EXPECT_TRUE(texts.Add(text));
    EXPECT_TRUE(texts.Insert(0, "a"));
    EXPECT_TRUE(texts.Insert(2, texts[1]));
    EXPECT_FALSE(texts.Insert(9, "x"));
    texts.RemoveAt(1);
    texts.RemoveAt(9);
    PSString all;
    for (const PSString& text : texts)
        all.Append(text);
    EXPECT_EQ(all, "abde");
}

struct Number : OEHashNode<Number, uint32_t> {
    using OEHashNode::OEHashNode;
};
struct Named : OEHashNode<Named, PSString> {
    using OEHashNode::OEHashNode;
};

TEST(OEHashTableTest, GrowsAlongThePrimes) {
    using Table = OEHashTable<Number, uint32_t>;
    EXPECT_EQ(Table(16).BucketCount(), 23u);

    Table table;
    std::vector<std::unique_ptr<Number>> numbers;
    for (uint32_t i = 0; i < 1000; i++) {
        numbers.push_back(std::make_unique<Number>(i * 11));
        ASSERT_TRUE(table.Insert(numbers.back().get()));
        ASSERT_TRUE(i > 24 || table.BucketCount() == (i < 24 ? 11u : 23u));
    }
    Number twin(11);
    EXPECT_FALSE(table.Insert(&twin));
    EXPECT_EQ(table.BucketCount(), 761u);
    for (uint32_t i = 0; i < 1000; i += 2)
        EXPECT_EQ(table.Remove(i * 11), numbers[i].get());
    EXPECT_EQ(table.Remove(0), nullptr);
    uint32_t expected = 1;
    for (const Number* each = table.First(); each; each = each->next, expected += 2) {
        ASSERT_EQ(each->key, expected * 11);
        ASSERT_EQ(table.Find(each->key), each);
    }
    EXPECT_EQ(table.Count(), 500u);
}

TEST(OEHashTableTest, KeepsTheOrderThatItIsGiven) {
    OEHashTable<Named, PSString> table;
    Named first("first"), second("second"), third("third");
    ASSERT_TRUE(table.Insert(&third));
    ASSERT_TRUE(table.Insert(&first, &third));
    ASSERT_TRUE(table.Insert(&second, &third));
    PSString order;
    table.Clear([&order](const Named* each) { order.Append(each->key); });
    EXPECT_EQ(order, "firstsecondthird");
    EXPECT_EQ(table.Find("first"), nullptr);
}

TEST(RingQueueTest, WhatFindsNoRoomWaits) {
    RingQueue<int> queue(5);
    int next = 0, popped;
    for (int i = 1; i <= 7; i++)
        EXPECT_TRUE(queue.Push(i));
    EXPECT_EQ(queue.OverflowCount(), 3u);
    for (int i = 0; i < 2; i++) {
        ASSERT_TRUE(queue.Pop(popped));
        EXPECT_EQ(popped, ++next);
    }
    EXPECT_TRUE(queue.Push(8));
    EXPECT_EQ(queue.OverflowCount(), 2u);
    while (queue.Pop(popped))
        EXPECT_EQ(popped, ++next);
    EXPECT_EQ(next, 8);

    RingQueue<PSString> withoutRing(1);
    EXPECT_TRUE(withoutRing.Push("only"));
    PSString text;
    EXPECT_TRUE(withoutRing.Pop(text));
    EXPECT_EQ(text, "only");
    EXPECT_TRUE(withoutRing.Push("left"));
}

TEST(RingQueueTest, TwoThreadsKeepTheOrder) {
    constexpr int Count = 100'000;
    for (uint32_t slots : {1u, 3u, 64u}) {
        RingQueue<int> queue(slots);
        std::thread producer([&queue] {
            for (int i = 0; i < Count; i++)
                ASSERT_TRUE(queue.Push(i));
        });
        for (int expected = 0, popped; expected < Count;) {
            if (!queue.Pop(popped)) continue;
            if (popped != expected++) {
                ADD_FAILURE() << popped << " came instead of " << expected - 1;
                break;
            }
        }
        producer.join();
    }
}

struct Client {
    virtual ~Client() = default;
    virtual Result Get(int number) { return number; }
    virtual bool IsReady() { return true; }
};

TEST(SinkHolderTest, AMissingSinkFails) {
    const SinkHolder<Client> missing, held(std::make_unique<Client>());
    EXPECT_EQ(missing.Call(&Client::Get, 5), Failure);
    EXPECT_FALSE(missing.Call(&Client::IsReady));
    EXPECT_EQ(held.Call(&Client::Get, 5), 5u);
    EXPECT_TRUE(held.Call(&Client::IsReady));
}

}  // namespace
