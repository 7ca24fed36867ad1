// What scripts print for those who write them.

#include "client/script/NativeCall.h"

namespace {

template <class... Values>
void Print(OrnContext& context, const char* format, const Values&... values) {
    PString text;
    text.Format(format, values...);
    context.Machine().Services().Print(text);
}

constexpr NativeMethod Methods[] = {
    {1, "PrintInt", Native<[](OrnContext& context, StaticReceiver, int32_t value) {
         Print(context, "interp:  0x%08x (%d)\n", value, value);
     }>},
    {2, "PrintInt64", Native<[](OrnContext& context, StaticReceiver, int64_t value) {
         Print(context, "interp:  0x%016I64X (%I64d)\n", value, value);
     }>},
    {3, "PrintFloat",
     Native<[](OrnContext& context, StaticReceiver, float value) { Print(context, "interp:  %.3f\n", value); }>},
    {4, "PrintDouble",
     Native<[](OrnContext& context, StaticReceiver, double value) { Print(context, "interp:  %.6lf\n", value); }>},
    {5, "PrintString", Native<[](OrnContext& context, StaticReceiver, const wpstring& text) {
         Print(context, "interp:  %s\n", text.ToNarrow());
     }>},
};

const NativeType ScriptDebug(28, "ScriptDebug", Methods);

}  // namespace
