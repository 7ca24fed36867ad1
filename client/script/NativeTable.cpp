#include "client/script/NativeTable.h"

#include <map>

#include "platform/Require.h"

namespace {

PString FullName(const NativeType& type, const NativeMethod& method) {
    PString name;
    name.Format("%s.%s", type.name, method.name);
    return name;
}

const char* NameOf(const NativeValue& value) {
    const NativeType* type = value.glueType ? NativeType::Newest() : nullptr;
    while (type && type->id != value.glueType)
        type = type->next;
    return type ? type->name : NativeValue::Names[value.kind];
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
        if (known && *known != method.function.call) Refuse("two native functions are called %s", name);
        names.Set(name, method.function.call);
        names.GrowIfCrowded();
    });
}

PString NativeTable::ImportText() {
    std::map<uint32_t, PString> lines;
    ForEachNative([&](const NativeType& type, const NativeMethod& method) {
        PString arguments;
        for (const NativeValue& value : method.function.arguments) {
            if (value.kind != NativeValue::Nothing) {
                arguments.AppendFormat("%s%s", arguments.IsEmpty() ? "" : ", ", NameOf(value));
            }
        }
        const uint32_t id = type.IdOf(method);
        const NativeValue& result = method.function.result;
        lines[id].Format("native %s(%s)%s%s = 0x%08x\n", FullName(type, method), arguments,
                         result.kind == NativeValue::Nothing ? "" : " ", NameOf(result), id);
    });
    PString text;
    for (const auto& [id, line] : lines)
        text.AppendString(line);
    return text;
}
