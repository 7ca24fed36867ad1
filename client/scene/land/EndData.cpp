/*
 * Reads and writes the environments from the outside in: the object, its entries, their parts, and
 * the two lists of keyed ids in each part. The order of fields in each Serialize is the stored
 * layout, so changing it makes existing data unreadable.
 */
#include "client/scene/land/EndData.h"

#include "core/PackFields.h"

static const DataClass endData(EndData::Type, NewDataObject<EndData>);

bool KeyedId::Serialize(PackCursor& cursor) {
    return PackFields(cursor, key, id);
}

bool EnvironmentPart::Serialize(PackCursor& cursor) {
    return PackFields(cursor, word, id, value, count, first, second);
}

bool EnvironmentEntry::Serialize(PackCursor& cursor) {
    return PackFields(cursor, key, name, parts);
}

bool EndData::Serialize(PackCursor& cursor) {
    // The word is stored ahead of what the base class reads, so it must come first.
    return PackField(cursor, word) && DataObject::Serialize(cursor) && PackFields(cursor, reference, entries);
}

void EndData::CollectDependencies(uint32_t, QualifiedDataIDSet& out) const {
    out.Add(reference);
    for (const EnvironmentEntry& entry : entries) {
        for (const EnvironmentPart& part : entry.parts) {
            out.Add(part.id);
            // The two lists have the same form, so one loop goes through both.
            for (const auto* list : {&part.first, &part.second}) {
                for (const KeyedId& each : *list)
                    out.Add(each.id);
            }
        }
    }
}

void EndData::Reset() {
    word = reference = 0;
    entries.clear();
}
