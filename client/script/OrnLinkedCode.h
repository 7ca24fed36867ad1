#pragma once

// The code of a library in the form that runs. The library's own bytes stay as they were read.
//
// The linked copy has every instruction at its old place, but:
//
//  - the opcode is an OrnOperation, and branches count words;
//  - an operand word is what the operation needs at once: an index into the tables here, a handle, a function's place;
//  - whatever the code alone can tell is settled. A branch ends on an instruction of its own function, a call where a
//    function begins, a string or class exists. What fails this became a Trap, which ends the script that comes to it.
//    So the dispatcher checks only what it cannot know before: room on the stack, handles, divisors.
//  - runs of instructions may be fused, see OrnOperations.h.

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "client/script/NativeResolver.h"
#include "client/script/OrnValue.h"
#include "core/PString.h"

class OrnLibraryLoader;

class OrnLinkedCode {
public:
    static constexpr int32_t NoFunction = -1;
    // The operand of a virtual call is a slot of the receiver's class, or, with this bit, the place of one function.
    static constexpr uint32_t ExactCall = 0x80000000;

    struct Function {
        uint32_t locals = 0;
        uint32_t below = 0;  // how far it reaches from its first local, in slots: down to its arguments,
        uint32_t above = 0;  // and up
    };
    struct Native {
        uint32_t id = 0;
        OrnNative function = nullptr;  // null: nobody knows the id
    };
    struct Class {
        const int32_t* functions = nullptr;  // by slot: where the function begins, or NoFunction
        uint32_t functionCount = 0;
        uint32_t instanceSlots = 0;
        bool isKnown = false;
        // Classes are counted so that all who derive from one come right behind it.
        uint32_t order = 1;
        uint32_t lastHeir = 0;  // below its own place: it is related to nobody, not even to itself
        // What new objects hold, where that stands in the code: then the initialiser need not run. Null otherwise.
        const OrnSlot* fresh = nullptr;

        bool IsA(const Class& base) const { return base.order <= order && order <= base.lastHeir; }
    };

    // No code at all: a context can still run, to its end.
    OrnLinkedCode();
    OrnLinkedCode(const OrnLibraryLoader& library, std::span<const OrnHandle> strings, NativeResolver& resolver);
    OrnLinkedCode(OrnLinkedCode&&) = default;
    OrnLinkedCode& operator=(OrnLinkedCode&&) = default;

    const uint32_t* Words() const { return words.data(); }
    // The word that finishes a context.
    const uint32_t* End() const { return &words.back(); }
    uint32_t OffsetOf(const uint32_t* word) const { return static_cast<uint32_t>(word - words.data()) * 4; }

    const Function& FunctionAt(uint32_t index) const { return functions[index]; }
    const Native& NativeAt(uint32_t index) const { return natives[index]; }
    // Null for a class that the library lacks.
    const Class* FindClass(int32_t index) const {
        return static_cast<size_t>(index) < classes.size() && classes[index].isKnown ? &classes[index] : nullptr;
    }

    // Where a function begins, in words: the receiver's class decides, or the function id where its highest bit is set.
    int32_t FindFunction(int32_t classIndex, uint32_t functionId) const;
    // The class decides in any case. It has none but its own functions and those of the classes that it derives from.
    int32_t FindMethod(int32_t classIndex, uint32_t functionId) const {
        const int32_t* const function = MethodOf(classIndex, functionId);
        return function ? *function : NoFunction;
    }

    // What native code has to know of a function to call it on an object of a class. The last ones are remembered.
    struct Callee {
        static constexpr int32_t Undeclared = -2;

        int32_t classIndex = -1;
        uint32_t functionId = 0;
        int32_t place = Undeclared;  // by the class, or as FindFunction tells; without a body it does nothing
        uint32_t below = 0;          // how far it reaches down to its arguments, in slots
    };
    Callee FindCallee(int32_t classIndex, uint32_t functionId) const {
        Callee& known = callees[(functionId ^ static_cast<uint32_t>(classIndex) << 4) % callees.size()];
        if (known.classIndex != classIndex || known.functionId != functionId) [[unlikely]] {
            known = MakeCallee(classIndex, functionId);
        }
        return known;
    }

    // For the debugger: scripts stop in front of the instructions at these places, in words. As long as there are any,
    // nothing is fused, so that each is met.
    void SetBreaks(std::span<const uint32_t> places);
    // What stands there besides the break.
    uint32_t WordUnderBreak(const uint32_t* word) const;

    // Why a Trap stands where it does.
    static const char* ReasonOf(uint32_t trap);

private:
    friend class OrnLinker;

    const int32_t* MethodOf(int32_t classIndex, uint32_t functionId) const;
    Callee MakeCallee(int32_t classIndex, uint32_t functionId) const;

    struct Replaced {
        uint32_t place;
        uint8_t operation;
    };
    void Exchange(std::vector<Replaced>& operations);

    std::vector<uint32_t> words;
    std::vector<Replaced> runs;    // what stood where a fused operation stands now, or the other way round
    std::vector<Replaced> breaks;  // what stood there, in the order of the places
    std::vector<Function> functions;
    std::vector<Native> natives;
    std::vector<Class> classes;                      // by class index
    std::vector<int32_t> classFunctions;             // of all classes
    std::vector<std::vector<OrnSlot>> freshObjects;  // of classes
    std::vector<std::vector<uint32_t>> methodSlots;  // by declaring class and method number
    mutable std::array<Callee, 256> callees;
};
