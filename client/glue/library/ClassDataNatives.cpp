// Scripts save objects and find them again, by two numbers.

#include "client/glue/library/ScriptClassData.h"
#include "client/script/NativeCall.h"

namespace {

constexpr NativeMethod Methods[] = {
    // Null when nothing was saved.
    {1, "FindClassData", Plain<[](OrnContext& context, StaticReceiver, uint32_t a, uint32_t b) {
         OrnObjectTable& objects = context.Machine().Objects();
         const OrnHandle object = objects.HandleForDataId(ScriptClassData::IdOf(a, b));
         return OrnObject{objects.EntryObject(object) ? object : NullHandle};
     }>},
    {2, "CallClassData", Plain<[](OrnContext& context, StaticReceiver, OrnObject object, uint32_t a, uint32_t b) {
         ScriptClassData::Save(context.Machine(), object.handle, ScriptClassData::IdOf(a, b));
     }>},
};

const NativeType ClassDataLookup(119, "ClassDataLookup", Methods);

}  // namespace
