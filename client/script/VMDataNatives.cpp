// What scripts keep with an object: other objects by number.

#include "client/script/NativeCall.h"
#include "client/script/VMData.h"

namespace {

// GetValue gives a null object both for a missing key and for a stored null; HasKey tells them
// apart. Setting null keeps the key, and only RemoveKey takes it out.
constexpr NativeMethod Methods[] = {
    {1, "SetValue", Native<[](VMData& data, uint32_t key, OrnObject value) { data.Set(key, value.handle); }>},
    {2, "GetValue", Native<[](const VMData& data, uint32_t key) { return OrnObject{data.Get(key)}; }>},
    {3, "HasKey", Native<[](const VMData& data, uint32_t key) { return data.Has(key); }>},
    {4, "RemoveKey", Native<[](VMData& data, uint32_t key) { return data.Remove(key); }>},
};

const NativesOf<VMData> vmData(Methods);

}  // namespace
