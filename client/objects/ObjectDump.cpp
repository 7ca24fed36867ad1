// The register as a text, for developers.

#include "client/data/DataNames.h"
#include "client/objects/ObjectMaintainer.h"
#include "client/objects/WeenieObject.h"
#include "client/objects/world/WorldObject.h"

namespace {

// The text for a missing object lets both dumps print a line in any case.
PString DumpedName(const WeenieObject* weenie) {
    return weenie ? weenie->GetDisplayName().ToString().ToNarrow() : PString("no weenie object");
}

}  // namespace

// Either half of an entry may be missing. Its fields then fall back to 0, a default position or a
// text that says so, so the block keeps its shape and entries can be compared.
void ObjectEntry::Dump(PString& text) const {
    const gmWeenieDesc* const description = weenie ? weenie->GetQualities().WeenieDesc() : nullptr;
    const DataID looks = worldObject ? worldObject->GetDesc().parent : 0;
    const Position place = worldObject ? worldObject->GetPosition() : Position();
    text.AppendFormat("Instance: 0x%016I64X %s\n", id, DumpedName(weenie.get()));
    text.AppendFormat("Package: 0x%08X DID: 0x%08X %s\n", weenie ? weenie->GetScriptClass() : 0,
                      description ? description->GetHeaderWord2() : 0, "package name n\\a");
    // Left-aligned in 16 places with two decimals: 12.5 becomes 12.50 and eleven spaces.
    text.AppendFormat("Update time: %-16.2f\n", updateTime);
    text.AppendFormat("Physics ID: 0x%08X  (%s)  %s\n", looks,
                      worldObject && worldObject->IsInWorld() ? "in world" : "not in world",
                      worldObject ? GetDataIDName(looks) : PString("no physics object"));
    text.AppendFormat("Position: %s\n\n", place.ToString().ToNarrow());
}

// Lists the registered entries first, then the ids waiting under each lost cell.
PString ObjectMaintainer::Dump() const {
    PString text = "\n***Object Maintainter Dump***\n\n";
    for (const auto& node : entries)
        node.value->Dump(text);
    text.Append("\nLost Cell IDs\n\n");
    for (const auto& [cellId, waiting] : lostCells) {
        text.AppendFormat("CellID: 0x%08X\tContains %d objects\n", cellId, static_cast<uint32_t>(waiting.size()));
        for (uint32_t i = 0; i < waiting.size(); i++) {
            // The cell holds only ids, so each is looked up again. When no weenie object is found,
            // the line leaves out the id: the first would read "0:" and "no weenie object".
            const WeenieObject* const weenie = GetWeenieObject(waiting[i]);
            text.AppendFormat("\t%d:\t", i);
            if (weenie) text.AppendFormat("IID: 0x%016I64X\t", waiting[i]);
            text.AppendFormat("%s\n", DumpedName(weenie));
        }
    }
    return text;
}
