#include "client/script/OrnObjectGraph.h"

#include <algorithm>

#include "client/script/OrnInterpreter.h"

namespace {

constexpr uint32_t NoClassWord = 0xFFFF;
// Objects that hold packed objects, which hold packed objects: bytes from outside could go on until the native stack
// ends.
constexpr uint32_t MostNestedGraphs = 64;

}  // namespace

class OrnGraphWriter {
public:
    OrnGraphWriter(OrnObjectTable& objects, OrnHandle root) : table(objects) { Visit(root); }

    void Write(PackCursor& cursor) {
        auto count = static_cast<uint32_t>(order.size());
        PackUInt32(cursor, count);
        for (OrnHandle handle : order)
            PackUInt32(cursor, handle);
        for (const OrnHandle handle : order)
            WriteEntry(cursor, table.entries[handle]);
    }

private:
    using Table = OrnObjectTable;

    // In the order of a recursive walk, without the recursion.
    void Visit(OrnHandle root) {
        std::vector<OrnHandle> waiting{root};
        HashTable<uint32_t, bool> seen;
        while (!waiting.empty()) {
            const OrnHandle handle = waiting.back();
            waiting.pop_back();
            if (!table.IsValid(handle) || (table.entries[handle].flags & Table::KindMask) == 0) continue;
            if (!seen.Insert(static_cast<uint32_t>(handle), true)) continue;
            seen.GrowIfCrowded();
            order.push_back(handle);
            const size_t first = waiting.size();
            AppendReached(table.entries[handle], waiting);
            std::reverse(waiting.begin() + static_cast<ptrdiff_t>(first), waiting.end());
        }
    }

    void AppendReached(const Table::Entry& entry, std::vector<OrnHandle>& reached) const {
        if ((entry.flags & Table::KindMask) == Table::ReferenceKind) return reached.push_back(entry.next);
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
    bool IsPackedWhole(const Table::Entry& entry) const {
        if (entry.flags & Table::StoredObject) return false;
        return !(entry.flags & Table::Held) || (entry.flags & Table::PackHeld) || IsRoot(entry);
    }

    void WriteEntry(PackCursor& cursor, Table::Entry& entry) const {
        uint32_t flags = entry.flags & ~Table::GenerationMask;
        if ((flags & Table::Held) && IsPackedWhole(entry)) flags |= Table::PackHeld;
        PackUInt32(cursor, flags);
        if ((flags & Table::KindMask) == Table::ReferenceKind) {
            PackUInt32(cursor, entry.next);
        } else if (flags & Table::StoredObject) {
            PackUInt32(cursor, entry.record->dataId);
        } else if (IsPackedWhole(entry)) {
            WriteRecord(cursor, *entry.record);
        }
    }

    void WriteRecord(PackCursor& cursor, OrnObjectRecord& record) const {
        const uint32_t classWord = record.classIndex == OrnObjectRecord::NoClass ? NoClassWord : record.classIndex;
        uint32_t type = classWord << 16 | (record.glueType & 0xFFFF);
        PackUInt32(cursor, record.dataId);
        PackUInt32(cursor, type);
        if (record.glueType) table.machine.Glue().Pack(record.glueType, record.native, cursor);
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
    }

    OrnObjectTable& table;
    std::vector<OrnHandle> order;
};

class OrnGraphReader {
public:
    OrnGraphReader(OrnObjectTable& objects, OrnHandle rootTarget) : table(objects), target(rootTarget), pass(objects) {
        table.openGraphs++;
    }
    ~OrnGraphReader() {
        if (rootRecord) table.FreeRecord(rootRecord);
        table.openGraphs--;
    }

    OrnHandle Read(PackCursor& cursor) {
        uint32_t count = 0;
        if (table.openGraphs > MostNestedGraphs || !PackCount(cursor, count, 4) || count == 0) return NullHandle;
        std::vector<uint32_t> numbers(count);
        for (uint32_t& number : numbers)
            PackUInt32(cursor, number);
        for (const uint32_t number : numbers) {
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
        Table::Entry entry{};
        if ((flags & Table::KindMask) == Table::ReferenceKind) {
            entry.flags = Table::ReferenceKind | (flags & Table::OffsetMask);
            return PackUInt32(cursor, entry.next) && Place(number, entry);
        }
        if ((flags & Table::KindMask) != Table::ObjectKind) return true;
        if (flags & Table::StoredObject) {
            uint32_t dataId = 0;
            if (!PackUInt32(cursor, dataId)) return false;
            handles.Insert(number, table.HandleForDataId(dataId));
            return true;
        }
        if ((flags & Table::Held) && !(flags & Table::PackHeld)) return true;
        entry.record = ReadRecord(cursor);
        entry.flags = Table::ObjectKind | Table::Resident | (flags & Table::Held);
        return entry.record && Place(number, entry);
    }

    // Null when the bytes end early, or when the object does not fit its class.
    OrnObjectRecord* ReadRecord(PackCursor& cursor) {
        uint32_t dataId = 0, type = 0, slotCount = 0;
        if (!PackUInt32(cursor, dataId) || !PackUInt32(cursor, type)) return nullptr;
        const uint32_t glueType = type & 0xFFFF;
        void* const native = glueType ? table.machine.Glue().CreateFromBuffer(glueType, cursor) : nullptr;
        if (glueType && !native) return nullptr;

        const int32_t classIndex =
            type >> 16 == NoClassWord ? OrnObjectRecord::NoClass : static_cast<int32_t>(type >> 16);
        uint32_t expected = 0;
        const bool isKnown =
            classIndex == OrnObjectRecord::NoClass || table.machine.Program().InstanceSlots(classIndex, expected);
        if (!PackUInt32(cursor, slotCount) || !isKnown || slotCount != expected ||
            int64_t{slotCount} * 5 > cursor.Remaining()) {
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
            rootRecord = entry.record;
            return handles.Insert(number, target);
        }
        const OrnHandle handle = table.SetEntry(entry);
        if (handle == NullHandle) {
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
            entry.flags |= Table::Complete;
        }
    }

    void Renumber(OrnObjectRecord& record) const {
        if (record.glueType) table.machine.Glue().RemapHandles(record, handles);
        for (OrnSlot& slot : record.Values()) {
            if (slot.HoldsHandle()) slot = {static_cast<uint32_t>(Renumbered(slot.Word())), slot.Tag()};
        }
    }

    // Null for an entry that was not packed.
    OrnHandle Renumbered(uint32_t number) const {
        const OrnHandle* const handle = handles.Find(number);
        return handle ? *handle : NullHandle;
    }

    static constexpr OrnHandle Nowhere = Table::MostEntries;  // not null, which would mean the value stack

    OrnObjectTable& table;
    const OrnHandle target;
    OrnObjectTable::Pass pass;
    HandleMap handles;
    std::vector<OrnHandle> placed;
    OrnObjectRecord* rootRecord = nullptr;
};

void OrnObjectTable::PackGraph(OrnHandle root, PackCursor& cursor) {
    OrnGraphWriter(*this, root).Write(cursor);
}

uint32_t OrnObjectTable::GraphPackSize(OrnHandle root) {
    PackCursor cursor;
    PackGraph(root, cursor);
    return static_cast<uint32_t>(cursor.Position());
}

OrnHandle OrnObjectTable::LoadGraph(PackCursor& cursor, OrnHandle target) {
    return OrnGraphReader(*this, target).Read(cursor);
}

std::vector<uint8_t> GraphBytes(OrnObjectTable& objects, OrnHandle root) {
    std::vector<uint8_t> bytes(objects.GraphPackSize(root));
    PackCursor cursor = PackCursor::ToPack(bytes);
    objects.PackGraph(root, cursor);
    return bytes;
}

std::vector<uint8_t> ReencodeGraph(OrnInterpreter& machine, std::span<const uint8_t> bytes) {
    OrnObjectTable scratch(machine, 4 * OrnObjectTable::FirstCapacity);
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
    const std::vector<uint8_t> bytes = GraphBytes(objects, root);
    PackCursor cursor = PackCursor::ToUnPack(bytes);
    return objects.LoadGraph(cursor);
}
