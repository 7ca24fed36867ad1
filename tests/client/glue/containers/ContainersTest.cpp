// The containers of scripts: each walked, copied and packed; their order and their iterators beside plain models.

#include <cstring>
#include <list>
#include <map>
#include <random>

#include "client/script/OrnObjectGraph.h"
#include "tests/client/glue/Natives.h"

namespace {

// The tests read a type by its name: the first letter tells the kind of key or element, the second
// that of the value, and the ending tells which function adds an entry. Entries are compared as
// text, so copies whose objects have other handles still count as equal.
class Containers : public testing::Test {
protected:
    // Every entry by the container's own iterator: "key=value", as far as it has them.
    std::vector<std::string> Walk(const std::string& type, OrnHandle container) {
        std::vector<std::string> entries;
        // Types without Begin are read by index. For the others, Next moves the iterator in place
        // until it equals the end.
        if (!Natives::Has(type, "Begin")) {
            for (uint64_t i = 0; i < natives.Call(type, "Count", container).value; i++)
                entries.push_back(Show(type, "At", natives.Call(type, "At", container, i).value));
            return entries;
        }
        const OrnHandle at = natives.Call(type, "Begin", container).Handle();
        const OrnHandle end = natives.Call(type, "End", container).Handle();
        for (; natives.Call(type + "Iter", "Equals", at, end) == 0; natives.Call(type + "Iter", "Next", at))
            entries.push_back(Entry(type + "Iter", at));
        return entries;
    }
    std::string Entry(const std::string& type, OrnHandle iterator) {
        std::string entry;
        for (const char* const part : {"Key", "Value"}) {
            // A part that the iterator lacks is left out: key 5 with value 1 gives "=5=1", a
            // list's 5 gives "=5".
            if (Natives::Has(type, part)) entry += "=" + Show(type, part, natives.Call(type, part, iterator).value);
        }
        return entry;
    }
    std::string Show(const std::string& type, const std::string& function, uint64_t value) {
        uint32_t id = 0;
        const NativeMethod* const method = ScriptDeclarations::FindNative(type, function, id);
        // The function's declared result decides whether value is a handle, shown by its text, or
        // a number.
        const bool isObject = method->function.result.kind == NativeValue::Object;
        return isObject ? natives.TextOf(static_cast<OrnHandle>(value)) : std::to_string(value);
    }

    // What the kind of a type's letter takes as its i-th value.
    uint64_t Value(char kind, int i) {
        if (kind == 'A') return static_cast<uint64_t>(i);
        // The index sits in the upper half above a constant 5, so a container that kept 32 bits
        // would confuse the values: 1 gives 0x200000005.
        if (kind == 'L') return static_cast<uint64_t>(i) << 33 | 5;
        // Two letters keep the texts apart: 1 gives "object ba" and 27 gives "object bb". The same
        // i gives an equal text in a new object.
        return static_cast<uint64_t>(natives.NewText(u"object " +
                                                     std::u16string(1, static_cast<char16_t>(u'a' + i % 26)) +
                                                     std::u16string(1, static_cast<char16_t>(u'a' + i / 26))));
    }
    void Fill(const std::string& type, OrnHandle container, int count) {
        const bool hasKey = !type.ends_with("List") && !type.ends_with("Array") && !type.ends_with("Set");
        const char* const add = type.ends_with("List") ? "PushBack" : type.ends_with("Array") ? "Add" : "Insert";
        for (int i = 0; i < count; i++) {
            // 7 and 100 share no factor, so 100 rounds meet each key from 0 to 99 once and later
            // rounds repeat them: 0 and 100 both give key 0.
            const int key = i * 7 % 100;
            if (hasKey) {
                natives.Call(type, add, container, Value(type[0], key), Value(type[1], i));
            } else {
                natives.Call(type, add, container, Value(type[0], key));
            }
        }
    }

    Natives natives;
};

TEST_F(Containers, AreWalkedCopiedAndPacked) {
    // What natives makes is pinned, so collecting must not cost an entry; a lost text would show
    // as "(none)".
    natives.Objects().SetCollectAlways(true);
    int known = 0;
    for (const GlueTypeRow* row = GlueTypeRow::Newest(); row; row = row->next) {
        const std::string type = row->name;
        const bool isWalked = Natives::Has(type, "Begin");
        if (!isWalked && !type.ends_with("Array")) continue;
        SCOPED_TRACE(type);
        known++;
        const OrnHandle container = natives.New(type);
        EXPECT_TRUE(Walk(type, container).empty());
        Fill(type, container, 250);
        const std::vector<std::string> entries = Walk(type, container);
        // A container that refuses repeated keys may end with 100 entries, one that takes them
        // with 250.
        EXPECT_GE(entries.size(), 100u);

        GlueModule& glue = natives.Machine().Glue();
        void* const native = glue.CopyConstruct(row->id, natives.Objects().EntryObject(container)->native);
        const OrnHandle copy = natives.Keep(natives.Objects().AddObject(row->id, native));
        std::vector<std::string> copied = Walk(type, copy);
        const bool isMulti = type.find("Multi") != std::string::npos;
        // A copied plain hash may walk in another order and is held to the same entries; the other
        // types must keep their order too.
        if (isMulti || type.find("Hash") == std::string::npos) {
            EXPECT_EQ(copied, entries);
        }
        EXPECT_TRUE(std::ranges::is_permutation(copied, entries));

        // With an iterator at its third entry, one at its end, and one of its own that is at no entry.
        const OrnHandle all = natives.New("RList");
        natives.Call("RList", "PushBack", all, container);
        OrnHandle third = NullHandle;
        if (isWalked) {
            third = natives.Call(type, "Begin", container).Handle();
            natives.Call(type + "Iter", "Next", third);
            natives.Call(type + "Iter", "Next", third);
            natives.Call("RList", "PushBack", all, third);
            natives.Call("RList", "PushBack", all, natives.Call(type, "End", container).Handle());
            natives.Call("RList", "PushBack", all, natives.New(type + "Iter"));
        }
        const OrnHandle twin = natives.Keep(CopyGraph(natives.Objects(), all));
        ASSERT_NE(twin, NullHandle);
        const auto part = [&](int index) {
            // GetAt writes the entry to its last argument, so the handle is in out.
            return static_cast<OrnHandle>(natives.Call("RList", "GetAt", twin, index, Out()).out);
        };
        const std::vector<std::string> read = Walk(type, part(0));
        // The other way round than with CopyConstruct: here a plain hash must keep its order,
        // while a multi hash need only have the same entries.
        if (type.find("MultiHash") == std::string::npos) {
            EXPECT_EQ(read, entries);
        }
        EXPECT_TRUE(std::ranges::is_permutation(read, entries));
        if (!isWalked) continue;
        EXPECT_EQ(Entry(type + "Iter", part(1)), Entry(type + "Iter", third));
        // The end is asked of the twin's container, so equality shows that the copied iterator is
        // tied to the twin.
        const OrnHandle end = natives.Call(type, "End", part(0)).Handle();
        EXPECT_EQ(natives.Call(type + "Iter", "Equals", part(2), end), 1u);
        EXPECT_EQ(natives.Call(type + "Iter", "Equals", part(1), end), 0u);

        // Cleared, they designate nothing: they read nothing and stay.
        natives.Call(type, "Clear", container);
        natives.Call(type + "Iter", "Next", third);
        EXPECT_EQ(Entry(type + "Iter", third), Entry(type + "Iter", natives.New(type + "Iter")));
        EXPECT_TRUE(Walk(type, container).empty());
    }
    // Guards the skip at the top of the loop, where a type without Begin would otherwise drop out
    // unnoticed.
    EXPECT_EQ(known, 26);
}

// Buckets as lists, the newest entry first, and iterators that remember entries by number.
struct HashModel {
    struct Entry {
        uint32_t key;
        uint32_t value;
        // Given at insertion, from 1 on; it tells an entry from a later one with the same key.
        int serial;
    };
    // Must match the buckets of a new AAHash, since the walks are compared from the first step.
    std::vector<std::list<Entry>> buckets{47};

    std::vector<Entry> All() const {
        std::vector<Entry> all;
        for (const auto& bucket : buckets)
            all.insert(all.end(), bucket.begin(), bucket.end());
        return all;
    }
    void Resize(size_t count) {
        // Copied before assign empties the buckets. Entries then go to the back in their old walk
        // order, while Insert puts new ones in front: from 47 to 11 buckets, keys 47 and 3 both
        // fall into bucket 3, and 47 comes first.
        const std::vector<Entry> all = All();
        buckets.assign(count, {});
        for (const Entry& entry : all)
            buckets[entry.key % count].push_back(entry);
    }
    bool Erase(uint32_t key) {
        return std::erase_if(buckets[key % buckets.size()], [key](const Entry& each) { return each.key == key; }) > 0;
    }
};

TEST_F(Containers, AHashAndItsIteratorsFollowTheirModel) {
    // The fixed seed repeats the same steps in every run.
    std::mt19937 random(5);
    const OrnHandle hash = natives.New("AAHash");
    HashModel model;
    int serials = 0;
    std::vector<std::pair<OrnHandle, int>> iterators;  // and the entry that each stands on; 0 for none
    for (int step = 0; step < 6000; step++) {
        const uint32_t key = random() % 200, value = random();
        // A copy from before the step, so the position found in it stays valid after hash and
        // model have changed.
        const std::vector<HashModel::Entry> all = model.All();
        const auto isKey = [key](const HashModel::Entry& each) { return each.key == key; };
        const bool isThere = std::ranges::any_of(all, isKey);
        switch (random() % 8) {
            case 0:
            case 1:
            case 2:
                EXPECT_EQ(natives.Call("AAHash", "Insert", hash, key, value), !isThere);
                if (!isThere) model.buckets[key % model.buckets.size()].push_front({key, value, ++serials});
                break;
            case 3: EXPECT_EQ(natives.Call("AAHash", "Remove", hash, key), model.Erase(key)); break;
            case 4: {
                constexpr uint32_t Sizes[] = {0, 11, 40, 48, 300};
                natives.Call("AAHash", "Resize", hash, Sizes[random() % 5]);
                // The hash chooses its own count, and the model follows. If the count stays the
                // same, the order must stay too.
                const auto count = static_cast<size_t>(natives.Call("AAHash", "BucketCount", hash).value);
                if (count != model.buckets.size()) model.Resize(count);
                break;
            }
            case 5:
                if (iterators.size() < 40) {
                    iterators.emplace_back(natives.Call("AAHash", "Begin", hash).Handle(),
                                           all.empty() ? 0 : all[0].serial);
                }
                break;
            default: {
                if (iterators.empty()) break;
                auto& [iterator, serial] = iterators[random() % iterators.size()];
                // Sought by serial and not by key: when a key is removed and inserted anew, an
                // iterator on the old entry must not become valid again. Serial 0 finds nothing.
                const auto at = std::ranges::find(all, serial, &HashModel::Entry::serial);
                EXPECT_EQ(natives.Call("AAHashIter", "IsValid", iterator), at != all.end());
                EXPECT_EQ(natives.Call("AAHashIter", "Value", iterator), at != all.end() ? at->value : 0);
                const bool erases = random() % 4 == 0;
                natives.Call("AAHashIter", erases ? "Erase" : "Next", iterator);
                if (at == all.end()) break;
                // Next and Erase both lead to the entry that followed in the old walk, or to none
                // behind the last.
                serial = at + 1 == all.end() ? 0 : at[1].serial;
                if (erases) model.Erase(at->key);
                break;
            }
        }
        // A full walk takes several calls for each entry, so it is made at every 50th step,
        // beginning with step 0.
        if (step % 50) continue;
        std::vector<std::string> wanted;
        for (const HashModel::Entry& entry : model.All())
            wanted.push_back("=" + std::to_string(entry.key) + "=" + std::to_string(entry.value));
        ASSERT_EQ(Walk("AAHash", hash), wanted) << step;
    }
}

TEST_F(Containers, AListAndItsIteratorsFollowTheirModel) {
    std::mt19937 random(6);
    const OrnHandle list = natives.New("AList");
    std::list<uint64_t> model;
    const OrnHandle walker = natives.Call("AList", "End", list).Handle();
    auto at = model.end();
    for (int step = 0; step < 5000; step++) {
        // Just 20 different values, so that the list comes to hold repeated ones.
        const uint64_t value = random() % 20;
        const auto drop = [&](auto gone) {
            if (gone == at) at = model.end();
            model.erase(gone);
        };
        switch (random() % 8) {
            case 0: natives.Call("AList", "PushFront", list, value), model.push_front(value); break;
            case 1: natives.Call("AList", "PushBack", list, value), model.push_back(value); break;
            case 2:
                EXPECT_EQ(natives.Call("AList", "DropFront", list), !model.empty());
                if (!model.empty()) drop(model.begin());
                break;
            case 3: {
                // Of equal values the last one goes: 4 9 4 without 4 becomes 4 9. The base of a
                // reverse iterator lies one behind its entry, hence the step back.
                const auto last = std::find(model.rbegin(), model.rend(), value);
                EXPECT_EQ(natives.Call("AList", "RemoveValue", list, value), last != model.rend());
                if (last != model.rend()) drop(std::prev(last.base()));
                break;
            }
            case 4:
                natives.Call("AListIter", "Next", walker);
                if (at != model.end()) ++at;
                break;
            case 5:
                EXPECT_EQ(natives.Call("AListIter", "Erase", walker), at != model.end());
                if (at != model.end()) at = model.erase(at);
                break;
            case 6: natives.Call("AListIter", "InsertBefore", walker, value), model.insert(at, value); break;
            default:
                // The walker begins anew.
                if (at != model.end() || model.empty()) break;
                natives.Call("AList", "Clear", list), model.clear();
                break;
        }
        EXPECT_EQ(natives.Call("AListIter", "Value", walker), at == model.end() ? 0 : *at);
        EXPECT_EQ(natives.Call("AList", "Count", list), model.size());
        if (step % 50) continue;
        std::vector<std::string> wanted;
        for (const uint64_t each : model)
            wanted.push_back("=" + std::to_string(each));
        ASSERT_EQ(Walk("AList", list), wanted) << step;
    }
}

TEST_F(Containers, KeepTheirOrderAndTheirSizes) {
    const OrnHandle multi = natives.New("AAMultiHash");
    // The first value of a key stays in front and later ones go directly behind it: 1, then 1 2,
    // then 1 3 2. Key 198 comes last but is walked first.
    for (const uint64_t value : {1, 2, 3})
        natives.Call("AAMultiHash", "Insert", multi, 5, value);
    natives.Call("AAMultiHash", "Insert", multi, 5 + 193, 4);
    EXPECT_EQ(Walk("AAMultiHash", multi), (std::vector<std::string>{"=198=4", "=5=1", "=5=3", "=5=2"}));
    EXPECT_EQ(natives.Call("AAMultiHash", "CountKey", multi, 5), 3u);
    // FindEnd gives the entry behind the key's last one, here key 5 with value 1. Erasing it
    // leaves two entries for RemoveKey.
    const OrnHandle behind = natives.Call("AAMultiHash", "FindEnd", multi, 198).Handle();
    EXPECT_EQ(natives.Call("AAMultiHashIter", "Value", behind), 1u);
    natives.Call("AAMultiHash", "EraseAt", multi, behind);
    EXPECT_EQ(natives.Call("AAMultiHash", "RemoveKey", multi, 5), 2u);

    const OrnHandle map = natives.New("AAMultiMap");
    // The value is the number of sevens before the insertion, so 7=0 ahead of 7=1 shows that equal
    // keys keep their order. Keys are ordered as unsigned: 0xFFFFFFFF comes last.
    for (const uint64_t key : {7u, 0xFFFFFFFFu, 3u, 7u})
        natives.Call("AAMultiMap", "Insert", map, key, natives.Call("AAMultiMap", "CountKey", map, 7).value);
    EXPECT_EQ(Walk("AAMultiMap", map), (std::vector<std::string>{"=3=1", "=7=0", "=7=1", "=4294967295=1"}));
    const OrnHandle end = natives.Call("AAMultiMap", "End", map).Handle();
    // A key that isn't there is found at the end, and Prev leads from the end to the last entry.
    EXPECT_EQ(natives.Call("AAMultiMapIter", "Equals", natives.Call("AAMultiMap", "Find", map, 4).Handle(), end), 1u);
    natives.Call("AAMultiMapIter", "Prev", end);
    EXPECT_EQ(natives.Call("AAMultiMapIter", "Key", end), 0xFFFFFFFFu);

    const OrnHandle hash = natives.New("NAHash");
    // A wish is raised to a count that the hash offers, 48 to 89 and 40 to 47. Even 0 gives 11
    // buckets, and 60'000'000 gets fewer than it asks for.
    constexpr std::pair<uint32_t, uint32_t> Sizes[] = {{0, 11}, {48, 89}, {60'000'000, 50'331'599}, {40, 47}};
    for (const auto& [wanted, buckets] : Sizes) {
        EXPECT_EQ(natives.Call("NAHash", "Resize", hash, wanted), 1u);
        EXPECT_EQ(natives.Call("NAHash", "BucketCount", hash), buckets);
    }
    EXPECT_EQ(natives.Call("NAHash", "Insert", hash, natives.NewText(u"oil"), 5), 1u);
    EXPECT_EQ(natives.Call("NAHash", "Insert", hash, natives.NewText(u"oil"), 6), 0u)
        << "keys are equal by what they say";
    // The entry must still be found after its move to other buckets. Rebalance then goes back to
    // 11 buckets for the one entry.
    natives.Call("NAHash", "Resize", hash, 300);
    EXPECT_EQ(natives.Call("NAHash", "Get", hash, natives.NewText(u"oil"), Out()).out & UINT32_MAX, 5u);
    EXPECT_EQ(natives.Call("NAHash", "Rebalance", hash), 1u);
    EXPECT_EQ(natives.Call("NAHash", "BucketCount", hash), 11u);

    // A damaged file may name any bucket: that word stands before a flag and the value.
    constexpr uint32_t Value = 0xABCDEF;
    natives.Call("NAHash", "Set", hash, natives.NewText(u"oil"), Value);
    std::vector<uint8_t> bytes = GraphBytes(natives.Objects(), hash);
    // Seeks the value's bytes in the packed graph; the assertion fails if the search ran to the
    // end without them.
    size_t at = 0;
    while (at + sizeof(Value) < bytes.size() && std::memcmp(&bytes[at], &Value, sizeof(Value)) != 0)
        at++;
    ASSERT_LT(at + sizeof(Value), bytes.size());
    // Eight bytes before the value is the bucket's word. With one bit changed it names another
    // bucket, yet the key must still be found after loading.
    bytes[at - 8] ^= 1;
    PackCursor cursor = PackCursor::ToUnPack(bytes);
    const OrnHandle read = natives.Keep(natives.Objects().LoadGraph(cursor));
    EXPECT_EQ(natives.Call("NAHash", "Get", read, natives.NewText(u"oil"), Out()).out & UINT32_MAX, Value);

    const OrnHandle array = natives.New("RArray");
    // Growing is answered with 1; a smaller size and UINT32_MAX are refused with 0. A place that
    // was never filled reads as NullHandle, just as one behind the end does.
    EXPECT_EQ(natives.Call("RArray", "SetSize", array, 2), 1u);
    EXPECT_EQ(natives.Call("RArray", "SetSize", array, 1), 0u);
    EXPECT_EQ(natives.Call("RArray", "SetSize", array, UINT32_MAX), 0u);
    EXPECT_EQ(natives.Call("RArray", "At", array, 1).Handle(), NullHandle);
    EXPECT_EQ(natives.Call("RArray", "At", array, 2).Handle(), NullHandle) << "behind the end";
}

}  // namespace
