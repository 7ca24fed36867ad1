// What scripts print for those who write them, what they hold to be true, and a test of calls into scripts.

#include "client/script/OrnAssert.h"
#include "client/script/OrnDebugConsole.h"
#include "client/script/ScriptCall.h"

namespace {

// Formats the values into one piece of text and hands it to the machine's services, so where the
// output ends up is for them to decide.
template <class... Values>
void Print(OrnContext& context, const char* format, const Values&... values) {
    PString text;
    text.Format(format, values...);
    context.Machine().Services().Print(text);
}

// Plain reads the arguments downwards from the top of the script's stack, by the parameter types.
// The context takes no slot and StaticReceiver skips one unread, so what a script passes begins
// with the third parameter.
constexpr NativeMethod DebugMethods[] = {
    {1, "PrintInt", Plain<[](OrnContext& context, StaticReceiver, int32_t value) {
         // The value goes in twice, once for each placeholder: -1 prints as 0xffffffff (-1).
         Print(context, "interp:  0x%08x (%d)\n", value, value);
     }>},
    {2, "PrintInt64", Plain<[](OrnContext& context, StaticReceiver, int64_t value) {
         Print(context, "interp:  0x%016I64X (%I64d)\n", value, value);
     }>},
    {3, "PrintFloat",
     Plain<[](OrnContext& context, StaticReceiver, float value) { Print(context, "interp:  %.3f\n", value); }>},
    {4, "PrintDouble",
     Plain<[](OrnContext& context, StaticReceiver, double value) { Print(context, "interp:  %.6lf\n", value); }>},
    {5, "PrintString", Plain<[](OrnContext& context, StaticReceiver, const wpstring& text) {
         Print(context, "interp:  %s\n", text.ToNarrow());
     }>},
    {6, "Assert", Plain<[](OrnContext& context, StaticReceiver, bool condition, const wpstring& file, int32_t line) {
         // Both strings are looked up before the condition is seen, so a null handle for the file
         // stops the script even where the condition holds.
         return condition ? OrnResult::Continue : OrnAssert::Fail(context, file, line);
     }>},
    {7, "AssertMessage",
     Plain<[](OrnContext& context, StaticReceiver, bool condition, const wpstring& message, const wpstring& file,
              int32_t line) {
         return condition ? OrnResult::Continue : OrnAssert::Fail(context, file, line, &message);
     }>},
    {8, "Fail",
     Plain<[](OrnContext& context, StaticReceiver, const wpstring& message, const wpstring& file, int32_t line) {
         return OrnAssert::Fail(context, file, line, &message);
     }>},
    {9, "DebugBreak", Plain<[](OrnContext& context, StaticReceiver, const wpstring& command) {
         OrnInterpreter& machine = context.Machine();
         // Unless the breakpoints heed scripts, the command is dropped unread, and the script goes
         // on.
         if (!machine.Breakpoints().heedsScripts) return OrnResult::Continue;
         // Only this exact word stops in the debugger. Any other text is run as a console command
         // in the context of the calling script.
         if (command == u"break") return OrnResult::DebugBreak;
         // Kept in a variable because the view below points into it and must not outlive it.
         const PString text = command.ToNarrow();
         (void)OrnDebugConsole(machine).Evaluate(text.AsView(), context);
         return OrnResult::Continue;
     }>},
    {10, "ZeroInt", Plain<[](StaticReceiver, OrnWord, OrnWord) { return int32_t{0}; }>},
    {11, "ZeroInt64", Plain<[](StaticReceiver, OrnWord, OrnWord) { return int64_t{0}; }>},
};

// What a library brings that was made to be tested.
constexpr ScriptCall<int32_t(int32_t)> TakeNumber{0x002F0002};
constexpr ScriptCall<int32_t()> GiveNumber{0x002F0001};
constexpr ScriptCall<void()> RunTest{0x00300001};
constexpr int32_t TestClass = 1414;

constexpr NativeMethod SelfTestMethods[] = {
    {1, "RunSelfTest", Plain<[](OrnContext& context, StaticReceiver) {
         OrnInterpreter& machine = context.Machine();
         Print(context, "EFunTestSystem::Run: called!\n");
         // Held in a variable so that both calls below reach the same process.
         const auto system = OrnProcess::ForClassName(machine, "IFunTestSystem");
         TakeNumber(system.get(), 13);
         Print(context, "foo = %d\n", GiveNumber(system.get()).value);
         // The new process is a temporary that lives until the end of this statement, and so
         // through the whole call.
         RunTest(OrnProcess::Create(machine, TestClass, nullptr, true).get());
         // Says only that the end was reached; what the calls brought back has no part in it.
         return true;
     }>},
};

const NativeType ScriptDebug(28, "ScriptDebug", DebugMethods);
const NativeType ScriptSelfTest(32, "ScriptSelfTest", SelfTestMethods);

}  // namespace
