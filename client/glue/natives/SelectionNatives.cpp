// Tables from which scripts draw by chance.

#include "client/glue/records/GlueRecords.h"
#include "client/script/NativeCall.h"

namespace {

using Selection = RandomSelectionTable_Int;

constexpr NativeMethod SelectionMethods[] = {
    {1, "Add", Member<&Selection::Add>},
    {2, "AddPending", Member<&Selection::AddPending>},
    {3, "Rebuild", Plain<[](Selection& table) { (void)table.Rebuild(); }>},
    {4, "Clear", Member<&Selection::Clear>},
    {5, "IsEmpty", Member<&Selection::IsEmpty>},
    {6, "FlushPending", Member<&Selection::FlushPending>},
    {7, "Take", Plain<[](Selection& table, OrnVariable<int32_t> out) {
         int32_t value = 0;
         const bool isDrawn = table.Take(value);
         // When Take answers false the variable is claimed and not set, so the 0 that value starts
         // with cannot pass for a drawn number. A script has to look at the answer before it uses
         // the variable.
         isDrawn ? out.Set(value) : out.Claim();
         return isDrawn;
     }>},
};

const NativesOf<Selection> selections(SelectionMethods);

}  // namespace
