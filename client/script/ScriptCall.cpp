#include "client/script/ScriptCall.h"

#include <ranges>

namespace {

constexpr const char* NobodyWaits = "its caller does not wait";

// From the stack's first slot on lie the variables, the result, the arguments and the receiver, each kind from the last
// to the first: a function finds its first argument just below the receiver. False when something cannot be pushed.
bool PushAll(OrnContext& context, OrnHandle receiver, std::span<const ScriptArgument> arguments,
             const ScriptArgument& result) {
    const auto backwards = std::views::reverse(arguments);
    const auto push = [&](const ScriptArgument& argument) { return argument.type->push(context, argument.value); };
    bool isWhole = true;
    for (const ScriptArgument& argument : backwards) {
        if (argument.isVariable) isWhole &= push(argument);
    }
    for (uint32_t i = 0; i < result.Slots(); i++)
        isWhole &= context.Push({0, result.Slots() == 2 ? OrnTag::Int64 : OrnTag::Int});
    uint32_t variable = 0;
    for (const ScriptArgument& argument : backwards) {
        if (argument.isVariable) {
            isWhole &= context.PushHandle(OrnObjectTable::StackReference(variable));
            variable += argument.Slots();
        } else {
            isWhole &= push(argument);
        }
    }
    return context.PushHandle(receiver) && isWhole;
}

// Slots as the log shows them: each number behind its tag, each object behind what it is.
PString SlotsText(OrnContext& context, uint32_t from, uint32_t to) {
    OrnInterpreter& machine = context.Machine();
    PString text;
    for (uint32_t i = from; i < to; i++) {
        const OrnSlot& slot = context.StackStart()[i];
        if (!text.IsEmpty()) text.AppendString(", ");
        const bool isObject = slot.HoldsHandle() && !OrnObjectTable::IsStackReference(slot.Handle());
        const OrnObjectRecord* const record = isObject ? machine.Objects().EntryObject(slot.Handle()) : nullptr;
        PString type;
        if (!record) {
            text.AppendFormat("%u:0x%x", slot.Tag(), slot.Word());
        } else if (const wpstring* const written = NativeClass<wpstring>::From(*record)) {
            text.AppendFormat("\"%s\"", written->ToNarrow());
        } else {
            if (!machine.Glue().TypeName(record->glueType, type)) type = machine.ObjectClassName(slot.Handle());
            text.AppendString(type);
        }
    }
    return text;
}

struct StartedCall {
    OrnResult ending;
    OrnContext* context = nullptr;  // lives on when the function waits; null when nothing ran
};

// `kept` slots at the bottom are read afterwards: variables and the result.
StartedCall RunLogged(OrnContext& context, OrnLinkedCode::Callee callee, uint32_t kept) {
    OrnInterpreter& machine = context.Machine();
    PString called;
    called.Format("0x%08x of %s (%s)", callee.functionId, machine.Program().ClassName(callee.classIndex),
                  SlotsText(context, kept, context.SlotIndex(context.sp) - 1));
    const OrnResult ending = context.CallFunctionAt(callee.place);
    called.AppendFormat(" left %s, and ended with %u", SlotsText(context, 0, kept), static_cast<uint32_t>(ending));
    machine.Services().Log(called);
    return {ending, &context};
}

// Puts a function's arguments on the stack of a new context and runs it. The process may be gone afterwards.
template <class Push>
StartedCall Start(OrnProcess& process, uint32_t functionId, uint32_t variables, uint32_t kept, Push&& push) {
    OrnInterpreter& machine = process.Machine();
    const int32_t classIndex = machine.Objects().GetObject(process.Object());
    const OrnLinkedCode::Callee callee = machine.Program().Code().FindCallee(classIndex, functionId);
    if (callee.place == callee.Undeclared) [[unlikely]] {
        machine.ReportCall(functionId, classIndex, "there is none");
        return {OrnResult::Finished};
    }
    OrnContext* context = process.AcquireContext();
    if (!context) [[unlikely]]
        return {OrnResult::Stop};
    const bool isWhole = push(*context);
    if (!isWhole || callee.below > context->SlotIndex(context->sp) - variables) [[unlikely]] {
        machine.ReportCall(functionId, classIndex,
                           isWhole ? "it takes more than it is given" : "an object given to it cannot be copied");
        OrnContext::Release(context);
        return {OrnResult::Stop};
    }
    if (machine.logsCalls) [[unlikely]]
        return RunLogged(*context, callee, kept);
    return {context->CallFunctionAt(callee.place), context};
}

}  // namespace

OrnResult CallScript(OrnProcess& process, uint32_t functionId, std::span<const ScriptArgument> arguments,
                     const ScriptArgument& result, ScriptWaiting waiting) {
    uint32_t variables = 0;
    for (const ScriptArgument& argument : arguments)
        variables += argument.isVariable ? argument.Slots() : 0;
    OrnInterpreter& machine = process.Machine();
    auto [ending, context] =
        Start(process, functionId, variables, variables + result.Slots(), [&](OrnContext& started) {
            const OrnObjectTable::Pass keepsWhatIsMade(machine.Objects());
            return PushAll(started, process.Object(), arguments, result);
        });
    if (!context) return ending;
    if (ending == OrnResult::Suspend) {
        if (waiting == ScriptWaiting::Allowed) return ending;
        machine.ReportStop(NobodyWaits, context);
    }
    const OrnSlot* slot = context->StackStart() + variables;
    if (result.type) result.type->take(*context, slot, result.value);
    for (const ScriptArgument& argument : arguments) {
        if (!argument.isVariable) continue;
        slot -= argument.Slots();
        argument.type->take(*context, slot, argument.value);
    }
    OrnContext::Release(context);
    return ending;
}

OrnResult CallScript(OrnProcess& process, uint32_t functionId, std::span<OrnSlot> stack, uint32_t resultSlots) {
    OrnInterpreter& machine = process.Machine();
    auto [ending, context] = Start(process, functionId, 0, resultSlots, [&](OrnContext& started) {
        return started.PushAll(stack) && started.PushHandle(process.Object());
    });
    if (!context) return ending;
    if (ending == OrnResult::Suspend) machine.ReportStop(NobodyWaits, context);
    for (uint32_t i = 0; i < resultSlots; i++)
        stack[i] = context->StackStart()[i];
    OrnContext::Release(context);
    return ending;
}

OrnResult CallScript(OrnProcess& process, uint32_t functionId, const PackBuffer& arguments) {
    auto [ending, context] = Start(process, functionId, 0, 2, [&](OrnContext& started) {
        return started.PushValue(int64_t{0}) && arguments.PushAll(started) && started.PushHandle(process.Object());
    });
    if (context && ending != OrnResult::Suspend) OrnContext::Release(context);
    return ending;
}
