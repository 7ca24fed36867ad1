// The script language: what programs mean, what is refused, and how both are told.

#include <gmock/gmock.h>

#include "tests/platform/Sandbox.h"
#include "tools/scriptmaker/ScriptCompiler.h"
#include "tools/scriptmaker/ScriptRunner.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// For programs that ought to be right: each error becomes a failure of the test, with its text.
// The library that comes back is null if there were errors, so callers check what Load says.
std::shared_ptr<OrnLibraryLoader> Compile(const std::string& text) {
    ScriptCompiler compiler;
    compiler.AddText(text, "test");
    auto library = compiler.Finish();
    for (const std::string& error : compiler.Errors())
        ADD_FAILURE() << error;
    return library;
}

// The classes that the programs below use. Constructors run from the base down, so a new Derived
// has (3 + 1) * 2 = 8 as its number; Number then adds 10 and 100 on the way back and gives 118. A
// method without a body, like Nobody, answers zero. The numbers 180 and 0xBA are for calls from
// outside.
constexpr const char* Classes = R"(
typedef uint Game_Id;
const Game_Id Game_Foo = 0x00000002; // 2
const int64 Far = 1 << 40;
const wpstring Hello = "Hello";
class Base
{
    int number = 3;
    wpstring name;
    int64 id = 5000000000;
    new() { number++; }
    int Number() { return number; }
    int Fixed(int a, int64 b) = 0xBA { return a * 10 + (b as int); }
    int Nobody();
    int Twice() { return 2 * Number(); }
}
class Middle : Base { int Number() { return super.Number() + 10; } }
class Derived : Middle = 180
{
    double share = 0.5;
    new() { number *= 2; }
    int Number() { return super.Number() + 100; }
    Derived Next() { number++; return this; }
}
)";

// Each program is the body of a method that answers one number. Where several things are checked
// at once, the answer is put together from them, as in "x * 2 + y", so that a wrong number shows
// which part failed.
TEST(Language, MeansWhatItSays) {
    // Some answers need a second look. "-1 % 3" is -1, so the first is 6 + 1. The loop with the
    // switch counts 1 for 0 and for 1, 100 for 2 and for 4, nothing for 3 and 10 for 5: 212.
    // GetLength counts one more than the letters, so "Hello" has 6, and "Hello!" twice gives 14;
    // had the first round changed Hello itself, the second would give more.
    constexpr struct {
        const char* code;
        int32_t answer;
    } cases[] = {
        // Numbers
        {"return 7 / 2 * 2 - -1 % 3;", 7},
        {"return 2 + 3 * 4 - (1 << 2 | 1);", 9},
        {"uint a = 0xFFFFFFFF; return (a / 2 > 5) as int * 2 + (a > 1) as int;", 3},
        {"uint a = 0xFFFFFFFF; int b = -2; return (a / (b as uint)) as int;", 1},
        {"AList none = new AList; int n = 0; for (int i = 0; i < none.Count() - 1; i++) n++; return n;", 0},
        {"uint a = 5; int64 b = -7; return (a < b) as int * 2 + (a > 1) as int + (0xFFFFFFFF / 2 > 5) as int;", 2},
        {"int a = -7; return (a >> 1) + (a as uint >> 31) as int;", -3},
        {"int64 a = Far; a += 5; return (a % Far) as int;", 5},
        {"float a = 7; a /= 2; return (a * 2.0) as int;", 7},
        {"double a = 1; for (int i = 0; i < 5; i++) a = a * 1.5; return (a * 100) as int;", 759},
        {"int n = 3; double half = n / 2.0; return (half * 10) as int;", 15},
        {"int64 big = 3000000000; uint low = big as uint; return (low > 2999999999) as int;", 1},
        {"return 0 - 2147483647 - 1;", INT32_MIN},
        {"return Game_Foo + 1;", 3},
        // What decides, decides alone.
        {"Base none; if (none != null && none.number == 3) return 1; return 2;", 2},
        {"Base none; if (none == null || none.number == 3) return 1; return 2;", 1},
        {"return (!(1 > 2) && 2 > 1) as int;", 1},
        // Ways
        {"int n = 0; while (true) { if (n > 4) break; n++; if (n == 3) continue; } return n;", 5},
        {"int n = 0; do n += 2; while (n < 5); return n;", 6},
        {"int n = 0; for (int i = 0; i < 9; i++) { if (i % 2 == 0) continue; n += i; } return n;", 16},
        {"int n = 0; for (int i = 0; i < 6; i++) switch (i) { case 0: case 1: n++; break; case 5: n += 10; break;"
         " default: if (i == 3) continue; n += 100; } return n;",
         212},
        // Objects
        {"Derived one = new Derived; return one.Number();", 118},
        {"Base one = new Derived; return one.Twice() + one.Nobody();", 236},
        {"Base one = new Derived; return (one as Derived).Next().Next().number;", 10},
        {"Derived one = new Derived; one.Next().number += 5; return one.number;", 14},
        {"Base one = new Base; return ((one as Derived) == null) as int * 2 + (one is Derived) as int;", 2},
        {"Base one = new Derived; return (one is Middle) as int * 2 + (null is Base) as int;", 2},
        {"Base one; return (one == null && new Base.name == \"\") as int;", 1},
        {"Derived one = new Derived; one.share *= 4; return one.share as int + (one.id / 1000000000) as int;", 7},
        // Variables of the caller
        {"int a = 1; int b = 2; Swap(ref a, ref b); return a * 10 + b;", 21},
        {"Base one = new Base; Swap(ref one.number, ref count); return one.number * 10 + count;", 4},
        {"int64 a = 7; Grow(ref a); return a as int;", 14},
        // Containers give back what the script says they hold.
        {"AAHash h = new AAHash; h.Insert(1, 1.5); float f; return (h.Get(1, ref f) && f == 1.5) as int;", 1},
        {"RList l = new RList; l.PushBack(new Derived); return (l.Begin().Value() as Base).Number();", 118},
        {"RList l = new RList; l.PushBack(new Base); object o; l.PopFront(ref o); return (o as Base).number;", 4},
        // Texts are equal by what they say; one that is written down never changes.
        {"wpstring a = \"a\" + 1 + \"b\"; return (a == \"a1b\" && a != \"a1\") as int;", 1},
        {"wpstring a; wpstring b; a.Append(\"x\"); return (a + b + Title() == \"x\" && b == Title()) as int;", 1},
        {"(Hello as wpstring).Append(\"!\"); return Hello.GetLength();", 6},
        {"for (int i = 0; i < 2; i++) { wpstring t = Hello; t.Append(\"!\"); \"x\".Append(t); count += t.GetLength(); }"
         " return count;",
         14},
    };
    for (const auto& [code, answer] : cases) {
        ScriptRunner runner;
        // With the collector always at work, an object that is still needed but not known to be in
        // use goes wrong in these short programs, and not just in long ones.
        runner.Machine().Objects().SetCollectAlways(true);
        // The code becomes the body of Run, and the two brackets behind it close the method and
        // the class. A program that does not load ends the whole test; a wrong answer lets the
        // next ones run.
        ASSERT_TRUE(runner.Load(Compile(std::string(Classes) + R"(
            class Main
            {
                int count;
                wpstring Title();
                void Swap(ref int a, ref int b) { int old = a; a = b; b = old; }
                void Grow(ref int64 a) { Double(ref a); }
                void Double(ref int64 a) { a *= 2; }
                int Run() {)" + code + "}}")))
            << code;
        EXPECT_EQ(runner.Call("Main.Run"), OrnResult::Finished) << code;
        // A program may give the right answer and still complain on the way, so the log has to be
        // empty.
        EXPECT_THAT(runner.log, ElementsAre()) << code;
        EXPECT_EQ(runner.result.Handle(), answer) << code;
    }
}

TEST(Language, TheClientCallsByNumber) {
    ScriptRunner runner;
    ASSERT_TRUE(runner.Load(Compile(Classes)));
    const auto derived = OrnProcess::Create(runner.Machine(), 180, nullptr, true);
    // Derived is found by the number 180 that its declaration gives it, without its name.
    ASSERT_NE(derived, nullptr);
    const int32_t base = runner.Machine().Program().ClassIndexByName("Base");
    OrnContext* context = derived->AcquireContext();
    // The zero holds the place at the start of the stack from which the result is read below. The
    // arguments follow from the last to the first, b = 7 and then a = 3, and the object comes on
    // top.
    context->PushValue(0);
    context->PushValue(int64_t{7});
    context->PushValue(3);
    context->PushHandle(derived->Object());
    // A method's number is made of two halves: the index of the class that declares it above, and
    // its own number 0xBA below. With an index of 2 this would be 0x000200BA. Fixed is declared in
    // Base and called here on a Derived.
    EXPECT_EQ(context->CallFunction(180, static_cast<uint32_t>(base) << 16 | 0xBA), OrnResult::Finished);
    // a * 10 + b, which is 3 * 10 + 7. With the arguments in the other order it would be 73.
    EXPECT_EQ(context->StackStart()->Word(), 37u);
    OrnContext::Release(context);
}

TEST(Language, TellsWhatIsWrongAndWhere) {
    constexpr struct {
        const char* code;  // in the third line
        // The beginning of what is told, with "|" between errors, since one fault may bring others
        // after it. A statement that lacks its end meets the bracket that closes Run, hence "not
        // }" in the first case. The letter ö takes two bytes in UTF-8 and has to be shown whole.
        const char* error;
    } cases[] = {
        {"int a = 5", "test:3: \";\" is expected, not }"},
        {"return 1.5;", "test:3: float cannot be used as int: if you mean it, write \"as int\""},
        {"if (count) return 1;", "test:3: int cannot be used as bool: compare it with something"},
        {"count = \"five\";", "test:3: wpstring cannot be used as int"},
        {"Thing t = new Main;", "test:3: Main cannot be used as Thing"},
        {"count = Rnu();", "test:3: there is no function Rnu"},
        {"count = cuont;", "test:3: nothing is called cuont"},
        {"int Größe;", "test:3: \";\" is expected, not ö"},
        {"string a = \"a\";", "test:3: there is no type string"},
        {"int[] a;", "test:3: int is a type: the name of a variable follows it"},
        {"Thing a = new Thing();", "test:3: \"new\" takes no arguments and no brackets: write \"new Thing\""},
        {"new Thing.Become();", "test:3: Become takes 1 argument, not 0"},
        {"new Thing.Become(ref count);", "test:3: grams is no reference"},
        {"count + 1;", "test:3: this does nothing: a statement calls, or changes a variable"},
        {"Run() = 5;", "test:3: only variables and fields can be changed"},
        {"new AList.PushBack(\"a\");", "test:3: wpstring cannot be used as word"},
        {"count = new AList.Begin().Value();", "test:3: word cannot be used as int: if you mean it, write \"as int\""},
        {"count = new AList.Begin().Value() * 2;",
         "test:3: word * int means nothing: say what the word is, with \"as int\" for example"},
        {"count = count > 1 ? 2 : 3;", "test:3: there is no \"?\": write \"if\" and \"else\""},
        {"new AList.Shout();", "test:3: AList has no function Shout"},
        {"ScriptDebug.PrintInt(1, 2);", "test:3: PrintInt takes 1 argument, not 2"},
        {"int64 a; new AAHash.Get(1, ref a);", "test:3: \"ref\" and a variable of type word are expected"},
        {"uint a; if (count < a) return 1;",
         "test:3: int < uint mixes numbers with and without a sign: write \"as int\" behind the one that has none"},
        {"uint a = count;", "test:3: int cannot be used as uint: if you mean it, write \"as uint\""},
        {"switch (count) { case 1: count++; case 2: break; }",
         "test:3: the case above runs on into this one: end it with break, return or continue"},
        {"break;", "test:3: there is nothing to leave here"},
        {"int a; int a;", "test:3: another variable is called a"},
        {"int 5a;", "test:3: a variable needs a name, not 5a"},
        {"count = 99999999999;", "test:3: int64 cannot be used as int: if you mean it, write \"as int\""},
        {"uint64 a; a /= 2;", "test:3: the machine cannot divide uint64: use int64"},
        {"count = \"open;", "test:3: a text without its end"},
        {"while (count > 0) { Nothing(); }\n undone = 1;",
         "test:3: there is no function Nothing|test:4: nothing is called undone"},
    };
    for (const auto& [code, error] : cases) {
        ScriptCompiler compiler;
        compiler.AddText(std::string("class Thing { void Become(int grams) {} }\n"
                                     "class Main { int count; int Run() {\n") +
                             code + "}\n int Other() { return 1; } }",
                         "test");
        // A program with an error gives no library at all, not one without the faulty part.
        EXPECT_EQ(compiler.Finish(), nullptr) << code;
        std::string all;
        for (const std::string& each : compiler.Errors())
            all += (all.empty() ? "" : "|") + each;
        EXPECT_THAT(all, testing::StartsWith(error)) << code;
    }

    constexpr std::pair<const char*, const char*> Declarations[] = {
        {"class A : B {}", "test:1: there is no class B"},
        {"class A : B {} class B : A {}", "test:1: A derives from itself"},
        {"class A { int a; } class B : A { int a; }", "test:1: a parent of B has a field a already"},
        {"class A { int F() { return 1; } } class B : A { void F() {} }",
         "test:1: a parent of B has a function F with other arguments or another result"},
        {"class A = 5 {} class B = 5 {}", "test:1: another class has the number 5"},
        {"class A { void F() = 7 {} void G() = 7 {} }", "test:1: another function of A has the number 7"},
        {"\xEF\xBB\xBF/*/ class B {} */ class A { void a; }", "test:1: nothing can be a void"},
        {"class A { Nothing a; }", "test:1: there is no type Nothing"},
        {"class A { int F() { if (1 > 2) return 1; } }", "test:1: there is a way through F that answers nothing"},
        {"class wpstring {}", "test:1: there is another type called wpstring"},
        {"import nowhere.at.all;", "test:1: there is no file nowhere/at/all.orn"},
        {"const int A = B;", "test:1: nothing is called B"},
        {"class A {", "test:1: class A has no end"},
    };
    for (const auto& [text, error] : Declarations) {
        ScriptCompiler compiler;
        compiler.AddText(text, "test");
        EXPECT_EQ(compiler.Finish(), nullptr) << text;
        ASSERT_FALSE(compiler.Errors().empty()) << text;
        // Compared in full, unlike the errors above, but just the first one: a broken declaration
        // can make later ones fail too.
        EXPECT_EQ(compiler.Errors().front(), error) << text;
    }
}

// No text may end the compiler, whatever is missing or too much.
TEST(Language, AnswersEveryText) {
    const std::string text = std::string(Classes) +
                             "class Z { int F(ref int a) { for (int i = 0; i < 3; i++) "
                             "{ switch (a) { case 1: a = 2; } } return \"a\" + 1 == Hello as int; } }";
    for (size_t length = 0; length < text.size(); length += 3) {
        for (const std::string& damaged :
             {text.substr(0, length), text.substr(length), text.substr(0, length) + text.substr(length + 3)}) {
            ScriptCompiler compiler;
            compiler.AddText(damaged, "test");
            (void)compiler.Finish();
        }
    }
    // Each part opens something that is never closed. A parser that calls itself for every level
    // would use up its stack at 100000 of them, so it has to give up at some depth and report an
    // error.
    for (const char* const part : {"(", "!", "{", "if (true) ", "do ", "F("}) {
        std::string deep = "class A { int F(int a) { ";
        for (int i = 0; i < 100000; i++)
            deep += part;
        ScriptCompiler compiler;
        compiler.AddText(deep + "}}", "test");
        EXPECT_EQ(compiler.Finish(), nullptr) << part;
    }
}

TEST(Language, AStoppedScriptNamesItsLine) {
    constexpr std::pair<const char*, const char*> Faults[] = {
        {"int a = 0;\n count = 5 / a;", "it divides by zero in Main.Run (test, line 3)"},
        {"Main none;\n none.Run();", "it calls a method of an object that is not there in Main.Run (test, line 3)"},
        {"wpstring none = null;\n none.Append(\"a\");",
         "wpstring.Append refused its object, which is null or of another type in Main.Run (test, line 3)"},
        {"wpstring text = \"a\";\n text.Append(null);",
         "wpstring.Append refused argument 1, which is null or of another type in Main.Run (test, line 3)"},
    };
    for (const auto& [code, reason] : Faults) {
        ScriptRunner runner;
        ASSERT_TRUE(runner.Load(Compile(std::string("class Main { int count; void Run() {\n") + code + "}}")));
        // A fault ends the script and comes back as a result; it does not end the program that
        // runs it.
        EXPECT_EQ(runner.Call("Main.Run"), OrnResult::Stop);
        // Exactly one entry: the reason is told once, with the method, the text's name and the
        // line.
        EXPECT_THAT(runner.log, ElementsAre(HasSubstr(reason)));
    }
}

// Adds nothing to the sandbox, but gives the tests of programs in files a name of their own.
class Program : public Sandbox {};

// As the makers of enumerations write them.
TEST_F(Program, ImportsListsOfValues) {
    // Imports are looked for by their dots as folders: code.core.Kinds is code/core/Kinds.orn
    // beside main.orn. That file imports another in turn, which holds nothing but a comment and
    // has to be accepted as well.
    WriteFile("main.orn", "import code.core.Kinds;\nclass Main { Game_Kind Run() { return Game_Kind_Oil + 1; } }\n");
    WriteFile("code/core/defs.orn", "\n// Nothing.\n");
    WriteFile("code/core/Kinds.orn",
              "\n// A notice\n// of two lines\n\n// This file was auto-generated by quillon\n\n// USER_NAME: maker\n\n"
              "// To make sure uint is defined\nimport code.core.defs;\n\ntypedef uint Game_Kind;\n"
              "const Game_Kind Game_Kind_Rope = 0x00000001; // 1\n\n// Burns\n"
              "const Game_Kind Game_Kind_Oil = 0xFFFFFFF0; // 4294967280\n");
    ScriptCompiler compiler;
    compiler.AddFile(In("main.orn"));
    ScriptRunner runner;
    ASSERT_TRUE(runner.Load(compiler.Finish()));
    EXPECT_EQ(runner.Call("Main.Run"), OrnResult::Finished);
    // 0xFFFFFFF0 + 1. The value is beyond what an int can hold, so the type Game_Kind has to
    // remain the uint that it stands for.
    EXPECT_EQ(runner.result.Word(), 0xFFFFFFF1u);
}

TEST(Sample, TellsItsTale) {
    // The tale has to be the same however often the collector runs; a difference would mean that
    // something in use was thrown away.
    for (const bool collectsAlways : {false, true}) {
        ScriptCompiler compiler;
        compiler.AddFile("sample/scripts/client.orn");
        ScriptRunner runner;
        // The path is relative, so the tests have to be started in the folder that holds sample.
        // The compiler's errors are printed because Load itself only says that it failed.
        ASSERT_TRUE(runner.Load(compiler.Finish())) << testing::PrintToString(compiler.Errors());
        runner.Machine().Objects().SetCollectAlways(collectsAlways);
        // The evening begins with five coins. A flask of oil takes three of them, and the two that
        // are left are the answer.
        EXPECT_EQ(runner.Call("Lanthorp.Evening", {{5, OrnTag::Int}}), OrnResult::Finished);
        EXPECT_EQ(runner.result.Word(), 2u) << "a flask of oil costs three coins";
        EXPECT_THAT(runner.output, HasSubstr("The guard: The Lantern has been dark for 9 nights. Will you help?"));
        EXPECT_THAT(runner.output, HasSubstr("The guard: Look: it burns. The whole land can see it."));
    }
}

}  // namespace
