/*
 * Looks up a native function by type and name, lays its arguments on a context's stack as the
 * declaration demands, calls it, and reads the results back from the stack's start. Objects that
 * are made or answered here are pinned, so their handles stay usable in later calls. Out marks an
 * argument that the function writes, and its value comes back beside the result.
 */
#pragma once

// Calls native functions by their names, as scripts do.

#include <gtest/gtest.h>
#include <string>

#include "client/script/NativeCall.h"
#include "tools/scriptmaker/ScriptDeclarations.h"
#include "tools/scriptmaker/ScriptRunner.h"

struct Out {};  // an argument that the function writes

class Natives {
public:
    struct Answer {
        uint64_t value = 0;
        uint64_t out = 0;
        OrnResult result = OrnResult::Continue;
        // Compares the value alone; a test that cares about out or result must look at them
        // itself.
        bool operator==(uint64_t wanted) const { return value == wanted; }
        OrnHandle Handle() const { return static_cast<OrnHandle>(value); }
    };

    OrnInterpreter& Machine() { return runner.Machine(); }
    OrnObjectTable& Objects() { return Machine().Objects(); }

    static bool Has(const std::string& type, const std::string& name) {
        uint32_t id;
        return ScriptDeclarations::FindNative(type, name, id) != nullptr;
    }
    // Lives as long as the fixture.
    OrnHandle New(const std::string& type) {
        const uint32_t id = ScriptDeclarations::GlueTypeNumber(type);
        return Keep(Objects().AddObject(id, Machine().Glue().Create(id)));
    }
    OrnHandle NewText(const std::u16string& text) {
        return Keep(Objects().AddObject(GlueTypeId::String, new wpstring(std::u16string_view(text))));
    }
    OrnHandle Keep(OrnHandle handle) { return Objects().Pin(handle), handle; }
    std::string TextOf(OrnHandle handle) {
        const OrnObjectRecord* const record = Objects().EntryObject(handle);
        const wpstring* const text = record ? NativeClass<wpstring>::From(*record) : nullptr;
        return text ? text->ToNarrow().Text() : "(none)";
    }

    // The receiver's handle comes first. An object among the results is kept.
    template <class... Arguments>
    Answer Call(const std::string& type, const std::string& name, OrnHandle receiver, Arguments... arguments) {
        uint32_t id = 0;
        const NativeMethod* const method = ScriptDeclarations::FindNative(type, name, id);
        if (!method) {
            ADD_FAILURE() << type << " has no " << name;
            return {};
        }
        OrnContext& context = *this->context;
        // Each call lays out the stack anew: two slots for an Out, two for the result, then the
        // arguments from last to first, so that the receiver ends on top.
        context.sp = context.StackStart();
        context.PushValue(int64_t{-7});  // what is written over by an Out
        context.PushValue(int64_t{0});   // the result, of whatever width
        std::vector<std::pair<uint64_t, bool>> given{Bits(receiver), Bits(arguments)...};
        std::vector<NativeValue> taken;
        // Kinds of Nothing are dropped so that taken and given share an index. A caller must not
        // give more values than the function takes.
        std::ranges::copy_if(method->function.arguments, std::back_inserter(taken),
                             [](const NativeValue& each) { return each.kind != NativeValue::Nothing; });
        for (size_t i = given.size(); i-- > 0;) {
            const NativeValue& wanted = taken[i];
            const auto [bits, isOut] = given[i];
            EXPECT_EQ(isOut, wanted.kind == NativeValue::Reference) << name;
            if (isOut) {
                context.PushHandle(OrnObjectTable::StackReference(0));
            } else if (wanted.IsWide()) {
                context.PushValue(bits, OrnTag::Int64);
            } else {
                context.Push(
                    {static_cast<uint32_t>(bits), wanted.kind == NativeValue::Object ? OrnTag::Handle : OrnTag::Int});
            }
        }
        context.fp = context.sp;
        Answer answer;
        answer.result = method->function.call(context);
        const OrnSlot* const start = context.StackStart();
        const NativeValue& result = method->function.result;
        // A handle fills slot 0 alone; anything else is read as 64 bits. A 32-bit value leaves
        // half of the -7 standing, so callers mask with UINT32_MAX.
        answer.out = start[0].HoldsHandle() ? start[0].Word() : ReadSlots<uint64_t>(start);
        // A narrow result lies in the second of its two slots.
        answer.value = result.IsWide() ? ReadSlots<uint64_t>(start + 2) : start[3].Word();
        if (result.kind == NativeValue::Object) Keep(answer.Handle());
        return answer;
    }

private:
    static std::pair<uint64_t, bool> Bits(Out) { return {0, true}; }
    template <class T>
    static std::pair<uint64_t, bool> Bits(T value) {
        return {static_cast<uint64_t>(value), false};
    }

    // The order of these members matters: process is built on the runner's machine, and context
    // comes from process.
    ScriptRunner runner;
    OrnProcess process{runner.Machine(), NullHandle};
    OrnContext* context = process.AcquireContext();
};
