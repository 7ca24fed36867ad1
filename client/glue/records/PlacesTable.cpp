/*
 * Registers the table of named places as a data type, lists it as text, and copies it entry by
 * entry into another table.
 */
#include "client/glue/records/PlacesTable.h"

static const DataClass placesTable(PlacesTable::Type, NewDataObject<PlacesTable>);

wpstring PlacesTable::ListText() const {
    wpstring text;
    for (const auto& place : places) {
        text.AppendString(place.key);
        text.AppendString(u" ");
        text.AppendString(place.value.ToString());
        text.AppendString(u"\n");
    }
    return text;
}

// Within a bucket a copy has the other order.
bool PlacesTable::CopyTo(DataObject& target) const {
    // The cast is unchecked, so the target must be a PlacesTable.
    auto& copy = static_cast<PlacesTable&>(target);
    // Otherwise a copy onto itself would clear the places before reading them.
    if (&copy == this) return true;
    copy.SetID(GetID());
    copy.places.Clear();
    copy.places.Resize(places.BucketCount());
    for (const auto& place : places)
        copy.places.InsertNamed(place.key, place.value);
    return true;
}
