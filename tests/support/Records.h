/*
 * Tests the Serialize method of records by packing, reading and packing again. Filled makes a
 * record with something in its members, and ExpectSound takes it through Packed and Read, whole
 * and damaged. Since the packed bytes are compared, the records themselves need no operator ==.
 */
#pragma once

// Packs records and reads them back: whole, cut short at every byte, and with every bit turned over.

#include <gtest/gtest.h>
#include <vector>

#include "core/PresentMembers.h"

using Bytes = std::vector<uint8_t>;

// Serialize runs twice: first over a cursor without a buffer, to measure, then into a buffer of
// just that size. A rest at the end means that the two runs disagree. The const_cast is needed
// because the same method also reads into the record.
template <class Record>
Bytes Packed(const Record& record) {
    PackCursor measured;
    const_cast<Record&>(record).Serialize(measured);
    Bytes bytes(static_cast<size_t>(measured.Position()));
    PackCursor cursor = PackCursor::ToPack(bytes);
    const_cast<Record&>(record).Serialize(cursor);
    EXPECT_EQ(cursor.Remaining(), 0);
    return bytes;
}

template <class Record>
bool Read(Record& record, const Bytes& bytes) {
    PackCursor cursor = PackCursor::ToUnPack(bytes);
    return record.Serialize(cursor);
}

// What is damaged is refused, or at least leaves a record that can be packed. Only the padding at its end may lack.
template <class Record>
void ExpectSound(const Record& record, const char* name) {
    const Bytes bytes = Packed(record);
    Record whole;
    ASSERT_TRUE(Read(whole, bytes)) << name;
    EXPECT_EQ(Packed(whole), bytes) << name;
    for (size_t length = 0; length < bytes.size(); length++) {
        Record part;
        const bool isRead = Read(part, Bytes(bytes.begin(), bytes.begin() + static_cast<ptrdiff_t>(length)));
        // Of 20 bytes, lengths 0 to 16 must be refused, while 17 to 19 may pass, as up to three
        // bytes can be padding.
        EXPECT_TRUE(!isRead || length + 4 > bytes.size()) << name << ", " << length << " of " << bytes.size();
    }
    for (size_t bit = 0; bit < bytes.size() * 8; bit++) {
        Bytes damaged = bytes;
        // Bit 11, for example, is in byte 1 under the mask 8.
        damaged[bit / 8] ^= static_cast<uint8_t>(1 << bit % 8);
        Record read;
        // A changed bit may well give another valid record, so being read is no failure; it must
        // then pack to the size it measures.
        if (Read(read, damaged)) Packed(read);
    }
}

// Gives every member of a record a value of its own, by the list of its members.
class Filler {
public:
    // The first branch that fits wins, so the order matters: a type that lists its members is
    // taken apart before its other traits are asked. A type that fits none is left as it was made.
    template <class T>
    void Fill(T& value) {
        if constexpr (requires { T::Members([](const char*, uint64_t, auto...) {}); }) {
            T::Members([&](const char*, uint64_t, auto member, auto...) { Fill(value.*member); });
        } else if constexpr (requires { value.BucketCount(); }) {
            for (const uint32_t key : {5u, 52u, 7u}) {  // two in one bucket of 47
                value.Insert(key, {});
                auto& filled = *value.Find(key);
                Fill(filled);
                if constexpr (requires { filled.parentId; }) {
                    // Set after Fill, which has just given both fields running numbers.
                    filled.id = key;
                    filled.parentId = 0;
                }
            }
        } else if constexpr (pack_fields::Map<T>) {
            auto& filled = value[typename T::key_type{++number}];
            Fill(filled);
        } else if constexpr (pack_fields::Vector<T>) {
            Fill(value.emplace_back());
        } else if constexpr (pack_fields::DynArray<T>) {
            ASSERT_TRUE(value.SetCount(1));
            Fill(value[0]);
        } else if constexpr (pack_fields::LinkedList<T>) {
            typename pack_fields::Element<T>::Type item{};
            Fill(item);
            value.Append(item);
        } else if constexpr (pack_fields::FixedArray<T>) {
            for (auto& each : value)
                Fill(each);
        } else if constexpr (std::is_arithmetic_v<T> || std::is_enum_v<T>) {
            // Narrow types keep what fits: a bool becomes true, and a uint8_t gets 0 from 256. An
            // enum may get a number that none of its names has.
            value = static_cast<T>(++number);
        } else if constexpr (requires { value.cellId; }) {
            value.cellId = ++number;
        } else if constexpr (requires { value.x; }) {
            value = {static_cast<float>(++number), 2, 3};
        } else if constexpr (std::same_as<T, PString>) {
            value = "text";
        } else if constexpr (std::same_as<T, wpstring>) {
            value = u"wide";
        } else if constexpr (requires { value.SetLiteral(u"literal"); }) {
            value.SetLiteral(u"literal");
        } else if constexpr (requires { value.Add({}); }) {
            value.Add({++number});
        }
    }

private:
    // Raised before use, so the first value given is 2.
    uint32_t number = 1;
};

template <class Record>
Record Filled() {
    Record record;
    Filler().Fill(record);
    return record;
}
