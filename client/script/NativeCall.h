#pragma once

// Native functions from ordinary ones. `Native<function>` reads the arguments that the function's type asks for, calls
// it and writes its result, all by the convention of scripts. The first parameter is the receiver, the others are the
// arguments in their order:
//
//   T&, const T&             the native object behind a handle, for every T that has a NativeClass
//   numbers, bool, enums     one slot or two
//   OrnObject                any handle, also the null one
//   OrnReference, ...64      a variable of the caller that the function may change
//   StaticReceiver           the receiver's slot, unread
//   OrnContext&              the running context; takes no slot
//
// A null or wrong handle stops the script before the function is called. Results are nothing, a number, an OrnObject,
// or a value that becomes a new object. A function that may fail or suspend answers an OrnResult; if it has a result
// besides, its last parameter is an OrnAnswer, through which it writes it.
//
// See NativeTable.h for how scripts come to know the function.

#include <array>
#include <span>
#include <tuple>
#include <type_traits>

#include "client/script/GlueTypes.h"
#include "client/script/NativeTable.h"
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

// Where the result goes of a function that answers an OrnResult.
template <class T>
class OrnAnswer;

namespace NativeCall {

template <class T>
constexpr NativeValue ValueOf() {
    using enum NativeValue::Kind;
    if constexpr (std::is_void_v<T> || std::is_same_v<T, OrnResult>) {
        return {Nothing};
    } else if constexpr (std::is_same_v<T, OrnObject>) {
        return {Object};
    } else if constexpr (std::is_floating_point_v<T>) {
        return {sizeof(T) == 8 ? Double : Real};
    } else if constexpr (std::is_arithmetic_v<T> || std::is_enum_v<T>) {
        return {sizeof(T) == 8 ? Int64 : Int};
    } else {
        return {Object, NativeClass<std::remove_const_t<T>>::Id};
    }
}

// One argument: what scripts push for it, how it is read from the slot below `next`, and whether it may be used.
template <class T, class = void>
struct Argument {  // a number
    static_assert(std::is_arithmetic_v<T> || std::is_enum_v<T>);
    static constexpr NativeValue Value = ValueOf<T>();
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
    static constexpr NativeValue Value = ValueOf<T>();
    Argument(OrnContext& context, OrnSlot*& next) {
        const OrnObjectRecord* const record = context.Machine().Objects().EntryObject((--next)->Handle());
        object = record ? NativeClass<std::remove_const_t<T>>::From(*record) : nullptr;
    }
    bool IsGood() const { return object != nullptr; }
    T& Get() const { return *object; }
    T* object;
};

template <>
struct Argument<OrnObject> {
    static constexpr NativeValue Value = ValueOf<OrnObject>();
    Argument(OrnContext&, OrnSlot*& next) : object{(--next)->Handle()} {}
    bool IsGood() const { return true; }
    OrnObject Get() const { return object; }
    OrnObject object;
};

template <int slots>
struct Argument<OrnVariable<slots>> {
    static constexpr NativeValue Value = {NativeValue::Reference};
    Argument(OrnContext& context, OrnSlot*& next)
        : slot(context.Machine().Objects().ValueAddress(context, (--next)->Handle(), 0, slots)) {}
    bool IsGood() const { return slot != nullptr; }
    OrnVariable<slots> Get() const { return OrnVariable<slots>(slot); }
    OrnSlot* slot;
};

template <>
struct Argument<StaticReceiver> {
    static constexpr NativeValue Value = {NativeValue::Unread};
    Argument(OrnContext&, OrnSlot*& next) { --next; }
    bool IsGood() const { return true; }
    StaticReceiver Get() const { return {}; }
};

template <>
struct Argument<OrnContext&> {
    static constexpr NativeValue Value = {NativeValue::Nothing};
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

template <class T>
struct Argument<OrnAnswer<T>> {
    static constexpr NativeValue Value = {NativeValue::Nothing};
    Argument(OrnContext& running, OrnSlot*& next) : answer(running, next) {}
    bool IsGood() const { return true; }
    OrnAnswer<T> Get() const { return answer; }
    OrnAnswer<T> answer;
};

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

template <auto function, class Result, class... Parameters>
constexpr NativeFunction Describe(Result (*)(Parameters...)) {
    using WrittenResult = typename Written<Parameters...>::Type;
    static_assert(((Argument<Parameters>::Value.kind != NativeValue::Nothing) || ...),
                  "a receiver's slot is always there");
    static_assert(std::is_void_v<WrittenResult> || std::is_same_v<Result, OrnResult>, "two results");
    constexpr bool isWritten = std::is_same_v<Result, OrnResult>;
    return {[](OrnContext& context) { return Call<function>(context, +function); },
            ValueOf<std::conditional_t<isWritten, WrittenResult, Result>>(), Arguments<Parameters...>};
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
inline constexpr NativeFunction Native = NativeCall::Describe<function>(+function);
