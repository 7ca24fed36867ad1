// What scripts do with texts, by the numbers that compiled libraries know.

#include <variant>

#include "client/script/CaseInsensitiveWPString.h"
#include "client/script/NativeTable.h"
#include "client/script/PackBuffer.h"
#include "client/script/ValueText.h"
#include "tests/client/script/Scripts.h"

namespace {

using Argument = std::variant<int32_t, int64_t, float, double, const char16_t*>;

// The machine lives for the whole test, so handles from one call can be used in the next, while
// each call acquires a context and releases it.
class StringNativesTest : public testing::Test {
protected:
    // The cast from void pointer is unchecked, so the type must be one whose native object can be
    // used as a wpstring.
    OrnHandle AddText(uint32_t type, const char16_t* text) {
        void* const object = machine.Glue().Create(type);
        static_cast<wpstring*>(object)->AssignText(text);
        return machine.Objects().AddObject(type, object);
    }
    wpstring& TextOf(OrnHandle handle) {
        return *static_cast<wpstring*>(machine.Objects().EntryObject(handle)->native);
    }

    // Calls as a script does, and leaves the result in `result`.
    OrnResult Call(uint32_t id, OrnHandle receiver, const std::vector<Argument>& arguments) {
        OrnContext* context = process.AcquireContext();
        // Keeps room for the result: two zero slots with the tag Int64 at the start of the stack.
        // A native that writes nothing leaves them so, which the tests can see.
        context->PushValue(int64_t{0});
        // Pushed from last to first, then the receiver. For {1, 3} the order is 3, 1, receiver.
        for (auto argument = arguments.rbegin(); argument != arguments.rend(); ++argument) {
            if (const auto* const text = std::get_if<const char16_t*>(&*argument)) {
                context->PushHandle(AddText(GlueTypeId::String, *text));
            } else {
                std::visit(
                    [&](auto value) {
                        // visit compiles this for every alternative, text pointers too, though
                        // those were handled above; the constexpr test keeps PushValue from being
                        // built for them.
                        if constexpr (std::is_arithmetic_v<decltype(value)>) context->PushValue(value);
                    },
                    *argument);
            }
        }
        context->PushHandle(receiver);
        context->fp = context->sp;
        // FindNative answers null for an unknown number and nothing checks it here, so the id must
        // be one that the table knows.
        const OrnResult answer = table.FindNative(id)(*context);
        // Copied before the release, after which the context is no longer ours to read.
        result = {context->StackStart()[0], context->StackStart()[1]};
        OrnContext::Release(context);
        return answer;
    }

    // Must stay the first member: machine refers into it and process is built on machine, and
    // members are made in the order of declaration.
    ScriptRunner runner;
    OrnInterpreter& machine = runner.Machine();
    OrnProcess process{machine, NullHandle};
    NativeTable table;
    // A 32-bit result or a handle is in the second slot. A 64-bit result takes both, with its
    // upper half in the second.
    std::vector<OrnSlot> result;
};

// The number of the method in both string types, the text before, the arguments, and the result or the text after.
struct StringCase {
    uint32_t number;
    // Zero means that the type has no such method, and the test skips the row.
    uint32_t caseInsensitiveNumber;
    const char16_t* text;
    std::vector<Argument> arguments;
    // Its type picks the check: a text is compared with the receiver after the call, an int64_t
    // with both result slots, an int32_t or float with the second slot alone. A double has no
    // check and would make std::get throw.
    Argument expected;
};

// The types of the literals matter, since they decide what is pushed and how the result is read.
// Some rows fix edge cases: 7 appends only the low byte, so 0x1FF gives 255; 10 appends -1 as
// unsigned, 4294967295; 23 reads a leading 0 as octal, so 012 is 10; 3 counts one more than the
// characters, so "abc" gives 4.
const StringCase StringCases[] = {
    {2, 2, u"", {}, 1},
    {2, 2, u"a", {}, 0},
    {3, 3, u"", {}, 1},
    {3, 3, u"abc", {}, 4},
    {4, 4, u"abc", {}, u""},
    {5, 5, u"abc", {u"x"}, u"x"},
    {6, 6, u"abc", {u"x"}, u"abcx"},
    {7, 7, u"a", {0x1FF}, u"a255"},
    {8, 9, u"a", {-5}, u"a-5"},
    {9, 10, u"a", {255}, u"a0x000000FF"},
    {10, 11, u"a", {-1}, u"a4294967295"},
    {11, 12, u"a", {-1}, u"a0xFFFFFFFF"},
    {12, 13, u"a", {1.5f}, u"a1.500000"},
    {13, 14, u"abcab", {u"ca"}, 2},
    {13, 14, u"abc", {u"x"}, -1},
    {13, 14, u"abc", {u""}, 0},
    {15, 16, u" \t\r\n\fa b ", {}, u"a b"},
    {16, 17, u"abc", {u"ABC", 0}, 0},
    {17, 18, u"abc", {u"ABC", 0}, 1},
    {17, 18, u"abc", {u"ABC", 1}, 0},
    {18, 19, u"abc", {u"ABC", 1}, 1},
    {19, 20, u"abc", {u"abd", 1}, 1},
    {20, 21, u"abc", {u"abd", 1}, 0},
    {21, 22, u"abc", {u"ABC", 0}, 1},
    {22, 23, u"abc", {u"abd", 0}, 0},
    {23, 25, u"0x1F", {}, 31},
    {23, 25, u"012", {}, 10},
    {23, 25, u"12abc", {}, 12},
    {23, 25, u"no", {}, 0},
    {24, 26, u"4294967295", {}, -1},
    {25, 27, u"-5000000000", {}, int64_t{-5000000000}},
    {26, 28, u"0xFFFFFFFFFFFFFFFF", {}, int64_t{-1}},
    {27, 29, u"-2.5e1", {}, -25.0f},
    {30, 32, u"aB\u00E9", {}, u"AB\u00C9"},
    {31, 33, u"aB\u00C9", {}, u"ab\u00E9"},
    {32, 8, u"a", {int64_t{-5000000000}}, u"a-5000000000"},
    {33, 0, u"a", {2.5}, u"a2.500000"},
    {34, 24, u"aXbX", {u"X", u"--"}, 2},
};

TEST_F(StringNativesTest, DoTheirWork) {
    // Pointers to members choose the column of numbers, so the same rows run once for each type.
    const std::pair<uint32_t, uint32_t StringCase::*> types[] = {
        {GlueTypeId::String, &StringCase::number},
        {GlueTypeId::CaseInsensitiveString, &StringCase::caseInsensitiveNumber}};
    for (const auto& [type, number] : types) {
        for (const StringCase& test : StringCases) {
            if (!(test.*number)) continue;
            const OrnHandle receiver = AddText(type, test.text);
            // The type is the upper half of the id and the method the lower: type 0x76 and method
            // 3 give 0x00760003. A refused call ends the test, as the result would mean nothing.
            ASSERT_EQ(Call(type << 16 | test.*number, receiver, test.arguments), OrnResult::Continue) << test.number;
            if (const auto* const after = std::get_if<const char16_t*>(&test.expected)) {
                EXPECT_EQ(TextOf(receiver), *after) << test.number;
            } else if (const auto* const wide = std::get_if<int64_t>(&test.expected)) {
                EXPECT_EQ(ReadSlots<int64_t>(result.data()), *wide);
                EXPECT_EQ(result[0].Tag(), OrnTag::Scalar64);
                EXPECT_EQ(result[1].Tag(), OrnTag::Int64) << "the upper half keeps the tag that was pushed";
            } else {
                const auto* const real = std::get_if<float>(&test.expected);
                // Reals are compared by their bits, so -25.0f is expected as the word 0xC1C80000.
                const uint32_t word = real ? std::bit_cast<uint32_t>(*real) : std::get<int32_t>(test.expected);
                EXPECT_EQ(result[1], OrnSlot(word, OrnTag::Scalar)) << test.number;
            }
        }
    }
}

TEST_F(StringNativesTest, MakeNewTexts) {
    const OrnHandle text = AddText(GlueTypeId::String, u"abcdef");
    EXPECT_EQ(Call(0x0076000E, text, {1, 3}), OrnResult::Continue);
    EXPECT_TRUE(result[1].HoldsHandle());
    EXPECT_EQ(TextOf(result[1].Handle()), u"bcd");
    // Start and length are cut to the text: from 4 only "ef" is left, and a start of 9, beyond the
    // end, gives an empty text. The source stays whole, as it serves all three calls.
    Call(0x0076000E, text, {4, 100});
    EXPECT_EQ(TextOf(result[1].Handle()), u"ef");
    Call(0x0076000E, text, {9, 10});
    EXPECT_EQ(TextOf(result[1].Handle()), u"");
    // There is no receiver here, but Call pushes a handle in its place, so the null handle stands
    // there.
    Call(0x1ACE0002, NullHandle, {u"copy"});
    EXPECT_EQ(TextOf(result[1].Handle()), u"copy");

    // Looks for a whole word in a list, whatever its case: "SAW" matches the entry between space
    // and semicolon, while "aw" is only a part of it and gives 0.
    Call(0x1ACE0001, NullHandle, {u"SAW", u"rope, saw;axe"});
    EXPECT_EQ(result[1].Word(), 1u);
    Call(0x1ACE0001, NullHandle, {u"aw", u"rope, saw;axe"});
    EXPECT_EQ(result[1].Word(), 0u);
}

TEST_F(StringNativesTest, ScrambleAndBack) {
    for (const char16_t* plain : {u"", u"a", u"ab", u"abc", u"a longer text \u20AC"}) {
        const OrnHandle text = AddText(GlueTypeId::String, plain);
        const uint32_t hash = TextOf(text).Hash();
        Call(0x0076001C, text, {});
        // Scrambling must change every text here except the empty one, which has nothing to
        // change.
        EXPECT_EQ(TextOf(text) == plain, *plain == 0);
        Call(0x0076001D, text, {});
        EXPECT_EQ(TextOf(text), plain);
        EXPECT_EQ(TextOf(text).Hash(), hash);
    }
}

TEST_F(StringNativesTest, RefuseWhatIsNoText) {
    const OrnHandle text = AddText(GlueTypeId::String, u"abc");
    const OrnHandle buffer =
        machine.Objects().AddObject(GlueIdOf<PackBuffer>, machine.Glue().Create(GlueIdOf<PackBuffer>));
    // A null handle, an object of another type and a number that no AddObject call here returned
    // must all be refused, first as receiver and then as argument.
    for (const OrnHandle wrong : {NullHandle, buffer, OrnHandle{100'000'000}}) {
        EXPECT_EQ(Call(0x00760003, wrong, {}), OrnResult::Stop);
        EXPECT_EQ(Call(0x00760005, text, {wrong}), OrnResult::Stop);
        EXPECT_EQ(result[1], OrnSlot(0, OrnTag::Int64)) << "nothing is written";
    }
    EXPECT_EQ(table.FindNative(0x00760000), nullptr);
    // 0x23 is 35, one more than the highest method number in the table above.
    EXPECT_EQ(table.FindNative(0x00760023), nullptr);
    EXPECT_EQ(table.FindNative(0x1ACF0022), nullptr);
}

TEST_F(StringNativesTest, AreKeysWithOrWithoutTheirCase) {
    GlueModule& glue = machine.Glue();
    // Equal and Hash take references, and two records are made within one call, so the first must
    // stay in place while the second object is added.
    const auto record = [&](uint32_t type, const char16_t* text) -> const OrnObjectRecord& {
        return *machine.Objects().EntryObject(AddText(type, text));
    };
    const uint32_t exact = GlueTypeId::String, loose = GlueTypeId::CaseInsensitiveString;
    EXPECT_TRUE(glue.Equal(record(loose, u"Key"), record(loose, u"kEY")));
    // Keys that are equal must have equal hashes, or a lookup would miss them.
    EXPECT_EQ(glue.Hash(record(loose, u"Key"), 191), glue.Hash(record(loose, u"kEY"), 191));
    EXPECT_FALSE(glue.Equal(record(exact, u"Key"), record(exact, u"kEY")));
    EXPECT_TRUE(glue.Equal(record(exact, u"Key"), record(exact, u"Key")));
    // The same text in two different types is still not the same key.
    EXPECT_FALSE(glue.Equal(record(exact, u"Key"), record(loose, u"Key")));
}

TEST(ValueText, NumbersBecomeTextsAndBack) {
    EXPECT_EQ(GroupsText(0x0001000200030004), u"0001:0002:0003:0004");
    EXPECT_EQ(HexText(uint64_t{0xAB}), u"0x00000000000000AB");
    EXPECT_EQ(ValueText(UINT64_MAX), u"18446744073709551615");
    EXPECT_EQ(ConcatValue(u"a", -5, true), u"-5a");
    EXPECT_EQ(ConcatValue(u"a", -5, false), u"a-5");

    // Unlike the natives, which read "12abc" as 12, these checks want the whole text to be a
    // number. 3000000000 fails because it exceeds 2147483647.
    EXPECT_TRUE(IsLongText(u"") && IsLongText(u"-0x10") && !IsLongText(u"12abc") && !IsLongText(u"3000000000"));
    EXPECT_TRUE(IsInt64Text(u"3000000000") && !IsInt64Text(u"9999999999999999999"));
    EXPECT_TRUE(IsUInt64Text(u"9999999999999999999") && !IsUInt64Text(u"1 "));
    // The last text ends in an Arabic-Indic digit; only ASCII digits count.
    EXPECT_TRUE(IsDoubleText(u"-1.5e3") && !IsDoubleText(u"1.5x") && !IsDoubleText(u"1\u0661"));
}

}  // namespace
