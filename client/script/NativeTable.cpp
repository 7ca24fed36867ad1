/*
 * Walks the list that native types join when they are constructed, and makes from it a hash table
 * of functions by id, and texts for messages and for the assembler. The table takes in the list
 * once, in its constructor, so a type that joins later is not found through it. The texts walk the
 * list anew at each call.
 */
#include "client/script/NativeTable.h"

#include <algorithm>
#include <map>

#include "client/script/GlueTypes.h"
#include "platform/Require.h"

namespace {

PString FullName(const NativeType& type, const NativeMethod& method) {
    PString name;
    name.Format("%s.%s", type.name, method.name);
    return name;
}

// An object whose glue type has no entry in the list stays a plain "object". A reference to an int
// gives "ref int", one to an object of a listed type "ref" and that type's name.
PString TextOf(const NativeValue& value) {
    const NativeType* type = value.glueType ? NativeType::Newest() : nullptr;
    while (type && type->id != *value.glueType)
        type = type->next;
    const auto nameOf = [type](NativeValue::Kind kind) {
        return type && kind == NativeValue::Object ? type->name : NativeValue::Names[kind];
    };
    PString name = nameOf(value.kind);
    if (value.referred) name.AppendFormat(" %s", nameOf(value.referred));
    return name;
}

template <class... Values>
void Refuse(const char* format, const Values&... values) {
    PString fault;
    fault.Format(format, values...);
    platform::FailRequirement(fault.Text(), std::source_location::current());
}

template <class Visit>
void ForEachNative(Visit&& visit) {
    for (const NativeType* type = NativeType::Newest(); type; type = type->next) {
        for (const NativeMethod& method : type->methods)
            visit(*type, method);
    }
}

}  // namespace

NativeTable::NativeTable() {
    HashTable<PString, OrnNative> names;
    ForEachNative([&](const NativeType& type, const NativeMethod& method) {
        const uint32_t id = type.IdOf(method);
        const PString name = FullName(type, method);
        if (!functions.Insert(id, method.function.call)) {
            Refuse("the number 0x%08x of the native function %s is taken", id, name);
        }
        functions.GrowIfCrowded();
        // One function may have several numbers.
        const OrnNative* const known = names.Find(name);
        // Has to come before Set, which would overwrite the function known under this name.
        if (known && *known != method.function.call) Refuse("two native functions are called %s", name);
        names.Set(name, method.function.call);
        names.GrowIfCrowded();

        // A null glueType stands for any object and passes; only a class whose number is still
        // NoGlueType is refused. The number is read through the pointer because a class may get it
        // while the program starts.
        const auto isLost = [](const NativeValue& value) { return value.glueType && *value.glueType == NoGlueType; };
        if (isLost(method.function.result) || std::ranges::any_of(method.function.arguments, isLost)) {
            Refuse("%s takes or answers an object of a class that is no GlueType", name);
        }
    });
}

// The table keeps no names, so the list is searched; an id that is not there keeps the text with
// the number.
PString NativeTable::NameOf(uint32_t id) const {
    PString name = NativeResolver::NameOf(id);
    ForEachNative([&](const NativeType& type, const NativeMethod& method) {
        if (type.IdOf(method) == id) name = FullName(type, method);
    });
    return name;
}

PString NativeTable::ImportText() {
    // Sorted by id, so the text does not depend on the order in which the types joined.
    std::map<uint32_t, PString> lines;
    ForEachNative([&](const NativeType& type, const NativeMethod& method) {
        PString arguments;
        for (const NativeValue& value : method.function.arguments) {
            if (value.kind != NativeValue::Nothing) {
                arguments.AppendFormat("%s%s", arguments.IsEmpty() ? "" : ", ", TextOf(value));
            }
        }
        const uint32_t id = type.IdOf(method);
        const NativeValue& result = method.function.result;
        // Method 1 of type 68 ends in 0x00440001, as 68 is 0x44 in the upper half. Without a
        // result, the space before it goes too.
        lines[id].Format("native %s(%s)%s%s = 0x%08x\n", FullName(type, method), arguments,
                         result.kind == NativeValue::Nothing ? "" : " ", TextOf(result), id);
    });
    PString text;
    for (const auto& [id, line] : lines)
        text.AppendString(line);
    return text;
}
