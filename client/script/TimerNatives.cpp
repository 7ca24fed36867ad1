// Measured times by number. The game measures none by these, so there is nothing that they could be told or tell.

#include "client/script/NativeCall.h"

namespace {

constexpr NativeFunction Notify = Plain<[](StaticReceiver, uint32_t) {}>;
template <class Sample>
constexpr NativeFunction AddSample = Plain<[](StaticReceiver, uint32_t, Sample) {}>;

constexpr NativeMethod Methods[] = {
    {1, "InvokeA", Notify},
    {2, "InvokeB", Notify},
    {3, "Start",
     Plain<[](OrnContext& context, StaticReceiver, uint32_t id) { context.Machine().Services().StartTimer(id); }>},
    {4, "Stop",
     Plain<[](OrnContext& context, StaticReceiver, uint32_t id) { context.Machine().Services().StopTimer(id); }>},
    {5, "AddSample64", AddSample<int64_t>},
    {6, "AddSample32", AddSample<int32_t>},
    {7, "AddSample16", AddSample<int16_t>},
    {8, "AddSample8", AddSample<int8_t>},
    {9, "AddSample64", AddSample<int64_t>},
    {10, "AddSample32", AddSample<int32_t>},
    {11, "AddSample16", AddSample<int16_t>},
    {12, "AddSample8", AddSample<int8_t>},
    {13, "GetValue", Plain<[](StaticReceiver, uint32_t) { return int32_t{-1}; }>},
};

const NativeType TimedObjects(86, "TimedObjects", Methods);

}  // namespace
