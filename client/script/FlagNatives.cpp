// How scripts read and change the flags that they share.

#include "client/script/FlagWords.h"
#include "client/script/NativeCall.h"

namespace {

// TestFlagsA answers true for exactly this mask, even after ClearFlagsA or StoreFlagsA took the
// bit away. A mask of 5 is held against the word as usual.
constexpr uint32_t AlwaysSet = 4;  // of the first word

// Every bit of the mask must be there: of 0x1A4, the mask 0x84 passes and 6 does not, since bit 2
// is missing. An empty mask passes.
constexpr bool HasAll(uint32_t word, uint32_t mask) {
    return (word & mask) == mask;
}

// Nobody listens any more.
constexpr NativeFunction DebugPrint = Plain<[](StaticReceiver, const wpstring&) {}>;

// Set adds bits, Store replaces the whole word, and Clear takes away just the bits of the mask.
// All rows work on the one scriptFlags, so a change by one script is seen by the others.
constexpr NativeMethod Methods[] = {
    {1, "TestFlagsA",
     Plain<[](StaticReceiver, uint32_t mask) { return mask == AlwaysSet || HasAll(scriptFlags.a, mask); }>},
    {2, "TestFlagsB", Plain<[](StaticReceiver, uint32_t mask) { return HasAll(scriptFlags.b, mask); }>},
    {3, "SetFlagsA", Plain<[](StaticReceiver, uint32_t mask) { scriptFlags.a |= mask; }>},
    {4, "SetFlagsB", Plain<[](StaticReceiver, uint32_t mask) { scriptFlags.b |= mask; }>},
    {5, "StoreFlagsA", Plain<[](StaticReceiver, uint32_t value) { scriptFlags.a = value; }>},
    {6, "StoreFlagsB", Plain<[](StaticReceiver, uint32_t value) { scriptFlags.b = value; }>},
    {7, "ClearFlagsA", Plain<[](StaticReceiver, uint32_t mask) { scriptFlags.a &= ~mask; }>},
    {8, "ClearFlagsB", Plain<[](StaticReceiver, uint32_t mask) { scriptFlags.b &= ~mask; }>},
    {9, "GetFlagsA", Plain<[](StaticReceiver) { return scriptFlags.a; }>},
    {10, "GetFlagsB", Plain<[](StaticReceiver) { return scriptFlags.b; }>},
    {11, "DebugPrint", DebugPrint},
    {12, "DebugPrint", DebugPrint},
    {13, "DebugPrint", DebugPrint},
    {14, "DebugPrint", DebugPrint},
    {15, "DebugPrint", DebugPrint},
    {16, "DebugPrint", DebugPrint},
    {17, "DebugPrint", DebugPrint},
};

const NativeType ScriptFlags(117, "ScriptFlags", Methods);

}  // namespace
