// Lists, with what scripts can do with them.

#include "client/glue/containers/ContainerNatives.h"
#include "client/glue/containers/ScriptList.h"

namespace {

// Returns true after each insertion, so that the functions below can put it behind a condition
// with && and return the outcome. With None as next the value goes behind the last one, which is
// how PushBack uses it.
template <class List>
bool Insert(List& list, uint32_t next, typename List::Value value) {
    list.InsertBefore(next, value);
    return true;
}

// Keeps a list that is sorted already: before the first value that is greater.
template <class Order, class List>
bool InsertSorted(List& list, typename List::Value value) {
    // Both sides are read as Order from their stored bits, so one kind of list can be kept in
    // different orders. As the test is strictly greater, a new value goes behind its equals: 3 put
    // into 1 3 3 5 lands right before the 5.
    const auto order = std::bit_cast<Order>(value);
    return Insert(list, list.FindIf([order](auto each) { return std::bit_cast<Order>(each) > order; }), value);
}

// Hands out the value at an index and tells whether there was one. With None the variable is
// claimed without a value and the list is not read. PopFront and PopBack rely on this: && runs
// Peek first, so the value is out before Remove takes its entry, and an empty list does not get as
// far as Remove.
template <class List>
bool Peek(const List& list, uint32_t index, OrnVariable<typename List::Value> out) {
    index == List::None ? out.Claim() : out.Set(list[index]);
    return index != List::None;
}

// RemoveValue looks with FindLast, so removing 5 from 5 7 5 leaves 5 7. Begin, Last and End take
// the list held, because the iterator they return is built on it.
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
                          // For a value that is there already, && stops before Insert: the list
                          // stays as it is and the script gets false.
                          return list.Find(value) == List::None && Insert(list, list.First(), value);
                      }>},
        NamedFunction{"PushBackUnique", Native<[](List& list, Value value) {
                          return list.Find(value) == List::None && Insert(list, List::None, value);
                      }>},
        NamedFunction{"InsertAt", Native<[](List& list, OrnCount index, Value value) {
                          // An index equal to the count is let through and means the end: with 3
                          // values, 0 to 3 are taken, while 4 gives false and inserts nothing.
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
                          // Find gives the list's own index, which need not be the position that
                          // scripts count by; IndexOf turns one into the other. A missing value
                          // has no position, so None is answered with -1 before that.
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

template <class List, class... More>
constexpr auto FunctionsAnd(More... more) {
    // The size is the sum of both parts, so no slot stays blank: the shared functions fill the
    // front, and the fold below appends the others in the order of the arguments.
    std::array<NamedFunction, Functions<List>.size() + sizeof...(more)> all{};
    std::ranges::copy(Functions<List>, all.begin());
    size_t next = Functions<List>.size();
    ((all[next++] = more), ...);
    return all;
}
// The same 32 bits sort differently as integers and as floats. Read as integers, -2.0 is
// -1073741824 and -1.0 is -1082130432, so negative floats would come out backwards.
constexpr auto AFunctions = FunctionsAnd<AList>(NamedFunction{"InsertSorted", Native<InsertSorted<int32_t, AList>>},
                                                NamedFunction{"InsertSortedFloat", Native<InsertSorted<float, AList>>});
// Unsigned: a value of -1 counts as the greatest and goes to the end.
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
                          // Get comes first, because the index counts only while there is an entry
                          // behind it. Without one, as at the end, the value goes behind the last.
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
// Begin, Last and End have the same positions as in ANumbers, 44 to 46 counted from 0, and
// InsertSorted follows at 47.
constexpr const char* LNumbers[] = {LIST_NUMBERS, "IndexOf", "GetAt", "", "", "Begin", "Last", "End", "InsertSorted"};
constexpr const char* RNumbers[] = {LIST_NUMBERS, "GetAt", "Begin", "Last", "End"};
constexpr const char* WalkNumbers[] = {"Next", "Prev", "Value", "Erase", "InsertBefore", "Equals", "IsValid"};

template <class List, const auto& functions, const auto& numbers>
using Type = ContainerType<List, functions, numbers, WalkFunctions<List>, WalkNumbers>;

const Type<AList, AFunctions, ANumbers> aList(10, "AList", "AListIter");
const Type<LList, LFunctions, LNumbers> lList(59, "LList", "LListIter");
// No sorted insertion here, so the shared table is taken without FunctionsAnd.
const Type<RList, Functions<RList>, RNumbers> rList(101, "RList", "RListIter");

}  // namespace
