/*
 * Holds a script's values in a growable array and reports growth to the object table before Add or
 * SetSize enlarges it. Handle listing, remapping and packing work on the same elements, which are
 * public, so changes made there directly are not reported.
 */
#pragma once

// Arrays of scripts.

#include "client/script/NativeCall.h"
#include "core/DynArray.h"

template <class ValueType>
class ScriptArray {
public:
    using Value = ValueType;

    explicit ScriptArray(OrnObjectTable& objectTable) : objects(&objectTable) {}

    DynArray<Value> elements;

    OrnObjectTable& Objects() const { return *objects; }
    bool Add(Value value) {
        objects->CountGrowth(sizeof(Value));
        return elements.Add(value);
    }

    // False when that is fewer than there are, or more than could be packed.
    bool SetSize(uint32_t count) {
        constexpr uint32_t MostBytes = 0x0FFFFFFF;
        // Dividing the limit avoids a product that could overflow: values of 4 bytes may number
        // 67108863. Refusing smaller counts keeps the subtraction below from wrapping.
        if (count < elements.Count() || count > MostBytes / sizeof(Value)) return false;
        objects->CountGrowth((count - elements.Count()) * sizeof(Value));
        return elements.SetCount(count);
    }
    // Null when there is none.
    Value* At(uint32_t index) { return index < elements.Count() ? &elements[index] : nullptr; }

    void EnumerateHandles(HandleList& handles) const requires std::is_same_v<Value, OrnObject> {
        for (const OrnObject& each : elements)
            handles.Add(each.handle);
    }
    void RemapHandles(const HandleMap& map, OrnObjectTable&) {
        for (OrnObject& each : elements)
            each.handle = NewHandle(map, each.handle);
    }
    bool Serialize(PackCursor& cursor) { return PackField(cursor, elements); }

private:
    OrnObjectTable* objects;
};

using RArray = ScriptArray<OrnObject>;
