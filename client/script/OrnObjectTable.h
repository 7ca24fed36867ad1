#pragma once

// Every object that scripts can reach. A handle is the index of an entry; an entry is an object, or a reference to one
// slot: so many slots into another entry, or into the value stack of the context that asks. Functions that change their
// callers' variables need references to the stack all the time, so there are handles for those that name the slot
// themselves and take no entry.
//
// Entries are reclaimed by marking. Each carries the number of the last collection that reached it, or that was current
// when it was stored: its generation. An entry of an older generation is dead. Nobody clears it; the next store that
// comes by takes its place, and destroys what was there. A collection runs when no dead entry is left.
//
//  - Generations run from 1 to 255 and begin anew, so an entry of zeros is always free.
//  - Whatever is kept across a store must be reachable from a root: a context's stack, a process, or an open Pass.
//  - Entries never move. Records do when a stored object comes into memory.

#include <cstdint>
#include <span>
#include <vector>

#include "client/script/GlueModule.h"
#include "client/script/OrnObjectRecord.h"

class OrnContext;
class OrnInterpreter;

// What becomes of a packed graph's root where it is itself stored elsewhere: its data id, as of any such object in the
// graph, or its contents, for those who store it.
enum class GraphRoot : uint8_t { AsReferred, Whole };

class OrnObjectTable {
public:
    // The flags of an entry, apart from its generation, are packed with the objects.
    static constexpr uint32_t GenerationMask = 0xFF;
    static constexpr uint32_t ObjectKind = 1 << 8;
    static constexpr uint32_t ReferenceKind = 2 << 8;
    static constexpr uint32_t KindMask = 3 << 8;
    static constexpr uint32_t OffsetMask = 0xFFFF << 10;  // of a reference, in slots
    static constexpr uint32_t Complete = 1 << 26;         // the collector may look into it
    static constexpr uint32_t Held = 1 << 27;             // made for a process: packed by its head alone
    static constexpr uint32_t PackHeld = 1 << 28;         // packed whole although held
    static constexpr uint32_t StoredObject = 1 << 29;     // known by its data id
    static constexpr uint32_t Resident = 1 << 30;         // its contents are in memory
    static constexpr int OffsetShift = 10;
    static constexpr uint32_t FirstCapacity = 4096;
    static constexpr uint32_t MostEntries = 1 << 26;

    explicit OrnObjectTable(OrnInterpreter& machine, uint32_t capacity = FirstCapacity);
    OrnObjectTable(const OrnObjectTable&) = delete;
    OrnObjectTable& operator=(const OrnObjectTable&) = delete;
    ~OrnObjectTable();

    // What stores an object answers null, and stops the running scripts, when the table is full and cannot grow.

    // The table owns the native object from now on.
    OrnHandle AddObject(uint32_t glueType, void* native);
    // To a slot of the entry `next`, or, when that is null, of the value stack of whoever resolves it.
    OrnHandle AddReference(OrnHandle next, uint32_t offset);
    // A null handle too when the class is unknown or its stored instance is damaged. `initialise` takes the instance
    // that is stored for the class, and runs the initialiser of a fresh one.
    OrnHandle CreateScriptObject(int32_t classIndex, ScriptedGameObject* owner, bool initialise, bool held);
    // A new object like the stored one. Null when that is damaged, or no object of a class.
    OrnHandle LoadInstance(uint32_t dataId, ScriptedGameObject* owner, bool& isStored);
    // The same for the same id. The object comes into memory when it is first used.
    OrnHandle HandleForDataId(uint32_t dataId);
    // Another object is stored there now. Who holds the old one keeps it.
    void ForgetDataId(uint32_t dataId) { dataIdHandles.Erase(dataId); }
    // A string that lives as long as the table.
    OrnHandle AddConstant(uint32_t glueType, void* native);

    bool IsValid(OrnHandle handle) const { return static_cast<uint32_t>(handle) < capacity; }
    bool IsObject(OrnHandle handle) const {
        return IsValid(handle) && (entries[handle].flags & KindMask) == ObjectKind;
    }
    // Whether the last collection left it alive. A dead one can still be read until its place is taken.
    bool IsAlive(OrnHandle handle) const { return IsValid(handle) && IsCurrent(entries[handle]); }

    // An object in memory; null for any other handle.
    OrnObjectRecord* ResidentObject(OrnHandle handle) const {
        if (!IsValid(handle)) return nullptr;
        const Entry& entry = entries[handle];
        return (entry.flags & (KindMask | Resident)) == (ObjectKind | Resident) ? entry.record : nullptr;
    }
    // Brings a stored object into memory; null for what is no object, and for one that is stored nowhere.
    [[gnu::always_inline]] inline OrnObjectRecord* EntryObject(OrnHandle handle) {
        OrnObjectRecord* const record = ResidentObject(handle);
        return record ? record : Load(handle);
    }
    // The object's class, -1 for a native object.
    int32_t GetObject(OrnHandle handle) {
        const OrnObjectRecord* const record = EntryObject(handle);
        return record ? record->classIndex : OrnObjectRecord::NoClass;
    }
    // The slot `offset` behind an object's or a reference's first, with as many more as asked for; null when there is
    // none.
    OrnSlot* ValueAddress(OrnContext& context, OrnHandle handle, int32_t offset, uint32_t slots = 1);

    static OrnHandle StackReference(uint32_t slot) { return static_cast<OrnHandle>(StackBit | slot); }
    static bool IsStackReference(OrnHandle handle) {
        return (static_cast<uint32_t>(handle) & ~StackIndexMask) == StackBit;
    }
    static uint32_t StackIndexOf(OrnHandle reference) { return static_cast<uint32_t>(reference) & StackIndexMask; }

    // Keeps what is stored while it lives. For natives that make several objects before one of them can be reached from
    // a script.
    class Pass {
    public:
        explicit Pass(OrnObjectTable& owner) : table(owner) { table.openPasses++; }
        Pass(const Pass&) = delete;
        Pass& operator=(const Pass&) = delete;
        ~Pass() {
            if (--table.openPasses == 0) table.pending.clear();
        }

    private:
        OrnObjectTable& table;
    };

    // Counted: values outside of the table that keep an object alive.
    void Pin(OrnHandle handle);
    void Unpin(OrnHandle handle);

    // Objects that can hold much tell by how much they grew. So dead ones are destroyed before the table is full, when
    // they are large.
    void CountGrowth(size_t bytes) { growth += bytes; }

    void Collect(OrnHandle newHandle = NullHandle);
    // Destroys all dead objects at once; answers how many entries that were.
    uint32_t FreeUnreachable();
    // Whether collections that follow each other closely let the table grow.
    void SetAutoCollect(bool on) { autoCollect = on; }
    // Whether every collection ends with FreeUnreachable, and time alone brings one about.
    void SetFreeUnreachable(bool on) { freeUnreachable = on; }
    // Collects at every store: finds what is reachable only by luck.
    void SetCollectAlways(bool on) { collectAlways = on; }
    void LimitCapacity(uint32_t limit) { mostEntries = limit; }
    // For whoever loads what strangers have packed: the engine's own records alone, and nothing by which they would
    // name an object that is here.
    void SetLoadsRecordsOnly(bool on) { loadsRecordsOnly = on; }

    // The packed form of an object and everything that can be reached from it. False when it would be larger or nested
    // deeper than what can be loaded again, or holds what cannot be packed; what was written is worth nothing then.
    [[nodiscard]] bool PackGraph(OrnHandle root, PackCursor& cursor, GraphRoot as = GraphRoot::AsReferred);
    // 0 when it cannot be packed.
    uint32_t GraphPackSize(OrnHandle root, GraphRoot as = GraphRoot::AsReferred);
    // The root's new handle; null when the bytes are damaged. The root takes the place of `target` if there is one.
    OrnHandle LoadGraph(PackCursor& cursor, OrnHandle target = NullHandle);

    uint32_t Capacity() const { return capacity; }
    uint32_t Collections() const { return collections; }
    // Entries that are not known to be dead.
    uint32_t Count() const;
    // Entries that the last collection reached.
    uint32_t LiveCount() const { return liveCount; }
    OrnInterpreter& Machine() const { return machine; }

private:
    friend class OrnGraphReader;
    friend class OrnGraphWriter;

    struct Entry {
        union {
            OrnObjectRecord* record;
            OrnHandle next;
        };
        uint32_t flags;
    };

    bool IsCurrent(const Entry& entry) const { return (entry.flags & GenerationMask) == generation; }
    static constexpr uint32_t StackBit = 0x80000000;
    static constexpr uint32_t StackIndexMask = 0xFFFF;

    OrnHandle SetEntry(Entry entry);
    OrnHandle StoreRecord(OrnObjectRecord* record, uint32_t flags);
    void ClearEntry(Entry& entry);
    void FreeRecord(OrnObjectRecord* record);
    OrnObjectRecord* Load(OrnHandle handle);
    OrnHandle LoadStored(uint32_t dataId, OrnHandle target, bool& isStored);
    OrnHandle NextFree() const;
    void Grow();

    void ReachRoots();
    void Mark();
    OrnObjectRecord* MarkEntry(OrnHandle handle);
    void ReachContents(OrnObjectRecord& record);
    void Sweep();

    OrnInterpreter& machine;
    OrnRecordPool records;
    Entry* entries;
    uint32_t capacity = 0;
    uint32_t mostEntries = MostEntries;
    OrnHandle freeIndex = 0;  // the next store goes there; null: nowhere
    uint32_t generation = 1;

    HashTable<uint32_t, OrnHandle> dataIdHandles{4096};
    HashTable<uint32_t, bool> damagedIds;  // that were reported
    HashTable<uint32_t, uint32_t> pinned;
    std::vector<OrnHandle> constants;
    std::vector<OrnHandle> pending;  // stored since the outermost open pass began
    uint32_t openPasses = 0;
    uint32_t openGraphs = 0;  // that are being packed or loaded, one inside another

    std::vector<OrnHandle> marking;  // at the moment
    std::vector<OrnHandle> reached;  // by these, and next to be marked
    HandleList enumerated;
    uint32_t liveCount = 0;

    size_t growth = 0;  // since the last collection

    bool collecting = false;
    bool autoCollect = true;
    bool freeUnreachable = false;
    bool collectAlways = false;
    bool loadsRecordsOnly = false;
    uint32_t collections = 0;
    double lastCollection = 0;
    uint32_t grows = 0;
    double lastGrow = 0;
};
