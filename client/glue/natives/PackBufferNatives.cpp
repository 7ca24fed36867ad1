// Scripts fill pack buffers and read them item by item. A read that finds something else leaves the buffer as it was.

#include "client/script/NativeCall.h"
#include "client/script/PackBuffer.h"

namespace {

// T fixes the width and type that are written. When the buffer doesn't take the value, the result
// is Stop instead of Continue; no flag is set for the script as it is in reading.
template <class T>
constexpr NativeFunction WriteNumber =
    Native<[](PackBuffer& buffer, T value) { return buffer.Append(value) ? OrnResult::Continue : OrnResult::Stop; }>;

template <class T>
constexpr NativeFunction Read = Native<[](PackBuffer& buffer, OrnVariable<bool> isRead) {
    // Starts at zero so that a failed read still returns something defined. A script has to look
    // at isRead to tell a stored 0 from a failure.
    T value{};
    isRead.Set(buffer.Take(value));
    return value;
}>;

constexpr NativeMethod PackBufferMethods[] = {
    {1, "WriteObject", Native<[](OrnContext& context, PackBuffer& buffer, OrnObject object) {
         // The buffer needs the machine's own objects to make sense of a handle, so the object
         // entries take the context as well.
         return buffer.AppendObject(context.Machine().Objects(), object.handle) ? OrnResult::Continue : OrnResult::Stop;
     }>},
    {2, "WriteInt", WriteNumber<int32_t>},
    {3, "WriteInt64", WriteNumber<int64_t>},
    {4, "WriteFloat", WriteNumber<float>},
    {5, "WriteDouble", WriteNumber<double>},
    {6, "ReadObject", Native<[](OrnContext& context, PackBuffer& buffer, OrnVariable<bool> isRead) {
         // Starts as a default object, and that is what the script gets along with a false isRead
         // if nothing replaces the handle.
         OrnObject object;
         isRead.Set(buffer.TakeObject(context.Machine().Objects(), object.handle));
         return object;
     }>},
    {7, "ReadInt", Read<int32_t>},
    {8, "ReadInt64", Read<int64_t>},
    {9, "ReadFloat", Read<float>},
    {10, "ReadDouble", Read<double>},
};

const NativesOf<PackBuffer> packBuffers(PackBufferMethods);

}  // namespace
