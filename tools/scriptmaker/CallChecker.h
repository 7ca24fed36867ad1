#pragma once

// Holds each call of a native function against what the function takes. For that it follows the stack through the code
// of a text, as far as it can be known before anything runs: behind a label, or a call of a script function, a slot may
// hold whatever fits.

#include <cstdint>
#include <map>
#include <span>
#include <string>
#include <vector>

#include "client/script/NativeTable.h"
#include "client/script/OrnInstruction.h"

// A native function as a text declares it.
struct NativeImport {
    uint32_t id = 0;
    std::string declaration;  // empty: nothing is known of what it takes, and no call is checked
    std::vector<NativeValue::Kind> arguments;
    NativeValue::Kind result = NativeValue::Nothing;
};

class CallChecker {
public:
    // One instruction after another, as they stand in the code. `native` is what the instruction calls, or null.
    // Answers what is wrong with the call; empty when nothing is.
    std::string Follow(size_t start, std::span<const uint32_t> words, const NativeImport* native);

private:
    struct Slot {
        NativeValue::Kind kind = NativeValue::Nothing;  // Nothing: anything
        bool isFree = true;                             // may take a result: a literal, as far as is known
    };
    using Stack = std::vector<Slot>;

    void Apply(std::span<const uint32_t> words);
    void Push(NativeValue::Kind kind, size_t slots = 1, bool isFree = false);
    void Pop(size_t slots);
    void Lose();    // what comes next is reached from elsewhere
    void Forget();  // what the slots hold, not how many they are
    void Branch(int32_t distance);
    std::string Call(const NativeImport& native);

    Stack stack;
    bool isKnown = false;               // whether it begins where the function's own does
    size_t next = 0;                    // where the following instruction begins, and branches count from
    std::map<size_t, size_t> branches;  // the places they lead to, and how many slots there are then
};
