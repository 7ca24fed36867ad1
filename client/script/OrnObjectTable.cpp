/*
 * Keeps objects and references in one table, where a handle is an index, and frees by mark and
 * sweep what nothing reaches. Each entry carries the generation in which it was stored or last
 * marked; one that is not of the current generation counts as free. New entries go through
 * SetEntry, which uses a free place found in advance and starts a collection when there is none
 * left, when time is up or when native objects have grown much. A collection steps the generation,
 * marks from the roots, and may let the table grow. Stored objects begin as placeholders, which
 * Load fills.
 */
#include "client/script/OrnObjectTable.h"

#include <algorithm>

#include "client/script/OrnInterpreter.h"
#include "core/GameClock.h"
#include "platform/Memory.h"

namespace {

// Seconds. Collections that come closer let the table grow, but not more often than that.
constexpr double SmallestCollectionGap = 10;
constexpr double SmallestGrowGap = 10;
constexpr double CollectInterval = 60;

// Bytes by which native objects may grow between collections: at the least, and for each live object, since a
// collection takes as long as there are many.
constexpr size_t SmallestGrowth = 4 << 20;
constexpr size_t GrowthPerObject = 64;

}  // namespace

OrnObjectTable::OrnObjectTable(OrnInterpreter& owner, uint32_t firstCapacity) : machine(owner) {
    // Address space is reserved for the largest table, but memory is committed only for the first
    // entries. So growing never moves an entry, and pointers to entries stay good.
    entries = static_cast<Entry*>(platform::ReserveMemory(size_t{MostEntries} * sizeof(Entry)));
    if (!entries || !platform::CommitMemory(entries, firstCapacity * sizeof(Entry))) {
        mostEntries = 0;
        freeIndex = NullHandle;
        return;
    }
    capacity = firstCapacity;
}

OrnObjectTable::~OrnObjectTable() {
    // Freeing records calls the glue module for native objects, so the machine has to outlive the
    // table.
    for (uint32_t i = 0; i < capacity; i++)
        ClearEntry(entries[i]);
    if (entries) platform::ReleaseMemory(entries, size_t{MostEntries} * sizeof(Entry));
}

OrnHandle OrnObjectTable::AddObject(uint32_t glueType, void* native) {
    OrnObjectRecord* const record = records.Make(0);
    record->glueType = glueType;
    record->native = native;
    // The table owns the native object from here on, even on failure: StoreRecord then frees the
    // record, and the native object with it.
    return StoreRecord(record, ObjectKind | Resident);
}

OrnHandle OrnObjectTable::AddReference(OrnHandle next, uint32_t offset) {
    Entry entry;
    entry.next = next;
    // The offset must fit into OffsetMask, as higher bits are cut off.
    entry.flags = ReferenceKind | Complete | (offset << OffsetShift & OffsetMask);
    return SetEntry(entry);
}

OrnHandle OrnObjectTable::CreateScriptObject(int32_t classIndex, ScriptedGameObject* owner, bool initialise,
                                             bool held) {
    uint32_t slotCount;
    if (!machine.Program().InstanceSlots(classIndex, slotCount)) return NullHandle;
    bool isStored = false;
    if (initialise) {
        const OrnHandle handle = LoadInstance(OrnProgram::DataIdOfClass(classIndex), owner, isStored);
        // The caller decides whether the object is held, whatever the stored bytes said.
        if (handle != NullHandle) entries[handle].flags = (entries[handle].flags & ~Held) | (held ? Held : 0);
        // Also returns null for a stored instance that could not be loaded, instead of making a
        // fresh object in its place.
        if (isStored) return handle;
    }
    OrnObjectRecord* const record = records.Make(slotCount);
    record->classIndex = classIndex;
    record->native = owner;
    const OrnSlot* const fresh = initialise ? machine.Program().Code().FindClass(classIndex)->fresh : nullptr;
    // The class's ready values do the work of the initialiser, which then does not run.
    if (fresh) std::copy_n(fresh, slotCount, record->Slots());
    const OrnHandle handle = StoreRecord(record, ObjectKind | Resident | (held ? Held : 0));
    if (initialise && !fresh && handle != NullHandle) machine.RunInitialiser(handle);
    return handle;
}

OrnHandle OrnObjectTable::LoadInstance(uint32_t dataId, ScriptedGameObject* owner, bool& isStored) {
    const OrnHandle handle = LoadStored(dataId, NullHandle, isStored);
    OrnObjectRecord* const record = ResidentObject(handle);
    // A native object is refused, because its native pointer belongs to the glue module and the
    // owner would overwrite it.
    if (!record || record->classIndex == OrnObjectRecord::NoClass) return NullHandle;
    record->native = owner;
    record->dataId = 0;  // it is a second one
    return handle;
}

OrnHandle OrnObjectTable::LoadStored(uint32_t dataId, OrnHandle target, bool& isStored) {
    std::vector<uint8_t> bytes;
    // The caller can tell two failures apart: null with isStored false means there are no bytes,
    // null with isStored true that they could not be loaded.
    isStored = machine.Services().ReadClassData(dataId, bytes);
    if (!isStored) return NullHandle;
    PackCursor cursor = PackCursor::ToUnPack(bytes);
    const OrnHandle handle = LoadGraph(cursor, target);
    // Insert fails for an id that is already there, so each damaged object is logged once.
    if (handle == NullHandle && damagedIds.Insert(dataId, true)) {
        PString line;
        line.Format("The stored script object 0x%08x is damaged, or does not fit its class any more.", dataId);
        machine.Services().Log(line);
    }
    return handle;
}

OrnHandle OrnObjectTable::HandleForDataId(uint32_t dataId) {
    // One data id has one handle, so all who refer to the same stored object share it.
    if (const OrnHandle* known = dataIdHandles.Find(dataId)) return *known;
    OrnObjectRecord* const record = records.Make(0);
    record->dataId = dataId;
    // Without Resident this is a placeholder: a record with no slots that knows only its data id.
    // Load puts the real record in its place under the same handle.
    const OrnHandle handle = StoreRecord(record, ObjectKind | StoredObject);
    if (handle != NullHandle) {
        dataIdHandles.Insert(dataId, handle);
        dataIdHandles.GrowIfCrowded();
    }
    return handle;
}

OrnHandle OrnObjectTable::AddConstant(uint32_t glueType, void* native) {
    const OrnHandle handle = AddObject(glueType, native);
    // Constants are among the roots, so they survive when no script refers to them.
    if (handle != NullHandle) constants.push_back(handle);
    return handle;
}

OrnHandle OrnObjectTable::StoreRecord(OrnObjectRecord* record, uint32_t flags) {
    Entry entry;
    entry.record = record;
    entry.flags = flags | Complete;
    const OrnHandle handle = SetEntry(entry);
    // The record belongs to the table even when there is no room for it, so callers must not free
    // it.
    if (handle == NullHandle) FreeRecord(record);
    return handle;
}

OrnHandle OrnObjectTable::SetEntry(Entry entry) {
    if (freeIndex == NullHandle) {
        // A new reference is not in the table yet, so what it refers to is passed along to survive
        // this collection.
        Collect((entry.flags & KindMask) == ReferenceKind ? entry.next : NullHandle);
        if (freeIndex == NullHandle) {
            machine.StopAll("there is no room for another object");
            return NullHandle;
        }
    }
    const OrnHandle handle = freeIndex;
    // The place may still hold an object that an earlier collection found unreachable; its record
    // is freed only now.
    ClearEntry(entries[handle]);
    entries[handle] = entry;
    // The current generation makes the entry live until the next collection, whether or not
    // something refers to it.
    entries[handle].flags = (entry.flags & ~GenerationMask) | generation;
    // ReachRoots marks what is pending, so objects made during a pass survive though nothing may
    // refer to them yet.
    if (openPasses) pending.push_back(handle);

    freeIndex = NextFree();
    const bool isDue = autoCollect && freeUnreachable && GameClock::GameTime() - lastCollection > CollectInterval;
    if (freeIndex == NullHandle || isDue || collectAlways) {
        // The caller has not put the handle anywhere yet, so the collection gets it as a root.
        Collect(handle);
    } else if (growth > SmallestGrowth + liveCount * GrowthPerObject) {
        // With 100000 objects alive at the last collection, this branch is taken above 4194304 +
        // 6400000 = 10594304 bytes. Setting the time back to -10 keeps Sweep from taking this
        // collection for a frequent one and growing the table.
        lastCollection = -SmallestCollectionGap;  // the table itself is not crowded
        Collect(handle);
        // Sweep does this only where freeUnreachable is set, but here the native memory is the
        // reason for collecting.
        FreeUnreachable();
    }
    return handle;
}

void OrnObjectTable::ClearEntry(Entry& entry) {
    if ((entry.flags & KindMask) == ObjectKind) FreeRecord(entry.record);
    entry = {};
}

void OrnObjectTable::FreeRecord(OrnObjectRecord* record) {
    // Only a native object is destroyed. In an object of a script class the pointer is its owner,
    // which the table does not own.
    if (record->glueType) machine.Glue().Destroy(record->glueType, record->native);
    records.Free(record);
}

OrnObjectRecord* OrnObjectTable::Load(OrnHandle handle) {
    if (!IsObject(handle)) return nullptr;
    // Read first, because loading frees the placeholder record that holds it.
    const uint32_t dataId = entries[handle].record->dataId;
    bool isStored = false;
    if (LoadStored(dataId, handle, isStored) != NullHandle) {
        entries[handle].record->dataId = dataId;
        entries[handle].flags |= Resident;
        return entries[handle].record;
    }
    // Stored bytes that cannot be loaded do not lead to a fresh instance. Only an id with no bytes
    // is tried as a class below.
    if (isStored) return nullptr;

    // What is neither stored nor a class's instance may be there the next time.
    uint32_t slotCount = 0;
    const int32_t classIndex = OrnProgram::ClassOfDataId(dataId);
    if (!machine.Program().InstanceSlots(classIndex, slotCount)) return nullptr;
    OrnObjectRecord* const record = records.Make(slotCount);
    record->classIndex = classIndex;
    record->dataId = dataId;
    // The new record and Resident are in place before the initialiser runs, since it gets nothing
    // but the handle.
    FreeRecord(std::exchange(entries[handle].record, record));
    entries[handle].flags |= Resident;
    machine.RunInitialiser(handle);
    return entries[handle].record;
}

OrnSlot* OrnObjectTable::ValueAddress(OrnContext& context, OrnHandle handle, int32_t offset, uint32_t slots) {
    if (IsStackReference(handle)) return context.StackSlot(int64_t{StackIndexOf(handle)} + offset, slots);
    int64_t index = offset;
    // References that were loaded may form a ring, which no longer chain than the table can tell from.
    for (uint32_t steps = 0; IsValid(handle) && steps < capacity; steps++) {
        const Entry& entry = entries[handle];
        // Offsets add up along the chain. Offset 1 through references with 2 and then 3 gives slot
        // 6 of the object, and for two slots the record needs at least 8. The sum has 64 bits, so
        // a long chain does not wrap it.
        index += (entry.flags & OffsetMask) >> OffsetShift;
        if ((entry.flags & KindMask) == ReferenceKind) {
            handle = entry.next;
            // A reference without a next entry means the value stack, and the sum is the place
            // there.
            if (handle == NullHandle) return context.StackSlot(index, slots);
            continue;
        }
        OrnObjectRecord* const record = EntryObject(handle);
        const bool isInside = record && index >= 0 && index + slots <= record->slotCount;
        return isInside ? record->Slots() + index : nullptr;
    }
    return nullptr;
}

void OrnObjectTable::Pin(OrnHandle handle) {
    const auto key = static_cast<uint32_t>(handle);
    // Pins are counted: a handle pinned twice stays a root until it is unpinned twice. Unpinning
    // one that is not pinned does nothing.
    if (uint32_t* const count = pinned.Find(key)) {
        ++*count;
    } else {
        pinned.Insert(key, 1);
        pinned.GrowIfCrowded();
    }
}

void OrnObjectTable::Unpin(OrnHandle handle) {
    const auto key = static_cast<uint32_t>(handle);
    uint32_t* const count = pinned.Find(key);
    if (count && --*count == 0) pinned.Erase(key);
}

void OrnObjectTable::Collect(OrnHandle newHandle) {
    // Marking and sweeping call into the glue module and the machine; a collection started from
    // there must not disturb this one.
    if (collecting) return;
    collecting = true;
    // After the last number comes 1, not 0, as a cleared entry has no generation and must not
    // count as live.
    generation = generation == GenerationMask ? 1 : generation + 1;
    liveCount = 0;
    growth = 0;
    reached.push_back(newHandle);
    ReachRoots();
    Mark();
    Sweep();
    collecting = false;
}

void OrnObjectTable::ReachRoots() {
    machine.ForEachRoot(*this, [this](OrnHandle handle) { reached.push_back(handle); });
    for (const auto& node : dataIdHandles)
        reached.push_back(node.value);
    for (const auto& node : pinned)
        reached.push_back(static_cast<OrnHandle>(node.key));
    // Pending and constant handles are roots by themselves, like the pinned ones and those of
    // stored objects: nothing else has to refer to them.
    reached.insert(reached.end(), pending.begin(), pending.end());
    reached.insert(reached.end(), constants.begin(), constants.end());
}

// Marking goes where it never was before, so nearly every step would wait for memory. What comes next is therefore on
// its way already: first the entry, then the record behind it, which lies across two cache lines as often as not.
void OrnObjectTable::Mark() {
    constexpr size_t EntriesAhead = 32, RecordsAhead = 16, LineSize = 64;
    while (!reached.empty()) {
        // Works through one batch while ReachContents fills the next, so the list being read never
        // grows under the loop. Swapping also lets both vectors keep their memory.
        std::swap(marking, reached);
        reached.clear();
        const std::span<const OrnHandle> handles = marking;
        for (size_t at = 0; at < handles.size(); at++) {
            if (at + EntriesAhead < handles.size()) {
                const OrnHandle later = handles[at + EntriesAhead], soon = handles[at + RecordsAhead];
                __builtin_prefetch(IsValid(later) ? &entries[later] : nullptr);
                // This reads the entry, which was fetched 16 steps earlier when it was 32 ahead.
                // The last 32 handles of a batch go without.
                const uintptr_t record = IsValid(soon) ? reinterpret_cast<uintptr_t>(entries[soon].record) : 0;
                __builtin_prefetch(reinterpret_cast<const void*>(record));
                __builtin_prefetch(reinterpret_cast<const void*>(record + LineSize - 1));
            }
            if (OrnObjectRecord* const record = MarkEntry(handles[at])) ReachContents(*record);
        }
    }
}

// The record whose contents are reached by this, or null.
OrnObjectRecord* OrnObjectTable::MarkEntry(OrnHandle handle) {
    while (IsValid(handle)) {
        Entry& entry = entries[handle];
        // An entry already marked ends the walk, so rings of references and of objects come to an
        // end.
        if (IsCurrent(entry) || (entry.flags & KindMask) == 0) return nullptr;
        entry.flags = (entry.flags & ~GenerationMask) | generation;
        liveCount++;
        // An entry still being loaded is kept, but its handles are numbers from the packed graph
        // and must not be followed.
        if (!(entry.flags & Complete)) return nullptr;
        if ((entry.flags & KindMask) == ObjectKind) return entry.record;
        handle = entry.next;
    }
    return nullptr;
}

void OrnObjectTable::ReachContents(OrnObjectRecord& record) {
    if (record.glueType) {
        enumerated.Clear();
        machine.Glue().EnumerateHandles(record, enumerated);
        reached.insert(reached.end(), enumerated.begin(), enumerated.end());
    }
    for (const OrnSlot& slot : record.Values()) {
        if (slot.HoldsHandle()) reached.push_back(slot.Handle());
    }
}

void OrnObjectTable::Sweep() {
    freeIndex = 0;
    freeIndex = NextFree();
    if (freeIndex != NullHandle && freeUnreachable) FreeUnreachable();

    // Beside the rule of time there is one of room: where little came free, each of the next stores would pay for a
    // whole collection.
    const double now = GameClock::GameTime();
    // Collections at 100 and 104 seconds are 4 apart, so the table grows, unless it last grew less
    // than 10 seconds ago. The first collection has nothing to compare with.
    const bool isFrequent = autoCollect && collections > 0 && now - lastCollection < SmallestCollectionGap &&
                            (grows == 0 || now - lastGrow >= SmallestGrowGap);
    // With a capacity of 1024, more than 768 live entries are a crowd.
    const bool isCrowded = liveCount > capacity - capacity / 4;
    if (freeIndex == NullHandle || isFrequent || isCrowded) Grow();
    collections++;
    lastCollection = now;
}

OrnHandle OrnObjectTable::NextFree() const {
    // Goes round once from behind the place just taken. With capacity 8 and place 5 it looks at 6
    // and 7, then 0 to 4. Null means that every other place is live.
    const auto start = static_cast<uint32_t>(freeIndex);
    for (uint32_t i = start + 1; i < capacity; i++) {
        if (!IsCurrent(entries[i])) return static_cast<OrnHandle>(i);
    }
    for (uint32_t i = 0; i < start; i++) {
        if (!IsCurrent(entries[i])) return static_cast<OrnHandle>(i);
    }
    return NullHandle;
}

void OrnObjectTable::Grow() {
    const uint64_t larger = uint64_t{capacity} * 2;
    // Commits as many entries again right behind the present ones. On failure all stays as it was,
    // and if no place is free, SetEntry stops the scripts.
    if (larger > mostEntries || !platform::CommitMemory(entries + capacity, capacity * sizeof(Entry))) return;
    // The first of the new entries is free for certain, so there is no need to search.
    freeIndex = static_cast<OrnHandle>(capacity);
    capacity = static_cast<uint32_t>(larger);
    grows++;
    lastGrow = GameClock::GameTime();
}

uint32_t OrnObjectTable::Count() const {
    // Counts what was marked or stored since the last collection began, so objects that became
    // unreachable after it are still included.
    return static_cast<uint32_t>(
        std::count_if(entries, entries + capacity, [&](auto& each) { return IsCurrent(each); }));
}

uint32_t OrnObjectTable::FreeUnreachable() {
    uint32_t freed = 0;
    for (uint32_t i = 0; i < capacity; i++) {
        Entry& entry = entries[i];
        // Right only once marking is done: halfway through, live entries not reached yet would
        // look old and be freed.
        if (IsCurrent(entry) || entry.flags == 0) continue;
        ClearEntry(entry);
        freed++;
    }
    return freed;
}
