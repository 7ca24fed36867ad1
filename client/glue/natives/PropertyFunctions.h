/*
 * Gives scripts one set of functions for reading, testing, setting and adjusting a property, made
 * once for each pairing of an object class and a property kind. PropertyInScripts translates
 * between the stored value and the one scripts see, and PropertyFunctions does the work through
 * the object's Qualities. A value that isn't there is reported as false or replaced by the
 * caller's fallback. Setting tells the object about the change afterwards, so that it finds the
 * new value in place.
 */
#pragma once

// How scripts read and change the properties of whatever has some: the same functions for each kind. The object has
//
//     Qualities& GetQualities()
//     void OnPropertyChanged(PropertyKind kind, uint32_t property)    after each change, but for those of Dword

#include "client/qualities/Qualities.h"
#include "client/script/NativeCall.h"

// What scripts have for the values of a kind: texts are wide, and switches true or false.
template <PropertyKind kind>
struct PropertyInScripts {
    using Value = PropertyValue<kind>;
    // For most kinds both sides use the same type, so the reference is passed through without a
    // copy. It lives only as long as the argument does.
    static const Value& ToScript(const Value& value) { return value; }
    static const Value& FromScript(const Value& value) { return value; }
};
template <>
struct PropertyInScripts<PropertyKind::String> {
    using Value = wpstring;
    static Value ToScript(const PString& value) { return value.ToWide(); }
    static PString FromScript(const Value& value) { return value.ToNarrow(); }
};
template <>
struct PropertyInScripts<PropertyKind::Bool> {
    using Value = bool;
    // Any number but 0 counts as true, so a stored 5 is seen as true, and writing that back stores
    // 1.
    static Value ToScript(uint32_t value) { return value != 0; }
    static uint32_t FromScript(Value value) { return value; }
};

// Numbers and objects reach scripts in different ways. A number is taken by value and returned
// through an OrnVariable, anything else by reference and through an OrnReferred. The int inside
// Variable is only a filler: both branches of conditional_t must name a valid type, even the one
// not chosen.
template <class Object, PropertyKind kind>
struct PropertyFunctions {
    using Seen = PropertyInScripts<kind>;
    using Stored = PropertyValue<kind>;
    using Value = typename Seen::Value;
    static constexpr bool IsNumber = NativeCall::IsNumber<Value>;
    using Variable =
        std::conditional_t<IsNumber, OrnVariable<std::conditional_t<IsNumber, Value, int>>, OrnReferred<Value>>;
    using Given = std::conditional_t<IsNumber, Value, const Value&>;

    // When the property is missing, the script's variable isn't touched.
    static bool Inq(Object& object, uint32_t property, Variable into) {
        Stored value{};
        if (!object.GetQualities().template Inq<kind>(property, value)) return false;
        // Only one branch is compiled for a given kind, which is needed because an OrnVariable has
        // to be set while an object is assigned through its reference.
        if constexpr (IsNumber) {
            into.Set(Seen::ToScript(value));
        } else {
            *into = Seen::ToScript(value);
        }
        return true;
    }
    // Folds a missing property into the fallback, so a script that must tell the two apart needs
    // Inq or Has.
    static Value Get(Object& object, uint32_t property, Given otherwise) {
        Stored value{};
        return object.GetQualities().template Inq<kind>(property, value) ? Value(Seen::ToScript(value)) : otherwise;
    }
    static bool Has(Object& object, uint32_t property) {
        // The value is thrown away; Inq just needs somewhere to put it.
        Stored value{};
        return object.GetQualities().template Inq<kind>(property, value);
    }
    static bool HasLocal(Object& object, uint32_t property) {
        Stored value{};
        return object.GetQualities().template InqLocal<kind>(property, value);
    }
    static bool Set(Object& object, uint32_t property, Given value) {
        object.GetQualities().template Set<kind>(property, Seen::FromScript(value));
        // Comes after the new value is stored, so the object can already read it. Dword properties
        // change without a call.
        if (kind != PropertyKind::Dword) object.OnPropertyChanged(kind, property);
        return true;
    }
    // Returns the value after the change, or the fallback when Adjust reports failure. The null
    // range means no limits, and the old value is asked for but not used.
    static Value Adjust(Object& object, uint32_t property, Value change, Value otherwise) {
        Value now{}, old{};
        return object.GetQualities().template Adjust<kind>(property, change, nullptr, now, old) ? now : otherwise;
    }
    static Value AdjustClamped(Object& object, uint32_t property, Value change, Value least, Value most,
                               Value otherwise) {
        Value now{}, old{};
        // Holds the limits as least, then most. It lives on the stack, which is enough because it
        // is only passed for the length of this call.
        const Qualities::Range<Value> range{least, most};
        return object.GetQualities().template Adjust<kind>(property, change, &range, now, old) ? now : otherwise;
    }
};
