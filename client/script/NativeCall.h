#pragma once

// Native functions from ordinary ones. `Native<function>` reads the arguments that the function's type asks for, calls
// it and writes its result, all by the convention of scripts. The first parameter is the receiver, the others are the
// arguments in their order:
//
//   T&, const T&             the native object behind a handle, for every class that has a GlueType
//   OrnHeld<T>               the same with its handle
//   numbers, bool, enums     one slot or two
//   OrnWord, OrnWord64       a number whose type only the script knows
//   OrnCount                 a number of things, or the place of one
//   OrnObject                any handle, also the null one
//   OrnVariable<T>           a variable of the caller that the function may change; T is a number or OrnObject
//   OrnReferred<T>           the native object in a variable of the caller
//   OrnLater<T>              a variable of the caller for an answer that comes later; see ScriptWait.h
//   StaticReceiver           the receiver's slot, unread
//   OrnContext&              the running context; takes no slot
//
// A null or wrong handle stops the script before the function is called. Results are nothing, a number, an OrnObject or
// OrnObjectOf, or a value that becomes a new object. A function that may fail or suspend answers an OrnResult; if it
// has a result besides, its last parameter is an OrnAnswer, through which it writes it.
//
// See NativeTable.h for how scripts come to know the function.

#include <array>
#include <initializer_list>
#include <span>
#include <tuple>
#include <type_traits>

#include "client/script/GlueTypes.h"
#include "client/script/NativeTable.h"
#include "client/script/OrnInterpreter.h"
#include "core/Itself.h"

// How a C++ class is found behind a handle: `From` answers null for a record that holds another. `Id` is the glue type
// of new objects.
template <class T>
struct NativeClass {
    static constexpr const uint32_t* Id = &GlueIdOf<T>;
    static T* From(const OrnObjectRecord& record) {
        return record.glueType == *Id ? static_cast<T*>(record.native) : nullptr;
    }
};

template <>
struct NativeClass<wpstring> {
    static constexpr const uint32_t* Id = &GlueIdOf<wpstring>;
    static wpstring* From(const OrnObjectRecord& record) {
        const bool isText =
            record.glueType == GlueTypeId::String || record.glueType == GlueTypeId::CaseInsensitiveString;
        return isText ? static_cast<wpstring*>(record.native) : nullptr;
    }
};

// The functions of a class that has a GlueType.
template <class T>
struct NativesOf : NativeType {
    explicit NativesOf(std::span<const NativeMethod> methods)
        : NativeType(OfClass{GlueIdOf<T>, GlueNameOf<T>}, methods) {}
};

struct StaticReceiver {};

struct OrnObject {
    OrnHandle handle = NullHandle;

    bool operator==(const OrnObject&) const = default;
    bool Serialize(PackCursor& cursor) { return PackUInt32(cursor, handle); }
};

// A result that scripts know for an object of this class, or null.
template <class T>
struct OrnObjectOf : OrnObject {
    using Class = T;
};

template <class T>
struct OrnHeld : OrnObject {
    T* object;
    T* operator->() const { return object; }
    T& operator*() const { return *object; }
};

// The bits of a number.
template <class Bits>
struct OrnBits {
    Bits bits = 0;

    constexpr OrnBits() = default;
    template <class T>
    requires(sizeof(T) == sizeof(Bits) && (std::is_arithmetic_v<T> || std::is_enum_v<T>)) constexpr OrnBits(T value)
        : bits(std::bit_cast<Bits>(value)) {}
    constexpr operator Bits() const { return bits; }
    bool Serialize(PackCursor& cursor) { return PackRaw(cursor, bits); }
};
using OrnWord = OrnBits<uint32_t>;
using OrnWord64 = OrnBits<uint64_t>;

// How many there are, or the place of one among them: to scripts an int, so that they can count down past 0.
enum OrnCount : uint32_t {};

template <class T>
struct OrnReferred {
    T* object;
    T* operator->() const { return object; }
    T& operator*() const { return *object; }
};

// Known by its reference, since objects may move while a script waits.
template <class T>
struct OrnLater {
    OrnHandle reference;
    void Set(OrnContext& context, const T& value) const;  // in ScriptCall.h
};

template <class T>
class OrnVariable {
public:
    static constexpr int Slots = sizeof(T) == 8 ? 2 : 1;

    explicit OrnVariable(OrnSlot* slot) : variable(slot) {}

    T Get() const {
        if constexpr (std::is_same_v<T, OrnObject>) {
            return {variable->Handle()};
        } else if constexpr (std::is_same_v<T, bool>) {
            return variable->Word() != 0;
        } else {
            return ReadSlots<T>(variable);
        }
    }
    void Set(T value) const {
        if constexpr (std::is_same_v<T, OrnObject>) {
            *variable = OrnSlot::OfHandle(value.handle);
        } else if constexpr (std::is_same_v<T, bool>) {
            *variable = {value, OrnTag::Scalar};
        } else {
            WriteSlots(variable, value, Tag);
        }
    }
    // The value stays, and counts as one of this type from now on.
    void Claim() const {
        for (int i = 0; i < Slots; i++)
            variable[i] = {variable[i].Word(), Tag};
    }

private:
    static constexpr uint8_t Tag = std::is_same_v<T, OrnObject> ? OrnTag::Handle
                                   : Slots == 2                 ? OrnTag::Scalar64
                                                                : OrnTag::Scalar;
    OrnSlot* variable;
};

// Where the result goes of a function that answers an OrnResult.
template <class T>
class OrnAnswer;

namespace NativeCall {

template <class T>
inline constexpr bool IsBits = std::is_same_v<T, OrnWord> || std::is_same_v<T, OrnWord64>;
template <class T>
inline constexpr bool IsNumber = std::is_arithmetic_v<T> || std::is_enum_v<T> || IsBits<T>;

template <class T>
constexpr NativeValue ValueOf() {
    using enum NativeValue::Kind;
    if constexpr (std::is_void_v<T> || std::is_same_v<T, OrnResult>) {
        return {Nothing};
    } else if constexpr (std::is_same_v<T, OrnObject>) {
        return {Object};
    } else if constexpr (std::is_base_of_v<OrnObject, T>) {
        return {Object, Nothing, false, NativeClass<typename T::Class>::Id};
    } else if constexpr (IsBits<T>) {
        return {sizeof(T) == 8 ? Word64 : Word};
    } else if constexpr (std::is_same_v<T, bool>) {
        return {Bool};
    } else if constexpr (std::is_floating_point_v<T>) {
        return {sizeof(T) == 8 ? Double : Float};
    } else if constexpr (std::is_unsigned_v<T>) {
        return {sizeof(T) == 8 ? UInt64 : UInt};
    } else if constexpr (IsNumber<T>) {
        return {sizeof(T) == 8 ? Int64 : Int};
    } else {
        return {Object, Nothing, false, NativeClass<T>::Id};
    }
}

// How arguments are looked up. Nearly always they lie in memory, where a few steps lead to them; a stored object has to
// be loaded first, and whoever refuses one says so. That takes calls, which the quick way is kept free of: natives are
// short, and even the registers that a call needs saved would cost as much as they do.
enum class Search { Quick, Thorough };

// One argument: what scripts push for it, how it is read from the slot below `next`, and whether it may be used.
template <class T>
struct Argument {  // a number
    static_assert(IsNumber<T>);
    static constexpr NativeValue Value = ValueOf<T>();
    Argument(OrnContext&, OrnSlot*& next, Search) {
        if constexpr (sizeof(T) == 8) {
            next -= 2;
            value = ReadSlots<T>(next);
        } else if constexpr (std::is_same_v<T, float> || IsBits<T>) {
            value = ReadSlots<T>(--next);
        } else {
            value = static_cast<T>((--next)->Word());
        }
    }
    bool IsGood() const { return true; }
    T Get() const { return value; }
    T value;
};

template <class T>
struct Argument<T&> {
    using Class = std::remove_const_t<T>;
    static constexpr NativeValue Value = {NativeValue::Object, NativeValue::Nothing, !std::is_const_v<T>,
                                          NativeClass<Class>::Id};
    [[gnu::always_inline]] inline Argument(OrnContext& context, OrnSlot*& next, Search search) {
        OrnObjectTable& objects = context.Machine().Objects();
        const OrnHandle handle = (--next)->Handle();
        const OrnObjectRecord* const record =
            search == Search::Quick ? objects.ResidentObject(handle) : objects.EntryObject(handle);
        object = record ? NativeClass<Class>::From(*record) : nullptr;
    }
    bool IsGood() const { return object != nullptr; }
    T& Get() const { return *object; }
    T* object;
};

template <class T>
struct Argument<OrnHeld<T>> : Argument<T&> {
    Argument(OrnContext& context, OrnSlot*& next, Search search)
        : Argument<T&>(context, next, search), handle(next->Handle()) {}
    OrnHeld<T> Get() const { return {{handle}, this->object}; }
    OrnHandle handle;
};

template <>
struct Argument<OrnObject> {
    static constexpr NativeValue Value = ValueOf<OrnObject>();
    Argument(OrnContext&, OrnSlot*& next, Search) : object{(--next)->Handle()} {}
    bool IsGood() const { return true; }
    OrnObject Get() const { return object; }
    OrnObject object;
};

template <class T>
struct Argument<OrnVariable<T>> {
    static constexpr NativeValue Value = {NativeValue::Reference, ValueOf<T>().kind};
    [[gnu::always_inline]] inline Argument(OrnContext& context, OrnSlot*& next, Search search) {
        const OrnHandle handle = (--next)->Handle();
        constexpr int Slots = OrnVariable<T>::Slots;
        if (OrnObjectTable::IsStackReference(handle)) {
            slot = context.StackSlot(OrnObjectTable::StackIndexOf(handle), Slots);
        } else if (search == Search::Thorough) {
            slot = context.Machine().Objects().ValueAddress(context, handle, 0, Slots);
        }
    }
    bool IsGood() const { return slot != nullptr; }
    OrnVariable<T> Get() const { return OrnVariable<T>(slot); }
    OrnSlot* slot = nullptr;
};

template <class T>
struct Argument<OrnReferred<T>> {
    static constexpr NativeValue Value = {NativeValue::Reference, NativeValue::Object, true, NativeClass<T>::Id};
    Argument(OrnContext& context, OrnSlot*& next, Search search) {
        const Argument<OrnVariable<OrnObject>> variable(context, next, search);
        if (!variable.slot || search == Search::Quick) return;
        const OrnObjectRecord* const record = context.Machine().Objects().EntryObject(variable.slot->Handle());
        object = record ? NativeClass<T>::From(*record) : nullptr;
    }
    bool IsGood() const { return object != nullptr; }
    OrnReferred<T> Get() const { return {object}; }
    T* object = nullptr;
};

// What is no number comes as a new object.
template <class T>
struct Argument<OrnLater<T>> : Argument<OrnVariable<std::conditional_t<IsNumber<T>, T, OrnObject>>> {
    using Variable = Argument<OrnVariable<std::conditional_t<IsNumber<T>, T, OrnObject>>>;
    static constexpr NativeValue Value = {NativeValue::Reference, ValueOf<T>().kind, false, ValueOf<T>().glueType};
    Argument(OrnContext& context, OrnSlot*& next, Search search)
        : Variable(context, next, search), reference(next->Handle()) {}
    OrnLater<T> Get() const { return {reference}; }
    OrnHandle reference;
};

template <>
struct Argument<StaticReceiver> {
    static constexpr NativeValue Value = {NativeValue::Unread};
    Argument(OrnContext&, OrnSlot*& next, Search) { --next; }
    bool IsGood() const { return true; }
    StaticReceiver Get() const { return {}; }
};

template <>
struct Argument<OrnContext&> {
    static constexpr NativeValue Value = {NativeValue::Nothing};
    Argument(OrnContext& running, OrnSlot*&, Search) : context(running) {}
    bool IsGood() const { return true; }
    OrnContext& Get() const { return context; }
    OrnContext& context;
};

// Null when it cannot be copied.
template <class T>
OrnObject NewObject(OrnInterpreter& machine, const T& value) {
    const uint32_t type = *NativeClass<T>::Id;
    void* const copy = machine.Glue().CopyConstruct(type, &value);
    return {copy ? machine.Objects().AddObject(type, copy) : NullHandle};
}

// `below` is the lowest argument; the result's slot lies under it.
template <class T>
OrnResult Answer(OrnContext& context, OrnSlot* below, T result) {
    if constexpr (std::is_same_v<T, OrnResult>) {
        return result;
    } else if constexpr (std::is_base_of_v<OrnObject, T>) {
        below[-1] = OrnSlot::OfHandle(result.handle);
    } else if constexpr (std::is_same_v<T, bool>) {
        below[-1] = {result, OrnTag::Scalar};
    } else if constexpr (IsNumber<T> && sizeof(T) == 8) {
        // The upper half keeps its tag: the caller pushed it as a half of 64 bits.
        const auto bits = std::bit_cast<uint64_t>(result);
        below[-2] = {static_cast<uint32_t>(bits), OrnTag::Scalar64};
        below[-1] = {static_cast<uint32_t>(bits >> 32), below[-1].Tag()};
    } else if constexpr (IsNumber<T>) {
        WriteSlots(below - 1, result, OrnTag::Scalar);
    } else {
        below[-1] = OrnSlot::OfHandle(NewObject(context.Machine(), result).handle);
    }
    return OrnResult::Continue;
}

template <class T>
struct Argument<OrnAnswer<T>> {
    static constexpr NativeValue Value = {NativeValue::Nothing};
    Argument(OrnContext& running, OrnSlot*& next, Search) : answer(running, next) {}
    bool IsGood() const { return true; }
    OrnAnswer<T> Get() const { return answer; }
    OrnAnswer<T> answer;
};

// Remembers the first argument that is no good, for the message.
[[gnu::cold]] inline OrnResult Refuse(OrnContext& context, std::initializer_list<std::pair<NativeValue, bool>> each) {
    for (const auto& [value, isGood] : each) {
        if (value.kind != NativeValue::Nothing) context.refusedArgument++;
        if (!isGood) break;
    }
    return OrnResult::Stop;
}

template <Search search, class Function, class Result, class... Parameters>
[[gnu::always_inline]] inline OrnResult Call(OrnContext& context, Function function, Result (*type)(Parameters...));

// Shared by all functions of one type, so that the compiler reads it once for them.
template <class Result, class... Parameters>
[[gnu::noinline]] OrnResult CallThoroughly(OrnContext& context, Result (*function)(Parameters...)) {
    return Call<Search::Thorough>(context, function, function);
}

// A function that has a type of its own, as a lambda does, becomes part of what is made here.
template <Search search, class Function, class Result, class... Parameters>
[[gnu::always_inline]] inline OrnResult Call(OrnContext& context, Function function, Result (*type)(Parameters...)) {
    OrnSlot* next = context.fp;
    // Braces keep the order.
    const std::tuple<Argument<Parameters>...> arguments{Argument<Parameters>(context, next, search)...};
    return std::apply(
        [&](const auto&... each) {
            if (!(each.IsGood() && ...)) [[unlikely]] {
                if constexpr (search == Search::Quick) {
                    return CallThoroughly(context, type);
                } else {
                    return Refuse(context, {std::pair(Argument<Parameters>::Value, each.IsGood())...});
                }
            }
            if constexpr (std::is_void_v<Result>) {
                function(each.Get()...);
                return OrnResult::Continue;
            } else {
                return Answer(context, next, function(each.Get()...));
            }
        },
        arguments);
}

// What the last parameter answers, if it is there for that.
template <class... Parameters>
struct Written {
    using Type = void;
};
template <class T>
struct Written<OrnAnswer<T>> {
    using Type = T;
};
template <class First, class Second, class... More>
struct Written<First, Second, More...> : Written<Second, More...> {};

template <class... Parameters>
inline constexpr std::array Arguments{Argument<Parameters>::Value...};

template <class Result, class... Parameters>
constexpr NativeFunction Describe(OrnNative call, Result (*)(Parameters...)) {
    using WrittenResult = typename Written<Parameters...>::Type;
    static_assert(((Argument<Parameters>::Value.kind != NativeValue::Nothing) || ...),
                  "a receiver's slot is always there");
    static_assert(std::is_void_v<WrittenResult> || std::is_same_v<Result, OrnResult>, "two results");
    constexpr bool isWritten = std::is_same_v<Result, OrnResult>;
    return {call, ValueOf<std::conditional_t<isWritten, WrittenResult, Result>>(), Arguments<Parameters...>};
}

}  // namespace NativeCall

template <class T>
class OrnAnswer {
public:
    OrnAnswer(OrnContext& running, OrnSlot* lowestArgument) : context(running), below(lowestArgument) {}
    void Set(T value) const { NativeCall::Answer(context, below, value); }

private:
    OrnContext& context;
    OrnSlot* below;
};

template <auto function>
inline constexpr NativeFunction Native = NativeCall::Describe(
    [](OrnContext& context) {
        constexpr auto itself = Itself<function>();
        return NativeCall::Call<NativeCall::Search::Quick>(context, itself, +itself);
    },
    +function);

// The same for the many functions that no script calls all the time: their arguments are read by code that all
// functions of one type share. That takes a call more, but hundreds of them hardly keep the compiler.
template <auto function>
inline constexpr NativeFunction Plain = NativeCall::Describe(
    [](OrnContext& context) { return NativeCall::CallThoroughly(context, +Itself<function>()); }, +function);

// Plain functions made from members: a function, and reading and writing a variable.
namespace NativeCall {

template <auto member>
struct OfMember;

template <class T, class Result, class... Parameters, Result (T::*function)(Parameters...)>
struct OfMember<function> {
    static std::decay_t<Result> Call(T& object, Parameters... each) { return (object.*function)(each...); }
};
template <class T, class Result, class... Parameters, Result (T::*function)(Parameters...) const>
struct OfMember<function> {
    static std::decay_t<Result> Call(const T& object, Parameters... each) { return (object.*function)(each...); }
};
template <class T, class Value, Value T::*variable>
requires(!std::is_function_v<Value>) struct OfMember<variable> {
    using Given = std::conditional_t<IsNumber<Value>, Value, const Value&>;
    static Value Get(const T& object) { return object.*variable; }
    static void Set(T& object, Given value) { object.*variable = value; }
};

}  // namespace NativeCall

template <auto function>
inline constexpr NativeFunction Member = Plain<NativeCall::OfMember<function>::Call>;
template <auto variable>
inline constexpr NativeFunction Getter = Plain<NativeCall::OfMember<variable>::Get>;
template <auto variable>
inline constexpr NativeFunction Setter = Plain<NativeCall::OfMember<variable>::Set>;
