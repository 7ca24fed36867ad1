#pragma once

// What the game asks of the scripts of its objects: of the player's, of a thing that lies in his pack, of a pet. Each
// function is one row in a file of this folder, by the number that it has in the script class Weenie:
//
//     inline const WeenieCall<bool(uint32_t skill)> IsTrained{0x21};
//
//     if (weenie_call::IsTrained(player, skill)) ...
//
// What it takes and answers is told by the type of an ordinary function, as in ScriptCall.h; lists and tables may be
// among it (Collections.h). sample/scripts/weenie.orn has the same functions as scripts see them, and a test holds both
// beside each other.
//
// An object without a script answers 0, an empty text or whatever stands behind the number; so does no object at all.
// One whose script lacks the function answers 0 in any case. A function without an answer tells whether there was a
// script.

#include "client/glue/containers/Collections.h"
#include "client/objects/WeenieObject.h"

// Joins the list of all rows, for tests and for whoever calls them by hand.
class WeenieCallRow {
public:
    static constexpr uint32_t WeenieClass = 180;

    WeenieCallRow(uint16_t number, const NativeValue& answered, std::span<const NativeValue> taken)
        : id(WeenieClass << 16 | number), result(answered), arguments(taken), next(newest) {
        newest = this;
    }
    WeenieCallRow(const WeenieCallRow&) = delete;
    WeenieCallRow& operator=(const WeenieCallRow&) = delete;

    const uint32_t id;
    const NativeValue result;
    const std::span<const NativeValue> arguments;
    const WeenieCallRow* const next;

    static const WeenieCallRow* Newest() { return newest; }

    // How a script declares an argument or a result of this type.
    template <class Parameter>
    static constexpr NativeValue ValueOf() {
        using T = std::remove_cvref_t<Parameter>;
        NativeValue value;
        if constexpr (requires { typename ScriptCollection<T>::Container; }) {
            value = NativeCall::ValueOf<typename ScriptCollection<T>::Container>();
        } else {
            value = NativeCall::ValueOf<T>();
        }
        if constexpr (std::is_lvalue_reference_v<Parameter> && !std::is_const_v<std::remove_reference_t<Parameter>>) {
            value.referred = value.kind;
            value.kind = NativeValue::Reference;
        }
        return value;
    }

private:
    static constinit inline const WeenieCallRow* newest = nullptr;
};

template <class Signature>
class WeenieCall;

template <class Result, class... Parameters>
class WeenieCall<Result(Parameters...)> : public WeenieCallRow {
public:
    using Answer = std::conditional_t<std::is_void_v<Result>, bool, Result>;

    explicit WeenieCall(uint16_t number, Answer answerWithoutScript = {})
        : WeenieCallRow(number, ValueOf<Result>(), Taken), withoutScript(std::move(answerWithoutScript)) {}

    Answer operator()(const WeenieObject* object, Parameters... arguments) const {
        OrnProcess* const process = object ? object->GetScriptProcess() : nullptr;
        if (!process) return withoutScript;
        const ScriptCall<Result(Parameters...)> call{id};
        if constexpr (std::is_void_v<Result>) {
            call(process, arguments...);
            return true;
        } else {
            return call(process, arguments...).value;
        }
    }

private:
    static constexpr std::array<NativeValue, sizeof...(Parameters)> Taken{ValueOf<Parameters>()...};

    const Answer withoutScript;
};
