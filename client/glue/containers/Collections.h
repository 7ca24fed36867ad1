#pragma once

// Lists and tables of the game as the containers of scripts, and back. Calls and native functions take them so:
//
//     std::vector<T>           an AList, LList or RList
//     DynArray<T>              an RArray
//     FlatTable<Key, Value>    an AAHash, ALHash, ARHash, LAHash or LRHash; an NRHash when texts are its keys
//
// Each side gets copies of its own. What a script put into its container that is of another type is left out, and of
// two entries with one key the first one stays.

#include "client/glue/containers/ScriptArray.h"
#include "client/glue/containers/ScriptHash.h"
#include "client/glue/containers/ScriptList.h"
#include "client/script/ScriptCall.h"
#include "core/FlatTable.h"

// How one collection and its container are filled from each other. Both are emptied first.
template <class Collection>
struct ScriptCollection;

namespace script_element {

// What a container holds for a value.
template <class T>
using Type = std::conditional_t<!NativeCall::IsNumber<T>, OrnObject,
                                std::conditional_t<sizeof(T) == sizeof(uint64_t), OrnWord64, OrnWord>>;

template <class T>
Type<T> Make(OrnInterpreter& machine, const T& value) {
    if constexpr (NativeCall::IsNumber<T>) {
        return value;
    } else {
        return {ScriptObject<T>::Make(machine, value)};
    }
}

template <class T, class Use>
void Take(OrnObjectTable& objects, Type<T> element, Use&& use) {
    if constexpr (NativeCall::IsNumber<T>) {
        use(std::bit_cast<T>(element.bits));
    } else {
        const OrnObjectRecord* const record = objects.EntryObject(element.handle);
        T value{};
        if (record && ScriptObject<T>::Take(*record, value)) use(std::move(value));
    }
}

}  // namespace script_element

template <class T>
struct ScriptCollection<std::vector<T>> {
    using Container = ScriptList<script_element::Type<T>>;

    static void Write(OrnInterpreter& machine, const std::vector<T>& values, Container& list) {
        list.Clear();
        for (const T& value : values)
            list.Append(script_element::Make(machine, value));
    }
    static void Read(const Container& list, std::vector<T>& values) {
        values.clear();
        for (uint32_t at = list.First(); at != Container::None; at = list.After(at))
            script_element::Take<T>(list.Objects(), list[at], [&](T value) { values.push_back(std::move(value)); });
    }
};

template <class T>
struct ScriptCollection<DynArray<T>> {
    using Container = ScriptArray<script_element::Type<T>>;

    static void Write(OrnInterpreter& machine, const DynArray<T>& values, Container& array) {
        array.elements.Clear();
        for (const T& value : values)
            array.Add(script_element::Make(machine, value));
    }
    static void Read(const Container& array, DynArray<T>& values) {
        values.Clear();
        for (const auto& element : array.elements)
            script_element::Take<T>(array.Objects(), element, [&](T value) { values.Add(std::move(value)); });
    }
};

template <class Key, class Value>
struct ScriptCollection<FlatTable<Key, Value>> {
    static constexpr bool HasTextKeys = std::is_same_v<Key, wpstring>;
    using Container =
        ScriptHash<std::conditional_t<HasTextKeys, ObjectKey, script_element::Type<Key>>, script_element::Type<Value>>;

    static void Write(OrnInterpreter& machine, const FlatTable<Key, Value>& table, Container& hash) {
        hash.Clear();
        for (const auto& entry : table)
            hash.Insert(script_element::Make(machine, entry.key), script_element::Make(machine, entry.value));
    }
    static void Read(const Container& hash, FlatTable<Key, Value>& table) {
        table.Clear();
        hash.ForEach([&](const auto& entry) {
            script_element::Take<Key>(hash.Objects(), Container::KeyOf(entry), [&](const Key& key) {
                script_element::Take<Value>(hash.Objects(), entry.value,
                                            [&](Value value) { table.Insert(key, std::move(value)); });
            });
        });
    }
};

template <class Collection>
requires requires {
    typename ScriptCollection<Collection>::Container;
}
struct NativeClass<Collection> : NativeClass<typename ScriptCollection<Collection>::Container> {};

template <class Collection>
requires requires {
    typename ScriptCollection<Collection>::Container;
}
struct ScriptObject<Collection> {
    using Convert = ScriptCollection<Collection>;
    using Container = typename Convert::Container;

    static OrnHandle Make(OrnInterpreter& machine, const Collection& values) {
        OrnObjectTable& objects = machine.Objects();
        const OrnObjectTable::Pass keepsWhatIsMade(objects);
        auto* const container = new Container(objects);
        Convert::Write(machine, values, *container);
        return objects.AddObject(GlueIdOf<Container>, container);
    }
    static bool Take(const OrnObjectRecord& record, Collection& values) {
        const Container* const container = NativeClass<Container>::From(record);
        if (container) Convert::Read(*container, values);
        return container != nullptr;
    }
};
