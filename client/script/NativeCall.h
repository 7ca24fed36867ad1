#pragma once

// Native functions from ordinary ones. `Native<function>` reads the arguments that the function's type asks for, calls
// it and writes its result, all by the convention of scripts. An entry of a native table is one line:
//
//     {0x0076000D, Native<[](const wpstring& text, const wpstring& wanted) { return text.Find(wanted); }>}
//
// The first parameter is the receiver, the others are the arguments in their order:
//
//   T&, const T&             the native object behind a handle, for every T that has a NativeClass
//   numbers, bool, enums     one slot or two
//   OrnReference, ...64      a variable of the caller that the function may change
//   StaticReceiver           the receiver's slot, unread
//   OrnContext&              the running context; takes no slot
//
// A null or wrong handle stops the script before the function is called. Results are nothing, a number, an OrnObject,
// which is a handle, or a value that becomes a new object. A function that may fail or suspend answers an OrnResult and
// writes its result, if it has any, through its own means.

#include <span>
#include <tuple>
#include <type_traits>

#include "client/script/GlueTypes.h"
#include "client/script/NativeResolver.h"
#include "client/script/OrnInterpreter.h"

// How a C++ class is found behind a handle: `From` answers null for a record that holds another. `Id` is the glue type
// of new objects.
template <class T>
struct NativeClass;

template <>
struct NativeClass<wpstring> {
    static constexpr uint32_t Id = GlueTypeId::String;
    static wpstring* From(const OrnObjectRecord& record) {
        const bool isText = record.glueType == Id || record.glueType == GlueTypeId::CaseInsensitiveString;
        return isText ? static_cast<wpstring*>(record.native) : nullptr;
    }
};

struct StaticReceiver {};

struct OrnObject {
    OrnHandle handle;
};

// A variable of one slot, or of two for 64 bits.
template <int slots>
class OrnVariable {
public:
    explicit OrnVariable(OrnSlot* slot) : variable(slot) {}

    template <class T>
    requires(SlotsOf<T> == slots) void Set(T value) {
        WriteSlots(variable, value, slots == 2 ? OrnTag::Scalar64 : OrnTag::Scalar);
    }
    void Set(OrnObject object) requires(slots == 1) { *variable = OrnSlot::OfHandle(object.handle); }
    template <class T>
    requires(SlotsOf<T> == slots) T Get()
    const { return ReadSlots<T>(variable); }
    OrnHandle Handle() const { return variable->Handle(); }

private:
    OrnSlot* variable;
};
using OrnReference = OrnVariable<1>;
using OrnReference64 = OrnVariable<2>;

namespace NativeCall {

// One argument: how it is read from the slot below `next`, and whether it may be used.
template <class T, class = void>
struct Argument {  // a number
    static_assert(std::is_arithmetic_v<T> || std::is_enum_v<T>);
    Argument(OrnContext&, OrnSlot*& next) {
        if constexpr (sizeof(T) == 8) {
            next -= 2;
            value = ReadSlots<T>(next);
        } else if constexpr (std::is_same_v<T, float>) {
            value = ReadSlots<float>(--next);
        } else {
            value = static_cast<T>((--next)->Word());
        }
    }
    bool IsGood() const { return true; }
    T Get() const { return value; }
    T value;
};

template <class T>
struct Argument<T&, std::void_t<decltype(NativeClass<std::remove_const_t<T>>::Id)>> {
    Argument(OrnContext& context, OrnSlot*& next) {
        const OrnObjectRecord* const record = context.Machine().Objects().EntryObject((--next)->Handle());
        object = record ? NativeClass<std::remove_const_t<T>>::From(*record) : nullptr;
    }
    bool IsGood() const { return object != nullptr; }
    T& Get() const { return *object; }
    T* object;
};

template <int slots>
struct Argument<OrnVariable<slots>> {
    Argument(OrnContext& context, OrnSlot*& next)
        : slot(context.Machine().Objects().ValueAddress(context, (--next)->Handle(), 0, slots)) {}
    bool IsGood() const { return slot != nullptr; }
    OrnVariable<slots> Get() const { return OrnVariable<slots>(slot); }
    OrnSlot* slot;
};

template <>
struct Argument<StaticReceiver> {
    Argument(OrnContext&, OrnSlot*& next) { --next; }
    bool IsGood() const { return true; }
    StaticReceiver Get() const { return {}; }
};

template <>
struct Argument<OrnContext&> {
    Argument(OrnContext& running, OrnSlot*&) : context(running) {}
    bool IsGood() const { return true; }
    OrnContext& Get() const { return context; }
    OrnContext& context;
};

// `below` is the lowest argument; the result's slot lies under it.
template <class T>
OrnResult Answer(OrnContext& context, OrnSlot* below, T result) {
    if constexpr (std::is_same_v<T, OrnResult>) {
        return result;
    } else if constexpr (std::is_same_v<T, OrnObject>) {
        below[-1] = OrnSlot::OfHandle(result.handle);
    } else if constexpr (std::is_same_v<T, bool>) {
        below[-1] = {result, OrnTag::Scalar};
    } else if constexpr (std::is_arithmetic_v<T> && sizeof(T) == 8) {
        // The upper half keeps its tag: the caller pushed it as a half of 64 bits.
        const auto bits = std::bit_cast<uint64_t>(result);
        below[-2] = {static_cast<uint32_t>(bits), OrnTag::Scalar64};
        below[-1] = {static_cast<uint32_t>(bits >> 32), below[-1].Tag()};
    } else if constexpr (std::is_arithmetic_v<T> || std::is_enum_v<T>) {
        WriteSlots(below - 1, result, OrnTag::Scalar);
    } else {
        constexpr uint32_t type = NativeClass<T>::Id;
        OrnInterpreter& machine = context.Machine();
        void* const object = machine.Glue().CopyConstruct(type, &result);
        below[-1] = OrnSlot::OfHandle(object ? machine.Objects().AddObject(type, object) : NullHandle);
    }
    return OrnResult::Continue;
}

template <auto function, class Result, class... Parameters>
OrnResult Call(OrnContext& context, Result (*)(Parameters...)) {
    OrnSlot* next = context.fp;
    // Braces keep the order.
    const std::tuple<Argument<Parameters>...> arguments{Argument<Parameters>(context, next)...};
    return std::apply(
        [&](const auto&... each) {
            if (!(each.IsGood() && ...)) return OrnResult::Stop;
            if constexpr (std::is_void_v<Result>) {
                function(each.Get()...);
                return OrnResult::Continue;
            } else {
                return Answer(context, next, function(each.Get()...));
            }
        },
        arguments);
}

}  // namespace NativeCall

template <auto function>
OrnResult Native(OrnContext& context) {
    return NativeCall::Call<function>(context, +function);
}

struct NativeEntry {
    uint32_t id;
    OrnNative function;
};

// Native functions by id, from as many lists as there are.
class NativeTable : public NativeResolver {
public:
    NativeTable(std::initializer_list<std::span<const NativeEntry>> lists = {}) {
        for (const auto list : lists)
            Add(list);
    }
    void Add(std::span<const NativeEntry> entries) {
        for (const NativeEntry& entry : entries) {
            functions.Insert(entry.id, entry.function);
            functions.GrowIfCrowded();
        }
    }
    OrnNative FindNative(uint32_t id) override {
        const OrnNative* const found = functions.Find(id);
        return found ? *found : nullptr;
    }

private:
    HashTable<uint32_t, OrnNative> functions;
};
