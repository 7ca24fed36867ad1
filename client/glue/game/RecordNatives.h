#pragma once

// What the native functions of the game's records share.

#include "client/glue/containers/Collections.h"
#include "core/List.h"

namespace record_native {

template <class Record, class Array>
Record RecordOf(Array Record::*);

// One word of several that a record has.
template <auto words, size_t index>
using RecordWith = decltype(RecordOf(words));
template <auto words, size_t index>
inline constexpr NativeFunction GetWord =
    Plain<[](const RecordWith<words, index>& record) -> uint32_t { return (record.*words)[index]; }>;
template <auto words, size_t index>
inline constexpr NativeFunction SetWord =
    Plain<[](RecordWith<words, index>& record, uint32_t value) { (record.*words)[index] = value; }>;

template <class Record>
inline constexpr NativeFunction Assign = Plain<[](Record& record, const Record& other) { record = other; }>;
template <class Record>
inline constexpr NativeFunction IsEqual = Plain<[](const Record& a, const Record& b) { return a.Equals(b); }>;
template <class Record>
inline constexpr NativeFunction IsUnequal = Plain<[](const Record& a, const Record& b) { return !a.Equals(b); }>;

// Behind all whose number is not greater.
template <class Record>
void InsertByNumber(List<Record>& list, const Record& record, uint32_t Record::*number) {
    auto* next = list.First();
    while (next && next->value.*number <= record.*number)
        next = next->next;
    list.InsertBefore(next, record);
}

// A collection that becomes a new object of the script. Objects in it need a Pass of the caller.
template <class Collection>
auto ToContainer(OrnContext& context, const Collection& values) {
    typename ScriptCollection<Collection>::Container container(context.Machine().Objects());
    ScriptCollection<Collection>::Write(context.Machine(), values, container);
    return container;
}

template <class Key, class Value>
using HashOfTable = typename ScriptCollection<FlatTable<Key, Value>>::Container;

}  // namespace record_native
