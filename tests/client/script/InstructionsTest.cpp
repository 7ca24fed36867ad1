// Every instruction: what it leaves on the stack, with which tags, and what it answers.

#include <set>
#include <sstream>

#include "client/script/NativeCall.h"
#include "client/script/OrnInstruction.h"
#include "tests/client/script/Scripts.h"

namespace {

// The low half is 2 and the high half 1, so code that drops a half or swaps the two gives another
// number.
constexpr int64_t Big = 0x100000002;  // its halves differ
constexpr OrnSlot Null = OrnSlot::OfHandle(NullHandle);
// What a local holds before anything is stored in it. Cases that push x, y or z untouched expect
// this.
constexpr OrnSlot Unset = OrnSlot::Unset();

// Class T has the fields f (7), g (64 bits) and a method that answers its argument plus f.
constexpr const char* Frame = R"(
native Half = 0xffff0100
class T
    field f
    field g:64
T.new():
    enter
    push.imm 7
    push.this
    store.ref f
    drop
    push.lit64 0x100000002
    push.this
    store.ref64 g
    ret
T.Plus(n):
    enter
    push.local n
    push.field f
    add
    push.imm result
    store.drop 1
    ret
T.Run(a, b:64):
    enter x, y, z
)";

// Runs in T.Run, whose a is 3, b is Big and whose locals are unset. The stack is what lies on the locals at the end.
struct Case {
    // Assembler lines with semicolons between them, so a string in a case must not hold one.
    const char* code;
    // Bottom first. A 64-bit value takes two slots with its low half below, so 1 with tag 4
    // becomes the words 1 and 0, both tagged 132, which is 128 + 4.
    std::vector<OrnSlot> stack;
    // How the run ends. Cases that stop must name it, as the code put behind every case finishes.
    OrnResult result = OrnResult::Finished;
};

// Several expectations show rules that are easy to break. Addition wraps, so 0x7fffffff + 1 is
// INT32_MIN. Division cuts towards zero, so -7 by 2 gives -3 and leaves -1. A 32-bit shift by 33
// shifts by 1, but a 64-bit shift by 64 pushes every bit out and leaves 0, or -1 for sar64. For a
// call a literal is pushed first to hold the result; dropn 2 then takes away the argument and the
// receiver, so Plus with 1 leaves 1 + 7 = 8.
const Case Cases[] = {
    {"nop; nop64; push.lit 5; push.lit -1 tag 4; push.lit 1.5; push.lit null",
     Slots(5, OrnSlot(UINT32_MAX, 4), 1.5f, Null)},
    {"push.lit64 0x100000002; push.lit64 2.5; push.imm64 -3; push.imm64 1 tag 4",
     Slots(Big, 2.5, int64_t{-3}, OrnSlot(1, 132), OrnSlot(0, 132))},
    {"push.imm -7; push.imm 9 tag 3; push.imm 1; push.imm 2; push.imm 3; drop; dropn 1; drop64; push.imm 4; dropn64 1",
     Slots(-7, OrnSlot(9, 3))},
    {"push.local a; push.local64 b; push.local x; push.local64 y", Slots(3, Big, Unset, Unset, Unset)},
    {"push.imm 8; push.imm x; store.local; push.local x; push.imm 9; push.imm y; store.drop 2; push.local y",
     Slots(8, 9)},
    {"push.lit64 0x100000002; push.imm y; store.local64; dropn 2; push.local z; push.local y",
     [] {
         // The code stores Big at y, which also fills z, and then pushes z before y. The halves
         // are therefore expected in reverse: 1 and then 2.
         const std::vector<OrnSlot> halves = Slots(Big);
         return Slots(halves[1], halves[0]);
     }()},

    {"push.imm 7; push.imm 2; add; push.imm 7; push.imm 2; sub; push.imm 7; push.imm 2; mul", Slots(9, 5, 14)},
    {"push.imm -7; push.imm 2; div; push.imm -7; push.imm 2; rem; push.imm 5; neg; push.imm 5; inc; push.imm 5; dec",
     Slots(-3, -1, -5, 6, 4)},
    {"push.lit 0x7fffffff; push.imm 1; add", Slots(INT32_MIN)},
    {"push.lit64 0x100000002; push.imm64 3; add64; push.lit64 0x100000002; push.imm64 3; sub64",
     Slots(Big + 3, Big - 3)},
    {"push.lit64 0x100000002; push.imm64 3; mul64; push.lit64 0x100000002; push.imm64 -3; div64",
     Slots(Big * 3, Big / -3)},
    {"push.lit64 0x100000002; push.imm64 4; rem64; push.lit64 0x100000002; neg64", Slots(Big % 4, -Big)},
    {"push.lit64 0xffffffff; inc64; push.lit64 0x100000000; dec64", Slots(int64_t{0x100000000}, int64_t{0xffffffff})},
    {"push.lit 7.5; push.lit 2.0; fadd; push.lit 7.5; push.lit 2.0; fsub; push.lit 7.5; push.lit 2.0; fmul",
     Slots(9.5f, 5.5f, 15.0f)},
    {"push.lit 7.5; push.lit 2.0; fdiv; push.lit 1.5; fneg; push.lit 1.5; finc; push.lit 1.5; fdec",
     Slots(3.75f, -1.5f, 2.5f, 0.5f)},
    {"push.lit64 7.5; push.lit64 2.0; fadd64; push.lit64 7.5; push.lit64 2.0; fsub64; push.lit64 1.5; fneg64",
     Slots(9.5, 5.5, -1.5)},
    {"push.lit64 7.5; push.lit64 2.0; fmul64; push.lit64 7.5; push.lit64 2.0; fdiv64; push.lit64 1.5; finc64;"
     "push.lit64 1.5; fdec64",
     Slots(15.0, 3.75, 2.5, 0.5)},

    {"push.imm -3; i2f; push.imm -3; i2l; push.imm -3; u2l; push.imm -1; u2f",
     Slots(-3.0f, int64_t{-3}, int64_t{0xfffffffd}, 4294967296.0f)},
    {"push.lit -2.9; f2i; push.lit 1.5; f2d; push.lit 3000000000.0; f2i", Slots(-2, 1.5, INT32_MIN)},
    {"push.lit64 0x100000002; l2d; push.lit64 0x100000002; l2i; push.lit64 0x100000002; l2i.b; push.imm64 -1; ul2d",
     Slots(4294967298.0, 2, 2, 18446744073709551616.0)},
    {"push.lit64 -2.9; d2l; push.lit64 1.5; d2f; push.lit 1.5; f2dmark; push.lit64 1.5; dmark",
     [] {
         // Slots 0 and 1 hold the -2 and slot 2 the float, so slots 3 to 6 are the halves of the
         // two doubles.
         std::vector<OrnSlot> slots = Slots(int64_t{-2}, 1.5f, 1.5, 1.5);
         for (size_t i = 3; i < slots.size(); i++)
             slots[i] = {slots[i].Word(), OrnTag::MarkedDouble};
         // The marking instructions change the tag and leave the word alone.
         return slots;
     }()},

    {"push.imm 0; not; push.imm 5; not; push.imm64 0; not64; push.lit64 0x100000000; not64",
     Slots(1, 0, int64_t{1}, int64_t{0})},
    {"push.imm 0; push.imm 5; or; push.imm 0; push.imm 5; and; push.imm 4; push.imm 1; and", Slots(1, 0, 1)},
    {"push.imm64 0; push.lit64 0x100000000; or64; push.imm64 1; push.lit64 0x100000000; and64", Slots(1, 1)},
    {"push.lit 0.0; fnot; push.lit 0.0; push.lit 0.5; for; push.lit 0.0; push.lit 0.5; fand", Slots(1, 1, 0)},
    {"push.lit64 0.5; fnot64; push.lit64 0.0; push.lit64 0.0; for64; push.lit64 0.5; push.lit64 0.5; fand64",
     Slots(0, 0, 1)},

    {"push.imm 7; push.imm 2; eq; push.imm 7; push.imm 2; ne; push.imm 7; push.imm 2; eq.b; push.imm 7; push.imm 2; "
     "ne.b",
     Slots(0, 1, 0, 1)},
    {"push.imm 7; push.imm 2; lt; push.imm 7; push.imm 2; gt; push.imm 7; push.imm 2; le; push.imm 7; push.imm 2; ge",
     Slots(0, 1, 0, 1)},
    {"push.imm -7; push.imm 2; lt; push.imm -7; push.imm 2; ult; push.imm -7; push.imm 2; ugt; push.imm -7; push.imm 2;"
     "ule; push.imm -7; push.imm 2; uge",
     Slots(1, 0, 1, 0, 1)},
    {"push.lit64 0x100000000; push.imm64 5; lt64; push.lit64 0x100000000; push.imm64 5; gt64; push.imm64 5;"
     "push.imm64 5; le64; push.imm64 4; push.imm64 5; ge64; push.lit64 0x100000000; push.imm64 0; eq64; push.imm64 1;"
     "push.imm64 0; ne64",
     Slots(0, 1, 1, 0, 0, 1)},
    {"push.imm64 -1; push.imm64 5; ult64; push.imm64 -1; push.imm64 5; ugt64; push.imm64 -1; push.imm64 5; ule64;"
     "push.imm64 -1; push.imm64 5; uge64",
     Slots(0, 1, 0, 1)},
    {"push.lit 7.0; push.lit 2.0; feq; push.lit 7.0; push.lit 2.0; fne; push.lit 7.0; push.lit 2.0; flt; push.lit 7.0;"
     "push.lit 2.0; fgt; push.lit 7.0; push.lit 2.0; fle; push.lit 7.0; push.lit 2.0; fge",
     Slots(0, 1, 0, 1, 0, 1)},
    {"push.lit64 7.0; push.lit64 2.0; feq64; push.lit64 7.0; push.lit64 2.0; fne64; push.lit64 7.0; push.lit64 2.0;"
     "flt64; push.lit64 7.0; push.lit64 2.0; fgt64; push.lit64 7.0; push.lit64 2.0; fle64; push.lit64 7.0;"
     "push.lit64 2.0; fge64",
     Slots(0, 1, 0, 1, 0, 1)},

    {"push.imm 5; bnot; push.imm 12; push.imm 10; bor; push.imm 12; push.imm 10; bxor; push.imm 12; push.imm 10; band",
     Slots(-6, 14, 6, 8)},
    {"push.imm64 5; bnot64; push.lit64 0x10000000c; push.imm64 10; bor64; push.lit64 0x10000000c; push.imm64 10; "
     "bxor64;"
     "push.lit64 0x10000000c; push.imm64 10; band64",
     Slots(int64_t{-6}, int64_t{0x10000000e}, int64_t{0x100000006}, int64_t{8})},
    {"push.imm -8; push.imm 33; shl; push.imm -8; push.imm 33; sar; push.imm -8; push.imm 33; shr",
     Slots(-16, -4, 0x7ffffffc)},
    {"push.imm64 -8; push.imm64 33; shl64; push.imm64 -8; push.imm64 1; sar64; push.imm64 -8; push.imm64 1; shr64",
     Slots(int64_t{-8} << 33, int64_t{-4}, INT64_MAX - 3)},
    {"push.imm64 -8; push.imm64 64; shl64; push.imm64 -8; push.imm64 64; sar64; push.imm64 -8; push.imm64 64; shr64",
     Slots(int64_t{0}, int64_t{-1}, int64_t{0})},

    {"push.field f; push.this; load.ref f; push.this; load.ref64 g", Slots(7, 7, Big)},
    {"push.imm 8; push.this; store.ref f; push.field f; push.lit64 2.5; push.this; store.ref64 g; push.this; "
     "load.ref64 g",
     Slots(8, 8, 2.5, 2.5)},
    {"push.imm 9; ref.local x; store.ref 0; ref.local a; load.ref 0; push.this; ref.field g; load.ref64 0; push.local "
     "x",
     Slots(9, 3, Big, 9)},
    {"push.imm 6; push.this64; ref.field64 f; store.ref 0; push.field f; ref.local64 x; drop", Slots(6, 6)},
    {"new.script T; load.ref f; new.native wpstring; push.imm null; ne; push.global \"one\"; push.global \"one\"; eq",
     Slots(7, 1, 1)},
    {"new.script64 T; load.ref f; new.native64 wpstring; push.imm null; ne; push.global64 \"one\"; push.global "
     "\"two\"; eq",
     Slots(7, 1, 0)},

    {"push.imm 0; jz over; push.imm 1; over:; push.imm 5; jz64 never; push.imm 2; never:; jmp out; stop; out:; "
     "push.imm 3;"
     "jmp64 end; stop; end:",
     Slots(2, 3)},
    {"push.imm 3; push.imm 3; ne; jz same; push.imm 1; same:; push.local a; push.imm 2; lt; jz more; push.imm 2; more:;"
     "push.local a; push.local a; le; jz end; push.imm 3; end:",
     Slots(3)},
    {"push.imm 5; switch other 4:no 5:yes 5:no; no:; push.imm 1; yes:; push.imm 2; push.imm 9; switch64 other 9:end;"
     "other:; push.imm 3; end:",
     Slots(2)},
    {"push.imm 5; switch end; stop; end:", {}},
    {"push.imm 0; push.imm x; store.drop 1; again:; push.local x; inc; push.imm x; store.drop 1; push.local x; "
     "push.imm 4;"
     "lt; not; jz again; push.local x; more:; push.local x; push.imm 9; ge; not; jz end; push.local x; inc; push.imm x;"
     "store.drop 1; jmp more; end:; push.local x",
     Slots(4, 9)},

    {"push.imm 0; push.imm 1; call.this T.Plus; dropn 2; push.imm 0; push.imm 2; push.this; call.virt T.Plus; dropn 2",
     Slots(8, 9)},
    {"push.imm 0; push.imm 1; push.this; call.direct T.Plus; dropn 2; push.imm 0; push.imm 2; push.this;"
     "call.direct64 T.Plus; dropn 2; push.imm 0; push.imm 3; push.this; call.virt64 T.Plus exact; dropn 2",
     Slots(8, 9, 10)},
    {"new.script T; push.imm x; store.drop 1; push.imm 0; push.imm 1; call.virt.local x T.Plus; dropn 2; push.imm 0;"
     "push.imm 2; ref.local x; call.virt.ref 0 T.Plus; dropn 2; push.imm 4; call.direct -1",
     Slots(8, 9, 4)},
    {"push.imm 0; push.imm 9; push.imm null; call.native Half; dropn 2; push.imm 0; push.imm 8; call.native.this Half;"
     "dropn 2",
     Slots(OrnSlot(4, 4), OrnSlot(4, 4))},
    {"push.imm 0; push.imm 9; call.native.local x Half; dropn 2; push.imm 0; push.imm 8; ref.local x;"
     "call.native.ref 0 Half; dropn 2; push.imm 0; push.imm 7; push.imm null; call.native64 Half; dropn 2",
     Slots(OrnSlot(4, 4), OrnSlot(4, 4), OrnSlot(3, 4))},

    {"push.imm 1; finish; push.imm 2", Slots(1)},
    {"push.imm 1; finish64", Slots(1)},
    {"push.imm 1; stop", Slots(1), OrnResult::Stop},
    {"push.imm 1; stop64", Slots(1), OrnResult::Stop},
    {"push.imm 1; stop.b", Slots(1), OrnResult::Stop},
    {"push.imm 1; stop.b64", Slots(1), OrnResult::Stop},
};

// The type number 0xFFFF and this 0x100 together make 0xffff0100, by which the program text
// declares Half. Its receiver is static, so the cases may pass null, the object itself or an unset
// local.
constexpr NativeMethod Natives[] = {
    {0x100, "Half", Native<[](StaticReceiver, int32_t value) { return value / 2; }>},
};
// Nothing else here mentions this object: constructing it is what makes the type known to the
// runners, so it must exist before the first of them is made.
const NativeType TestNatives(0xFFFF, "Test", Natives);

// Turns the one-line form of a case into the lines that the assembler wants. Labels become lines
// of their own, and blanks behind a semicolon stay at the start of a line.
std::vector<std::string> SplitLines(const std::string& code) {
    std::vector<std::string> lines;
    std::stringstream rest(code);
    for (std::string line; std::getline(rest, line, ';');)
        lines.push_back(line);
    return lines;
}

// Builds a whole program around the case, runs it in T.Run and compares the end of the run and the
// stack. The second argument is put behind every line of the case.
void Check(const Case& test, const std::string& between) {
    std::string text = Frame;
    for (const std::string& line : SplitLines(test.code))
        text += line + "\n" + between;
    // Each check has a machine of its own, so fields, strings and locals changed by one case do
    // not reach the next.
    ScriptRunner runner;
    // The closing finish leaves the frame standing, where a ret would take it down before the
    // stack can be read. Cases that end earlier do not get to it.
    ASSERT_TRUE(runner.Load(Assemble(text + "finish\n")));
    const auto process = OrnProcess::ForClassName(runner.Machine(), "T");
    OrnContext* context = process->AcquireContext();
    // A slot for the result comes first, then the arguments from the last to the first, then the
    // object. This is the order that the calls in the cases keep too.
    context->PushValue(0);
    context->PushValue(Big);
    context->PushValue(3);
    context->PushHandle(process->Object());
    // T is the one class of the program, and Run comes third in it, behind new and Plus; both
    // numbers count from 0.
    EXPECT_EQ(context->CallFunction(0, 2), test.result) << test.code << testing::PrintToString(runner.log);
    // The three locals x, y and z lie at the start of the frame, so what the case itself pushed
    // begins behind them.
    EXPECT_EQ(std::vector<OrnSlot>(context->fp + 3, context->sp), test.stack) << test.code;
    // Holds for the cases that stop as well: a stop that the code asks for is no error to report.
    EXPECT_TRUE(runner.log.empty());
    // The context was acquired above and must be given back before the process goes.
    OrnContext::Release(context);
}

TEST(Instructions, EachDoesItsWork) {
    for (const Case& test : Cases) {
        // Without anything in between, the linker may join neighbouring instructions, so this run
        // tests the joined forms and the next one the single ones. Both must leave the same stack.
        Check(test, "");
        Check(test, "nop\n");  // keeps the linker from making one operation of several
    }
}

// Fails when an instruction has a name but appears in no case, so a new one cannot be added
// without a test.
TEST(Instructions, NoneIsLeftOut) {
    // These open and close functions and cannot stand in the middle of a case, so they are entered
    // by hand.
    std::set<std::string> seen{"enter", "ret", "enter64", "ret64"};
    for (const Case& test : Cases) {
        for (const std::string& line : SplitLines(test.code)) {
            std::string name;
            // Reading a word skips leading blanks and ends at the next one, which leaves the bare
            // instruction without its operands. Labels get into the set too, colon included, and
            // do no harm there.
            std::stringstream(line) >> name;
            seen.insert(name);
        }
    }
    // Goes through every value of a byte; those that have no name are no instructions and are
    // passed over.
    for (uint32_t opcode = 0; opcode < 256; opcode++) {
        const char* const name = OrnInstruction::Of(opcode).name;
        if (name) {
            EXPECT_TRUE(seen.contains(name)) << name;
        }
    }
}

}  // namespace
