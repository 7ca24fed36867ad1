#pragma once

// The native functions that scripts know. Each is one line of a table in the file that it is written in, and nothing
// else has to learn of it. Those of a class have the number and the name of its GlueType; a family of functions that
// belong to no object has its own:
//
//     constexpr NativeMethod Methods[] = {
//         {1, "GetLength", Native<[](const Vector& vector) { return vector.Length(); }>},
//     };
//     const NativesOf<Vector> vectorNatives(Methods);
//
//     const NativeType ScriptMath(68, "ScriptMath", MathMethods);
//
// Game objects are objects of scripts, so theirs belong to a class that scripts write, by its number and name:
//
//     const NativeType weenieScript(127, "WeenieScript", Methods, NativeType::OfScriptClass);
//
// Compiled libraries name a function by its type's id and its number; texts by its name, ScriptMath.Sin, and what they
// give it is held against the C++ function's type.

#include <cstdint>
#include <span>

#include "client/script/NativeResolver.h"
#include "core/HashTable.h"
#include "core/PString.h"

// What a script pushes for an argument, or gets as a result.
struct NativeValue {
    // A word is any number of 32 bits, and whoever reads it knows which; a word64 one of 64.
    enum Kind : uint8_t {
        Nothing,
        Unread,
        Object,
        Reference,
        Int,
        UInt,
        Bool,
        Float,
        Word,
        Int64,
        UInt64,
        Double,
        Word64
    };
    // How texts call each. Objects of a type that has natives are called by its name.
    static constexpr const char* Names[] = {"",      "null", "object", "ref",    "int",    "uint",  "bool",
                                            "float", "word", "int64",  "uint64", "double", "word64"};

    constexpr bool IsWide() const { return kind >= Int64; }

    Kind kind = Nothing;
    Kind referred = Nothing;             // what the variable behind a reference holds
    bool isChanged = false;              // an object that the function may change
    const uint32_t* glueType = nullptr;  // of an object; null for any
};

struct NativeFunction {
    OrnNative call = nullptr;
    NativeValue result;
    std::span<const NativeValue> arguments;  // the receiver first; some may be nothing
};

struct NativeMethod {
    uint16_t number;
    const char* name;
    NativeFunction function;
};

// Joins the list of all types, and stays in it as long as the program runs. A type may come in several pieces.
class NativeType {
public:
    enum Owner : uint8_t { Nobody, OfScriptClass };

    NativeType(uint16_t familyId, const char* familyName, std::span<const NativeMethod> typeMethods,
               Owner owner = Nobody)
        : id(ownId),
          name(ownName),
          methods(typeMethods),
          isOfScriptClass(owner == OfScriptClass),
          next(newest),
          ownId(familyId),
          ownName(familyName) {
        newest = this;
    }
    NativeType(const NativeType&) = delete;
    NativeType& operator=(const NativeType&) = delete;

    uint32_t IdOf(const NativeMethod& method) const { return id << 16 | method.number; }

    const uint32_t& id;
    const char* const& name;
    const std::span<const NativeMethod> methods;
    const bool isOfScriptClass = false;
    const NativeType* const next;

    static const NativeType* Newest() { return newest; }

protected:
    // The class may only get them later, while the program starts.
    struct OfClass {
        const uint32_t& id;
        const char* const& name;
    };
    NativeType(const OfClass& type, std::span<const NativeMethod> typeMethods)
        : id(type.id), name(type.name), methods(typeMethods), next(newest) {
        newest = this;
    }

private:
    static constinit inline const NativeType* newest = nullptr;

    const uint32_t ownId = 0;  // of a family
    const char* const ownName = nullptr;
};

// The functions of all types. A number that two functions have, or a name, ends the program, as does a function that
// takes or answers an object of a class without a GlueType.
class NativeTable : public NativeResolver {
public:
    NativeTable();
    OrnNative FindNative(uint32_t id) override {
        const OrnNative* const found = functions.Find(id);
        return found ? *found : nullptr;
    }
    PString NameOf(uint32_t id) const override;

    // One line for each function, as the assembler reads it:
    //
    //     native wpstring.Find(wpstring, wpstring) int = 0x0076000d
    static PString ImportText();

private:
    HashTable<uint32_t, OrnNative> functions;
};
