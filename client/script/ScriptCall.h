#pragma once

// Calls from native code into scripts. Each is one row, which names the function by its id and tells by the type of an
// ordinary function what it takes and answers:
//
//     inline constexpr ScriptCall<int32_t(InstanceID item, const StringInfo& place, uint32_t& amount)> MayDrop{0x00B4000D};
//
//     if (MayDrop(object.GetScriptProcess(), item, place, amount).value) ...
//
//   numbers, bool, enums     one slot or two
//   const T&                 a copy, as an object of the script's own
//   T&                       a variable that the script may change: a number, or a copy that is copied back
//   OrnObject                an object that the script machine has already
//
// Objects are of any class that has a GlueType. Another one, a list for example, has a ScriptObject that says how a
// script's object is made of it.
//
// The function runs to its end meanwhile. A row that does not fit the scripts at hand stands in the log, once.

#include <span>

#include "client/script/NativeCall.h"
#include "client/script/PackBuffer.h"

template <class Result>
struct ScriptAnswer {
    Result value{};      // as it was made, unless the function wrote one
    OrnResult ending{};  // 0: there was nobody to be called

    bool IsFinished() const { return ending == OrnResult::Finished || ending == OrnResult::Done; }
};
template <>
struct ScriptAnswer<void> {
    OrnResult ending{};

    bool IsFinished() const { return ending == OrnResult::Finished || ending == OrnResult::Done; }
};

// An object of scripts from a C++ value, and back.
template <class T>
struct ScriptObject {
    // Null when it cannot be copied. Objects that are made on the way live at least until the call begins.
    static OrnHandle Make(OrnInterpreter& machine, const T& value) {
        return NativeCall::NewObject(machine, value).handle;
    }
    // False, and the value stays as it is, when the object is of another type.
    static bool Take(const OrnObjectRecord& record, T& value) {
        const T* const object = NativeClass<T>::From(record);
        if (!object) return false;
        if constexpr (std::is_copy_assignable_v<T>) {
            value = *object;
            return true;
        } else {
            return object->CopyTo(value);
        }
    }
};

template <class T>
void OrnLater<T>::Set(OrnContext& context, const T& value) const {
    OrnInterpreter& machine = context.Machine();
    using Held = std::conditional_t<NativeCall::IsNumber<T>, T, OrnObject>;
    Held held;
    if constexpr (NativeCall::IsNumber<T>) {
        held = value;
    } else {
        held = {ScriptObject<T>::Make(machine, value)};
    }
    OrnSlot* const slot = machine.Objects().ValueAddress(context, reference, 0, OrnVariable<Held>::Slots);
    if (slot) OrnVariable<Held>(slot).Set(held);
}

// Numbers as scripts hold them.
namespace script_number {

template <class T>
inline constexpr uint32_t Slots = sizeof(T) == 8 ? 2 : 1;

template <class T>
void Write(OrnSlot* slots, const T& value) {
    if constexpr (sizeof(T) < sizeof(uint32_t)) {
        *slots = {static_cast<uint32_t>(value), OrnTag::Scalar};
    } else {
        WriteSlots(slots, value, sizeof(T) == 8 ? OrnTag::Scalar64 : OrnTag::Scalar);
    }
}
template <class T>
T Read(const OrnSlot* slots) {
    if constexpr (std::is_same_v<T, bool>) {
        return slots->Word() != 0;
    } else if constexpr (sizeof(T) < sizeof(uint32_t)) {
        return static_cast<T>(slots->Word());
    } else {
        return ReadSlots<T>(slots);
    }
}

}  // namespace script_number

// One argument, or the place for the result, whatever its type.
struct ScriptArgument {
    struct Type {
        bool isWide;
        bool (*push)(OrnContext& context, const void* value);  // false when it cannot become an object
        void (*take)(OrnContext& context, const OrnSlot* slots, void* value);
    };
    const Type* type = nullptr;  // null: no result
    void* value = nullptr;
    bool isVariable = false;

    uint32_t Slots() const { return type && type->isWide ? 2 : 1; }

    template <class T>
    static ScriptArgument Of(std::remove_reference_t<T>& value) {
        using Value = std::remove_cvref_t<T>;
        constexpr bool isVariable = std::is_lvalue_reference_v<T> && !std::is_const_v<std::remove_reference_t<T>>;
        return {&TypeOf<Value>, const_cast<Value*>(&value), isVariable};
    }

private:
    template <class T>
    static bool Push(OrnContext& context, const void* value) {
        const T& given = *static_cast<const T*>(value);
        if constexpr (std::is_same_v<T, OrnObject>) {
            return context.PushHandle(given.handle);
        } else if constexpr (!NativeCall::IsNumber<T>) {
            const OrnHandle handle = ScriptObject<T>::Make(context.Machine(), given);
            return context.PushHandle(handle) && handle != NullHandle;
        } else {
            OrnSlot slots[script_number::Slots<T>];
            script_number::Write(slots, given);
            return context.PushAll(slots);
        }
    }
    template <class T>
    static void Take(OrnContext& context, const OrnSlot* slots, void* value) {
        T& wanted = *static_cast<T*>(value);
        if constexpr (std::is_same_v<T, OrnObject>) {
            if (slots->HoldsHandle()) wanted.handle = slots->Handle();
        } else if constexpr (!NativeCall::IsNumber<T>) {
            const OrnHandle handle = slots->HoldsHandle() ? slots->Handle() : NullHandle;
            const OrnObjectRecord* const record = context.Machine().Objects().EntryObject(handle);
            if (record) ScriptObject<T>::Take(*record, wanted);
        } else {
            wanted = script_number::Read<T>(slots);
        }
    }
    template <class T>
    static constexpr Type TypeOf{NativeCall::IsNumber<T> && sizeof(T) == 8, Push<T>, Take<T>};
};

// A function that waits for something keeps its context, if it may, and nothing is read back. Nobody waits for the
// answer of a row, so there it is stopped.
enum class ScriptWaiting : uint8_t { Refused, Allowed };

// What all rows come to.
OrnResult CallScript(OrnProcess& process, uint32_t functionId, std::span<const ScriptArgument> arguments,
                     const ScriptArgument& result = {}, ScriptWaiting waiting = ScriptWaiting::Refused);

// The short way for numbers alone: the stack's first slots as they are to be, without the receiver. Those of the result
// come back.
OrnResult CallScript(OrnProcess& process, uint32_t functionId, std::span<OrnSlot> stack, uint32_t resultSlots);

// With what another computer has packed. The function may wait.
OrnResult CallScript(OrnProcess& process, uint32_t functionId, const PackBuffer& arguments);

template <class Signature>
struct ScriptCall;

template <class Result, class... Parameters>
struct ScriptCall<Result(Parameters...)> {
    template <class T>
    static constexpr bool IsPlain = !std::is_reference_v<T> && NativeCall::IsNumber<T>;

    uint32_t id;

    // Of the process's object. Without a process nothing is called.
    ScriptAnswer<Result> operator()(OrnProcess* process, Parameters... arguments) const {
        ScriptAnswer<Result> answer;
        if (!process) return answer;
        if constexpr (IsPlain<Result> && (IsPlain<Parameters> && ...)) {
            namespace number = script_number;
            OrnSlot stack[(number::Slots<Result> + ... + number::Slots<Parameters>)];
            OrnSlot* slot = std::end(stack);
            ((slot -= number::Slots<Parameters>, number::Write(slot, arguments)), ...);
            constexpr uint32_t Answers = number::Slots<Result>;
            std::fill_n(stack, Answers, OrnSlot(0, Answers == 2 ? OrnTag::Int64 : OrnTag::Int));
            answer.ending = CallScript(*process, id, stack, Answers);
            answer.value = number::Read<Result>(stack);
            return answer;
        }
        const std::array<ScriptArgument, sizeof...(Parameters)> given{ScriptArgument::Of<Parameters>(arguments)...};
        ScriptArgument result;
        if constexpr (!std::is_void_v<Result>) result = ScriptArgument::Of<Result>(answer.value);
        answer.ending = CallScript(*process, id, given, result);
        return answer;
    }
    // The same for a function that may wait: nobody hears what it answers.
    void Begin(OrnProcess* process, Parameters... arguments) const {
        if (!process) return;
        const std::array<ScriptArgument, sizeof...(Parameters)> given{ScriptArgument::Of<Parameters>(arguments)...};
        CallScript(*process, id, given, {}, ScriptWaiting::Allowed);
    }
};
