// Strings beside std::string, hash tables beside std::unordered_map, packing beside memcpy of the same bytes.

#include <cstring>
#include <string>
#include <thread>
#include <unordered_map>
#include <vector>

#include "bench/Bench.h"
#include "core/HashTable.h"
#include "core/PString.h"
#include "core/PackObj.h"
#include "platform/Thread.h"

namespace {

// Times the program's own strings, hash tables and packing against the standard library, each
// comparison handing bench::Compare two closures that do the same work. Templates run one body
// over both types where their interfaces allow it. This constant sets the amount of work, and the
// heavier loops divide it by what a single pass does. Inputs such as name lists and key sequences
// are prepared outside the timed closures. The string copies without a second thread have to run
// before that thread is started.
constexpr int Rounds = 2'000'000;

// Lists of names, copied as a whole.
template <class String>
void CopyStrings(const std::vector<String>& texts) {
    // Rounds counts strings, not lists: 1,000 names are copied 2,000 times. An empty list would
    // divide by zero.
    for (size_t i = 0; i < Rounds / texts.size(); i++) {
        // The copy dies at the end of each pass, so releasing the strings is timed too.
        const std::vector<String> copies(texts);
        bench::Keep(copies);
    }
}

// The numbers 0 to 999 add one to three characters: "ID_Key" gives names of 7 to 9. Both types are
// built from a C string.
template <class String>
std::vector<String> Names(const char* beginning) {
    std::vector<String> names;
    for (int i = 0; i < 1000; i++)
        names.emplace_back((beginning + std::to_string(i)).c_str());
    return names;
}

template <class String>
void AppendStrings() {
    const String piece("landblock ");
    // 20,000 texts of 100 appends each make 2,000,000 appends. A text starts empty and ends at
    // 1,000 characters, so its growth is part of the time.
    for (int i = 0; i < Rounds / 100; i++) {
        String text;
        for (int j = 0; j < 100; j++) {
            // Decided at compile time, so each type needs to have only the operation in its own
            // branch.
            if constexpr (std::is_same_v<String, PString>) {
                text.AppendString(piece);
            } else {
                text += piece;
            }
        }
        bench::Keep(text);
    }
}

void Strings() {
    const auto copy = [](const char* name, const char* beginning) {
        const auto ours = Names<PString>(beginning);
        const auto theirs = Names<std::string>(beginning);
        bench::Compare(
            name, [&] { CopyStrings(ours); }, [&] { CopyStrings(theirs); });
    };
    // Common implementations of std::string keep a text as short as the 9 characters below inside
    // the object, but must allocate for 30.
    copy("string copy, 30 characters", "portal/textures/cellar_wall_");
    copy("string copy, 9 characters", "ID_Key");
    bench::Compare("string append", AppendStrings<PString>, AppendStrings<std::string>);

    // With a second thread in the process owners are counted by interlocked operations.
    platform::WaitEvent finished;
    // The thread does no work; that it exists is the point. It uses the event by reference, so the
    // event is declared first and outlives it.
    std::thread other([&] { finished.Wait(); });
    copy("string copy beside a thread, 30 characters", "portal/textures/cellar_wall_");
    copy("string copy beside a thread, 9 characters", "ID_Key");
    // Must precede the join, which would otherwise wait forever.
    finished.Set();
    other.join();
}

void Tables() {
    constexpr uint32_t Entries = 20'000;  // a large cache of the client
    std::vector<uint32_t> keys(Entries);
    uint32_t key = 1;
    // The multiplier is one more than a multiple of 4 and the addend is odd, so the sequence
    // modulo 2^32 repeats only after 2^32 steps and the keys are all distinct. The first is
    // 1015568748.
    for (uint32_t& each : keys)
        each = key = key * 1664525 + 1013904223;

    const auto fillOurs = [&](HashTable<uint32_t, uint32_t>& table) {
        for (const uint32_t each : keys) {
            // Growing is a separate call for our table and is timed with the insertion;
            // unordered_map does it within emplace.
            table.Insert(each, each);
            table.GrowIfCrowded();
        }
    };
    bench::Compare(
        "table insert",
        [&] {
            HashTable<uint32_t, uint32_t> table;
            fillOurs(table);
        },
        [&] {
            std::unordered_map<uint32_t, uint32_t> table;
            for (const uint32_t each : keys)
                table.emplace(each, each);
        });

    HashTable<uint32_t, uint32_t> ours;
    fillOurs(ours);
    const std::unordered_map<uint32_t, uint32_t> theirs = [&] {
        std::unordered_map<uint32_t, uint32_t> table;
        for (const uint32_t each : keys)
            table.emplace(each, each);
        return table;
    }();
    // In another order than that of insertion, half of the keys absent.
    bench::Compare(
        "table find",
        [&] {
            // 7919 has no factor in common with 20,000, so each index comes up once. Positions run
            // 0, 7919, 15838, 3757, and every odd i asks for the key plus one.
            for (uint32_t i = 0; i < Entries; i++)
                bench::Keep(ours.Find(keys[i * 7919ull % Entries] + (i & 1)));
        },
        [&] {
            for (uint32_t i = 0; i < Entries; i++)
                bench::Keep(theirs.find(keys[i * 7919ull % Entries] + (i & 1)));
        });
}

// What a game object has: eleven tables, of which a few hold a few entries.
template <class Table, class Insert>
void MakeObjects(Insert&& insert) {
    for (int i = 0; i < Rounds / 100; i++) {
        Table tables[11];
        // Tables 0 and 1 get three entries each, the first one 0, 15838 and 31676. The other nine
        // stay empty, so mostly construction and destruction are measured.
        for (uint32_t key = 0; key < 6; key++)
            insert(tables[key % 2], key * 7919);
        bench::Keep(tables);
    }
}

void SmallTables() {
    using Ours = HashTable<uint32_t, uint32_t>;
    using Theirs = std::unordered_map<uint32_t, uint32_t>;
    bench::Compare(
        "eleven small tables", [] { MakeObjects<Ours>([](Ours& table, uint32_t key) { table.Insert(key, key); }); },
        [] { MakeObjects<Theirs>([](Theirs& table, uint32_t key) { table.emplace(key, key); }); });
}

struct MoveRecord final : PackObj {
    uint32_t cell = 0x12340101;
    float origin[3] = {1, 2, 3};
    float rotation[4] = {1, 0, 0, 0};
    uint64_t instance = 0x8000000012345678;
    uint32_t flags = 7;
    uint16_t stamps[2] = {3, 4};
    float speed = 2.5f;

    // The order of the calls is the order of the fields in the packed bytes, and the first failure
    // ends the chain.
    bool Serialize(PackCursor& cursor) override {
        return PackUInt32(cursor, cell) && PackRaw(cursor, origin) && PackQuad(cursor, rotation) &&
               PackUInt64(cursor, instance) && PackUInt32(cursor, flags) && PackUInt16(cursor, stamps[0]) &&
               PackUInt16(cursor, stamps[1]) && PackUInt32(cursor, speed);
    }
};

void Packing() {
    MoveRecord record;
    std::vector<uint8_t> buffer(record.GetPackSize() * 1000);
    const size_t size = record.GetPackSize();
    std::vector<uint8_t> bytes(size);
    record.Pack(bytes);
    bench::Compare(
        "packing a record",
        [&] {
            for (int i = 0; i < Rounds; i++) {
                bench::Keep(record);
                // The records go round 1,000 slots, so record 1,234 overwrites slot 234 and the
                // buffer is never overrun. The memcpy below takes the same slots.
                record.Pack({buffer.data() + static_cast<size_t>(i) % 1000 * size, size});
                bench::Keep(buffer.data());
            }
        },
        [&] {
            for (int i = 0; i < Rounds; i++) {
                bench::Keep(bytes.data());
                std::memcpy(buffer.data() + static_cast<size_t>(i) % 1000 * size, bytes.data(), size);
                bench::Keep(buffer.data());
            }
        });
}

}  // namespace

int main() {
    Strings();
    Tables();
    SmallTables();
    Packing();
}
