/*
 * Turns an object and what can be reached from it into bytes, and such bytes back into entries of
 * a table. The writer walks from the root to settle an order, and only then writes. The reader
 * places entries with their old numbers still inside, notes which handle each number got, and
 * renumbers at the end, when that map is full. Both count themselves in the table's openGraphs
 * while they live, which bounds graphs packed inside graphs. Copying and reencoding run the two
 * directions one after the other.
 */
#include "client/script/OrnObjectGraph.h"

#include <algorithm>

#include "client/script/ByteBlob.h"
#include "client/script/OrnInterpreter.h"
#include "core/PackFields.h"

namespace {

// Stands in the upper half of a record's type word where there is no class. A native object of
// glue type 3 has the type word 0xFFFF0003, an object of script class 5 has 0x00050000.
constexpr uint32_t NoClassWord = 0xFFFF;
// Objects that hold packed objects, which hold packed objects: they could go on until the native stack ends. What two
// such objects name is packed twice, so a short chain of them can make any number of bytes.
constexpr uint32_t MostNestedGraphs = 64;
constexpr int64_t MostGraphBytes = ByteBlob::MostBytes;

}  // namespace

class OrnGraphWriter {
public:
    OrnGraphWriter(OrnObjectTable& objects, GraphRoot as) : table(objects), rootAs(as) { table.openGraphs++; }
    ~OrnGraphWriter() { table.openGraphs--; }

    bool Write(OrnHandle root, PackCursor& cursor) {
        // The constructor has counted this graph already, so 64 may be open at once and the 65th
        // fails.
        if (table.openGraphs > MostNestedGraphs) return false;
        if (rootAs == GraphRoot::Whole && !table.EntryObject(root)) return false;
        Visit(root);
        const int64_t start = cursor.Position();
        PackField(cursor, order);
        // Stops at the first entry that fails. The size is looked at after each entry, so a graph
        // that is too large ends soon after it crosses the limit, not when all is written.
        return std::all_of(order.begin(), order.end(), [&](OrnHandle handle) {
            return WriteEntry(cursor, table.entries[handle]) && cursor.Position() - start <= MostGraphBytes;
        });
    }

private:
    using Table = OrnObjectTable;

    // In the order of a recursive walk, without the recursion.
    void Visit(OrnHandle root) {
        // A stack, so the handle pushed last is visited first. It may hold a handle several times;
        // seen lets only the first through, which also ends cycles.
        std::vector<OrnHandle> waiting{root};
        HashTable<uint32_t, bool> seen;
        while (!waiting.empty()) {
            const OrnHandle handle = waiting.back();
            waiting.pop_back();
            if (!table.IsValid(handle) || (table.entries[handle].flags & Table::KindMask) == 0) continue;
            if (!seen.Insert(static_cast<uint32_t>(handle), true)) continue;
            seen.GrowIfCrowded();
            // Must come before AppendReached: IsRoot compares with the front of order, which for
            // the root is set here.
            order.push_back(handle);
            const size_t first = waiting.size();
            AppendReached(table.entries[handle], waiting);
            // Puts the first child on top. If A names B and then C, the order is A, B, all that is
            // new below B, then C.
            std::reverse(waiting.begin() + static_cast<ptrdiff_t>(first), waiting.end());
        }
    }

    void AppendReached(const Table::Entry& entry, std::vector<OrnHandle>& reached) const {
        if ((entry.flags & Table::KindMask) == Table::ReferenceKind) return reached.push_back(entry.next);
        // The walk ends at an object that goes out as a data id or as bare flags. What only such
        // an object names gets no entry.
        if (!IsPackedWhole(entry)) return;
        if (entry.record->glueType) {
            HandleList handles;
            table.machine.Glue().EnumerateHandles(*entry.record, handles);
            reached.insert(reached.end(), handles.begin(), handles.end());
        }
        for (const OrnSlot& slot : entry.record->Values()) {
            if (slot.HoldsHandle()) reached.push_back(slot.Handle());
        }
    }

    bool IsRoot(const Table::Entry& entry) const { return &entry == &table.entries[order.front()]; }
    // Visit and WriteEntry both ask this, so the walk and the bytes agree. A stored object is
    // written whole only as the root of a Whole graph, a held one as the root or with PackHeld.
    bool IsPackedWhole(const Table::Entry& entry) const {
        if (entry.flags & Table::StoredObject) return rootAs == GraphRoot::Whole && IsRoot(entry);
        return !(entry.flags & Table::Held) || (entry.flags & Table::PackHeld) || IsRoot(entry);
    }

    bool WriteEntry(PackCursor& cursor, Table::Entry& entry) const {
        const bool isWhole = IsPackedWhole(entry);
        // The generation belongs to the collections of this table and would mean nothing in
        // another.
        uint32_t flags = entry.flags & ~Table::GenerationMask;
        if (isWhole) flags &= ~Table::StoredObject;
        // Tells the reader that a record follows. Without the flag it takes a held entry for bare
        // flags, and would read the record's bytes as the next entry.
        if ((flags & Table::Held) && isWhole) flags |= Table::PackHeld;
        PackUInt32(cursor, flags);
        if ((flags & Table::KindMask) == Table::ReferenceKind) return PackUInt32(cursor, entry.next);
        if (flags & Table::StoredObject) return PackUInt32(cursor, entry.record->dataId);
        return !isWhole || WriteRecord(cursor, *entry.record);
    }

    // Writes data id, type word, the native object's own bytes, the slot count, all slot words,
    // then all tags. Three slots take 12 bytes of words and 3 of tags before the cursor is
    // aligned. ReadRecord must keep the same order.
    bool WriteRecord(PackCursor& cursor, OrnObjectRecord& record) const {
        const uint32_t classWord = record.classIndex == OrnObjectRecord::NoClass ? NoClassWord : record.classIndex;
        uint32_t type = classWord << 16 | (record.glueType & 0xFFFF);
        PackUInt32(cursor, record.dataId);
        PackUInt32(cursor, type);
        if (record.glueType && !table.machine.Glue().Pack(record.glueType, record.native, cursor)) return false;
        PackUInt32(cursor, record.slotCount);
        for (const OrnSlot& slot : record.Values()) {
            uint32_t word = slot.Word();
            PackUInt32(cursor, word);
        }
        for (const OrnSlot& slot : record.Values()) {
            uint8_t tag = slot.Tag();
            PackUInt8(cursor, tag);
        }
        cursor.Align();
        return true;
    }

    OrnObjectTable& table;
    const GraphRoot rootAs;
    std::vector<OrnHandle> order;
};

class OrnGraphReader {
public:
    OrnGraphReader(OrnObjectTable& objects, OrnHandle rootTarget) : table(objects), target(rootTarget), pass(objects) {
        table.openGraphs++;
    }
    ~OrnGraphReader() {
        // Still set only if reading failed before Finish, as Finish moves the record into the
        // target's entry.
        if (rootRecord) table.FreeRecord(rootRecord);
        table.openGraphs--;
    }

    OrnHandle Read(PackCursor& cursor) {
        std::vector<uint32_t> numbers;
        if (table.openGraphs > MostNestedGraphs || !PackField(cursor, numbers) || numbers.empty()) return NullHandle;
        for (const uint32_t number : numbers) {
            // What was placed before a failure stays in the table without Complete, so a
            // collection never follows the old numbers in it.
            if (!ReadEntry(cursor, number)) return NullHandle;
        }
        const OrnHandle root = Renumbered(numbers.front());
        if (root == NullHandle) return NullHandle;
        Finish();
        return root;
    }

private:
    using Table = OrnObjectTable;

    bool ReadEntry(PackCursor& cursor, uint32_t number) {
        uint32_t flags = 0;
        if (!PackUInt32(cursor, flags)) return false;
        // Such a table takes plain objects only: a reference, a stored or a held object makes the
        // load fail.
        if (table.loadsRecordsOnly && flags & ~(Table::ObjectKind | Table::Complete | Table::Resident)) return false;
        Table::Entry entry{};
        if ((flags & Table::KindMask) == Table::ReferenceKind) {
            entry.flags = Table::ReferenceKind | (flags & Table::OffsetMask);
            return PackUInt32(cursor, entry.next) && Place(number, entry);
        }
        if ((flags & Table::KindMask) != Table::ObjectKind) return true;
        if (flags & Table::StoredObject) {
            uint32_t dataId = 0;
            // The first entry is to replace the target's record. If it held only a data id, there
            // would be nothing to put there.
            const bool standsForItself = target != NullHandle && handles.IsEmpty();
            if (standsForItself || !PackUInt32(cursor, dataId)) return false;
            handles.GrowIfCrowded();
            // The handle may be older than this graph. It is not added to placed, so Finish leaves
            // its entry alone.
            return handles.Insert(number, table.HandleForDataId(dataId));
        }
        if ((flags & Table::Held) && !(flags & Table::PackHeld)) return true;
        entry.record = ReadRecord(cursor);
        // Of the flags in the bytes only Held is taken over. Complete has to wait for Finish.
        entry.flags = Table::ObjectKind | Table::Resident | (flags & Table::Held);
        return entry.record && Place(number, entry);
    }

    // Null when the bytes end early, or when the object does not fit its class.
    OrnObjectRecord* ReadRecord(PackCursor& cursor) {
        uint32_t dataId = 0, type = 0, slotCount = 0;
        if (!PackUInt32(cursor, dataId) || !PackUInt32(cursor, type)) return nullptr;
        const uint32_t glueType = type & 0xFFFF;
        if (glueType && type >> 16 != NoClassWord) return nullptr;  // either native or of a script class
        void* const native = glueType ? table.machine.Glue().CreateFromBuffer(glueType, cursor) : nullptr;
        if (glueType && !native) return nullptr;

        const int32_t classIndex =
            type >> 16 == NoClassWord ? OrnObjectRecord::NoClass : static_cast<int32_t>(type >> 16);
        uint32_t expected = 0;
        const bool isKnown = classIndex == OrnObjectRecord::NoClass ||
                             (!table.loadsRecordsOnly && table.machine.Program().InstanceSlots(classIndex, expected));
        // A slot takes 5 bytes, a word and a tag, so 10 slots need 50 more. Checked before memory
        // is taken for them, and in 64 bits, where a huge count cannot wrap. Without a class,
        // expected is still 0, so a native object must have no slots.
        if (!PackUInt32(cursor, slotCount) || !isKnown || slotCount != expected ||
            int64_t{slotCount} * 5 > cursor.Remaining()) {
            // No record owns the native object yet, so it has to be destroyed here.
            if (native) table.machine.Glue().Destroy(glueType, native);
            return nullptr;
        }

        OrnObjectRecord* const record = table.records.Make(slotCount);
        record->classIndex = classIndex;
        record->glueType = glueType;
        record->dataId = dataId;
        record->native = native;
        for (OrnSlot& slot : record->Values()) {
            uint32_t word = 0;
            PackUInt32(cursor, word);
            slot = {word, OrnTag::Unset};
        }
        for (OrnSlot& slot : record->Values()) {
            uint8_t tag = OrnTag::Unset;
            PackUInt8(cursor, tag);
            // Joins the tag to the word from the first pass.
            slot = {slot.Word(), tag};
        }
        cursor.Align();
        return record;
    }

    // The root waits for the end where it is to replace another object. Nothing that is placed is complete yet: its
    // handles are the old ones.
    bool Place(uint32_t number, Table::Entry entry) {
        const bool isObject = (entry.flags & Table::KindMask) == Table::ObjectKind;
        if (target != NullHandle && handles.IsEmpty()) {
            if (!isObject) return false;
            // The target keeps its old record until all entries are read, so a failed load leaves
            // it as it was.
            rootRecord = entry.record;
            return handles.Insert(number, target);
        }
        const OrnHandle handle = table.SetEntry(entry);
        if (handle == NullHandle) {
            // SetEntry returns null before it has stored anything, so the record is still ours to
            // free.
            if (isObject) table.FreeRecord(entry.record);
            return false;
        }
        placed.push_back(handle);
        handles.GrowIfCrowded();
        return handles.Insert(number, handle);
    }

    void Finish() {
        if (rootRecord) {
            Table::Entry& entry = table.entries[target];
            Renumber(*rootRecord);
            // The new record goes into the entry, rootRecord becomes null so that the destructor
            // leaves it alone, and the old record is freed.
            table.FreeRecord(std::exchange(entry.record, std::exchange(rootRecord, nullptr)));
        }
        for (const OrnHandle handle : placed) {
            Table::Entry& entry = table.entries[handle];
            if ((entry.flags & Table::KindMask) == Table::ObjectKind) {
                Renumber(*entry.record);
            } else if (entry.next != NullHandle) {
                const OrnHandle next = Renumbered(static_cast<uint32_t>(entry.next));
                entry.next = next == NullHandle ? Nowhere : next;
            }
            // Set only after renumbering, because from then on a collection follows the handles in
            // the entry.
            entry.flags |= Table::Complete;
        }
    }

    void Renumber(OrnObjectRecord& record) const {
        if (record.glueType) table.machine.Glue().RemapHandles(record, handles);
        for (OrnSlot& slot : record.Values()) {
            if (slot.HoldsHandle()) slot = {static_cast<uint32_t>(Renumbered(slot.Word())), slot.Tag()};
        }
    }

    OrnHandle Renumbered(uint32_t number) const { return NewHandle(handles, static_cast<OrnHandle>(number)); }

    static constexpr OrnHandle Nowhere = Table::MostEntries;  // not null, which would mean the value stack

    OrnObjectTable& table;
    const OrnHandle target;
    OrnObjectTable::Pass pass;
    HandleMap handles;
    std::vector<OrnHandle> placed;
    OrnObjectRecord* rootRecord = nullptr;
};

bool OrnObjectTable::PackGraph(OrnHandle root, PackCursor& cursor, GraphRoot as) {
    return OrnGraphWriter(*this, as).Write(root, cursor);
}

uint32_t OrnObjectTable::GraphPackSize(OrnHandle root, GraphRoot as) {
    PackCursor cursor;
    // A cursor without a buffer only counts, so the size comes from a full packing run.
    return PackGraph(root, cursor, as) ? static_cast<uint32_t>(cursor.Position()) : 0;
}

OrnHandle OrnObjectTable::LoadGraph(PackCursor& cursor, OrnHandle target) {
    return OrnGraphReader(*this, target).Read(cursor);
}

std::vector<uint8_t> GraphBytes(OrnObjectTable& objects, OrnHandle root, GraphRoot as) {
    // The graph is packed twice, first for its size and then into the bytes. It must not change in
    // between.
    std::vector<uint8_t> bytes(objects.GraphPackSize(root, as));
    PackCursor cursor = PackCursor::ToPack(bytes);
    if (bytes.empty() || !objects.PackGraph(root, cursor, as)) return {};
    return bytes;
}

std::vector<uint8_t> ReencodeGraph(OrnInterpreter& machine, std::span<const uint8_t> bytes) {
    OrnObjectTable scratch(machine, 4 * OrnObjectTable::FirstCapacity);
    // The glue module works on the table that its objects pointer names, so it has to be the
    // scratch table while natives are made and packed. The usual one is put back before returning,
    // whether or not the load succeeded.
    OrnObjectTable* const usual = std::exchange(machine.Glue().objects, &scratch);
    PackCursor cursor = PackCursor::ToUnPack(bytes);
    const OrnHandle root = scratch.LoadGraph(cursor);
    std::vector<uint8_t> encoded;
    if (root != NullHandle) encoded = GraphBytes(scratch, root);
    machine.Glue().objects = usual;
    return encoded;
}

OrnHandle CopyGraph(OrnObjectTable& objects, OrnHandle root) {
    if (!objects.IsAlive(root)) return NullHandle;
    // Stored objects that the root refers to go out as data ids, so the copy shares them with the
    // first.
    const std::vector<uint8_t> bytes = GraphBytes(objects, root);
    PackCursor cursor = PackCursor::ToUnPack(bytes);
    return objects.LoadGraph(cursor);
}
