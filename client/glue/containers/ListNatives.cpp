// Lists, with what scripts can do with them.

#include "client/glue/containers/ContainerNatives.h"
#include "client/glue/containers/EntryStore.h"
#include "client/glue/containers/TextList.h"

namespace {

template <class ValueType>
class ScriptList : public LocallyCounted<ScriptList<ValueType>> {
    struct Payload {
        ValueType value;
        uint32_t previous;
    };
    using Store = EntryStore<Payload>;

public:
    using Value = ValueType;
    using Entry = typename Store::Entry;
    using Place = typename Store::Place;
    static constexpr uint32_t None = Store::None;

    explicit ScriptList(OrnObjectTable& objectTable) : objects(objectTable) {}
    ScriptList(const ScriptList& other) : LocallyCounted<ScriptList>(), objects(other.objects) { Assign(other); }
    ScriptList& operator=(const ScriptList&) = delete;
    ~ScriptList() = default;

    void Assign(const ScriptList& other) {
        if (this == &other) return;
        Clear();
        for (uint32_t at = other.first; at != None; at = other.entries[at].next)
            InsertBefore(None, other.entries[at].value);
    }

    OrnObjectTable& Objects() const { return objects; }
    uint32_t Count() const { return entries.Count(); }
    uint32_t First() const { return first; }
    uint32_t Last() const { return last; }
    uint32_t After(uint32_t index) const { return entries[index].next; }
    const Value& operator[](uint32_t index) const { return entries[index].value; }
    Place PlaceOf(uint32_t index) const { return entries.PlaceOf(index); }

    // At the end when there is none.
    void InsertBefore(uint32_t next, Value value) {
        const uint32_t previous = next == None ? last : entries[next].previous;
        objects.CountGrowth(sizeof(Entry));
        const uint32_t index = entries.Add({value, previous});
        entries[index].next = next;
        (previous == None ? first : entries[previous].next) = index;
        (next == None ? last : entries[next].previous) = index;
    }
    bool Remove(uint32_t index) {
        if (index == None) return false;
        const Entry& entry = entries[index];
        (entry.previous == None ? first : entries[entry.previous].next) = entry.next;
        (entry.next == None ? last : entries[entry.next].previous) = entry.previous;
        entries.Remove(index);
        return true;
    }
    void Clear() {
        entries.Clear();
        first = last = None;
    }

    // The first entry that `test` says yes to, or none.
    template <class Test>
    uint32_t FindIf(Test&& test) const {
        uint32_t at = first;
        while (at != None && !test(entries[at].value))
            at = entries[at].next;
        return at;
    }
    uint32_t Find(const Value& value) const {
        return FindIf([&](const Value& each) { return each == value; });
    }
    uint32_t FindLast(const Value& value) const {
        uint32_t at = last;
        while (at != None && !(entries[at].value == value))
            at = entries[at].previous;
        return at;
    }
    // None for an index that is not below the count.
    uint32_t AtIndex(uint32_t index) const {
        uint32_t at = index < Count() ? first : None;
        for (; index > 0 && at != None; index--)
            at = entries[at].next;
        return at;
    }
    uint32_t IndexOf(uint32_t wanted) const {
        uint32_t index = 0;
        for (uint32_t at = first; at != wanted && at != None; at = entries[at].next)
            index++;
        return index;
    }

    Entry* At(const Place& place) { return entries.At(place); }
    void Next(Place& place) {
        if (const Entry* const entry = At(place)) place = PlaceOf(entry->next);
    }
    void Previous(Place& place) {
        if (const Entry* const entry = At(place)) place = PlaceOf(entry->previous);
    }
    void Erase(Place& place) {
        const uint32_t index = place.index;
        Next(place);
        Remove(index);
    }
    uint32_t PositionOf(const Place& place) { return IndexOf(At(place) ? place.index : None); }
    Place AtPosition(uint32_t position) const { return PlaceOf(position); }

    static Value ValueOf(const Entry& entry) { return entry.value; }

    void EnumerateHandles(HandleList& handles) const requires std::is_same_v<Value, OrnObject> {
        for (uint32_t at = first; at != None; at = After(at))
            handles.Add(entries[at].value.handle);
    }
    void RemapHandles(const HandleMap& map, OrnObjectTable&) {
        for (uint32_t at = first; at != None; at = After(at))
            entries[at].value.handle = NewHandle(map, entries[at].value.handle);
    }
    bool Serialize(PackCursor& cursor) {
        uint32_t count = Count();
        if (!PackCount(cursor, count, sizeof(Value))) return false;
        if (!cursor.IsUnPacking()) {
            for (uint32_t at = first; at != None; at = After(at))
                PackField(cursor, entries[at].value);
            return true;
        }
        Clear();
        for (; count > 0; count--) {
            Value value;
            if (!PackField(cursor, value)) return false;
            InsertBefore(None, value);
        }
        return true;
    }

private:
    OrnObjectTable& objects;
    Store entries;
    uint32_t first = None;
    uint32_t last = None;
};

template <class List>
bool Insert(List& list, uint32_t next, typename List::Value value) {
    list.InsertBefore(next, value);
    return true;
}

// Keeps a list that is sorted already: before the first value that is greater.
template <class Order, class List>
bool InsertSorted(List& list, typename List::Value value) {
    const auto order = std::bit_cast<Order>(value);
    return Insert(list, list.FindIf([order](auto each) { return std::bit_cast<Order>(each) > order; }), value);
}

template <class List>
bool Peek(const List& list, uint32_t index, OrnVariable<typename List::Value> out) {
    index == List::None ? out.Claim() : out.Set(list[index]);
    return index != List::None;
}

template <class List>
constexpr auto Functions = [] {
    using Value = typename List::Value;
    using Out = OrnVariable<Value>;
    using Iterator = ContainerIterator<List>;
    return std::array{
        NamedFunction{"CopyInto", Native<[](List& list, OrnReferred<List> target) {
                          target->Assign(list);
                          return true;
                      }>},
        NamedFunction{"PushFront", Native<[](List& list, Value value) { return Insert(list, list.First(), value); }>},
        NamedFunction{"PushBack", Native<[](List& list, Value value) { return Insert(list, List::None, value); }>},
        NamedFunction{"PushFrontUnique", Native<[](List& list, Value value) {
                          return list.Find(value) == List::None && Insert(list, list.First(), value);
                      }>},
        NamedFunction{"PushBackUnique", Native<[](List& list, Value value) {
                          return list.Find(value) == List::None && Insert(list, List::None, value);
                      }>},
        NamedFunction{"InsertAt", Native<[](List& list, OrnCount index, Value value) {
                          return index <= list.Count() && Insert(list, list.AtIndex(index), value);
                      }>},
        NamedFunction{
            "PopFront",
            Native<[](List& list, Out out) { return Peek(list, list.First(), out) && list.Remove(list.First()); }>},
        NamedFunction{
            "PopBack",
            Native<[](List& list, Out out) { return Peek(list, list.Last(), out) && list.Remove(list.Last()); }>},
        NamedFunction{"PeekFront", Native<[](List& list, Out out) { return Peek(list, list.First(), out); }>},
        NamedFunction{"PeekBack", Native<[](List& list, Out out) { return Peek(list, list.Last(), out); }>},
        NamedFunction{"DropFront", Native<[](List& list) { return list.Remove(list.First()); }>},
        NamedFunction{"DropBack", Native<[](List& list) { return list.Remove(list.Last()); }>},
        NamedFunction{"RemoveValue", Native<[](List& list, Value value) { return list.Remove(list.FindLast(value)); }>},
        NamedFunction{"Contains", Native<[](List& list, Value value) { return list.Find(value) != List::None; }>},
        NamedFunction{"Clear", Native<[](List& list) { list.Clear(); }>},
        NamedFunction{"IsEmpty", Native<[](List& list) { return list.Count() == 0; }>},
        NamedFunction{"Count", Native<[](List& list) { return OrnCount{list.Count()}; }>},
        NamedFunction{"IndexOf", Native<[](List& list, Value value) {
                          const uint32_t found = list.Find(value);
                          return found == List::None ? -1 : static_cast<int32_t>(list.IndexOf(found));
                      }>},
        NamedFunction{"GetAt",
                      Native<[](List& list, OrnCount index, Out out) { return Peek(list, list.AtIndex(index), out); }>},
        NamedFunction{"Begin", Native<[](OrnHeld<List> list) { return Iterator(list, list->PlaceOf(list->First())); }>},
        NamedFunction{"Last", Native<[](OrnHeld<List> list) { return Iterator(list, list->PlaceOf(list->Last())); }>},
        NamedFunction{"End", Native<[](OrnHeld<List> list) { return Iterator(list, {}); }>},
    };
}();

using AList = ScriptList<OrnWord>;
using LList = ScriptList<OrnWord64>;
using RList = ScriptList<OrnObject>;

template <class List, class... More>
constexpr auto FunctionsAnd(More... more) {
    std::array<NamedFunction, Functions<List>.size() + sizeof...(more)> all{};
    std::ranges::copy(Functions<List>, all.begin());
    size_t next = Functions<List>.size();
    ((all[next++] = more), ...);
    return all;
}
constexpr auto AFunctions = FunctionsAnd<AList>(NamedFunction{"InsertSorted", Native<InsertSorted<int32_t, AList>>},
                                                NamedFunction{"InsertSortedFloat", Native<InsertSorted<float, AList>>});
constexpr auto LFunctions = FunctionsAnd<LList>(NamedFunction{"InsertSorted", Native<InsertSorted<uint64_t, LList>>});

template <class List>
constexpr auto WalkFunctions = [] {
    using Each = IteratorFunctions<List>;
    using Iterator = ContainerIterator<List>;
    return std::array{
        NamedFunction{"Prev", Native<[](Iterator& iterator) {
                          if (iterator.Of()) iterator.Of()->Previous(iterator.At());
                      }>},
        NamedFunction{"Erase", Native<[](Iterator& iterator) { return iterator.Erase(); }>},
        NamedFunction{"InsertBefore", Native<[](Iterator& iterator, typename List::Value value) {
                          if (!iterator.Of()) return false;
                          iterator.Of()->InsertBefore(iterator.Get() ? iterator.At().index : List::None, value);
                          return true;
                      }>},
        Each::Next,
        Each::Value,
        Each::Equals,
        Each::IsValid,
    };
}();

// Many numbers stand for one function.
#define LIST_NUMBERS                                                                                                 \
    "CopyInto", "PushFront", "PushFront", "PushFront", "PushFront", "PushBack", "PushBack", "PushBack", "PushBack",  \
        "PushFrontUnique", "PushFrontUnique", "PushFrontUnique", "PushFrontUnique", "PushBackUnique",                \
        "PushBackUnique", "PushBackUnique", "PushBackUnique", "InsertAt", "InsertAt", "PopFront", "PopFront",        \
        "PopFront", "PopFront", "PopBack", "PopBack", "PopBack", "PopBack", "PeekFront", "PeekBack", "PeekFront",    \
        "PeekBack", "DropFront", "DropBack", "DropFront", "DropBack", "RemoveValue", "Contains", "Clear", "IsEmpty", \
        "Count"
constexpr const char* ANumbers[] = {LIST_NUMBERS,        "IndexOf", "GetAt", "InsertSorted",
                                    "InsertSortedFloat", "Begin",   "Last",  "End"};
constexpr const char* LNumbers[] = {LIST_NUMBERS, "IndexOf", "GetAt", "", "", "Begin", "Last", "End", "InsertSorted"};
constexpr const char* RNumbers[] = {LIST_NUMBERS, "GetAt", "Begin", "Last", "End"};
constexpr const char* WalkNumbers[] = {"Next", "Prev", "Value", "Erase", "InsertBefore", "Equals", "IsValid"};

template <class List, const auto& functions, const auto& numbers>
using Type = ContainerType<List, functions, numbers, WalkFunctions<List>, WalkNumbers>;

const Type<AList, AFunctions, ANumbers> aList(10, "AList", "AListIter");
const Type<LList, LFunctions, LNumbers> lList(59, "LList", "LListIter");
const Type<RList, Functions<RList>, RNumbers> rList(101, "RList", "RListIter");

}  // namespace

OrnHandle ScriptObject<std::vector<wpstring>>::Make(OrnInterpreter& machine, const std::vector<wpstring>& texts) {
    OrnObjectTable& objects = machine.Objects();
    const OrnObjectTable::Pass keepsWhatIsMade(objects);
    RList* const list = new RList(objects);
    for (const wpstring& text : texts)
        list->InsertBefore(RList::None, NativeCall::NewObject(machine, text));
    return objects.AddObject(GlueIdOf<RList>, list);
}

void ScriptObject<std::vector<wpstring>>::Take(const OrnObjectRecord& record, std::vector<wpstring>& texts) {
    const RList* const list = NativeClass<RList>::From(record);
    if (!list) return;
    texts.clear();
    for (uint32_t at = list->First(); at != RList::None; at = list->After(at)) {
        const OrnObjectRecord* const each = list->Objects().EntryObject((*list)[at].handle);
        const wpstring* const text = each ? NativeClass<wpstring>::From(*each) : nullptr;
        texts.push_back(text ? *text : wpstring());
    }
}
