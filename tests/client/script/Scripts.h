/*
 * Builds libraries for tests from script text or from the sample file, and turns C++ values into
 * the tagged slots they fill on a script's stack, printed as signed word and tag when a comparison
 * fails.
 */
#pragma once

// Libraries from text, for tests.

#include <gtest/gtest.h>
#include <memory>
#include <string>

#include "tools/scriptmaker/ScriptAssembler.h"
#include "tools/scriptmaker/ScriptRunner.h"

inline std::shared_ptr<OrnLibraryLoader> Assemble(const std::string& text) {
    ScriptAssembler assembler;
    assembler.AddText(text, "test");
    auto library = assembler.Finish();
    // Errors fail the test without ending it, so the caller still gets what Finish returned.
    for (const std::string& error : assembler.Errors())
        ADD_FAILURE() << error;
    return library;
}

inline std::shared_ptr<OrnLibraryLoader> AssembleSample() {
    ScriptAssembler assembler;
    // A relative path: the working directory must be the one that holds tests.
    assembler.AddFile("tests/client/script/village/client.orna");
    return assembler.Finish();
}

inline void PrintTo(const OrnSlot& slot, std::ostream* out) {
    *out << static_cast<int32_t>(slot.Word()) << " tag " << int{slot.Tag()};
}

// The slots that values fill on the stack, each with the tag of its type.
template <class... Values>
std::vector<OrnSlot> Slots(Values... values) {
    std::vector<OrnSlot> slots;
    const auto append = [&slots](auto value) {
        if constexpr (std::is_same_v<decltype(value), OrnSlot>) {
            slots.push_back(value);
        } else {
            const size_t first = slots.size();
            // Growing first gives WriteSlots room for all the slots of a wide value.
            slots.resize(first + SlotsOf<decltype(value)>);
            WriteSlots(&slots[first], value);
        }
    };
    (append(values), ...);
    return slots;
}
