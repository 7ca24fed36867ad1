// What scripts ask the machine itself.

#include "client/script/NativeCall.h"

namespace {

constexpr NativeMethod Methods[] = {
    // False for no object.
    {21, "IsInstanceOf", Native<[](OrnContext& context, StaticReceiver, OrnObject object, int32_t classIndex) {
         return context.Machine().IsInstanceOf(object.handle, classIndex);
     }>},
};

const NativeType ScriptVM(114, "ScriptVM", Methods);

}  // namespace
